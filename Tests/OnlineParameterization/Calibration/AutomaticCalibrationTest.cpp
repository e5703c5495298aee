/*
 * Runs the calibrations of page 1401 against a positioner whose faults, mode and speed a test can
 * change, and compares the log, buttons and labels of the page with the status and commands of the
 * device. OpenReady brings the page out of service with Start on offer; then a kind is chosen,
 * started and followed to its end, to a question or to an abort, and OK makes the page ready for
 * the next start. The whole calibration is a chain of stages that the control carries on, so many
 * tests check when it must not begin the next one.
 */
#include "Tests/OnlineParameterization/Calibration/OpenedCalibration.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/ListBox.h"

#include <QRadioButton>

namespace {

using namespace std::chrono_literals;

// Adds what these tests need to read the page and its device. The kinds are 0 for the whole
// calibration, 1 for travel, 2 for the leak test and 3 for tuning.
class AutomaticCalibrationThreads : public OpenedCalibration {
protected:
    const QWidget& OpenReady()
    {
        // EXPECT is used since ASSERT needs a function without a result. A page that never gets
        // ready is therefore reported here, and the test still goes on.
        const QWidget& page = Open(1401).GetPage();
        EXPECT_TRUE(Says(page, "OUT OF SERVICE"));
        EXPECT_TRUE(Reaches([&] { return FindButton(page, "Start") != nullptr; }));
        return page;
    }
    // Puts a line break after each entry, the last one too, so the expected texts must end with
    // one. An empty list gives an empty string.
    static std::string GetLog(const QWidget& page)
    {
        std::string log;
        const auto* const list = FindFields<CListBox>(page).at(0);
        for (int i = 0; i < list->count(); ++i)
            log += list->item(i)->text().toStdString() + '\n';
        return log;
    }
    static void Choose(const QWidget& page, int kind)
    {
        auto& choice = *FindFields<CChoiceBox>(page).at(0);
        // Moves one entry per key, as a user would, and looks again after each. The kind must be
        // one that the box offers, or the loop does not end.
        while (choice.GetSelected() != kind)
            QTest::keyClick(&choice, choice.GetSelected() < kind ? Qt::Key_Down : Qt::Key_Up);
    }
    std::uint8_t GetStatus() const
    {
        Bytes record;
        // The first byte is the status. The tests meet 0 when nothing runs, 1 after a start, 18
        // when the device waits for the user and 48 after an abort.
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 34);
        Change([&](CPositioner& device) { device.Read(slot, index, record); });
        return record.at(0);
    }
};

TEST_F(AutomaticCalibrationThreads, RunToTheirEnds)
{
    const QWidget& page = OpenReady();
    // The single kinds come before the whole one. The whole log is compared, so a line that is
    // missing, doubled or out of place fails, also where stages follow each other in kind 0.
    for (const auto& [kind, log] : {
             std::pair {
                 1, "TRAVEL CALIBRATION STARTED\nTRAVEL CALIBRATION IN PROGRESS\nTRAVEL CALIBRATION COMPLETED\n" },
             { 2, "LEAK TEST STARTED\nLEAK TEST IN PROGRESS\nLEAK TEST COMPLETED\n" },
             { 3,
                 "AUTO TUNING STARTED\nPULSE TUNE IN PROGRESS\nPULSE TUNE FINISHED\nSTEP TUNE IN PROGRESS\n"
                 "STEP TUNE FINISHED\nAUTO TUNE COMPLETED\n" },
             { 0,
                 "AUTO CALIBRATION STARTED\nTRAVEL CALIBRATION IN PROGRESS\nTRAVEL CALIBRATION COMPLETED\n"
                 "LEAK TEST IN PROGRESS\nLEAK TEST COMPLETED\nPULSE TUNE IN PROGRESS\nPULSE TUNE FINISHED\n"
                 "STEP TUNE IN PROGRESS\nSTEP TUNE FINISHED\nFRICTION ESTIMATION IN PROGRESS\n"
                 "FRICTION ESTIMATION FINISHED\nPLAY ESTIMATION IN PROGRESS\nPLAY ESTIMATION FINISHED\n"
                 "AUTO CALIBRATION COMPLETED\n" },
         }) {
        Choose(page, kind);
        ASSERT_TRUE(Press(page, "Start")) << kind;
        EXPECT_FALSE(FindButton(page, "YES")) << "the mode stays while it runs";
        // OK appears once the run has ended. It has to be pressed before the next kind can be
        // chosen and started.
        ASSERT_TRUE(Reaches([&] { return FindButton(page, "OK") != nullptr; })) << kind << GetLog(page);
        EXPECT_EQ(log, GetLog(page));
        ASSERT_TRUE(Press(page, "OK"));
    }
}

