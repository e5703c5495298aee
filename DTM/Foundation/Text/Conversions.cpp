#include "DTM/Foundation/Text/Conversions.h"

#include "Platform/Text/Format.h"
#include "Platform/Text/Numbers.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <stdexcept>
#include <string>

namespace {

constexpr const char* InputIsEmpty = "Input is empty";
constexpr const char* InvalidFormat = "Input format is not valid";
constexpr const char* OutOfRange = "Value is out of range";

template <class... Arguments> _bstr_t Write(Arguments... arguments)
{
    char digits[32];
    const char* const end = std::to_chars(std::begin(digits), std::end(digits), arguments...).ptr;
    return _bstr_t(std::string_view(digits, end));
}

template <class Number> Number CheckPrefix(const ParsedNumber<Number>& number, std::u16string_view text)
{
    if (text.empty())
        throw std::invalid_argument(InputIsEmpty);
    if (number.length == 0)
        throw std::runtime_error(InvalidFormat);
    if (number.isOutOfRange)
        throw std::runtime_error(OutOfRange);
    return number.value;
}

template <class Number> Number CheckWhole(const ParsedNumber<Number>& number, std::u16string_view text)
{
    if (number.length < text.length())
        throw std::runtime_error(InvalidFormat);
    return CheckPrefix(number, text);
}

template <class Narrow, class Wide> Narrow CheckRange(Wide value)
{
    if (value < std::numeric_limits<Narrow>::min() || value > std::numeric_limits<Narrow>::max())
        throw std::runtime_error(OutOfRange);
    return static_cast<Narrow>(value);
}

// Decimal digits only, after a sign; a sign alone is 0.
template <class Number> Number ToNumber64(std::u16string_view text)
{
    if (text.empty())
        throw std::invalid_argument(InputIsEmpty);
    const bool isNegative = text.front() == u'-';
    if (isNegative && std::is_unsigned_v<Number>)
        throw std::runtime_error(InvalidFormat);
    if (isNegative || text.front() == u'+')
        text.remove_prefix(1);

    Number value = 0;
    for (const char16_t character : text) {
        const auto digit = static_cast<Number>(character - u'0');
        if (character < u'0' || character > u'9' || __builtin_mul_overflow(value, Number { 10 }, &value)
            || (isNegative ? __builtin_sub_overflow(value, digit, &value)
                           : __builtin_add_overflow(value, digit, &value)))
            throw std::runtime_error(InvalidFormat);
    }
    return value;
}

int HexDigit(char16_t character)
{
    if (character >= u'0' && character <= u'9')
        return character - u'0';
    if (character >= u'A' && character <= u'F')
        return character - u'A' + 10;
    if (character >= u'a' && character <= u'f')
        return character - u'a' + 10;
    throw std::runtime_error(InvalidFormat);
}

bool ReadFlag(const _bstr_t& text, const OLECHAR* trueText, const OLECHAR* falseText)
{
    if (text == u"1" || text == trueText)
        return true;
    if (text == u"0" || text == falseText || text.empty())
        return false;
    throw std::runtime_error(InvalidFormat);
}

}

_bstr_t CConversions::ToString(bool value) { return value ? u"1" : u"0"; }

_bstr_t CConversions::ToString(std::int32_t value) { return Write(value); }

_bstr_t CConversions::ToString(std::uint32_t value) { return Write(value); }

_bstr_t CConversions::ToString(std::int64_t value) { return Write(value); }

_bstr_t CConversions::ToString(std::uint64_t value) { return Write(value); }

_bstr_t CConversions::ToString(double value) { return Write(value, std::chars_format::general, 18); }

_bstr_t CConversions::ToString(double value, std::uint32_t decimals)
{
    // Sign, point and the digits of the largest number.
    std::string digits(std::numeric_limits<double>::max_exponent10 + 3 + decimals, '\0');
    char* const start = digits.data();
    const auto written
        = std::to_chars(start, start + digits.size(), value, std::chars_format::fixed, static_cast<int>(decimals));
    return _bstr_t(std::string_view(start, written.ptr));
}

_bstr_t CConversions::ToString(const SYSTEMTIME* time, bool withTime)
{
    if (time == nullptr)
        throw std::invalid_argument(InputIsEmpty);
    if (!withTime)
        return FormatText(u"%04u-%02u-%02u", time->year, time->month, time->day);
    return FormatText(u"%04u-%02u-%02uT%02u:%02u:%02u.%03u", time->year, time->month, time->day, time->hour,
        time->minute, time->second, time->milliseconds);
}

