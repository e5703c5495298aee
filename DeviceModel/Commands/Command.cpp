/*
 * Looks up and fills the transactions of a command; AddTransaction must come first, as adding an
 * item to a missing one throws std::out_of_range.
 */
#include "DeviceModel/Commands/Command.h"

const CTransaction* CCommand::GetTransaction(std::int32_t number) const
{
    // Points into the vector, so a later AddTransaction can invalidate it.
    return number >= 0 && std::size_t(number) < m_transactions.size() ? &m_transactions[std::size_t(number)] : nullptr;
}

void CCommand::AddWriteItem(const CTransactionItem& item, std::size_t transaction)
{
    m_transactions.at(transaction).requestItems.push_back(item);
}

void CCommand::AddReadItem(const CTransactionItem& item, std::size_t transaction)
{
    m_transactions.at(transaction).replyItems.push_back(item);
}
