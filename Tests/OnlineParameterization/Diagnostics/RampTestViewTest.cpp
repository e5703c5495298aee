/*
 * Drives the ramp test page against a simulated positioner, from the settings through the start to
 * the recorded curve. The page lets a test start only after its settings have been applied, and
 * Start() goes through that order for the tests that need a running one. LetDevicePass brings the
 * device to the end of the ramp, after which the page fetches the results frame by frame. Around
 * this path the tests disturb the bus, the connection, the mode or the device's records, and check
 * which buttons, messages and commands follow. Faults and bus times stay in force until they are
 * set again.
 */
#include "DevicePages/WindowFace.h"
#include "Tests/OnlineParameterization/Diagnostics/OpenedTest.h"

#include <cmath>

namespace {

using namespace std::chrono_literals;

constexpr std::int32_t RampView = 1304;

// The settings must be applied before Start can be pressed, so the order of the presses is fixed.
// A failed assertion in Start() leaves only this helper, and the calling test goes on.
struct RampTestThreads : OpenedTest {
    void Start()
    {
        OpenTest(RampView);
        Press("Default");
        Press("Apply");
        Press("Start");
        ASSERT_TRUE(Shows("Ramp Test in progress."));
    }
};

TEST_F(RampTestThreads, GoFromTheSettingsToTheCurve)
{
    OpenTest(RampView);
    EXPECT_FALSE(CanPress("Start")) << "before the settings are applied";
    Press("Default");
    Press("Apply");
    ASSERT_TRUE(Passes([&] { return CanPress("Start"); }));
    // Seconds and positions: from 50 the ramp rises to 70 between 5 s and 10 s, rests for 2 s and
    // returns by 17 s, then does the same downwards to 30.
    const std::vector<QPointF> planned { { 0, 50 }, { 5, 50 }, { 10, 70 }, { 12, 70 }, { 17, 50 }, { 19, 50 },
        { 24, 30 }, { 26, 30 }, { 31, 50 }, { 33, 50 } };
    EXPECT_EQ(planned, GetCurve("Input Setpoint"));

    // With the settings already in the device, a second Apply has nothing to write, yet Start must
    // remain possible.
    Press("Apply");
    EXPECT_TRUE(control->Shows(QStringLiteral("Nothing was changed")));
    Press("Start");
    ASSERT_TRUE(Shows("Ramp Test in progress."));
    // The message of the idle Apply has to be gone once the test runs, wherever on the page it
    // might be repeated.
    for (const auto* label : FindAll<CLabel>(*page))
        EXPECT_NE(QStringLiteral("Nothing was changed"), label->text()) << "by a test?";
    EXPECT_FALSE(IsUsable(*page));
    control->SavePicture("ramp-runs");
    LetDevicePass(40s);
    EXPECT_TRUE(Shows("Results Frame 02: Received"));
    ASSERT_TRUE(Shows("Results plotting completed"));
    // The 260 samples are 0.1 s apart and begin at 5 s. Index 60 is thus at 11 s, within the rest
    // at 70 from 10 s to 12 s, and index 205 at 25.5 s, within the rest at 30 from 24 s to 26 s.
    const auto& curve = GetCurve("Output Position");
    ASSERT_EQ(260U, curve.size());
    EXPECT_EQ(5, curve.front().x());
    EXPECT_NEAR(70, curve[60].y(), 3) << "6 s later it rests at the first break point";
    EXPECT_NEAR(30, curve[205].y(), 3);
    // A finished run does not leave Start ready for a second one, as the settings have to be
    // applied again first.
    EXPECT_FALSE(CanPress("Start"));
    ::SavePicture(*page, QStringLiteral("ramp"));
    ExpectFilesToKeepAll();
}

// The next key or the wheel would change a setting.
TEST_F(RampTestThreads, KeepTheFocusForWhatTheUserWasIn)
{
    OpenTest(RampView);
    const QWidget& view = *control->GetController().GetView(RampView);
    // The caption must exist on the page, because the result of the search is dereferenced without
    // a comparison with the end.
    const auto find = [&](const char* caption) {
        const auto buttons = FindFields<CButton>(*page);
        return *std::ranges::find(buttons, QString::fromLatin1(caption), &CButton::text);
    };
    auto& entry = FindField<CEntryBox>(*page, "Start Position:");
    const std::function<void()> press = [&] { QTest::keyClick(find("Apply"), Qt::Key_Return); };
    // An upload that the frame asks for locks the page without any key or click on it, so the user
    // may be in the middle of an entry.
    const std::function<void()> upload = [&] {
        const _bstr_t id = u"7";
        EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
            return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
        }));
    };
    const struct {
        const char* name;
        QWidget* field;
        const std::function<void()>& lock;
        QWidget* next; // to which he goes meanwhile
    } cases[] = {
        { "button", find("Apply"), press, nullptr },
        { "elsewhere", &entry, upload, find("Save") },
        { "entry", &entry, upload, nullptr },
    };
    for (const auto& [name, field, lock, next] : cases) {
        SCOPED_TRACE(name);
        Type(entry, field == &entry ? "4" : "5");
        field->setFocus();
        // The slow bus keeps the page locked long enough for the disabled field to be seen.
        SetBusTime(5ms);
        lock();
        ASSERT_TRUE(Waits([&] { return !field->isEnabled(); }));
        // Qt takes the focus from a widget that is disabled. The view has to receive it, or it
        // would go to some other field.
        EXPECT_TRUE(view.hasFocus());
        if (next != nullptr)
            next->setFocus();
        SetBusTime({});
        EXPECT_TRUE(Passes([&] { return field->isEnabled(); }));
        // The focus returns to the locked field only if the user has not moved it himself in the
        // meantime.
        EXPECT_TRUE((next != nullptr ? next : field)->hasFocus());
    }
    // The last round left "4" in the entry. The "2" makes it "42" only if the focus came back
    // without selecting the text or moving the cursor.
    QTest::keyClicks(QApplication::focusWidget(), QStringLiteral("2"));
    EXPECT_EQ("42", entry.text().toStdString());
}

