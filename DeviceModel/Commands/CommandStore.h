#pragma once

#include "DeviceModel/Commands/Command.h"

#include <map>
#include <memory>

class ICommonServices;

// The bus commands of the device by their ids, owned. Filled while the device model is set up, then only read.
class CCommandStore {
public:
    explicit CCommandStore(ICommonServices& commonServices)
        : m_commonServices(commonServices)
    {
    }

    // Also registers the command's name. The first command of an id stays.
    void AddCommand(std::unique_ptr<CCommand> command, std::int32_t commandId);
    // Null when there is none.
    CCommand* FindCommand(std::int32_t commandId) const;
    void DeleteCommand(std::int32_t commandId) { m_commands.erase(commandId); }

private:
    std::map<std::int32_t, std::unique_ptr<CCommand>> m_commands;
    ICommonServices& m_commonServices;
};
