#include "DeviceModel/Parameters/Types/TextCoding.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"

#include <algorithm>
#include <stdexcept>
#include <string>

namespace {

// Four characters of six bits in three bytes. Bytes that were never written read as question marks.
std::u16string DecodePackedAscii(std::span<const std::uint8_t> bytes)
{
    const bool isUnset = std::ranges::all_of(bytes, [](std::uint8_t byte) { return byte == 0; });
    std::u16string text;
    for (std::size_t i = 0; i + 2 < bytes.size(); i += 3) {
        const std::uint32_t group = isUnset ? 0xFFFFFF : bytes[i] << 16 | bytes[i + 1] << 8 | bytes[i + 2];
        for (int shift = 18; shift >= 0; shift -= 6) {
            const std::uint32_t code = group >> shift & 0x3F;
            text += static_cast<char16_t>(code < 0x20 ? code + 0x40 : code);
        }
    }
    return text;
}

std::vector<std::uint8_t> EncodePackedAscii(std::u16string_view text, std::size_t size)
{
    std::vector<std::uint8_t> bytes;
    for (std::size_t i = 0; bytes.size() < size; i += 4) {
        std::uint32_t group = 0;
        for (std::size_t j = i; j < i + 4; ++j)
            group = group << 6 | ((j < text.size() ? text[j] : u' ') & 0x3F);
        for (int shift = 16; shift >= 0; shift -= 8)
            bytes.push_back(static_cast<std::uint8_t>(group >> shift));
    }
    return bytes;
}

std::u16string DecodeAscii(std::span<const std::uint8_t> bytes)
{
    std::u16string text(bytes.begin(), bytes.end());
    std::erase(text, u'\xFF');
    return text;
}

std::vector<std::uint8_t> EncodeAscii(std::u16string_view text, std::size_t size)
{
    std::vector<std::uint8_t> bytes(size);
    std::ranges::transform(text.substr(0, size), bytes.begin(), [](char16_t c) { return std::uint8_t(c); });
    return bytes;
}

std::u16string DecodeBits(std::span<const std::uint8_t> bytes)
{
    std::u16string text;
    for (const std::uint8_t byte : bytes) {
        for (int bit = 7; bit >= 0; --bit)
            text += (byte >> bit & 1) != 0 ? u'1' : u'0';
    }
    return text;
}

// Digits beyond the last whole byte are not stored.
std::vector<std::uint8_t> EncodeBits(std::u16string_view text, std::size_t size)
{
    if (text.size() / 8 != size)
        throw std::runtime_error(GetLanguageText(u"EDMERROR_ENGINEERING_VALUE_STRING_LENGTH_MISMATCH").ToAnsi());
    std::vector<std::uint8_t> bytes(size);
    for (std::size_t i = 0; i < size * 8; ++i)
        bytes[i / 8] = static_cast<std::uint8_t>(bytes[i / 8] << 1 | (text[i] == u'1'));
    return bytes;
}

std::vector<std::uint8_t> EncodeOctets(std::u16string_view text, std::size_t size)
{
    if (text.size() != size * 2)
        throw std::runtime_error("Length of strings does not match.");
    return CConversions::to_byte_array(_bstr_t(text));
}

}

_bstr_t DecodeText(EValueType type, std::span<const std::uint8_t> bytes)
{
    switch (type) {
    case EPackedAscii:
        return DecodePackedAscii(bytes);
    case EAscii:
        return DecodeAscii(bytes);
    case EBitString:
        return DecodeBits(bytes);
    default:
        return bytes.empty() ? _bstr_t() : CConversions::ToHexString(bytes.data(), bytes.size());
    }
}

std::vector<std::uint8_t> EncodeText(EValueType type, std::u16string_view text, std::size_t size)
{
    switch (type) {
    case EPackedAscii:
        return EncodePackedAscii(text, size);
    case EAscii:
        return EncodeAscii(text, size);
    case EBitString:
        return EncodeBits(text, size);
    default:
        return EncodeOctets(text, size);
    }
}
