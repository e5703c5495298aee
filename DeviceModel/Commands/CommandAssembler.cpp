/*
 * Connects the command store with the two converters: a command's id and transaction number are
 * resolved to a transaction, whose request or reply items then go to the matching converter.
 */
#include "DeviceModel/Commands/CommandAssembler.h"

#include "DeviceModel/Parameters/BinaryBuffer.h"

const CTransaction* CCommandAssembler::FindTransaction(const CCommandIdentifier& command) const
{
    // Two steps may fail, the id and then the number; both end in null.
    const CCommand* found = m_store.FindCommand(command.commandId);
    return found != nullptr ? found->GetTransaction(command.transaction) : nullptr;
}

_bstr_t CCommandAssembler::AssembleWriteData(const CCommandIdentifier& command, const IVirtualMemory& values) const
{
    const CTransaction* transaction = FindTransaction(command);
    if (transaction == nullptr || transaction->requestItems.empty())
        return {};
    CBinaryBuffer buffer;
    m_assembler.AssembleItems(transaction->requestItems, values, buffer);
    return buffer.ToText();
}

void CCommandAssembler::DisassembleReadData(const CCommandIdentifier& command, const _bstr_t& response) const
{
    const CTransaction* transaction = FindTransaction(command);
    // Without reply items the response is not even parsed, so its text cannot cause a failure
    // here.
    if (transaction != nullptr && !transaction->replyItems.empty())
        m_disassembler.DisassembleItems(transaction->replyItems, response);
}
