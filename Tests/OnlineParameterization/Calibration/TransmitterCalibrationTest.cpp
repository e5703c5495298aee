/*
 * Drives the transmitter calibration page, view 1405, where the output is tuned with UP and DOWN
 * before an end is confirmed with Calibrate. The tests compare messages, options and keyboard
 * focus on the page with the commands and the record in the simulated positioner. They also cover
 * failed writes, above all an abort that does not get through, and end with pictures in two
 * languages.
 */
#include "Tests/OnlineParameterization/Calibration/OpenedCalibration.h"
#include "UIFramework/Widgets/OptionButton.h"

namespace {

using namespace std::chrono_literals;

class TransmitterCalibrationThreads : public OpenedCalibration {
protected:
    // Finds hidden and disabled options too, unlike FindButton. A missing caption throws, so
    // callers can use the reference without a check.
    static COptionButton& GetOption(const QWidget& page, const char* caption)
    {
        for (auto* option : FindFields<COptionButton>(page)) {
            if (option->text() == QString::fromLatin1(caption))
                return *option;
        }
        throw std::invalid_argument(caption);
    }
};

TEST_F(TransmitterCalibrationThreads, TuneAndConfirmEachEnd)
{
    const QWidget& page = OpenByNumber(1405);
    GetOption(page, "Online").click();
    // While the transmitter is online there is no tuning, so UP must not be available until
    // Offline is chosen.
    EXPECT_TRUE(Reaches([&] { return FindButton(page, "UP") == nullptr; }, 0ms));
    GetOption(page, "Offline").click();
    ASSERT_TRUE(Reaches([&] { return FindButton(page, "UP") != nullptr; }, 0ms));
    GetOption(page, "Upper value:").click();
    auto& current = *FindFields<CEntryBox>(page).at(1);
    Type(current, "20.5"); // what the meter shows
    Settle();
    for (const char* caption : { "UP", "UP", "DOWN" }) {
        auto* const button = FindButton(page, caption);
        ASSERT_TRUE(button != nullptr);
        button->setFocus();
        QTest::keyClick(button, Qt::Key_Return);
        // The button is unavailable while its step runs. Its return without an OK lets the user
        // tune in quick succession, and the focus has to come back with it.
        ASSERT_TRUE(Reaches([&] { return FindButton(page, caption) != nullptr; }, 200ms)) << "without an OK";
        EXPECT_EQ(button, page.window()->focusWidget()) << "for the next step";
    }
    EXPECT_TRUE(HasLabel(page, "Transmitter High DOWN Calibration is FINISHED"));
    ASSERT_TRUE(Press(page, "Calibrate"));
    ASSERT_TRUE(Says(page, "Transmitter High Calibration is FINISHED", 200ms));
    // The first three come from the options, before 20.5 was typed, hence the 20 with 37. Then UP
    // sends 16 twice, DOWN 17 and Calibrate 14, each with the current that the meter shows.
    EXPECT_EQ("13:0 38:0 37:20 16:20.5 16:20.5 17:20.5 14:20.5 ", GetCommands());
    ASSERT_TRUE(Press(page, "OK"));
    EXPECT_EQ("20.5", current.text().toStdString()) << "for the next step";
}

TEST_F(TransmitterCalibrationThreads, StopTheDeviceOnCancel)
{
    Change([](CPositioner& device) { device.isStuck = true; });
    const QWidget& page = OpenByNumber(1405);
    ASSERT_TRUE(Press(page, "Calibrate"));
    ASSERT_TRUE(Says(page, "Transmitter High Calibration is IN PROGRESS", 200ms));
    ASSERT_TRUE(Press(page, "Cancel"));
    EXPECT_TRUE(Says(page, "Transmitter High Calibration is ABORTED", 200ms));
    // No option was chosen, so this is the high end with its usual 20 mA.
    EXPECT_EQ("14:20 255:0 ", GetCommands());

    ASSERT_TRUE(Press(page, "OK") && Press(page, "Calibrate"));
    ASSERT_TRUE(Says(page, "Transmitter High Calibration is IN PROGRESS", 200ms));
    // From here on the abort cannot reach the device, which goes on with the step.
    SetFault("WriteRequest", EBusFault::DeviceError);
    ASSERT_TRUE(Press(page, "Cancel"));
    frame->TakeCalls();
    // Closing is refused as long as the abort is outstanding, and the frame receives the warning
    // about the valve.
    EXPECT_FALSE(control->Close()) << "the abort would not be repeated any more";
    EXPECT_TRUE(std::ranges::any_of(
        frame->calls, [](const std::string& call) { return call.find("the valve may still move") != call.npos; }));
    SetFault({}, EBusFault::None);
    // Cancel is not pressed again: the page repeats the abort until the device takes it.
    EXPECT_TRUE(Says(page, "Transmitter High Calibration is ABORTED", 200ms));
}

TEST_F(TransmitterCalibrationThreads, ShowWhatTheDeviceTransmits)
{
    const QWidget& page = OpenByNumber(1405);
    // Normal has to come last, because the failed change to Reverse below is expected to fall back
    // to it.
    for (const char* choice : { "Setpoint", "Position", "Reverse", "Normal" }) {
        GetOption(page, choice).click();
        Settle();
        EXPECT_TRUE(GetOption(page, choice).isChecked()) << choice;
    }
    SetFault("WriteRequest", EBusFault::DeviceError);
    GetOption(page, "Reverse").click();
    EXPECT_TRUE(Says(page, "The device has not confirmed this value", 0ms));
    EXPECT_TRUE(Reaches([&] { return GetOption(page, "Normal").isChecked(); }, 0ms));
    // Online is sent as a command rather than written as a value, hence the different message.
    GetOption(page, "Online").click();
    EXPECT_TRUE(Says(page, "The device has not taken the command.", 0ms));
}

// The device takes the status with the variable, in one record.
TEST_F(TransmitterCalibrationThreads, StayOnlineWhenAnotherOptionFollowsAtOnce)
{
    const QWidget& page = OpenByNumber(1405);
    auto& online = GetOption(page, "Online");
    online.setFocus();
    QTest::keyClick(&online, Qt::Key_Space);
    // Follows without a Settle, so Online is still on its way when the variable is written. A
    // record built from the old status would take the transmitter offline again.
    GetOption(page, "Position").click();
    Settle();
    GetOption(page, "Position").click();
    Settle();
    Bytes record;
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 165);
    // Reads the memory of the device itself, because the page could show Online while the record
    // says otherwise.
    Change([&, at = slot, in = index](CPositioner& device) { device.Read(at, in, record); });
    constexpr std::size_t Status = 5;
    EXPECT_EQ(1, record.at(Status));
    EXPECT_TRUE(online.isChecked());
    // The keyboard user stays where he was, although the other option has been clicked meanwhile.
    EXPECT_EQ(&online, page.window()->focusWidget());
}

TEST_F(TransmitterCalibrationThreads, LookRightInAnyLanguage)
{
    for (const auto& [language, name, calibrate] :
        { std::tuple { 1033, "en", "Calibrate" }, { 1031, "de", "Kalibrieren" } }) {
        Speak(language);
        QWidget& page = OpenByNumber(1405);
        ASSERT_TRUE(Reaches([&] { return FindButton(page, calibrate) != nullptr; }));
        Picture(page, 1405, (std::string("idle-") + name).c_str());
        ASSERT_TRUE(Press(page, calibrate));
        // The step takes 400 ms, so it is still running in the next picture.
        LetPass(200ms);
        Picture(page, 1405, (std::string("running-") + name).c_str());
        EXPECT_TRUE(Reaches([&] { return Press(page, "OK"); }));
    }
}

}
