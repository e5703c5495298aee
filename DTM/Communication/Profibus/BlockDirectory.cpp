#include "DTM/Communication/Profibus/BlockDirectory.h"

#include "DTM/Communication/Profibus/DPV1AccessSynchron.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Text/Conversions.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

constexpr std::uint8_t DirectorySlot = 1;
constexpr std::uint8_t HighestAddress = 254; // of a slot, and of an index within it
constexpr std::size_t EntrySize = 4;

// The words of the directory's header that matter here.
enum EHeaderWord : std::size_t { ObjectCount = 2, EntryCount = 3, FirstListEntry = 4, HeaderWords = 6 };

[[noreturn]] void ThrowInvalidIndex(const SourceLocation& here, std::size_t index)
{
    throw CBaseException(here, ErrorCode::InvalidIndex, CConversions::ToString(static_cast<std::uint32_t>(index)));
}

std::uint16_t GetWord(const Bytes& bytes, std::size_t position)
{
    return static_cast<std::uint16_t>(bytes[position] << 8 | bytes[position + 1]);
}

}

CBlockDirectory::CBlockDirectory(CDPV1AccessSynchron& access)
{
    const Bytes header = CConversions::to_byte_array(access.Read(DirectorySlot, 0));
    if (header.size() < 2 * HeaderWords)
        ThrowInvalidIndex(HERE, header.size());
    const std::uint16_t objectCount = GetWord(header, 2 * ObjectCount);
    if (objectCount > HighestAddress)
        ThrowInvalidIndex(HERE, objectCount);
    // The entries may lie across the objects.
    Bytes objects = CConversions::to_byte_array(access.Read(DirectorySlot, 1));
    for (std::uint32_t index = 2; index <= objectCount; ++index) {
        const Bytes object = CConversions::to_byte_array(access.Read(DirectorySlot, static_cast<std::uint8_t>(index)));
        objects.insert(objects.end(), object.begin(), object.end());
    }
    const std::size_t entryCount = GetWord(header, 2 * EntryCount);
    if (objects.size() < EntrySize * entryCount)
        ThrowInvalidIndex(HERE, objects.size());
    for (std::size_t position = 0; position < EntrySize * entryCount; position += EntrySize)
        m_entries.push_back({ objects[position], objects[position + 1], GetWord(objects, position + 2) });
    m_firstList = GetWord(header, 2 * FirstListEntry);
    GetEntry(m_firstList);
}

const CBlockDirectory::SEntry& CBlockDirectory::GetEntry(std::uint32_t number) const
{
    if (number == 0 || number > m_entries.size())
        ThrowInvalidIndex(HERE, number);
    return m_entries[number - 1];
}

SProfibusAddress CBlockDirectory::FindBlock(EPABlockType type, std::uint8_t number) const
{
    if (type < EPABlockType::PhysicalBlock || type > EPABlockType::FunctionBlock)
        throw CBaseException(HERE, _bstr_t(u"Unknown Block Type."), {});
    const SEntry& list = GetEntry(m_firstList + static_cast<std::uint32_t>(type));
    if (number > list.count)
        throw CBaseException(HERE, _bstr_t(u"Cannot find block location of device."), {});
    const SEntry& block = GetEntry(list.second + (number > 0 ? number - 1u : 0u));
    if (block.first > HighestAddress || block.second > HighestAddress)
        ThrowInvalidIndex(HERE, block.second);
    return { block.first, block.second };
}