_bstr_t CConversions::VariantBoolToString(VARIANT_BOOL value)
{
    return FromVariantBool(value) ? u"VARIANT_TRUE" : u"VARIANT_FALSE";
}

_bstr_t CConversions::IPAddressToString(std::uint32_t address)
{
    return FormatText(u"%u.%u.%u.%u", address >> 24, address >> 16 & 0xFF, address >> 8 & 0xFF, address & 0xFF);
}

_bstr_t CConversions::ToHexString(const std::uint8_t* bytes, std::size_t length)
{
    if ((bytes == nullptr) != (length == 0))
        throw std::invalid_argument("Input values are inconsistent");
    std::u16string text;
    text.reserve(2 * length);
    for (std::size_t i = 0; i < length; ++i) {
        text += u"0123456789ABCDEF"[bytes[i] >> 4];
        text += u"0123456789ABCDEF"[bytes[i] & 0xF];
    }
    return text;
}

std::vector<std::uint8_t> CConversions::to_byte_array(const _bstr_t& text, bool removeBlanks)
{
    const _bstr_t digits = removeBlanks ? RemoveBlanks(text) : text;
    if (digits.length() % 2 != 0)
        throw std::invalid_argument("Invalid argument at CConversions::to_byte_array");
    std::vector<std::uint8_t> bytes(digits.length() / 2);
    for (std::size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = static_cast<std::uint8_t>(HexDigit(digits.View()[2 * i]) << 4 | HexDigit(digits.View()[2 * i + 1]));
    return bytes;
}

_bstr_t CConversions::RemoveBlanks(const _bstr_t& text)
{
    std::u16string result(text.View());
    std::erase(result, u' ');
    return result;
}

bool CConversions::ToBool(const _bstr_t& text) { return ReadFlag(text, u"true", u"false"); }

bool CConversions::ToBOOL(const _bstr_t& text) { return ReadFlag(text, u"TRUE", u"FALSE"); }

std::int32_t CConversions::ToInt32(const _bstr_t& text, int radix) { return CheckWhole(ParseInt32(text, radix), text); }

std::int16_t CConversions::ToInt16(const _bstr_t& text, int radix)
{
    return CheckRange<std::int16_t>(ToInt32(text, radix));
}

std::int8_t CConversions::ToInt8(const _bstr_t& text, int radix)
{
    return CheckRange<std::int8_t>(ToInt32(text, radix));
}

std::uint32_t CConversions::ToUInt32(const _bstr_t& text, int radix)
{
    // A negative number would wrap around and pass.
    if (text.View().find(u'-') != std::u16string_view::npos)
        throw std::runtime_error(InvalidFormat);
    return CheckWhole(ParseUInt32(text, radix), text);
}

std::uint16_t CConversions::ToUInt16(const _bstr_t& text, int radix)
{
    return CheckRange<std::uint16_t>(ToUInt32(text, radix));
}

std::uint8_t CConversions::ToUInt8(const _bstr_t& text, int radix)
{
    return CheckRange<std::uint8_t>(ToUInt32(text, radix));
}

double CConversions::ToDouble(const _bstr_t& text) { return CheckWhole(ParseDouble(text), text); }

std::int64_t CConversions::ToInt64(const _bstr_t& text) { return ToNumber64<std::int64_t>(text); }

std::uint64_t CConversions::ToUInt64(const _bstr_t& text) { return ToNumber64<std::uint64_t>(text); }

std::uint32_t CConversions::ToIPAddress(const _bstr_t& text)
{
    if (text.empty())
        return 0;
    std::u16string_view rest = text;
    std::uint32_t address = 0;
    for (int part = 0; part < 4; ++part) {
        if (part > 0)
            rest.remove_prefix(std::min<std::size_t>(1, rest.length())); // the separator
        if (rest.empty())
            throw std::runtime_error(InvalidFormat);
        std::size_t end = 0;
        address = address << 8 | CheckRange<std::uint8_t>(ToInt32Prefix(rest, end, 10));
        rest.remove_prefix(end);
    }
    if (!rest.empty())
        throw std::invalid_argument("Invalid IP address");
    return address;
}

std::int32_t CConversions::ToInt32Prefix(std::u16string_view text, std::size_t& end, int radix)
{
    const auto number = ParseInt32(text, radix);
    end = number.length;
    return CheckPrefix(number, text);
}

double CConversions::ToDoublePrefix(std::u16string_view text, std::size_t& end)
{
    const auto number = ParseDouble(text);
    end = number.length;
    return CheckPrefix(number, text);
}
