#pragma once

#include "DeviceModel/Commands/Command.h"
#include "DeviceModel/Parameters/Types/SharedUntilChanged.h"

#include <map>
#include <memory>

class ICommonServices;

using CCommands = CSharedUntilChanged<std::map<std::int32_t, std::shared_ptr<const CCommand>>>;

// The bus commands of the device by their ids, owned. Filled while the device model is set up, then only read.
class CCommandStore {
public:
    explicit CCommandStore(ICommonServices& commonServices)
        : m_commonServices(commonServices)
    {
    }

    // Also registers the command's name. The first command of an id stays.
    void AddCommand(std::shared_ptr<const CCommand> command, std::int32_t commandId);
    // The same for the commands of a device type, which all its device models share. Replaces what was added before.
    void ShareCommands(const CCommands& commands);
    // Null when there is none.
    const CCommand* FindCommand(std::int32_t commandId) const;
    void DeleteCommand(std::int32_t commandId) { m_commands.Change().erase(commandId); }

private:
    void AddName(const CCommand& command, std::int32_t commandId);

    CCommands m_commands;
    ICommonServices& m_commonServices;
};
