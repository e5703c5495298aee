/*
 * Decides whether a text is a valid value of a schema's data type. FindCheck turns a type name
 * into a plain function pointer from a fixed table, and DataType::Allows calls such a pointer
 * after it has looked at the list of allowed values. The checks judge the form of the text and
 * keep no state; those for dates and times take pieces off the front of their own copy of the
 * view.
 */
#include "Platform/Xml/DataTypes.h"

#include "Platform/Text/Numbers.h"

#include <algorithm>
#include <limits>

namespace Platform::Xml {

namespace {

bool IsDigit(OLECHAR c) { return c >= u'0' && c <= u'9'; }
bool IsHexadecimal(OLECHAR c) { return IsDigit(c) || (c >= u'a' && c <= u'f') || (c >= u'A' && c <= u'F'); }
bool IsSpace(OLECHAR c) { return c == u' ' || c == u'\t' || c == u'\r' || c == u'\n'; }

// The limits are 64 bits wide so that those of both int32 and uint32 fit and the comparisons keep
// the sign. For int8, "128" parses as a whole but exceeds 127 and is refused.
template <std::int64_t Minimum, std::int64_t Maximum> bool IsInteger(std::u16string_view text)
{
    // Refuses a leading space whatever the parser would make of it. The test for an empty text
    // comes first because text[0] is read here and below.
    if (text.empty() || IsSpace(text[0]))
        return false;
    if constexpr (Minimum < 0) {
        const ParsedNumber<std::int32_t> number = ParseInt32(text, 10);
        return number.length == text.size() && !number.isOutOfRange && number.value >= Minimum
            && number.value <= Maximum;
    } else {
        const ParsedNumber<std::uint32_t> number = ParseUInt32(text, 10);
        return text[0] != u'-' && number.length == text.size() && !number.isOutOfRange && number.value <= Maximum;
    }
}

bool IsAnyInteger(std::u16string_view text)
{
    // One sign at most: "-" leaves nothing and "+-5" leaves a minus, so both fail. The number of
    // digits has no limit.
    if (text.starts_with(u'-') || text.starts_with(u'+'))
        text.remove_prefix(1);
    return !text.empty() && std::all_of(text.begin(), text.end(), IsDigit);
}

bool IsNumber(std::u16string_view text)
{
    const ParsedNumber<double> number = ParseDouble(text);
    return number.length != 0 && number.length == text.size() && !IsSpace(text[0]);
}

bool IsFlag(std::u16string_view text) { return text == u"0" || text == u"1" || text == u"true" || text == u"false"; }

// Takes a piece off the front: "d" stands for a digit, any other character for itself.
bool Take(std::u16string_view& text, std::u16string_view pattern)
{
    const auto isLike = [](OLECHAR c, OLECHAR wanted) { return wanted == u'd' ? IsDigit(c) : c == wanted; };
    // The sizes are compared first, since equal reads as many characters of the text as the
    // pattern has.
    if (text.size() < pattern.size()
        || !std::equal(
            pattern.begin(), pattern.end(), text.begin(), [&](OLECHAR wanted, OLECHAR c) { return isLike(c, wanted); }))
        return false;
    // Shortened only after a full match, so a caller can try another pattern on the same text.
    text.remove_prefix(pattern.size());
    return true;
}

bool TakeTime(std::u16string_view& text)
{
    // The longer form goes first: on "12:30:45" the shorter one would leave ":45", which is no
    // zone.
    if (!Take(text, u"dd:dd:dd") && !Take(text, u"dd:dd"))
        return false;
    if (Take(text, u".d"))
        while (Take(text, u"d")) { }
    // The zone may be missing. Something may be left behind it, so callers test for an empty rest:
    // "12:30Zx" leaves "x".
    return Take(text, u"Z") || Take(text, u"+dd:dd") || Take(text, u"-dd:dd") || text.empty();
}

bool IsDate(std::u16string_view text) { return Take(text, u"dddd-dd-dd") && text.empty(); }
bool IsTime(std::u16string_view text) { return TakeTime(text) && text.empty(); }
bool IsDateTime(std::u16string_view text)
{
    return Take(text, u"dddd-dd-dd") && (text.empty() || (Take(text, u"T") && TakeTime(text) && text.empty()));
}

bool IsHexadecimalText(std::u16string_view text) { return std::all_of(text.begin(), text.end(), IsHexadecimal); }

bool IsGuid(std::u16string_view text)
{
    const auto isPart = [](OLECHAR c) { return IsHexadecimal(c) || c == u'-'; };
    return std::all_of(text.begin(), text.end(), isPart)
        && std::count_if(text.begin(), text.end(), IsHexadecimal) == 32;
}

bool IsToken(std::u16string_view text) { return !text.empty() && std::none_of(text.begin(), text.end(), IsSpace); }
bool IsSingleCharacter(std::u16string_view text) { return text.size() == 1; }

struct TypeRow {
    std::u16string_view name;
    DataType::Check check;
};

template <class Integer>
constexpr DataType::Check IntegerCheck
    = IsInteger<std::numeric_limits<Integer>::min(), std::numeric_limits<Integer>::max()>;

constexpr TypeRow Types[] = {
    { u"i1", IntegerCheck<std::int8_t> },
    { u"i2", IntegerCheck<std::int16_t> },
    { u"i4", IntegerCheck<std::int32_t> },
    { u"ui1", IntegerCheck<std::uint8_t> },
    { u"ui2", IntegerCheck<std::uint16_t> },
    { u"ui4", IntegerCheck<std::uint32_t> },
    { u"int", IsAnyInteger },
    { u"i8", IsAnyInteger },
    { u"ui8", IsAnyInteger },
    { u"number", IsNumber },
    { u"float", IsNumber },
    { u"r4", IsNumber },
    { u"r8", IsNumber },
    { u"fixed.14.4", IsNumber },
    { u"boolean", IsFlag },
    { u"date", IsDate },
    { u"time", IsTime },
    { u"time.tz", IsTime },
    { u"dateTime", IsDateTime },
    { u"dateTime.tz", IsDateTime },
    { u"bin.hex", IsHexadecimalText },
    { u"uuid", IsGuid },
    { u"id", IsToken },
    { u"idref", IsToken },
    { u"nmtoken", IsToken },
    { u"char", IsSingleCharacter },
};

}

bool DataType::Allows(std::u16string_view text) const
{
    return (values.empty() || std::find(values.begin(), values.end(), text) != values.end())
        && (check == nullptr || check(text));
}

DataType::Check FindCheck(std::u16string_view typeName)
{
    const auto found
        = std::find_if(std::begin(Types), std::end(Types), [&](const TypeRow& row) { return row.name == typeName; });
    // A name that the table lacks switches the check off, as Allows skips a null one.
    return found != std::end(Types) ? found->check : nullptr;
}

}
