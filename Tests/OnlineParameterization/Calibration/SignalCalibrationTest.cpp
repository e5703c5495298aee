/*
 * Drives the signal calibration page, view 1404, and compares its messages with the commands that
 * the simulated positioner has received. The low end goes out as command 8 and the high end as 7,
 * with the current as argument, and 255 aborts. The tests cover success, refusal by the device, a
 * failed write and cancelling, with time advanced by hand. Finally, pictures are taken in two
 * languages.
 */
#include "Tests/OnlineParameterization/Calibration/OpenedCalibration.h"
#include "UIFramework/Widgets/OptionButton.h"

namespace {

using namespace std::chrono_literals;

class SignalCalibrationThreads : public OpenedCalibration {
protected:
    // Option 0 is the low end, with which the page opens, and option 1 the high end.
    static void Choose(const QWidget& page, std::size_t option) { FindFields<COptionButton>(page).at(option)->click(); }
};

TEST_F(SignalCalibrationThreads, CalibrateEachEndWithItsCurrent)
{
    const QWidget& page = OpenByNumber(1404);
    // The second Return goes to whatever has the focus after the first, as with an impatient user.
    // It must neither dismiss the result nor start anything or leave the page.
    const auto pressTwice = [&](const char* caption) {
        FindButton(page, caption)->setFocus();
        for (int i = 0; i < 2; ++i)
            QTest::keyClick(page.window()->focusWidget(), Qt::Key_Return);
    };
    pressTwice("Calibrate");
    ASSERT_TRUE(Says(page, "Signal Current Low Calibration is FINISHED", 200ms));
    EXPECT_FALSE(FindButton(page, "Calibrate")) << "the user has to see the result";
    pressTwice("OK");
    ASSERT_EQ(1404, control->GetController().GetActiveViewId());
    Choose(page, 1);
    EXPECT_TRUE(HasLabel(page, "Make sure that the current source is set to 20 mA."));
    auto& current = *FindFields<CEntryBox>(page).at(1);
    Type(current, "x");
    EXPECT_FALSE(FindButton(page, "Calibrate"));
    Type(current, "19.5");
    ASSERT_TRUE(Press(page, "Calibrate"));
    ASSERT_TRUE(Says(page, "Signal Current High Calibration is FINISHED", 200ms));
    // Two entries in all, so the doubled keystrokes have started nothing twice. The low end went
    // out with the 4 that the page offers.
    EXPECT_EQ("8:4 7:19.5 ", GetCommands());
    ASSERT_TRUE(Press(page, "OK"));

    // The page lets this number pass, and it is the device that rejects it.
    Type(current, "99");
    ASSERT_TRUE(Press(page, "Calibrate"));
    EXPECT_TRUE(Says(page, "Signal Current High Calibration is FAILED \nPARAM_TOO_LARGE", 200ms));
    ASSERT_TRUE(Press(page, "OK"));
    // Now the command does not even arrive, which calls for another message than a rejection by
    // the device.
    SetFault("WriteRequest", EBusFault::DeviceError);
    ASSERT_TRUE(Press(page, "Calibrate"));
    EXPECT_TRUE(Says(page, "Calibration was not started: the device has not taken the command.", 200ms));
}

TEST_F(SignalCalibrationThreads, StopTheDeviceWhenTheUserCancels)
{
    Change([](CPositioner& device) { device.isStuck = true; });
    const QWidget& page = OpenByNumber(1404);
    ASSERT_TRUE(Press(page, "Calibrate"));
    ASSERT_TRUE(Says(page, "Signal Current Low Calibration is IN PROGRESS", 200ms));
    ASSERT_TRUE(Press(page, "Cancel"));
    ASSERT_TRUE(Says(page, "Signal Current Low Calibration is ABORTED", 200ms));
    EXPECT_EQ("8:4 255:0 ", GetCommands());
    EXPECT_TRUE(Press(page, "OK"));

    // But it does not end what the device does by now.
    Change([](CPositioner& device) { device.isStuck = false; });
    // Gives the device, no longer stuck, time to finish before the travel calibration starts. That
    // one then makes it busy.
    LetPass(1s);
    const QWidget& other = Open(1401).GetPage();
    ASSERT_TRUE(Reaches([&] { return Press(other, "Start"); }));
    ASSERT_TRUE(Says(other, "TRAVEL CALIBRATION IN PROGRESS"));
    OpenByNumber(1404);
    ASSERT_TRUE(Press(page, "Calibrate"));
    EXPECT_TRUE(Says(page, "Signal Current Low Calibration is FAILED \nDEVICE_IS_BUSY", 200ms));
    // No 255 follows 10:0: the page aborts a step of its own, but not a travel calibration started
    // elsewhere, and shows DEVICE_IS_BUSY instead.
    EXPECT_EQ("8:4 255:0 10:0 8:4 ", GetCommands());
}

TEST_F(SignalCalibrationThreads, LookRightInAnyLanguage)
{
    for (const auto& [language, name, calibrate] :
        { std::tuple { 1033, "en", "Calibrate" }, { 1031, "de", "Kalibrieren" } }) {
        Speak(language);
        QWidget& page = OpenByNumber(1404);
        ASSERT_TRUE(Reaches([&] { return FindButton(page, calibrate) != nullptr; }));
        Picture(page, 1404, (std::string("idle-") + name).c_str());
        Type(*FindFields<CEntryBox>(page).at(0), "4.02");
        ASSERT_TRUE(Press(page, calibrate));
        // Stops halfway through the 400 ms step, so that the page is pictured while running.
        LetPass(200ms);
        Picture(page, 1404, (std::string("running-") + name).c_str());
        EXPECT_TRUE(Reaches([&] { return Press(page, "OK"); }));
    }
}

}
