/*
 * Drives the partial stroke test page against a simulated positioner, both for single tests and
 * for the automatic one that the device repeats at intervals. An automatic start first writes the
 * mode into the settings record and then sends the start command. An abort sends a command and
 * also switches the mode off. Either write can fail alone, so many tests refuse one record and
 * compare the page's messages with the mode read straight from the device. Further tests cover
 * typing while the page refreshes itself, an abort still owed after the page is left, and results
 * recorded by another test.
 */
#include "DTM/Foundation/TimeLimits.h"
#include "Tests/OnlineParameterization/Diagnostics/OpenedTest.h"

#include "UIFramework/Widgets/ListBox.h"

#include <QElapsedTimer>
#include <QFileDialog>
#include <QProgressBar>

namespace {

using namespace std::chrono_literals;

constexpr std::int32_t StrokeView = 1305;
// The tests count this command to tell whether a test was really started, apart from the automatic
// mode being switched on.
constexpr int StartCommand = 28;

// The helpers read and change the settings record in the device itself. They therefore work, and
// show the true state, even while a fault blocks the requests of the page.
struct StrokeTestThreads : OpenedTest {
    const CDeviceMemory::Address StrokeSettings = CDeviceMemory::Locate(EDeviceBlock::Positioner, 163);

    // The first byte of the record is the mode: 1 while the automatic test is on and 0 when it is
    // off.
    int GetMode() const // in the device
    {
        Bytes record;
        const auto [slot, index] = StrokeSettings;
        positioner.Run([&](CPositionerChannel& channel) { channel.device.Read(slot, index, record); });
        return record.at(0);
    }
    // Reads the record first and changes only the mode, so that the other settings survive.
    void SwitchOn() const // as another master does
    {
        positioner.Run([&](CPositionerChannel& channel) {
            const auto [slot, index] = StrokeSettings;
            Bytes settings;
            channel.device.Read(slot, index, settings);
            settings.at(0) = 1;
            channel.device.Write(slot, index, settings);
        });
    }
    // By their offsets in the record.
    enum ESetting { TimeInterval = 4, MaxWaitingTime = 6, PauseTime = 8 };
    int GetSetting(ESetting setting) const // in the device
    {
        Bytes record;
        const auto [slot, index] = StrokeSettings;
        positioner.Run([&](CPositionerChannel& channel) { channel.device.Read(slot, index, record); });
        return GetNumber<std::uint16_t>(record, setting);
    }
    void ChangeSetting(ESetting setting, std::uint16_t value) const // as another master does
    {
        positioner.Run([&](CPositionerChannel& channel) {
            const auto [slot, index] = StrokeSettings;
            Bytes settings;
            channel.device.Read(slot, index, settings);
            PutNumber(settings, setting, value);
            channel.device.Write(slot, index, settings);
        });
    }
    // Works on whichever test page is open, so the ramp page uses it too. Start is released only
    // when the settings have been written, hence the wait.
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
    // The setpoint needs only its five corners, while the position is a recorded series of 100
    // samples.
    ASSERT_EQ(5U, setpoint.size());
    ASSERT_EQ(100U, curve.size());
    EXPECT_EQ(setpoint.front().y(), curve.front().y());
    EXPECT_EQ(setpoint.front().y() - 30, setpoint[1].y());
    EXPECT_EQ(2U, GetCurve("t63").size());
    ::SavePicture(*page, QStringLiteral("stroke"));
    ExpectFilesToKeepAll();
    ::SavePicture(*page, QStringLiteral("stroke-loaded"));
}

TEST_F(StrokeTestThreads, RunAtIntervalsUntilThatIsSwitchedOff)
{
    OpenTest(StrokeView);
    auto& mode = FindField<CChoiceBox>(*page, "PST mode:");
    const auto& list = *FindFields<CListBox>(*page).front();
    const auto hasLine
        = [&](const char* text) { return !list.findItems(QString::fromLatin1(text), Qt::MatchExactly).empty(); };
    // One key down chooses the automatic test. Apply is then blocked, because Start itself writes
    // the settings.
    QTest::keyClick(&mode, Qt::Key_Down);
    ASSERT_FALSE(CanPress("Apply"));
    // The device is still out of service here, which the automatic test does not allow. The
    // refusal must come before any command is sent.
    Press("Start");
    ASSERT_TRUE(HasLabel(*page, "Put the device into In Service"));
    EXPECT_EQ(0, std::ranges::count(GetCommands(), StartCommand));

    SetMode(8);
    ASSERT_TRUE(Passes([&] { return HasLabel(*page, "AUTO"); }));
    Press("Start");
    ASSERT_TRUE(Shows("Partial Stroke Test in progress.")) << "the first one comes at once";
    EXPECT_EQ(1, GetMode());
    EXPECT_TRUE(hasLine("Auto test status : In progress"));
    ::SavePicture(*page, QStringLiteral("stroke-automatic"));
    LetDevicePass(60s);
    Press("Upload Last");
    ASSERT_TRUE(Shows("Results plotting completed"));
    EXPECT_FALSE(GetCurve("Output Position").empty());
    EXPECT_TRUE(hasLine("Upload finished"));

    SetMode(OutOfService);
    const auto [slot, index] = StrokeSettings;
    // Only the settings record refuses writes. The abort command gets through, but the mode stays
    // at 1, and the page must not claim that the automatic test is off.
    SetFault("WriteRequest " + std::to_string(slot) + '/' + std::to_string(index), EBusFault::DeviceError);
    Press("Abort");
    ASSERT_TRUE(Shows("The automatic test may still be on. Abort it."));
    EXPECT_EQ(1, GetMode());
    SetFault({}, EBusFault::None);
    FindField<CButton>(*page, "Automatic PST Start/Abort:").click(); // the other one may still be at work
    EXPECT_TRUE(Passes([&] { return IsUsable(*page) && CanPress("Apply"); }));
    EXPECT_EQ(0, GetMode());
    // One abort command belongs to each of the two clicks, the one that failed halfway and the one
    // that succeeded.
    EXPECT_EQ(2, std::ranges::count(GetCommands(), 255));
    EXPECT_TRUE(hasLine("No auto PST in progress"));
    EXPECT_TRUE(HasLabel(*page, "Aborted by user")) << "no test ran, so none has failed";
    // Switched on from outside, the automatic test has to appear in the list without any action on
    // the page.
    SwitchOn();
    EXPECT_TRUE(Passes([&] { return hasLine("Automatic PST enabled"); }));
}

// The page reads its settings every two seconds.
TEST_F(StrokeTestThreads, TakeWhatIsTypedWithPauses)
{
    SetMode(8);
    // The device holds 5000, which the page shows as 5, so the first digit typed below is no
    // difference yet.
    ChangeSetting(MaxWaitingTime, 5000);
    OpenTest(StrokeView);
    ASSERT_TRUE(Passes([&] { return HasLabel(*page, "AUTO"); }));
    // Starts from the widget that has the focus, so the test also depends on the tab order of the
    // page.
    const auto tab = [this] { QTest::keyClick(control->GetWindow().focusWidget(), Qt::Key_Tab); };

    Type(FindField<CEntryBox>(*page, "Max Waiting Time:"), "5"); // so far what the device holds
    // A pause of 3 s is longer than the page's reading interval, so at least one refresh falls
    // between the two digits. It must not replace the "5" that is being continued to "50".
    Pause(3s);
    TypeOn("0");

    tab();
    // The field has the focus but is untouched, so it must still take the new value. The text has
    // to stay selected as well, so that "5" replaces "3.0" instead of being added to it.
    ChangeSetting(PauseTime, 3000);
    ASSERT_TRUE(Passes([&] { return FindField<CEntryBox>(*page, "Pause Time:").text() == QStringLiteral("3.0"); }));
    TypeOn("5");

    tab();
    QTest::keyClick(&FindField<CChoiceBox>(*page, "PST mode:"), Qt::Key_Down);
    tab();
    ASSERT_EQ("24", FindField<CEntryBox>(*page, "Time Interval:").selectedText().toStdString());
    // Here the refresh meets a selected "24". If the selection were lost, "48" would be added to
    // the old digits.
    Pause(3s);
    TypeOn("48");

    Press("Start");
    ASSERT_TRUE(Passes([&] { return GetMode() == 1; }));
    Settle();
    // 50 on the page is 50'000 in the record, which still fits into its 16 bits.
    EXPECT_EQ(50'000, GetSetting(MaxWaitingTime));
    EXPECT_EQ(5000, GetSetting(PauseTime));
    EXPECT_EQ(48, GetSetting(TimeInterval));
}

// The valve would go on moving at each interval, with nobody left who knows.
TEST_F(StrokeTestThreads, GoOnSwitchingItOffWhenThePageIsLeft)
{
    SwitchOn();
    OpenTest(StrokeView, false);
    ASSERT_TRUE(Passes([&] { return CanPress("Abort"); }));
    const QLabel& notice = *control->GetWindow().notice;
    const auto isTold = [&] { return notice.isVisible() && notice.text().contains(QStringLiteral("the abort")); };
    SetFault("WriteRequest", EBusFault::DeviceError); // also of the abort of a test that runs
    Press("Abort");
    Open(1100);
    // An abort that was just sent gets some time before the user is bothered with a notice.
    EXPECT_FALSE(isTold()) << "it may only just have been sent";
    const CClock& clock = control->GetController().GetClock();
    const auto start = clock.GetElapsed();
    // Two minutes pass in steps of 1 s on the controller's clock, during which the refused abort
    // stays pending.
    ASSERT_TRUE(Passes([&] { return clock.GetElapsed() - start > 2min; }, 1s));
    EXPECT_TRUE(isTold());
    control->SavePicture("abort-due");
    // While the abort is owed, the window may not close without asking.
    EXPECT_FALSE(control->Close()) << "without a question";
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 164);
    // This fault replaces the general one: the settings can be written again, but the command
    // record cannot. The mode must then go to 0 although the command still fails, and the notice
    // stays until both are done.
    SetFault("WriteRequest " + std::to_string(slot) + '/' + std::to_string(index), EBusFault::DeviceError);
    EXPECT_TRUE(Passes([&] { return GetMode() == 0; })) << "whatever becomes of the other one";
    EXPECT_TRUE(isTold());
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Passes([&] { return !isTold(); }));
}

