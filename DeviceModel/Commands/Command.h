#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <vector>

// Names one transaction of one bus command.
class CCommandIdentifier {
public:
    std::int32_t commandId = -1;
    std::int32_t transaction = -1;

    bool operator==(const CCommandIdentifier&) const = default;
};

// One parameter in the bytes of a request or a reply.
struct CTransactionItem {
    std::uint32_t parameterId = 0;
    // The bits that hold the value in a field that it shares with its neighbours; 0 for a whole value.
    std::uint32_t mask = 0;
    // Of that field, in bytes; 0 follows from the mask.
    std::uint32_t width = 0;
};

// One exchange with the device.
struct CTransaction {
    std::vector<CTransactionItem> requestItems;
    std::vector<CTransactionItem> replyItems;
};

// What one read or write of the device carries. Where it goes on the bus is up to the derived classes.
class CCommand {
public:
    explicit CCommand(const _bstr_t& name)
        : m_name(name)
    {
    }
    virtual ~CCommand() = default;

    const _bstr_t& GetName() const { return m_name; }
    // They are numbered from 0 on.
    void AddTransaction() { m_transactions.emplace_back(); }
    // Null when there is none of that number.
    const CTransaction* GetTransaction(std::int32_t number) const;
    // The items follow each other on the bus as they are added; a transaction that is not there is thrown.
    void AddWriteItem(const CTransactionItem& item, std::size_t transaction = 0);
    void AddReadItem(const CTransactionItem& item, std::size_t transaction = 0);

    // Whether a record, as hexadecimal text, changes none of the device's data, such as a question. Null: each does.
    bool (*leavesData)(const _bstr_t& record) = nullptr;

private:
    _bstr_t m_name;
    std::vector<CTransaction> m_transactions;
};