TEST_F(AutomaticCalibrationThreads, WaitForTheUserWhereTheDeviceDoes)
{
    // Fault 6 stops the run for low air supply, and the leakage brings a second question later on.
    Change([](CPositioner& device) {
        device.calibrationFault = 6;
        device.hasLeakage = true;
    });
    const QWidget& page = OpenReady();
    ASSERT_TRUE(Press(page, "Start"));
    ASSERT_TRUE(Reaches([&] { return FindButton(page, "Continue") != nullptr; }));
    // This Continue does not reach the device. The question must come back, and the run must still
    // be the whole calibration and not the single stage that was interrupted.
    SetFault("WriteRequest", EBusFault::DeviceError);
    Press(page, "Continue"); // and it is still the whole calibration
    LetPass(1s);
    SetFault({}, EBusFault::None);
    // The first pass leaves fault 6 in place, so the same question has to come again after
    // Continue. The second pass clears it and the run goes on to the question about the leakage.
    for (const std::uint8_t fault : { 6, 0 }) {
        ASSERT_TRUE(Reaches([&] { return FindButton(page, "Continue") != nullptr; }));
        EXPECT_TRUE(HasLabel(page, "AIR SUPPLY LOW"));
        Change([=](CPositioner& device) { device.calibrationFault = fault; });
        Press(page, "Continue");
        EXPECT_FALSE(FindButton(page, "Continue"));
    }
    ASSERT_TRUE(Says(page, "CONTINUE?")) << GetLog(page);
    EXPECT_EQ(18, GetStatus());
    Press(page, "Continue");
    EXPECT_TRUE(Says(page, "AUTO CALIBRATION COMPLETED")) << GetLog(page);
    // Command 10 stands once at the head, so nothing was started anew. The three pairs of 0 and
    // 254 are as many as the presses of Continue made without the fault: two in the loop and one
    // after it.
    EXPECT_EQ("10:0 0:0 254:0 0:0 254:0 0:0 254:0 ", GetCommands());
}

TEST_F(AutomaticCalibrationThreads, ShowNoSettingFromBeforeAsThatOfNow)
{
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 102);
    // The fault hits the one setting and is set before the page opens. Its label must then be
    // marked as old and the notice shown, and both must recover by themselves when the fault ends.
    SetFault("ReadRequest " + std::to_string(slot) + '/' + std::to_string(index), EBusFault::DeviceError);
    const auto& setting = FindField<CLabel>(OpenReady(), "Function :");
    const auto isOld = [&] { return setting.graphicsEffect() != nullptr; };
    EXPECT_TRUE(Reaches([&] { return isOld() && control->GetWindow().notice->isVisible(); }));
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Reaches([&] { return !isOld() && control->GetWindow().notice->isHidden(); }));
}