TEST_F(StrokeTestThreads, SwitchOffNothingAtAnotherAddress)
{
    // Puts a new device with its automatic test on in place of the old one, and only then tells
    // the DTM the address. The page thus meets a device that an abort would visibly change.
    const auto moveTo = [this](std::uint8_t address) { // to a device whose automatic test is on
        positioner.Run([&](CPositionerChannel& channel) {
            channel.device = CDeviceMemory();
            channel.busAddress = address;
        });
        SwitchOn();
        const _bstr_t bus = _bstr_t::FromUtf8("<BusInformation><MasterSlaveBus busAddress='" + std::to_string(address)
            + "' busMasterConfigurationPart=''/></BusInformation>");
        EXPECT_TRUE(SetTag(dtm.As<IDtmParameter>(), Tag, bus.GetBSTR()));
    };
    const QLabel& notice = *control->GetWindow().notice;
    const auto isTold = [&] { return notice.isVisible() && notice.text().contains(QStringLiteral("the abort")); };
    SwitchOn();
    OpenTest(StrokeView, false);
    ASSERT_TRUE(Passes([&] { return CanPress("Abort"); }));
    positioner.Run([](CPositionerChannel& channel) {
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Physical, 18);
        channel.device.Set(slot, index, EncodeRecord("w0"), true); // locked against writes
    });
    Press("Abort");
    ASSERT_TRUE(Passes(isTold));

    moveTo(5);
    // 30 s leave room for a repeated abort. It belongs to the first device, so the one at address
    // 5 must receive no command and keep its mode, while the notice remains.
    Pause(30s);
    EXPECT_EQ(1, GetMode());
    EXPECT_EQ(0, std::ranges::count(GetCommands(), 255));
    EXPECT_TRUE(isTold());
    control->SavePicture("abort-due-elsewhere");

    // At address 1 the owed abort is due again, and the new device there accepts it.
    moveTo(1); // no longer locked
    EXPECT_TRUE(Passes([&] { return GetMode() == 0 && !isTold(); }));
}

