#pragma once

#include "DTM/Communication/Profibus/BlockDirectory.h"

#include <map>

// One PA block of the device. Only the device's own directory tells where it lies.
struct CProfibusBlock {
    EPABlockType type = EPABlockType::PhysicalBlock;
    std::uint8_t number = 1; // counts the blocks of one type
};

// The PA blocks of the device by their ids.
class CProfibusBlockStore {
public:
    // The first block of an id stays.
    void AddBlock(const CProfibusBlock& block, std::uint32_t blockId) { m_blocks.emplace(blockId, block); }
    // Null when there is none.
    const CProfibusBlock* FindBlock(std::uint32_t blockId) const
    {
        const auto found = m_blocks.find(blockId);
        return found != m_blocks.end() ? &found->second : nullptr;
    }

private:
    std::map<std::uint32_t, CProfibusBlock> m_blocks;
};
