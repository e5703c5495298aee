#include "DeviceModel/Commands/CommandStore.h"

#include "DeviceModel/Common/CommonServices.h"

namespace {

// Names of commands stand in the name lookup behind those of parameters and methods.
constexpr std::int32_t FirstLookupId = 30000;

}

void CCommandStore::AddCommand(std::unique_ptr<CCommand> command, std::int32_t commandId)
{
    const _bstr_t name = command->GetName();
    m_commands.emplace(commandId, std::move(command));
    INameLookup& names = m_commonServices.GetLookupService();
    if (!names.HasName(name))
        names.AddNameForID(commandId >= FirstLookupId - 1 ? commandId : commandId + FirstLookupId, name);
}

CCommand* CCommandStore::FindCommand(std::int32_t commandId) const
{
    const auto found = m_commands.find(commandId);
    return found != m_commands.end() ? found->second.get() : nullptr;
}