TEST_F(StrokeTestThreads, CanSwitchOffWhatTheDeviceHasNotConfirmed)
{
    SetMode(8);
    OpenTest(StrokeView);
    ASSERT_TRUE(Passes([&] { return HasLabel(*page, "AUTO"); }));
    QTest::keyClick(&FindField<CChoiceBox>(*page, "PST mode:"), Qt::Key_Down);
    // Counts real time, so that readings already under way can arrive before reading is made to
    // fail.
    QElapsedTimer timer; // for values that are still on their way from the first reading
    timer.start();
    Waits([&] { return timer.elapsed() > 50; });
    // Writes still work: the mode reaches the device, but the page cannot read it back. It then
    // sends no start command and leaves the way open for an abort.
    SetFault("ReadRequest", EBusFault::DeviceError);
    Press("Start");
    ASSERT_TRUE(Shows("The automatic test may still be on. Abort it."));
    EXPECT_EQ(1, GetMode());
    SetFault({}, EBusFault::None);
    Press("Abort");
    EXPECT_TRUE(Passes([&] { return IsUsable(*page); }));
    EXPECT_EQ(0, GetMode());
    EXPECT_EQ(0, std::ranges::count(GetCommands(), StartCommand));
    EXPECT_FALSE(CanPress("Start")) << "in the place of Abort, where an impatient user clicks again";
}

