#include "DeviceModel/Parameters/Types/TimeParameter.h"

#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "Platform/Text/Format.h"

#include <array>
#include <chrono>
#include <ctime>
#include <limits>
#include <optional>
#include <span>
#include <string_view>

namespace {

constexpr std::int64_t SecondsPerDay = 24 * 60 * 60;
constexpr std::uint32_t MillisecondsPerDay = SecondsPerDay * 1000;
constexpr int FirstYear = 1984;
constexpr int LastYear = 2168;

// The fields that users see, as entered.
struct SFields {
    int year = FirstYear;
    int month = 1;
    int day = 1;
    int days = 0; // of a duration
    int hours = 0;
    int minutes = 0;
    int seconds = 0;
    int milliseconds = 0;
};

std::tm GetBase()
{
    std::tm time {};
    time.tm_year = FirstYear - 1900;
    time.tm_mday = 1;
    time.tm_isdst = -1;
    return time;
}

std::int64_t ToCalendarTime(std::tm localTime) { return std::mktime(&localTime); }

// A decimal number as scanf reads it: after white space, with at most so many characters.
std::optional<int> ReadNumber(std::u16string_view& text, std::size_t width)
{
    while (!text.empty() && CStringUtilities::IsSpace(text.front()))
        text.remove_prefix(1);
    std::int64_t value = 0;
    std::size_t length = 0;
    while (length < std::min(width, text.size()) && text[length] >= u'0' && text[length] <= u'9') {
        value = value * 10 + (text[length++] - u'0');
        if (value > std::numeric_limits<int>::max())
            return {};
    }
    if (length == 0)
        return {};
    text.remove_prefix(length);
    return static_cast<int>(value);
}

struct SFieldForm {
    int SFields::*field;
    std::size_t width; // most characters of the number
    std::u16string_view separator; // what must follow; a blank also stands for none or many
};

constexpr SFieldForm DateForm[] = {
    { &SFields::year, 4, u"-" },
    { &SFields::month, 2, u"-" },
    { &SFields::day, 2, u" " },
};
constexpr SFieldForm DurationForm[] = {
    { &SFields::days, std::u16string_view::npos, u"Days-" },
};
constexpr SFieldForm TimeForm[] = {
    { &SFields::hours, 2, u":" },
    { &SFields::minutes, 2, u":" },
    { &SFields::seconds, 2, u"." },
    { &SFields::milliseconds, 3, u"" },
};

bool ReadFields(std::u16string_view& text, std::span<const SFieldForm> forms, SFields& fields)
{
    for (const SFieldForm& form : forms) {
        const std::optional<int> number = ReadNumber(text, form.width);
        if (!number)
            return false;
        fields.*form.field = *number;
        if (form.separator == u" ")
            continue;
        if (!text.starts_with(form.separator))
            return false;
        text.remove_prefix(form.separator.size());
    }
    return true;
}

std::optional<SFields> ParseTime(ETimeKind kind, std::u16string_view text)
{
    SFields fields;
    if (kind == ETimeKind::DateAndTime && !ReadFields(text, DateForm, fields))
        return {};
    if (kind == ETimeKind::Duration && !ReadFields(text, DurationForm, fields))
        return {};
    if (!ReadFields(text, TimeForm, fields))
        return {};
    const std::chrono::year_month_day date { std::chrono::year(fields.year), std::chrono::month(unsigned(fields.month)),
        std::chrono::day(unsigned(fields.day)) };
    const bool isValid = date.ok() && fields.year >= FirstYear && fields.year <= LastYear && fields.hours < 24
        && fields.minutes < 60 && fields.seconds < 60;
    return isValid ? std::optional(fields) : std::nullopt;
}

struct SStoredTime {
    std::int64_t days;
    std::int64_t milliseconds;
};

SStoredTime ToStoredTime(ETimeKind kind, const SFields& fields)
{
    if (kind != ETimeKind::DateAndTime)
        return { fields.days,
            ((fields.hours * 60 + fields.minutes) * 60 + fields.seconds) * 1000LL + fields.milliseconds };
    std::tm time = GetBase();
    time.tm_year = fields.year - 1900;
    time.tm_mon = fields.month - 1;
    time.tm_mday = fields.day;
    time.tm_hour = fields.hours;
    time.tm_min = fields.minutes;
    time.tm_sec = fields.seconds;
    const std::int64_t seconds = ToCalendarTime(time) - ToCalendarTime(GetBase());
    return { seconds / SecondsPerDay, seconds % SecondsPerDay * 1000 + fields.milliseconds };
}

_bstr_t FormatDateAndTime(std::uint32_t days, std::uint32_t milliseconds)
{
    const std::time_t time = ToCalendarTime(GetBase()) + days * SecondsPerDay + milliseconds / 1000;
    std::tm local {};
    localtime_r(&time, &local);
    return FormatText(u"%04d-%02d-%02d %02d:%02d:%02d.%03d", local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
        local.tm_hour, local.tm_min, local.tm_sec, milliseconds % 1000);
}

}

CTimeParameter::CTimeParameter(IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, ETimeKind kind)
    : CPrimitiveParameter(store, identifier, name, ETime)
    , m_kind(kind)
{
}

_bstr_t CTimeParameter::GetDisplayValue() const
{
    const std::uint32_t milliseconds = GetValueWrapper().GetTimeMilliseconds();
    const std::uint32_t days = GetValueWrapper().GetTimeDays();
    if (m_kind == ETimeKind::DateAndTime)
        return FormatDateAndTime(days, milliseconds);
    const _bstr_t time = FormatText(u"%02d:%02d:%02d.%03d", milliseconds / 3600000, milliseconds / 60000 % 60,
        milliseconds / 1000 % 60, milliseconds % 1000);
    return m_kind == ETimeKind::Duration ? FormatText(u"%dDays-", days) + time : time;
}

bool CTimeParameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& errorText)
{
    try {
        if (const std::optional<SFields> fields = ParseTime(m_kind, text)) {
            const SStoredTime time = ToStoredTime(m_kind, *fields);
            if (time.days >= 0 && time.days <= std::numeric_limits<std::uint16_t>::max() && time.milliseconds >= 0) {
                GetValueWrapper().SetTimeMilliseconds(static_cast<std::uint32_t>(time.milliseconds));
                GetValueWrapper().SetTimeDays(static_cast<std::uint16_t>(time.days));
                return true;
            }
        }
    } catch (...) {
        // Whatever the store's reaction throws is answered too.
    }
    errorText = GetLanguageText(u"TIMEPARAMETER_INVALID_TIME_FORMAT");
    return false;
}

void CTimeParameter::ApplyDefault()
{
    GetValueWrapper().SetTimeDays(0);
    GetValueWrapper().SetTimeMilliseconds(0);
}
