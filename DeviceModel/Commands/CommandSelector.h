#pragma once

#include "DeviceModel/Commands/Command.h"

#include <unordered_map>

class ICommonServices;

// Knows which command reads a parameter and which one writes it. Filled while the device model is set up.
class CCommandSelector {
public:
    explicit CCommandSelector(ICommonServices& commonServices)
        : m_commonServices(commonServices)
    {
    }

    // The first command of a parameter and a direction is the one that counts.
    void AddParameterCommand(std::uint32_t parameterId, std::int32_t commandId, bool writes);
    // Logged and thrown when there is none.
    CCommandIdentifier GetCommandIdentifierForParameter(std::uint32_t parameterId, bool writes) const;
    bool HasReadCommand(std::uint32_t parameterId) const { return m_readCommands.contains(parameterId); }
    bool HasWriteCommand(std::uint32_t parameterId) const { return m_writeCommands.contains(parameterId); }

private:
    using Commands = std::unordered_map<std::uint32_t, CCommandIdentifier>;

    Commands m_readCommands;
    Commands m_writeCommands;
    ICommonServices& m_commonServices;
};
