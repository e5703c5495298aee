/*
 * Converts values between units, checks typed text and adds times, all without keeping any state.
 * A conversion first brings both unit names to one spelling and then looks for a single row that
 * leads from one to the other. The checks share one reading of numbers and answer an empty string
 * when the text is accepted, otherwise a translated message. Times are added from the smallest
 * part up, and days are carried into months last because months differ in length.
 */
#include "DevicePages/UIServices.h"

#include "UIFramework/Pages/PageFields.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>

namespace {

struct SUnitName {
    const char16_t* name;
    const char16_t* unit;
};

// Only the spelling on the right occurs in Conversions, so a name with a raised digit has to pass
// through here first: "dm³" becomes "cu dm".
constexpr SUnitName OtherNames[]
    = { { u"cm²", u"sq cm" }, { u"mm²", u"sq mm" }, { u"in²", u"sq in" }, { u"cm³", u"cu cm" }, { u"mm³", u"cu mm" },
          { u"in³", u"cu in" }, { u"m³", u"cu m" }, { u"ft³", u"cu ft" }, { u"dm³", u"cu dm" } };

// The result is (value + before) * factor + after.
struct SConversion {
    // Two offsets are needed because temperature scales differ in their zero point. 300 K in °F
    // takes both: (300 - 273.15) * 1.8 + 32 = 80.33.
    const char16_t* from;
    const char16_t* to;
    double factor;
    double before = 0;
    double after = 0;
};

constexpr double CubicInch = 2.54 * 2.54 * 2.54; // in cm³
// Five ninths, the size of one Fahrenheit degree in kelvins.
constexpr double FahrenheitStep = 0.5555555555555556;

// Each direction has its own row and rows are never chained, so a new unit needs a row to and from
// every unit it shall convert with. Some factors are rounded, so going there and back need not
// restore a value: 1 cu ft gives 0.0283 cu m, which gives about 0.9994 cu ft.
constexpr SConversion Conversions[] = {
    { u"cm", u"mm", 10 },
    { u"cm", u"in", 1 / 2.54 },
    { u"cm", u"m", 0.01 },
    { u"mm", u"cm", 0.1 },
    { u"mm", u"in", 1 / 25.4 },
    { u"mm", u"m", 0.001 },
    { u"in", u"cm", 2.54 },
    { u"in", u"mm", 25.4 },
    { u"in", u"m", 0.0254 },
    { u"m", u"cm", 100 },
    { u"m", u"mm", 1000 },
    { u"m", u"in", 1 / 0.0254 },
    { u"sq cm", u"sq mm", 100 },
    { u"sq cm", u"sq in", 1 / 6.4516 },
    { u"sq mm", u"sq cm", 0.01 },
    { u"sq mm", u"sq in", 1 / 645.16 },
    { u"sq in", u"sq cm", 2.54 * 2.54 },
    { u"sq in", u"sq mm", 645.16 },
    { u"cu cm", u"cu mm", 1000 },
    { u"cu cm", u"cu in", 1 / 16.387064 },
    { u"cu mm", u"cu cm", 0.001 },
    { u"cu mm", u"cu in", 1 / 16387.064 },
    { u"cu mm", u"cu dm", 0.000001 },
    { u"cu cm", u"cu dm", 0.001 },
    { u"cu in", u"cu cm", CubicInch },
    { u"cu in", u"cu mm", 16387.064 },
    { u"cu in", u"cu m", 1 / 61023.37 },
    { u"cu in", u"cu ft", 1.0 / 1728 },
    { u"cu in", u"cu dm", 0.0164 },
    { u"cu m", u"cu in", 61023.37 },
    { u"cu m", u"cu ft", 35.3145 },
    { u"cu m", u"cu dm", 1000 },
    { u"cu ft", u"cu in", 1728 },
    { u"cu ft", u"cu m", 0.0283 },
    { u"cu ft", u"cu dm", 28.317 },
    { u"cu dm", u"cu in", 61.0234 },
    { u"cu dm", u"cu m", 0.001 },
    { u"cu dm", u"cu ft", 0.0353 },
    { u"°C", u"°F", 1.8, 0, 32 },
    { u"°C", u"K", 1, 0, 273.15 },
    { u"°F", u"°C", FahrenheitStep, -32 },
    { u"°F", u"K", FahrenheitStep, -32, 273.15 },
    { u"K", u"°C", 1, -273.15 },
    { u"K", u"°F", 1.8, -273.15, 32 },
    { u"ms", u"sec", 1.0 / 1000 },
    { u"ms", u"min", 1.0 / 60000 },
    { u"ms", u"hour", 1.0 / 3600000 },
    { u"sec", u"ms", 1000 },
    { u"sec", u"min", 1.0 / 60 },
    { u"sec", u"hour", 1.0 / 3600 },
    { u"min", u"ms", 60000 },
    { u"min", u"sec", 60 },
    { u"min", u"hour", 1.0 / 60 },
    { u"hour", u"ms", 3600000 },
    { u"hour", u"sec", 3600 },
    { u"hour", u"min", 60 },
    { u"psi", u"pascal", 6894.757 },
    { u"psi", u"kpa", 6.894757 },
    { u"psi", u"bar", 0.06894757 },
    { u"pascal", u"psi", 0.0001450377 },
    { u"pascal", u"kpa", 0.001 },
    { u"pascal", u"bar", 0.00001 },
    { u"kpa", u"psi", 0.1450377 },
    { u"kpa", u"pascal", 1000 },
    { u"kpa", u"bar", 0.01 },
    { u"bar", u"psi", 14.50377 },
    { u"bar", u"pascal", 100000 },
    { u"bar", u"kpa", 100 },
    { u"N-m", u"ft-lb", 0.7375621 },
    { u"ft-lb", u"N-m", 1.3558179 },
};

bool AreEqual(QStringView left, QStringView right) { return left.compare(right, Qt::CaseInsensitive) == 0; }

// The result may point into the name itself, so the name must outlive it. A name without a row
// passes through unchanged, and it is the search in Conversions that fails if it is unknown.
QStringView FindUnit(const QString& name)
{
    const auto* found = std::ranges::find_if(OtherNames, [&](const auto& row) { return AreEqual(row.name, name); });
    return found != std::end(OtherNames) ? QStringView(found->unit) : QStringView(name);
}

// QString reads numbers with a decimal point whatever the locale, but it also takes "nan" and
// "inf"; those are turned away here, so that no comparison has to deal with them.
std::optional<double> ReadQuantity(const QString& text)
{
    bool isNumber = false;
    const double value = text.toDouble(&isNumber);
    return isNumber && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

// The decimal sign of many languages, but not of the device.
bool HasComma(const QString& text) { return text.count(u',') == 1 && ReadQuantity(QString(text).replace(u',', u'.')); }

QString ExpectPoint(const ITextResource& texts)
{
    return TranslateCaption(texts, QStringLiteral("A point is expected in place of the comma"));
}

// Compares with plain ASCII ranges on purpose: QChar's own letter test would also let accented and
// non-Latin letters through.
bool IsPlain(QChar character)
{
    return (character >= u'a' && character <= u'z') || (character >= u'A' && character <= u'Z')
        || (character >= u'0' && character <= u'9') || character == u' ' || character == u'-' || character == u'_';
}

// Expects a month from 1 to 12; anything else would count as 31 days.
int GetDays(int month) { return month == 2 ? 28 : month == 4 || month == 6 || month == 9 || month == 11 ? 30 : 31; }

// Leaves the rest that fits below the limit and answers how often the limit was in it.
int Carry(int& value, int limit)
{
    const int count = value / limit;
    value %= limit;
    return count;
}

}

// The first matching row is applied. The same unit on both sides has no row, so the value comes
// back as it was.
double CY6FFUIServices::ConvertUnitValue(const QString& from, const QString& to, double value)
{
    const QStringView source = FindUnit(from);
    const QStringView target = FindUnit(to);
    const auto* found = std::ranges::find_if(
        Conversions, [&](const auto& row) { return AreEqual(row.from, source) && AreEqual(row.to, target); });
    return found != std::end(Conversions) ? (value + found->before) * found->factor + found->after : value;
}

// Six significant digits without trailing zeros; large values turn to exponents, so 1234567
// becomes "1.23457e+06".
QString CY6FFUIServices::FormatNumber(double value) { return QString::number(value, 'g', 6); }

QString CY6FFUIServices::CheckRange(
    const ITextResource& texts, const QString& text, std::int32_t minimum, std::int32_t maximum)
{
    bool isNumber = false;
    // Fails for empty text, fractions and numbers too large for an int, so all of these end in a
    // message below.
    const int value = text.toInt(&isNumber);
    if (isNumber && value >= minimum && value <= maximum)
        return {};
    if (HasComma(text))
        return ExpectPoint(texts);
    return TranslateCaption(
        texts, QStringLiteral("Fraction values are not allowed. Numeric Range shall be between %1 and %2"))
        .arg(minimum)
        .arg(maximum);
}

QString CY6FFUIServices::CheckRealRange(const ITextResource& texts, const QString& text, double minimum, double maximum)
{
    const auto value = ReadQuantity(text);
    // A converted value may be rounded beyond its limit, as the limit itself is shown.
    const auto round = [](double limit) { return FormatNumber(limit).toDouble(); };
    // The wider of the exact and the displayed limit counts. A maximum of 39.37008 is shown as
    // 39.3701, and a user who types just that must not be refused.
    if (value && *value >= std::min(minimum, round(minimum)) && *value <= std::max(maximum, round(maximum)))
        return {};
    if (HasComma(text))
        return ExpectPoint(texts);
    // Limits beyond 1e30 on both sides stand for no limits, and naming them would not help the
    // user.
    if (minimum < -1e30 && maximum > 1e30)
        return TranslateCaption(texts, QStringLiteral("This must be a number"));
    return TranslateCaption(texts, QStringLiteral("Numeric Range shall be between %1 and %2"))
        .arg(FormatNumber(minimum), FormatNumber(maximum));
}

QString CY6FFUIServices::CheckAlphaNumeric(
    const ITextResource& texts, const QString& text, std::int32_t minimumLength, std::int32_t maximumLength)
{
    // An empty text passes the character test, so the minimum length alone decides whether it may
    // be empty.
    if (text.size() >= minimumLength && text.size() <= maximumLength && std::ranges::all_of(text, IsPlain))
        return {};
    return TranslateCaption(
        texts, QStringLiteral("AlphaNumerics, - , _ are only accepted and number of characters should be less than %1"))
        .arg(maximumLength);
}

// Which limit is looked at changes only the wording, not the verdict. Two equal numbers pass only
// with allowsEqual.
QString CY6FFUIServices::CheckLowerUpperPair(
    const ITextResource& texts, const QString& lower, const QString& upper, ELimit checked, bool allowsEqual)
{
    const auto low = ReadQuantity(lower);
    const auto high = ReadQuantity(upper);
    if (low && high && (*low < *high || (allowsEqual && *low == *high)))
        return {};
    return TranslateCaption(texts,
        checked == ELimit::Upper ? QStringLiteral("Upper value must be greater than lower value")
                                 : QStringLiteral("Lower value must be less than upper value"));
}

// The right side is a duration, so its days and months may be zero. Each part is carried before
// the next larger one is summed, which lets an overflow run all the way from milliseconds to days.
SYSTEMTIME CY6FFUIServices::AddTimes(const SYSTEMTIME& left, const SYSTEMTIME& right)
{
    int milliseconds = left.milliseconds + right.milliseconds;
    int second = left.second + right.second + Carry(milliseconds, 1000);
    int minute = left.minute + right.minute + Carry(second, 60);
    int hour = left.hour + right.hour + Carry(minute, 60);
    int day = left.day + right.day + Carry(hour, 24);
    int month = left.month + right.month;
    int year = left.year + right.year;
    // Days and months count from 1.
    const auto carryMonths = [&] {
        while (month > 12) {
            month -= 12;
            ++year;
        }
    };
    // The month must be back within 1 to 12 before its days are looked up.
    carryMonths();
    // Takes off one month's length at a time. 30 January plus 30 days starts as day 60: less 31 it
    // is 29 February, less 28 it is 1 March. After December the year moves on.
    while (day > GetDays(month)) {
        day -= GetDays(month++);
        carryMonths();
    }
    const auto narrow = [](int value) { return std::uint16_t(value); };
    return { narrow(year), narrow(month), narrow(day), narrow(hour), narrow(minute), narrow(second),
        narrow(milliseconds) };
}

// Splits the seconds into a duration: 90061 becomes 1 day, 1 hour, 1 minute and 1 second. Even the
// largest count gives 49710 days, which fits into 16 bits. The parts not set here must start at
// zero, as AddTimes adds them too.
SYSTEMTIME CY6FFUIServices::AddSecondsToTime(const SYSTEMTIME& time, std::uint32_t seconds)
{
    SYSTEMTIME duration;
    duration.second = std::uint16_t(seconds % 60);
    duration.minute = std::uint16_t(seconds / 60 % 60);
    duration.hour = std::uint16_t(seconds / 3600 % 24);
    duration.day = std::uint16_t(seconds / 86400);
    return AddTimes(time, duration);
}