TEST_F(RampTestThreads, CanBeAbortedAlsoAfterTheUserWasElsewhere)
{
    Start();
    Open(1500);
    OpenTest(RampView, false);
    EXPECT_TRUE(HasLabel(*page, "Ramp Test in progress."));
    // Abort is taken by its place, the fourth button of the page, and pressed by key to show that
    // it works for a page that was left and opened again.
    CButton& abort = *FindFields<CButton>(*page)[3];
    abort.setFocus();
    QTest::keyClick(&abort, Qt::Key_Return);
    ASSERT_TRUE(Shows("Ramp Test aborted."));
    // 255 is the command that Abort sends to the device.
    EXPECT_TRUE(std::ranges::count(GetCommands(), 255) > 0);
    EXPECT_TRUE(GetCurve("Output Position").empty());
    EXPECT_TRUE(Passes([&] { return IsUsable(*page); }));
    EXPECT_TRUE(control->GetController().GetView(RampView)->hasFocus()) << "where one more key does no harm";
    EXPECT_FALSE(CanPress("Start"));
}

TEST_F(RampTestThreads, KeepsItsAbortWithoutAWordWhileTheFrameLendsNoConnection)
{
    Start();
    // The device refuses the write, so the first abort fails and the test goes on running.
    SetFault("WriteRequest", EBusFault::DeviceError);
    Press("Abort");
    EXPECT_TRUE(Shows("Ramp Test still runs. Abort again."));
    EXPECT_TRUE(dtm.ReleaseCommunication());
    Settle();
    frame->TakeCalls();
    CClock::Duration passed {};
    // The condition adds 1 s at each call and holds at the sixth, when 6 s exceed 5 s. This gives
    // the pending abort time for repeated attempts, none of which may report an error to the
    // frame.
    EXPECT_TRUE(Passes([&] { return (passed += 1s) > 5s; }, 1s));
    EXPECT_EQ(0, std::ranges::count_if(frame->calls, [](const std::string& call) {
        return call.starts_with("OnErrorMessage");
    })) << testing::PrintToString(frame->calls);
    SetFault({}, EBusFault::None);
    Connect();
    // No second press is needed: the abort that failed is sent once the connection is back.
    EXPECT_TRUE(Passes([&] { return std::ranges::count(GetCommands(), 255) > 0; }));
}

TEST_F(RampTestThreads, CanBeAbortedWhileAPrintoutIsRead)
{
    Start();
    std::string printout;
    // The documentation is fetched inside the frame's own call, so the printout is being read
    // while the test continues below.
    frame->onCall = [&](const std::string& call) {
        if (!call.starts_with("OnPrint"))
            return;
        const _bstr_t functionCall = _bstr_t::FromUtf8(call.substr(call.find('|') + 1));
        printout = ReadText([&](BSTR* text) {
            return dtm.As<IDtmDocumentation>()->GetDocumentation(functionCall.GetBSTR(), text);
        }).ToUtf8();
    };
    // At 300 ms for the bus the printout takes long enough for the abort to overtake it.
    SetBusTime(300ms);
    CActionEvent print(CWindowFace::Print, CActionEvent::Push, {});
    EXPECT_TRUE(control->GetController().FireEvent(print));
    EXPECT_TRUE(Waits([&] {
        return std::ranges::any_of(frame->calls,
            [](const std::string& call) { return call.starts_with("OnProgress FV 7|Reading the values"); });
    }));
    const auto start = std::chrono::steady_clock::now();
    FindFields<CButton>(*page)[3]->click();
    EXPECT_TRUE(Waits([&] { return std::ranges::count(GetCommands(), 255) > 0; }));
    EXPECT_LT(std::chrono::steady_clock::now() - start, 2s);
    // An empty printout proves that the abort did not wait for the reading to end.
    EXPECT_EQ("", printout);
    SetBusTime({});
    EXPECT_TRUE(Waits([&] { return !printout.empty(); }));
    // The function refers to local variables of this test and must not outlive them.
    frame->onCall = {};
}

