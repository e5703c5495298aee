#pragma once

#include "Platform/Threads/Waitable.h"

#include <cstdint>
#include <set>
#include <vector>

class CCommandAssembler;
class CCommandSelector;
struct CTransaction;

// Keeps reads from being queued twice: one read brings all parameters of its command, and each of them counts as
// pending until it has arrived. Any thread; never fails.
class CCommunicationOptimizer {
public:
    // Both belong to the communication service, as the optimizer does.
    CCommunicationOptimizer(const CCommandSelector& selector, const CCommandAssembler& assembler)
        : m_selector(selector)
        , m_assembler(assembler)
    {
    }

    // True when the parameter's command brings anything that is not pending yet. All that it brings is pending
    // afterwards, so the caller must read it. False without a read command.
    bool IsReadNeeded(std::uint32_t parameterId);
    // For a transfer that must read all of these: one parameter for each command, in their order. What is pending
    // neither counts nor changes, so that transfer and views leave each other nothing out.
    std::vector<std::uint32_t> SelectReads(const std::vector<std::uint32_t>& parameterIds) const;
    void InsertParameter(std::uint32_t parameterId);
    void EraseParameter(std::uint32_t parameterId);
    void Clear();
    // Nothing that the parameter's read command brings is pending any more.
    void InvalidateCommand(std::uint32_t parameterId);

private:
    const CTransaction* FindReadTransaction(std::uint32_t parameterId) const;

    const CCommandSelector& m_selector;
    const CCommandAssembler& m_assembler;
    Platform::CriticalSection m_lock; // guards the set
    std::set<std::uint32_t> m_pending;
};