TEST_F(StrokeTestThreads, MoveNoValveLongAfterTheClick)
{
    SetMode(8);
    OpenTest(StrokeView);
    ASSERT_TRUE(Passes([&] { return HasLabel(*page, "AUTO"); }));
    QTest::keyClick(&FindField<CChoiceBox>(*page, "PST mode:"), Qt::Key_Down);
    // The slow bus holds the start up, so that the upload requested by the frame gets in its way.
    SetBusTime(5ms);
    Press("Start");
    const _bstr_t id = u"7";
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
    }));
    ASSERT_TRUE(control->Shows(QStringLiteral("Wait until the transfer has ended")));
    // The order has expired when the bus is free again. The mode has already been written and
    // stays at 1, but the start command is dropped, since a valve that moves long after the click
    // would surprise the user.
    control->GetController().GetClock().Advance(TimeLimit::Order);
    SetBusTime({});
    EXPECT_TRUE(Passes([&] { return CanPress("Abort"); }));
    Settle();
    EXPECT_EQ(1, GetMode());
    EXPECT_EQ(0, std::ranges::count(GetCommands(), StartCommand));
}

// Nobody waits for the rest of the page to stop a valve that moves by itself.
TEST_F(StrokeTestThreads, CanSwitchOffWhatIsOnWhateverElseIsUnknown)
{
    constexpr char Advice[] = "The automatic test may still be on. Abort it.";
    const auto loseReadsOf = [this](const CDeviceMemory::Address& place) {
        SetFault(
            "ReadRequest " + std::to_string(place.first) + '/' + std::to_string(place.second), EBusFault::DeviceError);
    };
    SwitchOn();
    // With the position unreadable the page as a whole is not usable, yet the button for the
    // automatic test must be.
    loseReadsOf(CDeviceMemory::Locate(EDeviceBlock::Output, 12)); // the position
    OpenTest(StrokeView, false);
    auto& button = FindField<CButton>(*page, "Automatic PST Start/Abort:");
    ASSERT_TRUE(Passes([&] { return button.isEnabled(); }));
    EXPECT_FALSE(IsUsable(*page));
    // The write takes effect although it is reported as refused, so only a later reading can tell
    // that the test is off.
    SetFault({}, EBusFault::AnswersAndRefuses); // the device does it, and nobody knows
    button.click();
    ASSERT_TRUE(Shows(Advice));
    EXPECT_TRUE(button.isEnabled());
    // Without that reading the advice has to stay, even after the abort itself has been answered.
    loseReadsOf(StrokeSettings);
    const auto& progress = *FindFields<QProgressBar>(*page).front();
    ASSERT_TRUE(Passes([&] { return !progress.isVisible() && HasLabel(*page, Advice); })) << "the abort is answered";
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Passes([&] { return IsUsable(*page); }));
    EXPECT_FALSE(HasLabel(*page, Advice));
    EXPECT_EQ(0, GetMode());
}