TEST_F(RampTestThreads, FetchWhatEndedMeanwhileAndNameWhatIsMissing)
{
    Start();
    Open(1500);
    LetDevicePass(40s);
    positioner.Run([](CPositionerChannel& channel) { channel.device.foreignFrames = 3; });
    OpenTest(RampView, false);
    ASSERT_TRUE(Shows("Results plotting completed\nLost Frames: 1"));
    const auto& curve = GetCurve("Output Position");
    // One point that is not a number stands for the 61 lost samples, followed by samples 61 to
    // 259: 1 + 199 = 200. The first of these keeps its time, 5 s + 61 * 0.1 s = 11.1 s.
    ASSERT_EQ(1U + 260 - 61, curve.size());
    EXPECT_TRUE(std::isnan(curve.front().y()));
    EXPECT_EQ(5 + 6.1, curve[1].x()) << "the others stay where they belong";
    EXPECT_NEAR(70, curve[1].y(), 3);
    ::SavePicture(*page, QStringLiteral("ramp-gap"));
    ExpectFilesToKeepAll();
    EXPECT_TRUE(dtm.ReleaseCommunication());
    EXPECT_TRUE(Waits([&] { return !control->GetController().IsEditAllowed(); }));
    EXPECT_TRUE(CanPress("Save")) << "the curve outlives the connection";
    Connect();
}

TEST_F(RampTestThreads, FetchAgainWhatALostConnectionHasCost)
{
    Start();
    LetDevicePass(40s);
    ASSERT_TRUE(Shows("Results upload in progress"));
    EXPECT_TRUE(dtm.ReleaseCommunication());
    ASSERT_TRUE(Shows("Results upload failed\nLost Frames: 5"));
    // Connecting is enough to repeat the upload, with no button pressed, and the curve is then
    // complete.
    Connect();
    ASSERT_TRUE(Shows("Results plotting completed"));
    EXPECT_EQ(260U, GetCurve("Output Position").size());
}

TEST_F(RampTestThreads, StartOnlyOutOfService)
{
    SetMode(8);
    OpenTest(RampView);
    Press("Apply");
    ASSERT_TRUE(Shows("Put the device into Out of Service"));
    EXPECT_FALSE(CanPress("Start"));
    SetMode(OutOfService);
    // The page follows the mode by itself, so the settings applied before count without another
    // Apply.
    EXPECT_TRUE(Passes([&] { return CanPress("Start"); }));
    SetMode(8);
    EXPECT_TRUE(Passes([&] { return !CanPress("Start"); }));
}

TEST_F(RampTestThreads, StopWhatAnotherUserRuns)
{
    OpenTest(RampView);
    // Changes the first byte of a record and writes the rest back as it was read, directly in the
    // device and not through the page.
    const auto write = [this](std::uint8_t record, std::uint8_t firstByte) {
        positioner.Run([&](CPositionerChannel& channel) {
            const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, record);
            Bytes content;
            channel.device.Read(slot, index, content);
            content.at(0) = firstByte;
            channel.device.Write(slot, index, content);
        });
    };
    write(162, 0); // one way
    // Record 164 takes the commands, and 24 starts the ramp. The page has to notice a test that it
    // did not start.
    write(164, 24);
    ASSERT_TRUE(Shows("Ramp Test in progress."));
    EXPECT_TRUE(Passes([&] { return FindField<CChoiceBox>(*page, "Ramp Type:").GetSelected() == 0; }));
    Press("Abort");
    ASSERT_TRUE(Shows("Ramp Test aborted."));

    Press("Apply");
    ASSERT_TRUE(Passes([&] { return CanPress("Start"); }));
    write(164, 21); // steps, which have a page of their own
    Press("Start");
    // The page does not report the foreign step test as its own, but its Start fails on it, and
    // Abort still has to end it.
    ASSERT_TRUE(Shows("Ramp Test failed. DEVICE_IS_BUSY"));
    Press("Abort");
    ASSERT_TRUE(Shows("Aborted by user"));
    EXPECT_EQ(255, GetCommands().back());
}

TEST_F(RampTestThreads, StartOnlyOnTheWayThatIsShown)
{
    OpenTest(RampView);
    Press("Apply");
    ASSERT_TRUE(Passes([&] { return CanPress("Start"); }));
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 162);
    positioner.Run([&](CPositionerChannel& channel) { // another user has other plans
        Bytes settings;
        channel.device.Read(slot, index, settings);
        settings.at(2) += 1;
        channel.device.Write(slot, index, settings);
    });
    // Once read, the changed record no longer matches what was applied here, so Start has to wait
    // for another Apply.
    EXPECT_TRUE(control->Click(QStringLiteral("Read")));
    EXPECT_TRUE(Passes([&] { return IsUsable(*page); }));
    EXPECT_FALSE(CanPress("Start"));
}

}
