#include "Tests/OnlineParameterization/Diagnostics/OpenedTest.h"

namespace {

using namespace std::chrono_literals;
using RampTestThreads = OpenedTest;

constexpr std::int32_t RampView = 1304;

TEST_F(RampTestThreads, GoFromTheSettingsToTheCurve)
{
    OpenTest(RampView);
    EXPECT_FALSE(CanPress("Start")) << "before the settings are applied";
    Press("Default");
    Press("Apply");
    ASSERT_TRUE(Passes([&] { return CanPress("Start"); }));
    const std::vector<QPointF> planned { { 0, 50 }, { 5, 50 }, { 10, 70 }, { 12, 70 }, { 17, 50 }, { 19, 50 },
        { 24, 30 }, { 26, 30 }, { 31, 50 }, { 33, 50 } };
    EXPECT_EQ(planned, GetCurve("Input Setpoint"));

    Press("Start");
    ASSERT_TRUE(Shows("Ramp Test in progress."));
    EXPECT_FALSE(IsUsable(*page));
    control->SavePicture("ramp-runs");
    LetDevicePass(40s);
    ASSERT_TRUE(Shows("Results plotting completed"));
    const auto& curve = GetCurve("Output Position");
    ASSERT_EQ(260U, curve.size());
    EXPECT_EQ(5, curve.front().x());
    EXPECT_NEAR(70, curve[60].y(), 3) << "6 s later it rests at the first break point";
    EXPECT_NEAR(30, curve[205].y(), 3);
    EXPECT_FALSE(CanPress("Start"));
    ::SavePicture(*page, QStringLiteral("ramp"));
    ExpectFilesToKeepAll();
}

}
