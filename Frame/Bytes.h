#pragma once

#include "Platform/Com/Stream.h"
#include "Platform/Text/Bstr.h"

#include <bit>
#include <cstdint>
#include <type_traits>
#include <vector>

using Bytes = std::vector<std::uint8_t>;

// Two hexadecimal digits a byte, in upper case.
_bstr_t ToHexText(const Bytes& bytes);
// Throws std::runtime_error for any other text; either letter case.
Bytes FromHexText(const _bstr_t& text);
// Everything in the stream, from its start.
Bytes ReadAll(const ComPtr<IStream>& stream);

// A number among the bytes, its highest byte first. Throws std::out_of_range when it does not lie within them.
template <class Number> Number GetNumber(const Bytes& bytes, std::size_t offset)
{
    if constexpr (std::is_same_v<Number, float>) {
        return std::bit_cast<float>(GetNumber<std::uint32_t>(bytes, offset));
    } else {
        std::make_unsigned_t<Number> value = 0;
        for (std::size_t i = 0; i < sizeof(Number); ++i)
            value = static_cast<decltype(value)>((std::uint64_t { value } << 8) | bytes.at(offset + i));
        return static_cast<Number>(value);
    }
}
template <class Number> void PutNumber(Bytes& bytes, std::size_t offset, Number value)
{
    if constexpr (std::is_same_v<Number, float>) {
        PutNumber(bytes, offset, std::bit_cast<std::uint32_t>(value));
    } else {
        for (std::size_t i = 0; i < sizeof(Number); ++i)
            bytes.at(offset + i) = static_cast<std::uint8_t>(value >> (8 * (sizeof(Number) - 1 - i)));
    }
}
