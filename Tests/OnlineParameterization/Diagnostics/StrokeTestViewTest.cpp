#include "Tests/OnlineParameterization/Diagnostics/OpenedTest.h"

#include "UIFramework/Widgets/ListBox.h"

namespace {

using namespace std::chrono_literals;

constexpr std::int32_t StrokeView = 1305;

struct StrokeTestThreads : OpenedTest {
    void Apply()
    {
        Press("Default");
        Press("Apply");
        ASSERT_TRUE(Passes([&] { return CanPress("Start"); }));
    }
};

TEST_F(StrokeTestThreads, GoFromTheSettingsToTheCurve)
{
    OpenTest(StrokeView);
    Apply();
    Press("Start");
    ASSERT_TRUE(Shows("Partial Stroke Test in progress."));
    LetDevicePass(20s);
    Press("Upload");
    ASSERT_TRUE(Shows("Results plotting completed"));
    const auto& setpoint = GetCurve("Input Setpoint");
    const auto& curve = GetCurve("Output Position");
    ASSERT_EQ(5U, setpoint.size());
    ASSERT_EQ(100U, curve.size());
    EXPECT_EQ(setpoint.front().y(), curve.front().y());
    EXPECT_EQ(setpoint.front().y() - 30, setpoint[1].y());
    EXPECT_EQ(2U, GetCurve("t63").size());
    ::SavePicture(*page, QStringLiteral("stroke"));
    ExpectFilesToKeepAll();
}

}
