#include "Frame/Positioner/DeviceMemory.h"

#include <algorithm>
#include <string>

namespace {

constexpr std::uint8_t DirectorySlot = 1;

// In this order, as the directory lists them.
constexpr struct SBlock {
    std::uint8_t type; // 0 physical, 1 transducer, 2 function
    std::uint8_t slot;
    std::uint8_t start;
    std::uint8_t parameterCount;
    std::uint8_t parentClass;
    std::uint8_t blockClass;
    std::uint8_t permittedModes;
} Blocks[] = {
    { 0, 1, 16, 25, 2, 250, 8 },
    { 1, 2, 16, 215, 5, 2, 136 },
    { 1, 3, 16, 63, 240, 2, 136 },
    { 1, 3, 100, 23, 240, 3, 136 },
    { 2, 4, 16, 39, 2, 1, 186 },
    { 2, 4, 60, 35, 1, 1, 152 },
    { 2, 4, 100, 35, 1, 1, 152 },
};
constexpr std::size_t TypeCount = 3;

void Append(std::string& fields, char kind, std::size_t value)
{
    fields += (fields.empty() ? "" : " ") + (kind + std::to_string(value));
}

}

CDeviceMemory::CDeviceMemory(const char* deviceType)
{
    AddDirectory();
    for (std::size_t block = 0; block < std::size(Blocks); ++block)
        AddBlock(static_cast<EDeviceBlock>(block));
    for (const SDeviceRecord& row : DeviceRecords) {
        m_records[Locate(row.block, row.index)]
            = { EncodeRecord(row.value), row.access != ERecordAccess::Write, row.access != ERecordAccess::Read };
    }
    m_records[Locate(EDeviceBlock::Physical, 11)].bytes = EncodeRecord("s16 " + std::string(deviceType));
}

// First where the list of each type begins and how long it is, then the lists.
void CDeviceMemory::AddDirectory()
{
    std::string types;
    std::string lists;
    std::size_t entry = TypeCount + 1;
    for (std::size_t type = 0; type < TypeCount; ++type) {
        const auto count = std::ranges::count(Blocks, type, &SBlock::type);
        Append(types, 'b', 2);
        Append(types, 'b', entry);
        Append(types, 'w', static_cast<std::size_t>(count));
        entry += static_cast<std::size_t>(count);
    }
    for (const SBlock& block : Blocks) {
        Append(lists, 'b', block.slot);
        Append(lists, 'b', block.start);
        Append(lists, 'w', block.parameterCount);
    }
    std::string header = "w0 w1 w2";
    for (const std::size_t value : { TypeCount + std::size(Blocks), std::size_t { 1 }, TypeCount })
        Append(header, 'w', value);
    Set(DirectorySlot, 0, EncodeRecord(header));
    Set(DirectorySlot, 1, EncodeRecord(types));
    Set(DirectorySlot, 2, EncodeRecord(lists));
}

// What every block begins with.
void CDeviceMemory::AddBlock(EDeviceBlock block)
{
    const auto& [type, slot, start, parameterCount, parentClass, blockClass, permittedModes]
        = Blocks[static_cast<std::size_t>(block)];
    constexpr std::uint8_t BlockObjects[] = { 1, 3, 2 };
    std::string object = "b0";
    Append(object, 'b', BlockObjects[type]);
    Append(object, 'b', parentClass);
    Append(object, 'b', blockClass);
    object += " d0 w0 w16385 w768 b0"; // profile and its revision
    Append(object, 'w', parameterCount);
    object += " w0 b1";

    const struct {
        std::string value;
        bool isWritable;
    } records[] = {
        { object, false }, { "w0", false }, // revision of the static data
        { "s32", true }, // tag
        { "w0", true }, // strategy
        { "b0", true }, // alert key
        { "b8", true }, // target mode: automatic
        { "b8 b" + std::to_string(permittedModes) + " b8", false }, // actual, permitted and normal mode
        { "w0 w0 w0 w0", false }, // alarms
    };
    std::uint8_t index = start;
    for (const auto& [value, isWritable] : records)
        Set(slot, index++, EncodeRecord(value), isWritable);
}

CDeviceMemory::Address CDeviceMemory::Locate(EDeviceBlock block, std::uint8_t index)
{
    const SBlock& place = Blocks[static_cast<std::size_t>(block)];
    return { place.slot, static_cast<std::uint8_t>(place.start + index) };
}

EDpv1Error CDeviceMemory::Read(std::uint8_t slot, std::uint8_t index, Bytes& record) const
{
    const auto found = m_records.find({ slot, index });
    if (found == m_records.end()) {
        const auto inSlot = m_records.lower_bound({ slot, 0 });
        return inSlot != m_records.end() && inSlot->first.first == slot ? EDpv1Error::InvalidIndex
                                                                        : EDpv1Error::InvalidSlot;
    }
    if (!found->second.isReadable)
        return EDpv1Error::AccessDenied;
    record = found->second.bytes;
    return EDpv1Error::None;
}

EDpv1Error CDeviceMemory::Write(std::uint8_t slot, std::uint8_t index, const Bytes& record)
{
    const auto found = m_records.find({ slot, index });
    if (found == m_records.end()) {
        Bytes none;
        return Read(slot, index, none);
    }
    if (!found->second.isWritable)
        return EDpv1Error::AccessDenied;
    if (record.size() != found->second.bytes.size())
        return EDpv1Error::WrongLength;
    found->second.bytes = record;
    return EDpv1Error::None;
}

void CDeviceMemory::Set(std::uint8_t slot, std::uint8_t index, const Bytes& record, bool isWritable)
{
    m_records.insert_or_assign({ slot, index }, SRecord { record, true, isWritable });
}

double GetPressureUnit(const CDeviceMemory& memory)
{
    constexpr double Units[] = { 6.894757, 1, 100 }; // psi, kPa and bar
    const std::size_t unit = memory.Get<std::uint8_t>({ EDeviceBlock::Positioner, 182, 12 });
    return Units[std::min(unit, std::size(Units) - 1)];
}
