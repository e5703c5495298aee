#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"

#include "DTM/Communication/Profibus/DPV1AccessSynchron.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"

namespace {

constexpr std::int32_t QuickTimeout = 5000; // milliseconds
constexpr std::uint8_t DirectorySlot = 1;

// The words of the directory's header that matter here.
enum EHeaderWord : std::uint32_t { ObjectCount = 2, FirstBlockListEntry = 4, HeaderWords = 6 };

// The directory is a row of entries of four bytes, numbered from 1; whatever lies beyond it throws 513.
std::uint8_t GetEntryByte(const _bstr_t& directory, std::uint32_t entry, std::uint32_t offset)
{
    if (entry == 0)
        throw CBaseException(HERE, ErrorCode::InvalidIndex, {});
    return CProfibusPAUtilities::GetByteFromBinHexString(directory, 4 * (entry - 1) + offset);
}

std::uint8_t GetDigit(OLECHAR character)
{
    if (character >= u'0' && character <= u'9')
        return static_cast<std::uint8_t>(character - u'0');
    const int letter = (character | 0x20) - u'a';
    return letter >= 0 && letter < 6 ? static_cast<std::uint8_t>(10 + letter) : 0;
}

}

CDPV1AccessSynchron& CProfibusPAUtilities::GetAccess(const SourceLocation& here) const
{
    if (m_access == nullptr)
        throw CBaseException(here, ErrorCode::NotInitialized, {});
    return *m_access;
}

void CProfibusPAUtilities::SetBusAddress(std::uint8_t busAddress)
{
    GetAccess(HERE).SetConnectionParameters(busAddress, 0, {});
    m_isBusAddressSet = true;
}

bool CProfibusPAUtilities::IsConnected() const { return m_access != nullptr && m_access->IsConnected(); }

void CProfibusPAUtilities::QuickConnect()
{
    CDPV1AccessSynchron& access = GetAccess(HERE);
    if (!m_isBusAddressSet)
        throw CBaseException(HERE, ErrorCode::NotInitialized, {});
    access.SetTimeouts(QuickTimeout, QuickTimeout, QuickTimeout);
    // A connection that does not end in order may be dead: it must not stand in the way of the new one.
    if (access.IsConnected() && CaptureFailure({}, [&] { access.Disconnect(); }).HasError())
        access.Abort();
    access.Connect();
}

_bstr_t CProfibusPAUtilities::ReadFromDevice(std::uint8_t slot, std::uint8_t index)
{
    return RethrowFrom(HERE, [&] { return GetAccess(HERE).Read(slot, index); });
}

void CProfibusPAUtilities::WriteToDevice(std::uint8_t slot, std::uint8_t index, const _bstr_t& data)
{
    RethrowFrom(HERE, [&] { GetAccess(HERE).Write(slot, index, data); });
}

void CProfibusPAUtilities::GetBlockAddressFromBlockTypeAndNumber(
    EPABlockType type, std::uint8_t number, std::uint8_t& slot, std::uint8_t& startIndex)
{
    RethrowFrom(HERE, [&] {
        const _bstr_t header = GetAccess(HERE).Read(DirectorySlot, 0);
        GetWordFromBinHexString(header, HeaderWords - 1, true); // a header must be whole
        const _bstr_t directory = ReadDirectory(GetWordFromBinHexString(header, ObjectCount, true));

        if (type < EPABlockType::PhysicalBlock || type > EPABlockType::FunctionBlock)
            throw CBaseException(HERE, _bstr_t(u"Unknown Block Type."), {});
        // One entry for each type: where its blocks are listed, and how many there are.
        const std::uint32_t listEntry
            = GetWordFromBinHexString(header, FirstBlockListEntry, true) + static_cast<std::uint32_t>(type);
        const std::uint8_t firstBlockEntry = GetEntryByte(directory, listEntry, 1);
        const std::uint32_t blockCount
            = GetEntryByte(directory, listEntry, 2) * 256u + GetEntryByte(directory, listEntry, 3);
        if (number > blockCount)
            throw CBaseException(HERE, _bstr_t(u"Cannot find block location of device."), {});

        // Entry numbers of blocks have eight bits; no number means the first block.
        const auto blockEntry = static_cast<std::uint8_t>(firstBlockEntry + (number > 0 ? number - 1 : 0));
        const std::uint8_t foundSlot = GetEntryByte(directory, blockEntry, 0);
        startIndex = GetEntryByte(directory, blockEntry, 1);
        slot = foundSlot;
    });
}

_bstr_t CProfibusPAUtilities::ReadDirectory(std::uint16_t objectCount)
{
    if (objectCount > 255)
        throw CBaseException(HERE, ErrorCode::InvalidIndex, CConversions::ToString(std::uint32_t { objectCount }));
    std::u16string directory(m_access->Read(DirectorySlot, 1));
    for (std::uint32_t index = 2; index <= objectCount; ++index)
        directory += m_access->Read(DirectorySlot, static_cast<std::uint8_t>(index));
    return directory;
}

bool CProfibusPAUtilities::ObtainOwnership(std::int32_t milliseconds)
{
    return GetAccess(HERE).ObtainOwnership(milliseconds);
}

void CProfibusPAUtilities::ReleaseOwnership() { GetAccess(HERE).ReleaseOwnership(); }

std::uint8_t CProfibusPAUtilities::GetByteFromBinHexString(const _bstr_t& text, std::uint32_t number)
{
    const std::u16string_view digits = text;
    if (number >= digits.size() / 2)
        throw CBaseException(HERE, ErrorCode::InvalidIndex, {});
    return static_cast<std::uint8_t>(GetDigit(digits[2 * number]) << 4 | GetDigit(digits[2 * number + 1]));
}

std::uint16_t CProfibusPAUtilities::GetWordFromBinHexString(const _bstr_t& text, std::uint32_t number, bool isBigEndian)
{
    const std::uint8_t first = GetByteFromBinHexString(text, 2 * number);
    const std::uint8_t second = GetByteFromBinHexString(text, 2 * number + 1);
    return static_cast<std::uint16_t>(isBigEndian ? first << 8 | second : second << 8 | first);
}
