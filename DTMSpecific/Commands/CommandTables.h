#pragma once

#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"
#include "DeviceModel/Commands/Command.h"

#include <initializer_list>
#include <span>

// A parameter in the bytes of a command.
struct SCommandItem : CTransactionItem {
    constexpr SCommandItem(std::uint32_t wholeParameterId)
        : CTransactionItem { wholeParameterId }
    {
    }
    constexpr SCommandItem(std::uint32_t partParameterId, std::uint32_t bits)
        : CTransactionItem { partParameterId, bits, 1 }
    {
    }
};

// One place of a block, with the commands that read and write it.
struct SPlace {
    std::uint8_t index = 0; // from the start of the block
    const OLECHAR* name = nullptr; // behind "read_" and "write_"
    std::int32_t read = 0; // command ids; 0 without such a command
    std::int32_t write = 0;
    std::int32_t set = 0; // a write command that is named "set_"
    const OLECHAR* writeName = nullptr; // where it has another name
    std::initializer_list<SCommandItem> items = {}; // in the order of their bytes
};

struct SBlockRow {
    std::uint32_t blockId;
    EPABlockType type;
    std::uint8_t number; // counts the blocks of one type
    std::span<const SPlace> places;
};

// Everything that the device lets a DTM read or write, but the points of the characteristic table.
std::span<const SBlockRow> GetBlockTable();

constexpr std::uint32_t FirstTransducerBlockId = 40001;
