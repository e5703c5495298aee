#pragma once

#include "DeviceModel/Commands/Command.h"
#include "DeviceModel/Parameters/Types/SharedUntilChanged.h"

#include <unordered_map>

class ICommonServices;

// The commands by the parameters that they carry.
class CParameterCommands {
public:
    // The first command of a parameter and a direction is the one that counts.
    void Add(std::uint32_t parameterId, std::int32_t commandId, bool writes);
    // Null when there is none.
    const CCommandIdentifier* Find(std::uint32_t parameterId, bool writes) const;

private:
    using Commands = std::unordered_map<std::uint32_t, CCommandIdentifier>;

    Commands m_readCommands;
    Commands m_writeCommands;
};

// Knows which command reads a parameter and which one writes it. Filled while the device model is set up.
class CCommandSelector {
public:
    explicit CCommandSelector(ICommonServices& commonServices)
        : m_commonServices(commonServices)
    {
    }

    // See CParameterCommands.
    void AddParameterCommand(std::uint32_t parameterId, std::int32_t commandId, bool writes)
    {
        m_commands.Change().Add(parameterId, commandId, writes);
    }
    // For the commands of a device type, which all its device models share. Replaces what was added before.
    void ShareCommands(const CSharedUntilChanged<CParameterCommands>& commands) { m_commands = commands; }
    // Logged and thrown when there is none.
    CCommandIdentifier GetCommandIdentifierForParameter(std::uint32_t parameterId, bool writes) const;
    bool HasReadCommand(std::uint32_t parameterId) const { return Find(parameterId, false) != nullptr; }
    bool HasWriteCommand(std::uint32_t parameterId) const { return Find(parameterId, true) != nullptr; }

private:
    const CCommandIdentifier* Find(std::uint32_t parameterId, bool writes) const
    {
        return m_commands->Find(parameterId, writes);
    }

    CSharedUntilChanged<CParameterCommands> m_commands;
    ICommonServices& m_commonServices;
};
