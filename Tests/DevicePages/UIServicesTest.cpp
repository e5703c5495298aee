/*
 * Checks the helper functions behind the device pages: unit conversion, checks on typed text, and
 * adding seconds to a time. The checking functions answer with an empty string when the text is
 * accepted and with the message for the user otherwise, so the tests read emptiness as the
 * verdict. The tests share no state and can run in any order.
 */
#include "DevicePages/UIServices.h"
#include "Tests/UIFramework/Control/FakeController.h"

#include <gtest/gtest.h>

namespace {

TEST(UIServices, ConvertUnitsByTheirNames)
{
    // A pair that cannot be converted gives the value back unchanged: psi to N-m and the unknown
    // Zoll both turn 5 into 5. Temperatures need an offset besides the factor, 100 * 9 / 5 + 32 =
    // 212.
    const struct {
        const char16_t* from;
        const char16_t* to;
        double value;
        double expected;
    } cases[] = {
        { u"CM", u"mm", 1, 10 },
        { u"in", u"mm", 2, 50.8 },
        { u"cm²", u"sq in", 6.4516, 1 },
        { u"cu cm", u"dm³", 2000, 2 },
        { u"°C", u"°F", 100, 212 },
        { u"°F", u"°C", 212, 100 },
        { u"K", u"°C", 0, -273.15 },
        { u"bar", u"kPa", 2.4, 240 },
        { u"ft-lb", u"N-m", 1, 1.3558179 },
        { u"hour", u"min", 1.5, 90 },
        { u"cu cm", u"cu m", 5, 5 },
        { u"psi", u"N-m", 5, 5 },
        { u"Zoll", u"mm", 5, 5 },
    };
    for (const auto& [from, to, value, expected] : cases)
        EXPECT_NEAR(
            expected, CY6FFUIServices::ConvertUnitValue(QString::fromUtf16(from), QString::fromUtf16(to), value), 1e-9)
            << _bstr_t(from) << " to " << _bstr_t(to);
}

TEST(UIServices, TellWhatIsWrongWithAnEntry)
{
    const CFakeController::CTexts texts;
    const auto real = [&](const char* text) {
        return CY6FFUIServices::CheckRealRange(texts, QString::fromLatin1(text), 0.1, 2).toStdString();
    };
    const std::string complaint = "Numeric Range shall be between 0.1 and 2";
    for (const char* accepted : { "0.1", "2", "1.5e0" })
        EXPECT_EQ("", real(accepted)) << accepted;
    for (const char* refused : { "3", "", "nan", "1 bar" })
        EXPECT_EQ(complaint, real(refused)) << refused;
    // A decimal comma gets a message of its own instead of the range complaint.
    EXPECT_EQ("A point is expected in place of the comma", real("1,5"));
    EXPECT_FALSE(CY6FFUIServices::CheckRange(texts, QStringLiteral("50.5"), 0, 100).isEmpty());
    EXPECT_TRUE(CY6FFUIServices::CheckRange(texts, QStringLiteral("50"), 0, 100).isEmpty());

    const auto name = [&](const char16_t* text) {
        return CY6FFUIServices::CheckAlphaNumeric(texts, QString::fromUtf16(text), 1, 16).isEmpty();
    };
    EXPECT_TRUE(name(u"FV-10 1_A"));
    // In turn: shorter than the minimum of 1, a point, a letter outside ASCII, and 17 characters
    // where 16 are allowed.
    for (const char16_t* refused : { u"", u"No. 7", u"Stellglied Süd", u"12345678901234567" })
        EXPECT_FALSE(name(refused)) << _bstr_t(refused);
}

TEST(UIServices, AddTimesOverTheEndOfMonthsAndYears)
{
    const struct {
        SYSTEMTIME start;
        std::uint32_t seconds;
        const char16_t* expected;
    } cases[] = {
        { { 2026, 12, 31, 23, 59, 30, 5 }, 45, u"2027-01-01T00:00:15.005" },
        { { 2026, 4, 30, 0, 0, 0, 0 }, 86400, u"2026-05-01T00:00:00.000" },
        { { 2026, 1, 31, 12, 0, 0, 0 }, 30 * 86400, u"2026-03-02T12:00:00.000" },
        { { 2026, 12, 1, 1, 0, 0, 0 }, 400 * 86400, u"2028-01-05T01:00:00.000" },
    };
    for (const auto& [start, seconds, expected] : cases) {
        // Milliseconds pass through untouched, as the .005 of the first row shows.
        const SYSTEMTIME end = CY6FFUIServices::AddSecondsToTime(start, seconds);
        EXPECT_EQ(_bstr_t(expected), CConversions::ToString(&end, true));
    }
}

}
