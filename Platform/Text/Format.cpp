/*
 * Fills printf-style placeholders in a 16-bit text from typed arguments. FormatTextWith copies the
 * plain stretches and, at a "%", lets PlaceholderReader parse the specification and Fill turn the
 * next argument into text. Numbers go through snprintf with a format rebuilt from the parsed
 * parts, so the caller's format itself never reaches the C library; texts and characters are
 * padded here.
 */
#include "Platform/Text/Format.h"

#include "Platform/Text/ClassicLocale.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <limits>
#include <optional>
#include <string>

namespace {

using Value = std::variant<std::int64_t, std::uint64_t, double, _bstr_t>;

struct Placeholder {
    std::string flags;
    int width = 0;
    int precision = -1; // none
    bool is64Bit = false;
    char type = 0;
    std::size_t length = 0; // with the "%"
};

// No placeholder fills more than a screen; a larger number in a foreign text is no reason to allocate.
constexpr int MaximumSize = 1000;
// A double has up to 309 digits in front of the point.
using Buffer = std::array<char, 2 * MaximumSize>;

// Expects a text that begins with "%" and reads flags, width, precision, size and type in this
// order. "%-08.3I64d" gives the flags "-0", width 8, precision 3, is64Bit, type 'd' and length 10.
class PlaceholderReader {
public:
    explicit PlaceholderReader(std::u16string_view text)
        : m_text(text)
    {
    }

    std::optional<Placeholder> Read()
    {
        Placeholder placeholder;
        Skip(u"%");
        while (std::u16string_view(u"-+ 0#").find(Peek()) != std::u16string_view::npos)
            placeholder.flags.push_back(static_cast<char>(Take()));
        placeholder.width = ReadNumber();
        // A point without digits behind it means precision 0, not none.
        if (Skip(u"."))
            placeholder.precision = ReadNumber();
        placeholder.is64Bit = Skip(u"I64") || Skip(u"ll");
        // These sizes are passed over and not kept, so "%hd" prints 32 bits like "%d".
        if (!placeholder.is64Bit)
            Skip(u"l") || Skip(u"h");
        if (std::u16string_view(u"diuxXocsfFeEgG").find(Peek()) == std::u16string_view::npos)
            return std::nullopt;
        placeholder.type = static_cast<char>(Take());
        placeholder.length = m_position;
        if (placeholder.width > MaximumSize || placeholder.precision > MaximumSize)
            return std::nullopt;
        return placeholder;
    }

private:
    // The '?' past the end is no flag, digit or type, so the loops and tests in Read stop there
    // and Take is not reached.
    OLECHAR Peek() const { return m_position < m_text.size() ? m_text[m_position] : u'?'; }
    OLECHAR Take() { return m_text[m_position++]; }
    bool Skip(std::u16string_view part)
    {
        if (!m_text.substr(m_position).starts_with(part))
            return false;
        m_position += part.size();
        return true;
    }
    int ReadNumber()
    {
        int number = 0;
        // Stays at 1001 for longer runs of digits, which cannot overflow and which Read still
        // refuses as too large.
        while (Peek() >= u'0' && Peek() <= u'9')
            number = std::min(number * 10 + (Take() - u'0'), MaximumSize + 1);
        return number;
    }

