#pragma once

#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"

#include <map>
#include <optional>

struct SProfibusAddress {
    std::uint8_t slot = 0;
    std::uint8_t index = 0;
};

// One PA block of the device. Only the device's own directory tells where it starts.
struct CProfibusBlock {
    EPABlockType type = EPABlockType::PhysicalBlock;
    std::uint8_t number = 1; // counts the blocks of one type
    std::optional<SProfibusAddress> start {}; // unknown until the block is first used
};

// The PA blocks of the device by their ids.
class CProfibusBlockStore {
public:
    // The first block of an id stays.
    void AddBlock(const CProfibusBlock& block, std::uint32_t blockId) { m_blocks.emplace(blockId, block); }
    // Null when there is none.
    CProfibusBlock* FindBlock(std::uint32_t blockId)
    {
        const auto found = m_blocks.find(blockId);
        return found != m_blocks.end() ? &found->second : nullptr;
    }

private:
    std::map<std::uint32_t, CProfibusBlock> m_blocks;
};
