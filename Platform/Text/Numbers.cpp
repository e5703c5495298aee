/*
 * Reads a number from the front of a text and reports its value, the length read and whether it
 * was out of range. ParseInt32 and ParseUInt32 share ParseMagnitude, which gathers the digits
 * without their sign in 64 bits, and then fit the result to their own range. ParseDouble hands a
 * filtered copy to the C library. The length includes leading white space and the sign.
 */
#include "Platform/Text/Numbers.h"

#include "Platform/Text/ClassicLocale.h"

#include <cmath>
#include <cstdlib>
#include <limits>
#include <string>

namespace {

std::size_t CountWhiteSpace(std::u16string_view text)
{
    const std::size_t first = text.find_first_not_of(u" \t\n\v\f\r");
    return first != text.npos ? first : text.size();
}

// 36 for what is no digit in any radix.
int GetDigit(OLECHAR character)
{
    if (character >= u'0' && character <= u'9')
        return character - u'0';
    const int lower = character | 0x20;
    return character < 0x80 && lower >= 'a' && lower <= 'z' ? lower - 'a' + 10 : 36;
}

struct Magnitude {
    std::uint64_t value = 0; // stays at 2^32 once it is that large
    std::size_t length = 0; // 0: no digits
    bool isNegative = false;
};

Magnitude ParseMagnitude(std::u16string_view text, int radix)
{
    Magnitude number;
    if (radix != 0 && (radix < 2 || radix > 36))
        return number;
    std::size_t position = CountWhiteSpace(text);
    // Gives 36 past the end, which no radix accepts, so the digit loop needs no test for the end.
    const auto digitAt = [&](std::size_t index) { return index < text.size() ? GetDigit(text[index]) : 36; };
    if (position < text.size() && (text[position] == u'-' || text[position] == u'+'))
        number.isNegative = text[position++] == u'-';

    // "0x" is a prefix only with a hexadecimal digit behind it: "0xg" reads as 0 with length 1.
    const bool hasPrefix = digitAt(position) == 0 && position + 1 < text.size() && (text[position + 1] | 0x20) == u'x'
        && digitAt(position + 2) < 16;
    if (radix == 0)
        radix = hasPrefix ? 16 : digitAt(position) == 0 ? 8 : 10;
    if (radix == 16 && hasPrefix)
        position += 2;

    // Holding the value at 2^32 keeps the next product within 64 bits and is still beyond both
    // 32-bit ranges. Further digits go on counting towards the length.
    constexpr std::uint64_t TooLarge = std::uint64_t { 1 } << 32;
    for (; digitAt(position) < radix; ++position) {
        number.value = number.value * radix + digitAt(position);
        if (number.value > TooLarge)
            number.value = TooLarge;
        number.length = position + 1;
    }
    return number;
}

}

ParsedNumber<std::int32_t> ParseInt32(std::u16string_view text, int radix)
{
    using Limits = std::numeric_limits<std::int32_t>;
    const Magnitude number = ParseMagnitude(text, radix);
    // Negated in 64 bits, so that "-2147483648" is still in range.
    const auto value
        = number.isNegative ? -static_cast<std::int64_t>(number.value) : static_cast<std::int64_t>(number.value);
    if (value < Limits::min())
        return { Limits::min(), number.length, true };
    if (value > Limits::max())
        return { Limits::max(), number.length, true };
    return { static_cast<std::int32_t>(value), number.length, false };
}

ParsedNumber<std::uint32_t> ParseUInt32(std::u16string_view text, int radix)
{
    using Limits = std::numeric_limits<std::uint32_t>;
    const Magnitude number = ParseMagnitude(text, radix);
    if (number.value > Limits::max())
        return { Limits::max(), number.length, true };
    const auto value = static_cast<std::uint32_t>(number.value);
    // A minus sign wraps round: "-1" gives 4294967295 and does not count as out of range.
    return { number.isNegative ? 0 - value : value, number.length, false };
}

ParsedNumber<double> ParseDouble(std::u16string_view text)
{
    const std::size_t start = CountWhiteSpace(text);
    // Without other letters the C library can see neither "inf" and "nan" nor hexadecimal digits.
    std::string characters;
    for (std::size_t i = start; i < text.size() && std::u16string_view(u"0123456789+-.eE").find(text[i]) != text.npos;
         ++i)
        characters.push_back(static_cast<char>(text[i]));

    char* end = nullptr;
    const double value = strtod_l(characters.c_str(), &end, Platform::GetClassicLocale());
    const auto length = static_cast<std::size_t>(end - characters.c_str());
    if (length == 0)
        return {};
    // Ends at the exponent or where strtod_l stopped, so that the 5 in "0-5" does not count as a
    // digit of the number.
    const std::string_view mantissa(characters.data(), std::min(characters.find_first_of("eE"), length));
    // A zero result with a nonzero digit was too small for a double: "1e-999" is marked, "0e5" is
    // not.
    const bool isUnderflow = value == 0 && mantissa.find_first_of("123456789") != mantissa.npos;
    return { value, start + length, std::isinf(value) || isUnderflow };
}
