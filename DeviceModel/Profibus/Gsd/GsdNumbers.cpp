#include "DeviceModel/Profibus/Gsd/GsdNumbers.h"

#include "DTM/Foundation/Text/StringUtilities.h"
#include "Platform/Text/Format.h"
#include "Platform/Text/Numbers.h"

#include <algorithm>
#include <stdexcept>

namespace {

// Without the prefix; in whole bytes, so that the next item starts at its place.
std::u16string GetItemDigits(std::u16string_view item)
{
    constexpr std::u16string_view Prefix = u"0x";
    if (item.starts_with(Prefix)) {
        std::u16string digits(item.substr(Prefix.size()));
        if (digits.empty() || digits.find_first_not_of(u"0123456789abcdefABCDEF") != digits.npos)
            return u"00";
        return digits.size() % 2 == 0 ? digits : u'0' + digits;
    }
    const std::int32_t value = ParseInteger(item);
    if (value < 0)
        throw std::out_of_range("Negative byte in a GSD file");
    const std::u16string digits(FormatText(u"%x", value).View());
    const std::size_t width = static_cast<std::size_t>(value) / 256 * 2 + 2;
    return std::u16string(width - digits.size(), u'0') + digits;
}

}

std::u16string_view TrimSpaces(std::u16string_view text)
{
    const auto isSpace = [](char16_t character) { return CStringUtilities::IsSpace(character) || character == u'\f'; };
    while (!text.empty() && isSpace(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isSpace(text.back()))
        text.remove_suffix(1);
    return text;
}

std::pair<std::u16string_view, std::u16string_view> SplitAt(std::u16string_view text, char16_t separator)
{
    const std::size_t position = std::min(text.find(separator), text.size());
    return { TrimSpaces(text.substr(0, position)), TrimSpaces(text.substr(std::min(position + 1, text.size()))) };
}

void CheckGsdNumber(std::int32_t number)
{
    if (number < LowestGsdNumber || number > HighestGsdNumber)
        throw std::out_of_range("Absurd number in a GSD file");
}

std::int32_t ParseInteger(std::u16string_view text)
{
    const ParsedNumber<std::int32_t> number = ParseInt32(text, 10);
    if (number.length == 0 || number.length != text.size())
        return 0;
    CheckGsdNumber(number.value);
    return number.value;
}

_bstr_t ConfigToHex(std::u16string_view list)
{
    constexpr std::size_t MaxLength = 2 * 244; // of the bytes that fit into a telegram

    std::u16string digits;
    do {
        const auto [item, rest] = SplitAt(list, u',');
        digits += GetItemDigits(item);
        if (digits.size() > MaxLength)
            throw std::out_of_range("More bytes in a GSD file than a telegram takes");
        list = rest;
    } while (!list.empty());
    return digits;
}
