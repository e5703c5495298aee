#include "DTM/Foundation/Streams/StreamBytes.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace StreamBytes {

constexpr bool IsLittleEndian = std::endian::native == std::endian::little;
constexpr std::size_t BlockLength = 32768; // characters

HRESULT Read(IStream& stream, void* bytes, std::uint32_t size)
{
    ULONG bytesRead = 0;
    const HRESULT result = stream.Read(bytes, size, &bytesRead);
    return result == S_OK && bytesRead < size ? S_FALSE : result;
}

HRESULT Write(IStream& stream, const void* bytes, std::uint32_t size)
{
    ULONG bytesWritten = size;
    const HRESULT result = stream.Write(bytes, size, &bytesWritten);
    return result == S_OK && bytesWritten < size ? S_FALSE : result;
}

HRESULT ReadNumber(IStream& stream, void* number, std::uint32_t size)
{
    std::array<std::uint8_t, 8> bytes {};
    const HRESULT result = Read(stream, bytes.data(), size);
    if (result != S_OK)
        return result;
    if (!IsLittleEndian)
        std::reverse(bytes.begin(), bytes.begin() + size);
    std::memcpy(number, bytes.data(), size);
    return S_OK;
}

HRESULT WriteNumber(IStream& stream, const void* number, std::uint32_t size)
{
    std::array<std::uint8_t, 8> bytes {};
    std::memcpy(bytes.data(), number, size);
    if (!IsLittleEndian)
        std::reverse(bytes.begin(), bytes.begin() + size);
    return Write(stream, bytes.data(), size);
}

HRESULT ReadCharacters(IStream& stream, std::size_t count, std::u16string& text)
{
    text.clear();
    while (text.length() < count) {
        const std::size_t start = text.length();
        const std::size_t length = std::min(count - start, BlockLength);
        text.resize(start + length);
        const HRESULT result = Read(stream, text.data() + start, static_cast<std::uint32_t>(length * sizeof(char16_t)));
        if (result != S_OK)
            return result;
    }
    ConvertByteOrder(text);
    return S_OK;
}

HRESULT WriteCharacters(IStream& stream, std::u16string_view text)
{
    const auto size = static_cast<std::uint32_t>(text.length() * sizeof(char16_t));
    if (IsLittleEndian)
        return Write(stream, text.data(), size);
    std::u16string converted(text);
    ConvertByteOrder(converted);
    return Write(stream, converted.data(), size);
}

void ConvertByteOrder(std::u16string& text)
{
    if (!IsLittleEndian)
        for (char16_t& unit : text)
            unit = static_cast<char16_t>(unit << 8 | unit >> 8);
}

}