TEST_F(StrokeTestThreads, TakeNoRecordOfAnotherTest)
{
    OpenTest(StrokeView);
    Apply();
    Press("Start");
    ASSERT_TRUE(Shows("Partial Stroke Test in progress."));
    LetDevicePass(20s);
    ASSERT_TRUE(Shows("Partial Stroke Test finished."));
    OpenTest(1304);
    OpenTest(StrokeView);
    // Visiting another page does not change what the device has recorded, so the finished test can
    // still be fetched.
    EXPECT_TRUE(CanPress("Upload"));

    OpenTest(1304);
    Apply();
    Press("Start");
    ASSERT_TRUE(Shows("Ramp Test in progress."));
    LetDevicePass(40s);
    ASSERT_TRUE(Shows("Results plotting completed"));
    OpenTest(StrokeView);
    // The ramp test has replaced the record, and its data must not be offered as a stroke test.
    EXPECT_FALSE(CanPress("Upload"));
}

TEST_F(StrokeTestThreads, ShowNoOtherTestAsTheLastAutomaticOne)
{
    OpenTest(1304);
    Apply();
    Press("Start");
    ASSERT_TRUE(Shows("Ramp Test in progress."));
    LetDevicePass(40s);
    ASSERT_TRUE(Shows("Results plotting completed"));

    SetMode(8);
    OpenTest(StrokeView);
    ASSERT_TRUE(Passes([&] { return HasLabel(*page, "AUTO"); }));
    QTest::keyClick(&FindField<CChoiceBox>(*page, "PST mode:"), Qt::Key_Down);
    // Each call replaces the fault before it, so only one record refuses writes at a time.
    const auto refuse = [&](std::uint8_t record) {
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, record);
        SetFault("WriteRequest " + std::to_string(slot) + '/' + std::to_string(index), EBusFault::DeviceError);
    };
    refuse(164); // the command, and not the settings
    Press("Start");
    ASSERT_TRUE(Shows("Partial Stroke Test has not started: the device did not take the command."));
    // The mode was written before the command was refused. The automatic test is on, but it has
    // recorded nothing yet, and the last record is still that of the ramp.
    EXPECT_EQ(1, GetMode());
    EXPECT_FALSE(CanPress("Upload Last"));
    ::SavePicture(*page, QStringLiteral("stroke-other"));
    refuse(163);
    Press("Abort");
    ASSERT_TRUE(Shows("The automatic test may still be on. Abort it."));
    EXPECT_FALSE(HasLabel(*page, "Written")) << "which was the start";
    EXPECT_FALSE(CanPress("Upload Last"));
    SetFault({}, EBusFault::None);
    // The abort is completed without another press as soon as the device accepts the write.
    EXPECT_TRUE(Passes([&] { return GetMode() == 0; }));
    Settle();
}

