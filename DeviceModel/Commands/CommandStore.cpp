/*
 * Keeps the commands by id and enters their names in the name lookup, where their ids are shifted
 * to stay apart from others.
 */
#include "DeviceModel/Commands/CommandStore.h"

#include "DeviceModel/Common/CommonServices.h"

namespace {

// Names of commands stand in the name lookup behind those of parameters and methods.
constexpr std::int32_t FirstLookupId = 30000;

}

void CCommandStore::AddCommand(std::shared_ptr<const CCommand> command, std::int32_t commandId)
{
    // Must precede the move below, which empties the pointer.
    AddName(*command, commandId);
    m_commands.Change().emplace(commandId, std::move(command));
}

void CCommandStore::ShareCommands(const CCommands& commands)
{
    // The shared map brings only the commands; the names must still enter this device model's own
    // lookup.
    for (const auto& [commandId, command] : *commands)
        AddName(*command, commandId);
    m_commands = commands;
}

// Command 5 is entered as 30005, while ids from 29999 on stay unchanged. A name that is already
// known is not entered again.
void CCommandStore::AddName(const CCommand& command, std::int32_t commandId)
{
    INameLookup& names = m_commonServices.GetLookupService();
    if (!names.HasName(command.GetName()))
        names.AddNameForID(commandId >= FirstLookupId - 1 ? commandId : commandId + FirstLookupId, command.GetName());
}

const CCommand* CCommandStore::FindCommand(std::int32_t commandId) const
{
    const auto found = m_commands->find(commandId);
    return found != m_commands->end() ? found->second.get() : nullptr;
}
