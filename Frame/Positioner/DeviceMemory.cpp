#include "Frame/Positioner/DeviceMemory.h"

#include <bit>
#include <string_view>

namespace {

constexpr std::uint8_t DirectorySlot = 1;
constexpr std::uint8_t Automatic = 8; // the mode of a block

struct SBlock {
    std::uint8_t type; // 0 physical, 1 transducer, 2 function; in this order, as the directory lists them
    std::uint8_t slot;
    std::uint8_t start;
    std::uint8_t parameterCount;
};
constexpr SBlock Blocks[] = {
    { 0, 1, 16, 25 },
    { 1, 2, 16, 215 },
    { 1, 3, 16, 63 },
    { 1, 3, 100, 23 },
    { 2, 4, 16, 39 },
    { 2, 4, 60, 35 },
    { 2, 4, 100, 35 },
};
constexpr std::size_t TypeCount = 3;

// Numbers travel with their highest byte first.
template <class Number> void Append(Bytes& bytes, Number value)
{
    for (int shift = 8 * (sizeof(Number) - 1); shift >= 0; shift -= 8)
        bytes.push_back(static_cast<std::uint8_t>(value >> shift));
}
template <class... Numbers> Bytes Join(Numbers... values)
{
    Bytes bytes;
    (Append(bytes, values), ...);
    return bytes;
}
Bytes FromText(std::string_view text, std::size_t length)
{
    Bytes bytes(text.begin(), text.end());
    bytes.resize(length, ' ');
    return bytes;
}
Bytes FromFloat(float value) { return Join(std::bit_cast<std::uint32_t>(value)); }
Bytes WithStatus(float value)
{
    Bytes bytes = FromFloat(value);
    bytes.push_back(0x80); // good
    return bytes;
}

}

CDeviceMemory::CDeviceMemory(const char* deviceType)
{
    constexpr auto Word = [](std::size_t value) { return static_cast<std::uint16_t>(value); };
    // The directory: first where the list of each type begins and how long it is, then the lists.
    Bytes types;
    Bytes lists;
    for (std::size_t type = 0; type < TypeCount; ++type) {
        const std::size_t firstEntry = TypeCount + lists.size() / 4 + 1;
        std::uint16_t count = 0;
        for (const SBlock& block : Blocks) {
            if (block.type != type)
                continue;
            ++count;
            for (const std::uint8_t byte : Join(block.slot, block.start, Word(block.parameterCount)))
                lists.push_back(byte);
        }
        for (const std::uint8_t byte : Join(std::uint8_t { 2 }, static_cast<std::uint8_t>(firstEntry), count))
            types.push_back(byte);
    }
    Set(DirectorySlot, 0,
        Join(Word(0), Word(1), Word(2), Word(TypeCount + std::size(Blocks)), Word(1), Word(TypeCount)));
    Set(DirectorySlot, 1, types);
    Set(DirectorySlot, 2, lists);

    // What every block begins with.
    for (const auto& [type, slot, start, parameterCount] : Blocks) {
        const auto set = [&, slot = slot, start = start](std::uint8_t index, const Bytes& record, bool isWritable) {
            Set(slot, static_cast<std::uint8_t>(start + index), record, isWritable);
        };
        constexpr std::uint16_t Profile = 16385;
        constexpr std::uint16_t ProfileRevision = 768;
        constexpr std::uint8_t BlockObjects[] = { 1, 3, 2 };
        set(0,
            Join(std::uint8_t { 0 }, BlockObjects[type], std::uint8_t { 2 }, std::uint8_t { 250 }, std::uint32_t { 0 },
                Word(0), Profile, ProfileRevision, std::uint8_t { 0 }, Word(parameterCount), Word(0),
                std::uint8_t { 1 }),
            false);
        set(1, Join(Word(0)), false); // revision of the static data
        set(2, FromText({}, 32), true); // tag
        set(3, Join(Word(0)), true); // strategy
        set(4, { 0 }, true); // alert key
        set(5, { Automatic }, true); // target mode
        set(6, { Automatic, Automatic, Automatic }, false); // actual, permitted and normal mode
        set(7, Bytes(8), false); // alarms
    }

    const struct {
        const SBlock& block;
        std::uint8_t index;
        Bytes record;
        bool isWritable;
    } records[] = {
        { Blocks[0], 8, FromText("1.0", 16), false }, // software revision
        { Blocks[0], 9, FromText("1.0", 16), false }, // hardware revision
        { Blocks[0], 10, Join(Word(155)), false }, // manufacturer
        { Blocks[0], 11, FromText(deviceType, 16), false },
        { Blocks[0], 12, FromText("0000000001", 16), false }, // serial number
        { Blocks[0], 13, Bytes(4), false }, // diagnosis
        { Blocks[0], 15, Bytes(4), false }, // mask of the diagnosis
        { Blocks[0], 18, Join(Word(2457)), true }, // write locking: off
        { Blocks[0], 19, Join(Word(0)), true }, // factory reset
        { Blocks[0], 20, FromText({}, 32), true }, // descriptor
        { Blocks[0], 21, FromText({}, 32), true }, // message
        { Blocks[0], 22, FromText("2026-01-01", 16), true }, // installation date
        { Blocks[0], 24, { 0 }, true }, // selected identity number
        { Blocks[1], 22, FromFloat(0.5F), true }, // dead band, in percent
        { Blocks[1], 57, WithStatus(50), false }, // positioning value, in percent
        { Blocks[1], 58, WithStatus(50), false }, // feedback value, in percent
    };
    for (const auto& [block, index, record, isWritable] : records)
        Set(block.slot, static_cast<std::uint8_t>(block.start + index), record, isWritable);
}

EDpv1Error CDeviceMemory::Read(std::uint8_t slot, std::uint8_t index, Bytes& record) const
{
    const auto found = m_records.find({ slot, index });
    if (found == m_records.end()) {
        const auto inSlot = m_records.lower_bound({ slot, 0 });
        return inSlot != m_records.end() && inSlot->first.first == slot ? EDpv1Error::InvalidIndex
                                                                        : EDpv1Error::InvalidSlot;
    }
    record = found->second.bytes;
    return EDpv1Error::None;
}

EDpv1Error CDeviceMemory::Write(std::uint8_t slot, std::uint8_t index, const Bytes& record)
{
    Bytes present;
    if (const EDpv1Error error = Read(slot, index, present); error != EDpv1Error::None)
        return error;
    SRecord& target = m_records.at({ slot, index });
    if (!target.isWritable)
        return EDpv1Error::AccessDenied;
    if (record.size() != present.size())
        return EDpv1Error::WrongLength;
    target.bytes = record;
    return EDpv1Error::None;
}

void CDeviceMemory::Set(std::uint8_t slot, std::uint8_t index, const Bytes& record, bool isWritable)
{
    m_records.insert_or_assign({ slot, index }, SRecord { record, isWritable });
}
