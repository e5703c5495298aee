/*
 * Runs the multi step test, page 1303, on the simulated positioner and checks curves, step
 * results, lost frames and aborts. The usual path is OpenTest, Apply, then RunTest, which starts
 * the test, lets the device's time pass and waits for the outcome. The device's time and the
 * control's clock are separate, so a test has to move the one that it needs. Curves are read from
 * the plot, while the commands that the device received show what was really ordered.
 */
#include "Tests/OnlineParameterization/Diagnostics/OpenedTest.h"
#include "UIFramework/Display/Lamp.h"
#include "UIFramework/Widgets/ListBox.h"

#include <QScrollBar>

namespace {

using namespace std::chrono_literals;

struct MultiStepTestThreads : OpenedTest {
    static constexpr std::int32_t View = 1303;

    void Apply()
    {
        Press("Default");
        Press("Apply");
        // Start can be pressed only after the settings are applied, so this also shows that they
        // have arrived.
        ASSERT_TRUE(Passes([&] { return CanPress("Start"); }));
    }
    void RunTest(const char* outcome)
    {
        Press("Start");
        // The start must have been noticed before the device's time is moved, or the 20 seconds
        // could pass before the valve sets out.
        ASSERT_TRUE(Shows("Multi Step Test in progress."));
        LetDevicePass(20s);
        ASSERT_TRUE(Shows(outcome));
    }
    CListBox& ListResults(int result)
    {
        auto& choice = *FindFields<CChoiceBox>(*page).front();
        EXPECT_TRUE(choice.isEnabled());
        choice.Select(result);
        // The handler is called directly after the selection, so that the list is filled for the
        // chosen result.
        choice.onSelect();
        return *FindFields<CListBox>(*page).front();
    }
};

TEST_F(MultiStepTestThreads, ShowHowTheValveFollowsEachStep)
{
    OpenTest(View);
    Apply();
    QApplication::processEvents();
    EXPECT_EQ(0, control->GetController().GetView(View)->verticalScrollBar()->value()) << "Start is where it was";
    const auto& setpoints = GetCurve("Input Setpoint");
    // Eight steps give two points each, and the two ends of the curve make 18.
    ASSERT_EQ(18U, setpoints.size());
    // Each step is an upright edge, two points at the same time: at 2 s from 50 to 60, at 4 s back
    // to 50, at 6 s down to 40.
    EXPECT_EQ((std::vector<QPointF> { { 2, 50 }, { 2, 60 }, { 4, 60 }, { 4, 50 }, { 6, 50 }, { 6, 40 } }),
        std::vector<QPointF>(setpoints.begin() + 1, setpoints.begin() + 7));
    RunTest("Results plotting completed");
    const auto& positions = GetCurve("Output Position");
    // Eight steps of 2 s at ten points a second make 160. Point 18 lies at 2 + 1.8 = 3.8 s and
    // point 138 at 15.8 s, each just before the next step, when the valve has settled.
    ASSERT_EQ(160U, positions.size());
    EXPECT_EQ(2, positions.front().x());
    EXPECT_NEAR(60, positions[18].y(), 2);
    EXPECT_NEAR(30, positions[138].y(), 2);

    auto& list = ListResults(2); // T63
    ASSERT_EQ(8, list.count());
    // The seven characters of "3   -  " stand before the number.
    const double t63 = list.item(2)->text().mid(7).toDouble();
    EXPECT_EQ(QStringLiteral("3   -  %1").arg(t63, 0, 'f', 2), list.item(2)->text());
    EXPECT_TRUE(t63 > 0.1 && t63 < 2) << t63;
    list.setCurrentRow(2);
    list.onDoubleClick(2);
    // The third step begins at 2 + 2 * 2 = 6 s, and the second mark stands later by the time that
    // the list shows.
    EXPECT_EQ((std::vector<QPointF> { { 6, 0 }, { 6, 100 } }), GetCurve("Step Start"));
    EXPECT_EQ((std::vector<QPointF> { { 6 + t63, 0 }, { 6 + t63, 100 } }), GetCurve("t63"));
    // English comes last because the captions pressed afterwards are English.
    for (const auto& [language, name, caption] :
        { std::tuple { 1031, "de", "Bestanden" }, { 1033, "en", "Test OK" } }) {
        Speak(language);
        ASSERT_TRUE(Shows(caption));
        ASSERT_TRUE(Passes([&] { return IsUsable(*page); }));
        EXPECT_EQ("", FindPageFlaws(*page).join(u'\n').toStdString()) << name;
        ::SavePicture(*page, QStringLiteral("page1303-curves-") + QString::fromLatin1(name));
    }
    ExpectFilesToKeepAll();
    EXPECT_EQ(0, list.count()) << "the file holds no results of the steps";
}

TEST_F(MultiStepTestThreads, LeaveGapsForLostFrames)
{
    OpenTest(View);
    for (const auto& [foreignFrames, outcome, count, hasSteps] : {
             // Three foreign frames use up one frame of results, so 12 of them cost four. In the
             // first case the curve resumes at point 61, at 2 + 6.1 = 8.1 s; the 99 points left
             // and the one without a value that stands for the gap make 100.
             std::tuple { 3, "Results plotting completed\nLost Frames: 1", 100U, true },
             std::tuple { 12, "Results upload failed\nLost Frames: 4", 3U, false },
         }) {
        Apply();
        positioner.Run([&](CPositionerChannel& channel) { channel.device.foreignFrames = foreignFrames; });
        RunTest(outcome);
        const auto& positions = GetCurve("Output Position");
        ASSERT_EQ(count, positions.size());
        EXPECT_TRUE(std::isnan(positions[0].y()));
        EXPECT_NEAR(8.1, positions[1].x(), 1e-9);
        EXPECT_EQ(hasSteps, FindFields<CChoiceBox>(*page).front()->isEnabled());
    }
}

TEST_F(MultiStepTestThreads, StopTheValveAlsoAfterAPageChange)
{
    OpenTest(View);
    Apply();
    Press("Start");
    ASSERT_TRUE(Shows("Multi Step Test in progress."));
    Open(1601); // which asks the device something itself
    control->GetController().GetClock().Advance(2s);
    Settle();
    Open(View);
    ASSERT_TRUE(Shows("Multi Step Test in progress."));
    Press("Abort");
    ASSERT_TRUE(Shows("Multi Step Test aborted."));
    const auto commands = GetCommands();
    const auto start = std::ranges::find(commands, 21);
    // Makes sure that a command follows the start, as start[1] is read next.
    ASSERT_LT(1, commands.end() - start);
    EXPECT_EQ(255, start[1]);
    // Coming back to the page must not start the test a second time.
    EXPECT_EQ(1, std::ranges::count(commands, 21));
    ASSERT_TRUE(Passes([&] { return IsUsable(*page); }));
    EXPECT_FALSE(CanPress("Start")) << "before the settings are applied again";
}

TEST_F(MultiStepTestThreads, FetchWhatEndedBeforeAnotherPageAskedTheDevice)
{
    OpenTest(View);
    Apply();
    Press("Start");
    ASSERT_TRUE(Shows("Multi Step Test in progress."));
    const QWidget& log = Open(1307).GetPage();
    Settle();
    LetDevicePass(20s);
    // The log upload comes between the end of the test and the fetching of its results, which must
    // still be there afterwards.
    EXPECT_TRUE(control->Click(QStringLiteral("Refresh Log")));
    EXPECT_TRUE(Passes([&] { return HasLabel(log, "Event log upload is completed"); }));
    Open(View);
    EXPECT_TRUE(Shows("Results plotting completed"));
}

TEST_F(MultiStepTestThreads, CallNoTestAbortedThatHasEnded)
{
    OpenTest(View);
    Apply();
    // Waits only until the upload has begun, so that Abort meets the upload and no longer the
    // test.
    RunTest("Results upload in progress");
    Press("Abort");
    ASSERT_TRUE(Shows("Results upload aborted by user"));
    EXPECT_EQ(255, GetCommands().back()) << "the valve stops whatever moves it";
    const auto countFailed
        = [&] { return std::ranges::count(FindFields<CLamp>(*page), ELamp::Failed, &CLamp::GetState); };
    EXPECT_EQ(0, countFailed());

    Apply();
    Press("Clear All");
    Press("Start");
    ASSERT_TRUE(Shows("Multi Step Test in progress."));
    EXPECT_EQ(18U, GetCurve("Input Setpoint").size()) << "the way that the valve takes now";
    Press("Abort");
    ASSERT_TRUE(Shows("Multi Step Test aborted."));
    EXPECT_EQ(1, countFailed()) << "the next one was aborted";
}

// The device may hold what no page has written.
TEST_F(MultiStepTestThreads, TakeAsManyWavesAsThePageAllows)
{
    positioner.Run([](CPositionerChannel& channel) {
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 161);
        Bytes settings;
        // The whole block is read first so that only the one byte differs when it is set again.
        channel.device.Read(slot, index, settings);
        settings.at(18) = 127; // waves
        channel.device.Set(slot, index, settings, true);
    });
    OpenTest(View);
    EXPECT_FALSE(CanPress("Apply"));
    Press("Default");
    // 14 waves have 28 steps. At 1 s each, after a start at 2 s, they end at 30 s, within the 31 s
    // that the device is given, and leave 280 points.
    Type(FindField<CEntryBox>(*page, "Number of Waves:"), "14");
    Type(FindField<CEntryBox>(*page, "Step Size:"), "5");
    Type(FindField<CEntryBox>(*page, "Step Length:"), "1");
    Press("Apply");
    ASSERT_TRUE(Passes([&] { return CanPress("Start"); }));
    Press("Start");
    ASSERT_TRUE(Shows("Multi Step Test in progress."));
    LetDevicePass(31s);
    ASSERT_TRUE(Shows("Results plotting completed"));
    EXPECT_EQ(280U, GetCurve("Output Position").size());
    ASSERT_EQ(28U, GetPlot().notes.size());
    for (const SPlotNote& note : GetPlot().notes) {
        for (const QPointF& point : GetCurve("Output Position")) // over the width of a number
            EXPECT_TRUE(std::abs(point.x() - note.place.x()) > 0.2 || std::abs(point.y() - note.place.y()) > 3)
                << note.text.toStdString();
    }
    const auto& list = ListResults(5); // settling time
    ASSERT_EQ(28, list.count());
    EXPECT_GT(list.item(27)->text().mid(7).toDouble(), 0.2);
}

}