    std::u16string_view m_text;
    std::size_t m_position = 0;
};

// The size has to match Number, because snprintf cannot check it: "ll" for 64 bits, "" for 32 bits
// or a double.
template <class Number> std::u16string Print(const Placeholder& placeholder, const char* size, Number value)
{
    std::string format = "%" + placeholder.flags;
    if (placeholder.width > 0)
        format += std::to_string(placeholder.width);
    if (placeholder.precision >= 0)
        format += "." + std::to_string(placeholder.precision);
    format += size;
    format += placeholder.type;

    // Even "%f" with 309 digits before the point and 1000 behind it fits these 2000 characters.
    Buffer buffer;
    // Changes the locale of this thread only, and just for the one call.
    const locale_t previous = uselocale(Platform::GetClassicLocale());
    const int length = std::snprintf(buffer.data(), buffer.size(), format.c_str(), value);
    uselocale(previous);
    return std::u16string(buffer.data(), buffer.data() + std::max(length, 0));
}

std::u16string Pad(const Placeholder& placeholder, std::u16string_view text)
{
    // A text longer than the width is not cut, and the subtraction below cannot wrap.
    const std::size_t width = std::max<std::size_t>(placeholder.width, text.size());
    const std::u16string padding(width - text.size(), u' ');
    const bool isLeft = placeholder.flags.find('-') != std::string::npos;
    return isLeft ? std::u16string(text) + padding : padding + std::u16string(text);
}

std::u16string PrintInteger(const Placeholder& placeholder, const Value& value)
{
    const auto* number = std::get_if<std::int64_t>(&value);
    const auto bits = number != nullptr ? static_cast<std::uint64_t>(*number) : std::get<std::uint64_t>(value);
    // Negative numbers count as small down to -2^31, others up to 2^32 - 1. So -1 with "%X" prints
    // FFFFFFFF, while 4294967296 with "%d" is printed in 64 bits.
    const bool isSmall = number != nullptr && *number < 0 ? *number >= std::numeric_limits<std::int32_t>::min()
                                                          : bits <= std::numeric_limits<std::uint32_t>::max();
    if (placeholder.is64Bit || !isSmall)
        return Print(placeholder, "ll", bits);
    return Print(placeholder, "", static_cast<std::uint32_t>(bits));
}

double ToDouble(const Value& value)
{
    if (const auto* number = std::get_if<std::int64_t>(&value))
        return static_cast<double>(*number);
    if (const auto* number = std::get_if<std::uint64_t>(&value))
        return static_cast<double>(*number);
    return std::get<double>(value);
}

// Nothing when the value is of another kind.
std::optional<std::u16string> Fill(const Placeholder& placeholder, const Value& value)
{
    const auto* text = std::get_if<_bstr_t>(&value);
    if (placeholder.type == 's') {
        if (text == nullptr)
            return std::nullopt;
        // Without a precision the whole text is taken; "%.2s" makes "ab" of "abc".
        const std::size_t limit = placeholder.precision >= 0 ? placeholder.precision : std::u16string_view::npos;
        return Pad(placeholder, text->View().substr(0, limit));
    }
    if (text != nullptr)
        return std::nullopt;
    if (std::string_view("fFeEgG").find(placeholder.type) != std::string_view::npos)
        return Print(placeholder, "", ToDouble(value));
    // From here on only the two whole-number kinds are left, which std::get below and in
    // PrintInteger relies on.
    if (std::holds_alternative<double>(value))
        return std::nullopt;
    if (placeholder.type == 'c') {
        const auto* number = std::get_if<std::int64_t>(&value);
        const auto character = static_cast<OLECHAR>(number != nullptr ? *number : std::get<std::uint64_t>(value));
        return Pad(placeholder, { &character, 1 });
    }
    return PrintInteger(placeholder, value);
}

}

_bstr_t FormatTextWith(std::u16string_view format, std::initializer_list<FormatArgument> arguments)
{
    std::u16string text;
    auto argument = arguments.begin();
    while (!format.empty()) {
        const std::size_t plain = std::min(format.find(u'%'), format.size());
        text += format.substr(0, plain);
        format.remove_prefix(plain);
        if (format.starts_with(u"%%")) {
            text += u'%';
            format.remove_prefix(2);
            continue;
        }
        const std::optional<Placeholder> placeholder = PlaceholderReader(format).Read();
        // What is no placeholder gives up only its "%", and the rest is read again as plain text.
        // At the end of the format the length is 0.
        const std::size_t length = placeholder ? placeholder->length : std::min<std::size_t>(format.size(), 1);
        std::optional<std::u16string> filled;
        // An argument is used up even when Fill refuses it, so later placeholders still meet their
        // own; an unreadable placeholder uses up none.
        if (placeholder && argument != arguments.end())
            filled = Fill(*placeholder, (argument++)->Value());
        text += filled ? std::u16string_view(*filled) : format.substr(0, length);
        format.remove_prefix(length);
    }
    return text;
}
