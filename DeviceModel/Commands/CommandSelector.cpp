/*
 * Maps parameters to the commands that carry them, with a separate map for reading and for
 * writing. Find answers a missing entry with null, while GetCommandIdentifierForParameter treats
 * it as a failure; whoever can do without a command asks HasReadCommand or HasWriteCommand first.
 */
#include "DeviceModel/Commands/CommandSelector.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DeviceModel/Common/CommonServices.h"
#include "Platform/Text/Format.h"

// An existing entry stays: after command 3, adding command 5 for the same parameter and direction
// changes nothing. Entries refer to transaction 0.
void CParameterCommands::Add(std::uint32_t parameterId, std::int32_t commandId, bool writes)
{
    (writes ? m_writeCommands : m_readCommands).try_emplace(parameterId, CCommandIdentifier { commandId, 0 });
}

const CCommandIdentifier* CParameterCommands::Find(std::uint32_t parameterId, bool writes) const
{
    const Commands& commands = writes ? m_writeCommands : m_readCommands;
    const auto found = commands.find(parameterId);
    return found != commands.end() ? &found->second : nullptr;
}

CCommandIdentifier CCommandSelector::GetCommandIdentifierForParameter(std::uint32_t parameterId, bool writes) const
{
    // Returned as a copy, since the pointer leads into a map that may be changed or replaced.
    if (const CCommandIdentifier* found = Find(parameterId, writes))
        return *found;
    const OLECHAR* format
        = writes ? u"No command to write parameter with ID %d" : u"No command to read parameter with ID %d";
    m_commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, FormatText(format, parameterId), {});
    throw CBaseException(HERE,
        GetLanguageText(writes ? u"COMMAND_SELECTOR_NO_COMMAND_WRITE" : u"COMMAND_SELECTOR_NO_COMMAND_READ"),
        _bstr_t());
}
