#include "DTM/Foundation/Streams/StreamWrapper.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Streams/StreamBytes.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/StringUtilities.h"

namespace {

constexpr std::uint32_t ClassIdSize = 16;

void Check(HRESULT result, const SourceLocation& here)
{
    if (result != S_OK)
        throw CBaseException(here, ErrorCode::StreamError, CConversions::ToString(result));
}

void CheckStream(const ComPtr<IStream>& stream, const SourceLocation& here)
{
    if (!stream)
        throw CBaseException(here, ErrorCode::NotInitialized, {});
}

bool IsObjectType(std::uint16_t type) { return type == VT_DISPATCH || type == VT_UNKNOWN; }

// Bytes of a value that is stored as it is; 0 for one that is stored as a text.
std::uint32_t GetValueSize(std::uint16_t type)
{
    switch (type) {
    case VT_I1:
    case VT_UI1:
        return 1;
    case VT_I2:
    case VT_UI2:
    case VT_BOOL:
        return 2;
    case VT_I4:
    case VT_UI4:
    case VT_INT:
    case VT_UINT:
    case VT_R4:
    case VT_ERROR:
        return 4;
    case VT_I8:
    case VT_UI8:
    case VT_R8:
    case VT_DATE:
    case VT_CY:
        return 8;
    default:
        return 0;
    }
}

// Unlike the text record, this one counts and holds a terminator. A text never set has the size 0.
HRESULT WriteTerminatedText(IStream& stream, const VARIANT& value)
{
    _variant_t text;
    if (const HRESULT result = VariantChangeType(&text, &value, VT_BSTR); FAILED(result))
        return result;
    const std::size_t length = text.bstrVal != nullptr ? SysStringLen(text.bstrVal) + 1 : 0;
    const auto size = static_cast<std::uint32_t>(length * sizeof(char16_t));
    const HRESULT result = StreamBytes::WriteNumber(stream, &size, sizeof size);
    return result == S_OK && size != 0 ? StreamBytes::WriteCharacters(stream, { text.bstrVal, length }) : result;
}

HRESULT ReadTerminatedText(IStream& stream, _variant_t& value)
{
    std::uint32_t size = 0;
    if (const HRESULT result = StreamBytes::ReadNumber(stream, &size, sizeof size); result != S_OK)
        return result;
    if (size % sizeof(char16_t) != 0)
        return E_INVALIDARG;
    std::u16string characters;
    if (const HRESULT result = StreamBytes::ReadCharacters(stream, size / sizeof(char16_t), characters); result != S_OK)
        return result;
    if (!characters.empty())
        characters.pop_back();
    value = _bstr_t(characters);
    return S_OK;
}

HRESULT WriteRecord(IStream& stream, const VARIANT& value)
{
    const std::uint16_t type = value.vt;
    // It could not be read back: see ReadRecord.
    if (IsObjectType(type) && value.punkVal != nullptr)
        return E_NOTIMPL;
    if (const HRESULT result = StreamBytes::WriteNumber(stream, &type, sizeof type); result != S_OK)
        return result;
    if (IsObjectType(type))
        return StreamBytes::Write(stream, &GUID_NULL, ClassIdSize);
    if (const std::uint32_t size = GetValueSize(type))
        return StreamBytes::WriteNumber(stream, &value.llVal, size);
    return WriteTerminatedText(stream, value);
}

HRESULT ReadRecord(IStream& stream, _variant_t& value)
{
    std::uint16_t type = VT_EMPTY;
    if (const HRESULT result = StreamBytes::ReadNumber(stream, &type, sizeof type); result != S_OK)
        return result;
    if (IsObjectType(type)) {
        // A data set must not choose which class runs here: its object reads as an empty one.
        std::uint8_t classId[ClassIdSize];
        value.vt = static_cast<VARTYPE>(type);
        return StreamBytes::Read(stream, classId, sizeof classId);
    }
    if (const std::uint32_t size = GetValueSize(type)) {
        value.vt = static_cast<VARTYPE>(type);
        return StreamBytes::ReadNumber(stream, &value.llVal, size);
    }
    const HRESULT result = ReadTerminatedText(stream, value);
    return result == S_OK ? VariantChangeType(&value, &value, static_cast<VARTYPE>(type)) : result;
}

}

CStreamWrapper::CStreamWrapper(const ComPtr<IStream>& stream)
    : m_stream(stream)
{
}

void CStreamWrapper::StoreSeekPointer()
{
    CheckStream(m_stream, HERE);
    Check(m_stream->Seek(0, EStreamSeek::Current, &m_storedPosition), HERE);
}

void CStreamWrapper::RestoreSeekPointer()
{
    CheckStream(m_stream, HERE);
    Check(m_stream->Seek(static_cast<std::int64_t>(m_storedPosition), EStreamSeek::Set, nullptr), HERE);
}

std::uint32_t CStreamWrapper::ReadDWORD()
{
    CheckStream(m_stream, HERE);
    std::uint32_t value = 0;
    Check(StreamBytes::ReadNumber(*m_stream, &value, sizeof value), HERE);
    return value;
}

void CStreamWrapper::WriteDWORD(std::uint32_t value)
{
    CheckStream(m_stream, HERE);
    Check(StreamBytes::WriteNumber(*m_stream, &value, sizeof value), HERE);
}

_bstr_t CStreamWrapper::ReadString()
{
    CheckStream(m_stream, HERE);
    return CStringUtilities::ReadFromStream(m_stream.Get());
}

void CStreamWrapper::WriteString(const _bstr_t& text)
{
    CheckStream(m_stream, HERE);
    CStringUtilities::WriteToStream(text, m_stream.Get());
}

_variant_t CStreamWrapper::ReadVariant()
{
    _variant_t value;
    Check(m_stream ? ReadRecord(*m_stream, value) : E_INVALIDARG, HERE);
    return value;
}

void CStreamWrapper::WriteVariant(const VARIANT& value)
{
    const _variant_t copy(value);
    Check(m_stream ? WriteRecord(*m_stream, copy) : E_INVALIDARG, HERE);
}

void CStreamWrapper::FindInitialReadPosition()
{
    CheckStream(m_stream, HERE);
    std::uint64_t position = 0;
    Check(m_stream->Seek(0, EStreamSeek::Current, &position), HERE);
    if (position == 0)
        return;
    GetLogger().Log(LOG_LEVEL_WARNING, {}, HERE, u"Stream pointer is not 0!", {});

    std::uint64_t end = 0;
    Check(m_stream->Seek(0, EStreamSeek::End, &end), HERE);
    if (position == end) {
        GetLogger().Log(
            LOG_LEVEL_WARNING, {}, HERE, u"Stream pointer was at the end of the stream. Set pointer to 0!", {});
        Check(m_stream->Seek(0, EStreamSeek::Set, nullptr), HERE);
    } else {
        m_storedPosition = position;
        RestoreSeekPointer();
    }
}

ComPtr<IStream> CStreamWrapper::CreateMemoryStream()
{
    ComPtr<IStream> stream = Platform::CreateMemoryStream();
    if (!stream)
        throw CBaseException(HERE, ErrorCode::ComObjectNotCreated, u"IStream");
    return stream;
}

std::uint32_t GetStreamSize(const ComPtr<IStream>& stream)
{
    std::uint64_t size = 0;
    CheckResult(stream->Seek(0, EStreamSeek::End, &size));
    return static_cast<std::uint32_t>(size);
}