TEST_F(AutomaticCalibrationThreads, TellEachFailureAlsoWhenItComesAgain)
{
    const QWidget& page = OpenReady();
    // Fault 2 comes twice in a row: the second failure looks to the page just like the first and
    // must still be told, not taken for the old one.
    for (const auto& [fault, reason] : { std::pair { 2, "NO MOVEMENT" }, { 2, "NO MOVEMENT" },
             { 3, "POTENTIOMETER FAILURE" }, { 5, "CALIBRATION FAILED" } }) {
        Change([=](CPositioner& device) { device.calibrationFault = std::uint8_t(fault); });
        ASSERT_TRUE(Press(page, "Start"));
        ASSERT_TRUE(Says(page, "ERROR DETECTED")) << reason;
        EXPECT_NE(std::string::npos, GetLog(page).find(reason)) << GetLog(page);
        ASSERT_TRUE(Press(page, "OK"));
    }
    // The device still tells of the success before.
    Change([](CPositioner& device) { device.calibrationFault = 0; });
    Choose(page, 1);
    ASSERT_TRUE(Press(page, "Start"));
    ASSERT_TRUE(Says(page, "TRAVEL CALIBRATION COMPLETED"));
    ASSERT_TRUE(Press(page, "OK"));
    // The device keeps the result of the run before. A start that it did not take must be told as
    // such and not as another completed travel calibration.
    SetFault("WriteRequest", EBusFault::DeviceError);
    ASSERT_TRUE(Press(page, "Start"));
    EXPECT_TRUE(Says(page, "Calibration has not started: the device did not take the command."));
}

TEST_F(AutomaticCalibrationThreads, StopTheValveAtOnce)
{
    const QWidget& page = OpenReady();
    // Kind 0 is a stage within the chain and kind 1 a run of its own; an abort has to end both in
    // the same way.
    for (const int kind : { 0, 1 }) {
        Choose(page, kind);
        ASSERT_TRUE(Press(page, "Start"));
        ASSERT_TRUE(Says(page, "TRAVEL CALIBRATION IN PROGRESS"));
        SetFault("WriteRequest", EBusFault::DeviceError);
        ASSERT_TRUE(Press(page, "Abort"));
        EXPECT_TRUE(Says(page, "Calibration still runs. Abort again."));
        // Abort is not pressed again here. Once writes work, the order given before must still
        // reach the device, which then has status 48.
        SetFault({}, EBusFault::None);
        EXPECT_TRUE(Says(page, "ABORTED BY USER"));
        EXPECT_EQ(48, GetStatus());
        ASSERT_TRUE(Press(page, "OK"));
    }
    // Also when the start is still on its way.
    ASSERT_TRUE(Press(page, "Start"));
    // Pressed right after Start, without waiting for the run. The ten seconds that follow would
    // show a start that overtakes the abort, since the status would no longer be 48.
    ASSERT_TRUE(Press(page, "Abort"));
    EXPECT_TRUE(Says(page, "ABORTED BY USER"));
    LetPass(10s);
    EXPECT_EQ(48, GetStatus());
    ASSERT_TRUE(Press(page, "OK"));

    // The user has left the page before the device had the abort.
    ASSERT_TRUE(Press(page, "Start"));
    ASSERT_TRUE(Says(page, "TRAVEL CALIBRATION IN PROGRESS"));
    ASSERT_TRUE(Press(page, "Abort"));
    // Leaving the page must not lose the abort that is still under way; the page has to tell of it
    // when it is opened again.
    control->GetController().ActivateView(1400);
    Settle();
    Open(1401);
    EXPECT_TRUE(Says(page, "ABORTED BY USER"));
}

// A device that has just been switched on tells the same status as one that has found its end positions.
TEST_F(AutomaticCalibrationThreads, TakeNoRestartOfTheDeviceForAnEnd)
{
    const QWidget& page = OpenReady();
    for (const int kind : { 0, 1 }) {
        Choose(page, kind);
        ASSERT_TRUE(Press(page, "Start"));
        ASSERT_TRUE(Says(page, "TRAVEL CALIBRATION IN PROGRESS"));
        // A new device in place of the old one, out of service and with its connection cut, stands
        // for a restart during the run. Its status of 0 must not count as a completed stage, and
        // with kind 0 no further stage may begin.
        positioner.Run([](CPositionerChannel& channel) {
            channel.device = CPositioner();
            channel.device.speed = 0;
            channel.device.SetMode(128);
            channel.AbortConnection();
        });
        EXPECT_TRUE(Says(page, "Calibration: the device has not told whether it ran to its end.")) << GetLog(page);
        LetPass(10s);
        EXPECT_EQ(0, GetStatus()) << "nothing follows";
        ASSERT_TRUE(Press(page, "OK"));
    }
}

