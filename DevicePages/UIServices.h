#pragma once

#include "DTM/Foundation/Text/Conversions.h"
#include "UIFramework/Control/Texts.h"

#include <QString>

#include <cstdint>

// Small jobs that many pages have: units, checks of what the user typed, times.
class CY6FFUIServices {
public:
    // Units by their English names, whatever the user reads: "mm", "cu dm" or "dm³", "kpa" and so on, in any letter
    // case. The value stays as it is where a unit is not known or the two measure different things.
    static double ConvertUnitValue(const QString& from, const QString& to, double value);
    // With as many digits as a converted value is good for.
    static QString FormatNumber(double value);

    // These answer what is wrong with the text, in the user's language, or nothing.
    static QString CheckRange(
        const ITextResource& texts, const QString& text, std::int32_t minimum, std::int32_t maximum);
    static QString CheckRealRange(const ITextResource& texts, const QString& text, double minimum, double maximum);
    static QString CheckAlphaNumeric(
        const ITextResource& texts, const QString& text, std::int32_t minimumLength, std::int32_t maximumLength);
    // Of two limits, for the one that the user looks at. Texts that are no numbers are wrong.
    enum class ELimit { Lower, Upper };
    static QString CheckLowerUpperPair(const ITextResource& texts, const QString& lower, const QString& upper,
        ELimit checked, bool allowsEqual = false);

    // February has 28 days here in every year.
    static SYSTEMTIME AddTimes(const SYSTEMTIME& left, const SYSTEMTIME& right);
    static SYSTEMTIME AddSecondsToTime(const SYSTEMTIME& time, std::uint32_t seconds);
};
