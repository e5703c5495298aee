#pragma once

#include <cstdint>
#include <vector>

class CDPV1AccessSynchron;

// The kinds of block, as the device's directory counts them.
enum class EPABlockType : std::int32_t { PhysicalBlock = 0, TransducerBlock = 1, FunctionBlock = 2 };

struct SProfibusAddress {
    std::uint8_t slot = 0;
    std::uint8_t index = 0;
};

// Where a PROFIBUS PA device keeps its blocks, as it tells itself.
class CBlockDirectory {
public:
    // Reads the whole directory. One that is damaged or incomplete is thrown: an address from it could be that of
    // another record.
    explicit CBlockDirectory(CDPV1AccessSynchron& access);

    // The start of a block. The first one of a type has the number 1.
    SProfibusAddress FindBlock(EPABlockType type, std::uint8_t number) const;

private:
    struct SEntry {
        std::uint8_t first;
        std::uint8_t second;
        std::uint16_t count;
    };

    // Numbered from 1.
    const SEntry& GetEntry(std::uint32_t number) const;

    std::vector<SEntry> m_entries;
    std::uint32_t m_firstList = 0; // the entry of the physical blocks' list; those of the other types follow
};