TEST_F(AutomaticCalibrationThreads, MoveTheValveOnlyWhileTheUserLooks)
{
    const QWidget& page = OpenReady();
    ASSERT_TRUE(Press(page, "Start"));
    ASSERT_TRUE(Says(page, "TRAVEL CALIBRATION IN PROGRESS"));
    // The stage under way may end while the user is elsewhere, but the next one has to wait. Ten
    // more seconds with status 0 show that coming back to the page is not enough and that it takes
    // Continue.
    Open(1400);
    LetPass(10s);
    Open(1401);
    ASSERT_TRUE(Says(page, "CONTINUE?"));
    LetPass(10s);
    EXPECT_EQ(0, GetStatus());
    ASSERT_TRUE(Press(page, "Continue"));
    ASSERT_TRUE(Says(page, "AUTO CALIBRATION COMPLETED")) << GetLog(page);

    // So is a valve that was put in service meanwhile, by hand or by another user.
    ASSERT_TRUE(Press(page, "OK") && Press(page, "Start"));
    ASSERT_TRUE(Says(page, "TRAVEL CALIBRATION IN PROGRESS"));
    // Mode 16 puts the valve in service and 128 takes it out again. In between the question stays,
    // but Continue is not offered, so the press is repeated until the page has seen the mode
    // change.
    Change([](CPositioner& device) { device.SetMode(16); });
    LetPass(2s);
    ASSERT_TRUE(Says(page, "CONTINUE?"));
    EXPECT_EQ(0, GetStatus());
    EXPECT_FALSE(FindButton(page, "Continue"));
    Change([](CPositioner& device) { device.SetMode(128); });
    ASSERT_TRUE(Reaches([&] { return Press(page, "Continue"); }));
    ASSERT_TRUE(Says(page, "AUTO CALIBRATION COMPLETED")) << GetLog(page);

    // An order that is lost is the user's again.
    ASSERT_TRUE(Press(page, "OK") && Press(page, "Start"));
    ASSERT_TRUE(Says(page, "TRAVEL CALIBRATION IN PROGRESS"));
    // The order for the next stage fails, so the page asks instead of trying again by itself.
    // Abort must work from this question too, although no stage is running.
    SetFault("WriteRequest", EBusFault::DeviceError);
    ASSERT_TRUE(Says(page, "CONTINUE?"));
    SetFault({}, EBusFault::None);
    ASSERT_TRUE(Press(page, "Abort"));
    EXPECT_TRUE(Says(page, "ABORTED BY USER"));
}

TEST_F(AutomaticCalibrationThreads, FollowWhatRunsAfterTheControlWasClosedOrTheBusLost)
{
    ASSERT_TRUE(Press(OpenReady(), "Start"));
    // Closing the control before the device has status 1 would leave nothing to follow. The wait
    // looks at the device and not at the page for that reason.
    ASSERT_TRUE(Reaches([&] { return GetStatus() == 1; }, 0ms)) << "closed before, it would not start";
    EXPECT_TRUE(control->Close());
    control.reset();
    DtmWithControl::Open();
    const QWidget& page = Open(1401).GetPage();
    ASSERT_TRUE(Says(page, "TRAVEL CALIBRATION IN PROGRESS", 0ms));
    SetFault({}, EBusFault::DeviceError);
    EXPECT_TRUE(Reaches(
        [&] {
            // The condition moves the clock by one second at each check until the page gives up
            // waiting for an answer. Silence is not an end, so Abort must stay on offer.
            control->GetController().GetClock().Advance(1s);
            return HasLabel(page, "Calibration: the device tells nothing about it. It may still run.");
        },
        0ms));
    EXPECT_TRUE(FindButton(page, "Abort"));
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Says(page, "TRAVEL CALIBRATION COMPLETED"));
    // The new control did not start this run. It shows the end of the travel stage but must not
    // begin the leak test that would come next in the chain.
    LetPass(10s);
    EXPECT_EQ(0, GetStatus()) << "it is for this page to follow, not to go on";
}

