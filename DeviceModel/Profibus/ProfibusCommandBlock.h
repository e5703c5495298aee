#pragma once

#include "DeviceModel/Commands/Command.h"

// A command that reads or writes one place of a PA block. It has one transaction, number 0.
class CProfibusCommandBlock final : public CCommand {
public:
    // The index counts from the start of the block.
    CProfibusCommandBlock(
        std::int32_t commandId, const _bstr_t& name, std::uint32_t blockId, std::uint8_t relativeIndex, bool isWrite)
        : CCommand(name)
        , m_commandId(commandId)
        , m_blockId(blockId)
        , m_relativeIndex(relativeIndex)
        , m_isWrite(isWrite)
    {
        AddTransaction();
    }

    std::int32_t GetCommandId() const { return m_commandId; }
    std::uint32_t GetBlockId() const { return m_blockId; }
    std::uint8_t GetRelativeIndex() const { return m_relativeIndex; }
    bool IsWriteCommand() const { return m_isWrite; }

private:
    std::int32_t m_commandId;
    std::uint32_t m_blockId;
    std::uint8_t m_relativeIndex;
    bool m_isWrite;
};
