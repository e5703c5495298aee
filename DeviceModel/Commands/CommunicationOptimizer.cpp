/*
 * Tracks which parameters are still expected from the device. IsReadNeeded marks everything that a
 * command's reply brings, and the marks go one by one as values arrive, or together through
 * InvalidateCommand and Clear. Commands are looked up before the lock is taken, as it guards only
 * the set of marks.
 */
#include "DeviceModel/Commands/CommunicationOptimizer.h"

#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Commands/CommandAssembler.h"
#include "DeviceModel/Commands/CommandSelector.h"
#include "DeviceModel/Commands/CommandStore.h"

#include <algorithm>
#include <iterator>

const CTransaction* CCommunicationOptimizer::FindReadTransaction(std::uint32_t parameterId) const
{
    if (!m_selector.HasReadCommand(parameterId))
        return nullptr;
    // Would log and throw for a parameter without a read command, hence the check before it.
    const CCommandIdentifier identifier = m_selector.GetCommandIdentifierForParameter(parameterId, false);
    const CCommand* command = m_assembler.GetCommandStore().FindCommand(identifier.commandId);
    return command != nullptr ? command->GetTransaction(identifier.transaction) : nullptr;
}

bool CCommunicationOptimizer::IsReadNeeded(std::uint32_t parameterId)
{
    const CTransaction* transaction = FindReadTransaction(parameterId);
    if (transaction == nullptr)
        return false;
    const CAutoLock lock(m_lock);
    bool isNeeded = false;
    // Has to visit every item even after finding a new one. If 1 and 2 are pending and the command
    // brings 1, 2 and 3, then 3 is added and the answer is true.
    for (const CTransactionItem& item : transaction->replyItems)
        isNeeded |= m_pending.insert(item.parameterId).second;
    return isNeeded;
}

std::vector<std::uint32_t> CCommunicationOptimizer::SelectReads(const std::vector<std::uint32_t>& parameterIds) const
{
    std::vector<std::uint32_t> selected;
    // Starts with an empty set of its own. If 10 and 11 come with one command and 12 with another,
    // 10 and 12 are selected; parameters without a read command drop out.
    CCommunicationOptimizer covered(m_selector, m_assembler);
    std::ranges::copy_if(parameterIds, std::back_inserter(selected),
        [&](std::uint32_t parameterId) { return covered.IsReadNeeded(parameterId); });
    return selected;
}

void CCommunicationOptimizer::InsertParameter(std::uint32_t parameterId)
{
    const CAutoLock lock(m_lock);
    m_pending.insert(parameterId);
}

// Leaves the command's other parameters pending, yet one erased mark is enough for IsReadNeeded to
// ask for the command again.
void CCommunicationOptimizer::EraseParameter(std::uint32_t parameterId)
{
    const CAutoLock lock(m_lock);
    m_pending.erase(parameterId);
}

void CCommunicationOptimizer::Clear()
{
    const CAutoLock lock(m_lock);
    m_pending.clear();
}

void CCommunicationOptimizer::InvalidateCommand(std::uint32_t parameterId)
{
    const CTransaction* transaction = FindReadTransaction(parameterId);
    if (transaction == nullptr)
        return;
    const CAutoLock lock(m_lock);
    for (const CTransactionItem& item : transaction->replyItems)
        m_pending.erase(item.parameterId);
}