TEST_F(AutomaticCalibrationThreads, KeepTheModeAndTheResultWhileTheUserIsElsewhere)
{
    const QWidget& page = OpenReady();
    Choose(page, 3);
    ASSERT_TRUE(Press(page, "Start"));
    ASSERT_TRUE(Says(page, "PULSE TUNE IN PROGRESS"));
    // Ten rounds of seven views make 70 openings, enough to push out views that are kept for
    // reuse. The page of the running calibration must not be among them, as the reference from the
    // start is used again at the end.
    for (int i = 0; i < 10; ++i) { // more than are kept
        for (const std::int32_t viewId : { 1400, 1500, 1501, 1502, 1503, 1504, 1505 })
            Open(viewId);
    }
    const QWidget& dashboard = Open(1100).GetPage();
    Settle();
    // The dashboard must not offer the change of mode while the tuning runs. The button comes when
    // it has ended, and the result still waits on 1401 until OK is pressed.
    EXPECT_FALSE(FindButton(dashboard, "IN SERVICE"));
    EXPECT_TRUE(Reaches([&] { return FindButton(dashboard, "IN SERVICE") != nullptr; }));
    EXPECT_TRUE(Says(Open(1401).GetPage(), "AUTO TUNE COMPLETED", 0ms));
    EXPECT_TRUE(FindButton(page, "OK"));
}

TEST_F(AutomaticCalibrationThreads, NameWhatHasEnded)
{
    const QWidget& page = OpenReady();
    Choose(page, 2);
    ASSERT_TRUE(Press(page, "Start"));
    Settle();
    // The page has started a leak test, kind 2, but the device is then given other commands past
    // the control. The log must name the travel calibration that really ended and not the kind
    // chosen on the page.
    Change([](CPositioner& device) { // at its keys
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 33);
        device.Write(slot, index, EncodeRecord("b255"));
        device.Write(slot, index, EncodeRecord("b2"));
    });
    EXPECT_TRUE(Says(page, "TRAVEL CALIBRATION COMPLETED")) << GetLog(page);
}

// The page opens with the focus on the button that changes the mode.
TEST_F(AutomaticCalibrationThreads, LeaveTheModeWhenAKeyIsPressedTwice)
{
    auto* const button = FindButton(Open(1400).GetPage(), "Automatic Calibration");
    ASSERT_TRUE(button != nullptr);
    // Without an active window QApplication has no focus widget, and the keys below would have no
    // target.
    control->GetWindow().activateWindow();
    button->clearFocus();
    button->setFocus(Qt::TabFocusReason);
    // The first Return opens 1401. The second one and Space reach whatever has the focus there,
    // and neither may change the mode.
    for (const Qt::Key key : { Qt::Key_Return, Qt::Key_Return, Qt::Key_Space })
        QTest::keyClick(QApplication::focusWidget(), key);
    ASSERT_EQ(1401, control->GetController().GetActiveViewId());
    LetPass(2s);
    const QWidget& page = control->GetController().GetView(1401)->GetPage();
    EXPECT_TRUE(HasLabel(page, "OUT OF SERVICE"));
    // After Tab the focus has been moved on purpose, so now Return counts. The second Return must
    // not switch the mode back or leave the page.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    EXPECT_EQ(FindButton(page, "YES"), QApplication::focusWidget());
    for (int i = 0; i < 2; ++i)
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_TRUE(Says(page, "IN SERVICE"));
    EXPECT_EQ(1401, control->GetController().GetActiveViewId());
}

