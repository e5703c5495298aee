#pragma once

#include "Platform/Text/Types.h"

#include <cstddef>
#include <cstdint>
#include <string_view>

// What a number at the start of a text reads as. White space and a sign may precede it. No digits: length is 0.
template <class Number> struct ParsedNumber {
    Number value = 0;
    std::size_t length = 0; // characters consumed, white space and sign included
    bool isOutOfRange = false; // value is then the nearest limit; of a double infinity or zero
};

// The C library's rules at 32 bits, free of the locale; radix 0 picks 8, 10 or 16 from the prefix.
Y6_EXPORT ParsedNumber<std::int32_t> ParseInt32(std::u16string_view text, int radix);
Y6_EXPORT ParsedNumber<std::uint32_t> ParseUInt32(std::u16string_view text, int radix);
// Decimal notation only: no "nan", "inf" or hexadecimal digits.
Y6_EXPORT ParsedNumber<double> ParseDouble(std::u16string_view text);