// Its end came while the user was elsewhere, and then he has begun another one.
TEST_F(StrokeTestThreads, LeaveNoTestToFetchWhatAnotherHasRecorded)
{
    // The command that would fetch the positions of a ramp test. It must not be sent here, since
    // the device now holds the record of the stroke test.
    constexpr int RampPositions = 26;
    OpenTest(1304);
    Apply();
    Press("Start");
    ASSERT_TRUE(Shows("Ramp Test in progress."));
    OpenTest(StrokeView, false);
    LetDevicePass(40s);
    Apply();
    Press("Start");
    ASSERT_TRUE(Shows("Partial Stroke Test in progress."));
    LetDevicePass(20s);
    ASSERT_TRUE(Shows("Partial Stroke Test finished."));
    OpenTest(1304);
    // The page reports the end of its test but starts no upload, unlike after a ramp that no other
    // test has followed.
    ASSERT_TRUE(Shows("Ramp Test finished."));
    Settle();
    EXPECT_EQ(0, std::ranges::count(GetCommands(), RampPositions));
}

TEST_F(StrokeTestThreads, FetchWhatWasWantedFromASilentDevice)
{
    OpenTest(StrokeView);
    Apply();
    Press("Start");
    ASSERT_TRUE(Shows("Partial Stroke Test in progress."));
    LetDevicePass(20s);
    ASSERT_TRUE(Shows("Partial Stroke Test finished."));
    SetFault("ReadRequest", EBusFault::CommunicationError);
    const auto* view = control->GetController().GetView(StrokeView);
    // The page has to regard its values as old first, so that Upload is remembered instead of
    // being tried at once.
    ASSERT_TRUE(Passes([&] { return view->IsOld(); }, 1s));
    Press("Upload");
    EXPECT_TRUE(HasLabel(*page, "The results follow when the device answers"));
    SetFault({}, EBusFault::None);
    ASSERT_TRUE(Shows("Results plotting completed"));

    Press("Save");
    // Kept as a copy, for comparison after the file has been loaded.
    const auto curve = GetCurve("Output Position");
    SetFault("ReadRequest", EBusFault::CommunicationError);
    ASSERT_TRUE(Passes([&] { return view->IsOld(); }, 1s));
    Press("Upload");
    // Without this function Load opens a file dialog, which stays open while the remembered upload
    // begins.
    CResultFiles::choose = {}; // the user takes his time
    Press("Load");
    auto* const dialog = control->GetWindow().findChild<QFileDialog*>();
    ASSERT_NE(nullptr, dialog);
    SetFault({}, EBusFault::None);
    ASSERT_TRUE(Shows("Results Frame 01: Received"));
    // The file is chosen in the middle of the upload. Frames that arrive later must not mix with
    // its curve.
    dialog->fileSelected(path);
    dialog->close();
    EXPECT_TRUE(Passes([&] { return IsUsable(*page); }));
    EXPECT_EQ(curve, GetCurve("Output Position")) << "that of the file alone";
}

TEST_F(StrokeTestThreads, ShowNoTimeThatDidNotCome)
{
    OpenTest(StrokeView);
    Apply();
    Press("Start");
    ASSERT_TRUE(Shows("Partial Stroke Test in progress."));
    LetDevicePass(20s);
    Press("Upload");
    // Two commands 29 are enough for the 100 positions. The writes that fail from here on affect
    // only what is fetched after them, which costs one frame and the t63 line.
    ASSERT_TRUE(Passes([&] { return std::ranges::count(GetCommands(), 29) == 2; }));
    SetFault("WriteRequest", EBusFault::DeviceError);
    ASSERT_TRUE(Shows("Results plotting completed\nLost Frames: 1"));
    EXPECT_EQ(100U, GetCurve("Output Position").size());
    EXPECT_FALSE(GetPlot().FindChannel(QStringLiteral("t63"))->isShown);
}

}