TEST_F(AutomaticCalibrationThreads, StartOnlyOutOfService)
{
    const QWidget& page = OpenReady();
    Choose(page, 2);
    EXPECT_FALSE(FindButton(page, "Modify Settings")) << "it has none";
    ASSERT_TRUE(Press(page, "YES"));
    ASSERT_TRUE(Says(page, "IN SERVICE"));
    EXPECT_FALSE(FindButton(page, "Start"));
    EXPECT_TRUE(FindButton(page, "Modify Settings"));
    // The mode is changed at the device and not on the page. Start has to come back without any
    // click.
    Change([](CPositioner& device) { device.SetMode(128); });
    EXPECT_TRUE(Reaches([&] { return FindButton(page, "Start") != nullptr; }));
}

TEST_F(AutomaticCalibrationThreads, LeaveNothingToAnObserver)
{
    EXPECT_TRUE(control->Close());
    control.reset();
    // The device package is released and created again so that the user is set before the
    // connection and the control exist. The chain stops at the first step that fails.
    EXPECT_TRUE(dtm.ReleaseCommunication() && dtm.Release() && dtm.Create(CRegisteredDtm::ProgId) && dtm.InitNew()
        && dtm.SetEnvironment() && dtm.SetDeviceType() && dtm.SetUser(u"observer"));
    Connect();
    DtmWithControl::Open();
    for (const std::int32_t viewId : { 1401, 1403, 1404, 1405 }) {
        const QWidget& page = OpenByNumber(viewId);
        // Gives the page time to read its values, as inputs and buttons may appear after that;
        // checked at once, the page could pass just because it was still empty.
        LetPass(4s);
        for (const auto* input : FindFields<QWidget>(page)) {
            const bool isInput = dynamic_cast<const CChoiceBox*>(input) != nullptr
                || dynamic_cast<const CEntryBox*>(input) != nullptr
                || dynamic_cast<const QRadioButton*>(input) != nullptr;
            const auto* const entry = dynamic_cast<const CEntryBox*>(input);
            // An entry box may stay visible and enabled for an observer if it is read-only. Choice
            // boxes and radio buttons have to be hidden or disabled.
            const bool isReadOnly = entry != nullptr && entry->isReadOnly();
            EXPECT_FALSE(isInput && !isReadOnly && input->isVisible() && input->isEnabled()) << viewId;
        }
        for (const char* button : { "Start", "YES", "Modify Settings", "Calibrate", "Reset", "UP", "DOWN" })
            EXPECT_FALSE(FindButton(page, button)) << viewId << button;
    }
}

TEST_F(AutomaticCalibrationThreads, LookRightInAnyLanguage)
{
    // The last text marks a late stage of the run, so the second picture has a log with many lines
    // in it. Start reads the same in both languages.
    for (const auto& [language, name, start, completed] : { std::tuple { 1033, "en", "Start", "STEP TUNE IN PROGRESS" },
             { 1031, "de", "Start", "SPRUNGABSTIMMUNG LÄUFT" } }) {
        Speak(language);
        QWidget& page = Open(1401).GetPage();
        ASSERT_TRUE(Reaches([&] { return FindButton(page, start) != nullptr; }));
        Picture(page, 1401, (std::string("idle-") + name).c_str());
        Press(page, start);
        EXPECT_TRUE(Reaches([&] { return GetLog(page).find(completed) != std::string::npos; })) << GetLog(page);
        Picture(page, 1401, (std::string("running-") + name).c_str());
        // Moves the device forward by a minute to finish what remains. OK must be pressed before
        // the next language, or there would be no Start to find.
        Change([](CPositioner& device) { device.Advance(1min); });
        EXPECT_TRUE(Reaches([&] { return Press(page, "OK"); }));
    }
}

}
