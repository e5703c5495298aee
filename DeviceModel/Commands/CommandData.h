#pragma once

#include "DeviceModel/Commands/Command.h"

#include <vector>

class CBinaryBuffer;
class ICommunication;
class IParameters;
class IVirtualMemory;

// The bytes of commands, from the parameters of a store and to those of the selected one. Numbers travel most
// significant byte first.
// Items with masks that do not overlap share one field. The repository's lock is held for each single parameter.

class CCommandDataAssembler {
public:
    explicit CCommandDataAssembler(IParameters& parameters)
        : m_parameters(parameters)
    {
    }

    // Appends to the buffer.
    void AssembleItems(
        const std::vector<CTransactionItem>& items, const IVirtualMemory& values, CBinaryBuffer& buffer) const;

private:
    IParameters& m_parameters;
};

class CCommandDataDisassembler {
public:
    CCommandDataDisassembler(IParameters& parameters, ICommunication& communication)
        : m_parameters(parameters)
        , m_communication(communication)
    {
    }

    // Hexadecimal text. One that does not hold all items whole is thrown, and nothing is stored.
    void DisassembleItems(const std::vector<CTransactionItem>& items, const _bstr_t& response) const;

private:
    IParameters& m_parameters;
    ICommunication& m_communication; // its optimizer hears of every value that arrived
};
