#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

namespace {

class TimeParameter : public CParameterTest { };

TEST_F(TimeParameter, TakesEnteredTimes)
{
    constexpr const char* refused = nullptr;
    const struct {
        ETimeKind kind;
        const OLECHAR* text;
        const char* stored; // milliseconds-days
        const char* shown = nullptr; // null: as entered
    } cases[] = {
        { ETimeKind::DateAndTime, u"1984-01-01 00:00:01.250", "1250-0" },
        { ETimeKind::DateAndTime, u"1984-01-02 00:00:00.000", "0-1" },
        { ETimeKind::DateAndTime, u"2163-06-06 23:59:59.999", "86399999-65535" },
        { ETimeKind::DateAndTime, u"2163-06-07 00:00:00.000", refused }, // does not fit into the days
        { ETimeKind::DateAndTime, u"2024-1-5 3:4:5.6", "11045006-14614", "2024-01-05 03:04:05.006" },
        { ETimeKind::DateAndTime, u"2024-02-29 10:00:00.1000", "36000100-14669", "2024-02-29 10:00:00.100" },
        { ETimeKind::DateAndTime, u"2023-02-29 10:00:00.000", refused },
        { ETimeKind::DateAndTime, u"2024-13-01 10:00:00.000", refused },
        { ETimeKind::DateAndTime, u"2024-01-01 24:00:00.000", refused },
        { ETimeKind::DateAndTime, u"2024-01-01 10:00:60.000", refused },
        { ETimeKind::DateAndTime, u"1983-12-31 23:59:59.000", refused },
        { ETimeKind::DateAndTime, u"2024-01-01 10:00:00", refused },
        { ETimeKind::DateAndTime, u"", refused },
        { ETimeKind::TimeOfDay, u"23:59:59.999", "86399999-0" },
        { ETimeKind::TimeOfDay, u"25:00:00.000", refused },
        { ETimeKind::Duration, u"3Days-00:00:02.007", "2007-3" },
        { ETimeKind::Duration, u"70000Days-00:00:00.000", refused },
        { ETimeKind::Duration, u"99999999999999999999Days-00:00:00.000", refused },
    };
    std::uint32_t identifier = 0;
    for (const auto& row : cases) {
        SCOPED_TRACE(_bstr_t(row.text).ToUtf8());
        CTimeParameter* parameter = factory.CreateTimeParameter(identifier++, {}, row.kind);
        const bool isRefused = row.stored == refused;
        EXPECT_EQ(Enter(*parameter, row.text), isRefused ? "##TIMEPARAMETER_INVALID_TIME_FORMAT" : "ok");
        EXPECT_EQ(parameter->GetValueWrapper().ToText().ToUtf8(), isRefused ? "0-0" : row.stored);
        if (isRefused)
            continue;
        EXPECT_EQ(Show(*parameter), row.shown != nullptr ? row.shown : _bstr_t(row.text).ToUtf8());
    }
}

TEST_F(TimeParameter, ShowsWhatTheDeviceHolds)
{
    CTimeParameter* date = factory.CreateTimeParameter(4, {}, ETimeKind::DateAndTime);
    CTimeParameter* time = factory.CreateTimeParameter(5, {}, ETimeKind::TimeOfDay);
    EXPECT_EQ(Show(*date), "1984-01-01 00:00:00.000");
    date->GetValueWrapper().SetTimeMilliseconds(90000000);
    time->GetValueWrapper().SetTimeMilliseconds(90000000);
    EXPECT_EQ(Show(*date), "1984-01-02 01:00:00.000");
    EXPECT_EQ(Show(*time), "25:00:00.000");
}

}
