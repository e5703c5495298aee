/*
 * Drives the pressure calibration page, view 1403, against the simulated positioner, and checks
 * the words on the page as well as the commands that arrive at the device. A test opens the page
 * with OpenReady, chooses a sensor and an end, presses buttons by their captions and lets time
 * pass in small steps until the expected state appears. Put changes a record in the device behind
 * the back of the page. GetCommands gives the history since the start of the test, so the expected
 * strings grow with the steps before them.
 */
#include "Tests/OnlineParameterization/Calibration/OpenedCalibration.h"
#include "UIFramework/Display/Dial.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/OptionButton.h"

namespace {

using namespace std::chrono_literals;

class PressureCalibrationThreads : public OpenedCalibration {
protected:
    static constexpr std::uint8_t Pressures = 182;
    // The order is that of the option buttons on the page, since the values serve as indices into
    // FindFields. The first three choose the sensor, the last two the end, and one choice from
    // either group determines the step.
    enum EOption : std::size_t { Supply, Plus, Minus, Lower, Upper };

    // The options are disabled until the page has its data, and a click before that would be lost.
    // The check is an EXPECT because ASSERT cannot be used in a function that returns a value.
    QWidget& OpenReady()
    {
        QWidget& page = Open(1403).GetPage();
        EXPECT_TRUE(Reaches([&] { return FindFields<COptionButton>(page).at(Supply)->isEnabled(); }, 100ms));
        return page;
    }
    static void Choose(const QWidget& page, EOption option) { FindFields<COptionButton>(page).at(option)->click(); }
    // Writes to the device memory directly, so it leaves no entry in GetCommands.
    void Put(std::uint8_t index, const char* record) const
    {
        const auto [slot, address] = CDeviceMemory::Locate(EDeviceBlock::Positioner, index);
        Change([&](CPositioner& device) { device.Set(slot, address, EncodeRecord(record), true); });
    }
};

TEST_F(PressureCalibrationThreads, CalibrateEachSensorAtBothEnds)
{
    Put(102, "b0"); // double acting
    const QWidget& page = OpenReady();
    std::string expected;
    // The second number is the command for the upper end, and the lower end has the next one: 1
    // and 2 for Supply, 3 and 4 for Plus, 5 and 6 for Minus.
    for (const auto& [sensor, upper] : { std::pair { Supply, 1 }, { Plus, 3 }, { Minus, 5 } }) {
        Choose(page, sensor);
        for (const EOption end : { Lower, Upper }) {
            Choose(page, end);
            ASSERT_TRUE(Press(page, "Calibrate"));
            ASSERT_TRUE(Says(
                page, end == Upper ? "Upper calibration was successful." : "Lower calibration was successful.", 200ms));
            ASSERT_TRUE(Press(page, "OK"));
        }
        // The upper end was chosen last, so the field holds the value just sent. Commands are
        // printed without a trailing ".0": a field with 700.0 has to become 700, which makes "2:0
        // 1:700 " for Supply.
        const std::string value = FindFields<CEntryBox>(page).at(1)->text().remove(QStringLiteral(".0")).toStdString();
        expected += std::to_string(upper + 1) + ":0 " + std::to_string(upper) + ':' + value + ' ';
    }
    EXPECT_EQ(expected, GetCommands());
}

TEST_F(PressureCalibrationThreads, TellWhyAStepHasFailed)
{
    const QWidget& page = OpenReady();
    Choose(page, Upper);
    Type(*FindFields<CEntryBox>(page).at(1), "0.01");
    ASSERT_TRUE(Press(page, "Calibrate"));
    EXPECT_TRUE(Says(page, "Supply Pressure High: Upper calibration failed, parameter too small.", 200ms));
    ASSERT_TRUE(Press(page, "OK"));

    // A stuck device never ends its step, so the page has to give up by itself.
    Change([](CPositioner& device) { device.isStuck = true; });
    Choose(page, Lower);
    ASSERT_TRUE(Press(page, "Calibrate"));
    ASSERT_TRUE(Says(page, "Communication timed out", 500ms));
    ASSERT_TRUE(Press(page, "OK"));
    ASSERT_TRUE(Press(page, "Calibrate")); // which it still does
    EXPECT_TRUE(HasLabel(page, "Calibration in progress."));
    // Compares the end because the failed upper step is still at the front of the history. An
    // abort, 255, has to lie between the two starts, as the device is still busy with the first.
    // With 0ms no device time passes while waiting.
    EXPECT_TRUE(Reaches([&] { return GetCommands().ends_with("2:0 255:0 2:0 "); }, 0ms));
    EXPECT_TRUE(Press(page, "Cancel"));
    EXPECT_TRUE(Says(page, "Supply Pressure Low calibration is aborted", 200ms));
}

// The device would end the first one, at the wrong pressure, and say so.
TEST_F(PressureCalibrationThreads, ReplaceAStepWhoseValueWasWrong)
{
    Change([](CPositioner& device) { device.isStuck = true; });
    const QWidget& page = OpenReady();
    Choose(page, Upper);
    for (const auto& [pressure, commands] : { std::pair { "650", "1:650 " }, { "600", "1:650 255:0 1:600 " } }) {
        Type(*FindFields<CEntryBox>(page).at(1), pressure);
        ASSERT_TRUE(Press(page, "Calibrate"));
        // The second string contains the whole history, so it also proves that exactly one abort
        // went out between 650 and 600.
        EXPECT_TRUE(Reaches([&] { return GetCommands() == commands; }, 0ms)) << GetCommands();
        // The condition itself clicks OK. Reaches stops at the first success, so the button is
        // clicked once.
        ASSERT_TRUE(Press(page, "Cancel") && Reaches([&] { return Press(page, "OK"); }, 200ms));
    }
}

TEST_F(PressureCalibrationThreads, StopWhenTheSensorsAreGone)
{
    constexpr std::uint8_t PositionerSettings = 165;
    Change([](CPositioner& device) { device.isStuck = true; });
    const QWidget& page = OpenReady();
    ASSERT_TRUE(Press(page, "Calibrate"));
    ASSERT_TRUE(Says(page, "Calibration in progress.", 200ms));
    // Differs from the record at the end of the test just in the second entry, which takes the
    // pressure board away and brings it back.
    Put(PositionerSettings, "b0 b0 z6 w6300 w6300 w4600 w4600");
    ASSERT_TRUE(Says(page, "NO PRESSURE BOARD AVAILABLE"));
    EXPECT_TRUE(Says(page, "Supply Pressure Low calibration is aborted", 200ms));
    // Nobody has pressed Cancel: the page sends the abort on its own when the sensors vanish.
    EXPECT_EQ("2:0 255:0 ", GetCommands());
    EXPECT_FALSE(FindFields<CDial>(page).at(0)->Get().value);
    ASSERT_TRUE(Press(page, "OK"));
    EXPECT_FALSE(FindButton(page, "Calibrate"));
    Put(PositionerSettings, "b0 b1 z6 w6300 w6300 w4600 w4600");
    EXPECT_TRUE(Reaches([&] { return FindButton(page, "Calibrate") != nullptr; }));
}

// The user has chosen another unit just before, and nobody knows yet whether the device has it.
TEST_F(PressureCalibrationThreads, WaitForTheUnitOfTheDevice)
{
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, Pressures);
    // Added to the name of a request, this limits a fault to the record with the unit, so the rest
    // of the page can still load.
    const std::string place = std::to_string(slot) + '/' + std::to_string(index);
    // The passes build on one another, so their order matters. The first write succeeds and leads
    // to 7.0, the second fails and leaves 7.0, and after the third the device has the new unit
    // although it answered with a refusal, hence 101.52.
    for (const auto& [fault, key, usualValue] : { std::tuple { EBusFault::None, Qt::Key_Down, "7.0" },
             { EBusFault::DeviceError, Qt::Key_Up, "7.0" }, { EBusFault::AnswersAndRefuses, Qt::Key_Up, "101.52" } }) {
        auto& unit = FindField<CChoiceBox>(Open(1504).GetPage(), "Pressure:");
        ASSERT_TRUE(Reaches([&] { return unit.isEnabled(); }, 100ms));
        QTest::keyClick(&unit, key);
        SetFault("WriteRequest " + place, fault);
        ASSERT_TRUE(control->Click(QStringLiteral("Apply")));
        Settle();
        // Has to be set before the page opens, or the page would read the unit at once and there
        // would be nothing to wait for.
        SetFault("ReadRequest " + place, EBusFault::DeviceError);
        const QWidget& page = OpenReady();
        Choose(page, Upper);
        EXPECT_FALSE(FindButton(page, "Calibrate") || FindFields<CEntryBox>(page).at(1)->isEnabled());
        SetFault({}, EBusFault::None);
        EXPECT_TRUE(Reaches([&] { return FindButton(page, "Calibrate") != nullptr; }));
        EXPECT_EQ(usualValue, FindFields<CEntryBox>(page).at(1)->text().toStdString());
    }

    // Another user interface changes it while the page is open.
    const QWidget& page = OpenReady();
    SetFault("ReadRequest " + place, EBusFault::DeviceError);
    const ComPtr<IParameterAccess> access = dtm.As<IParameterAccess>();
    _variant_t refusal;
    // Goes through the parameter interface instead of the page. The value is set first, and the
    // edit session then writes it to the device.
    EXPECT_EQ(S_OK, access->SetEngineeringValue(DataSource::Online, 255, _bstr_t(u"2").GetBSTR(), &refusal));
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return access->ManageEditSession(
            DataSource::Online, LONG(EEditRequest::Write), _bstr_t(u"255").GetBSTR(), answer);
    }));
    Settle();
    EXPECT_FALSE(FindButton(page, "Calibrate"));

    // After a loss another device may answer.
    SetFault({}, EBusFault::None);
    ASSERT_TRUE(Reaches([&] { return FindButton(page, "Calibrate") != nullptr; }));
    // Refusing the connection keeps it down long enough for the view to become old. Otherwise it
    // could be restored before the test looks.
    SetFault("ConnectRequest", EBusFault::Refuses);
    positioner.Run([](CPositionerChannel& channel) { channel.AbortConnection(); });
    const auto isOld = [&] { return control->GetController().GetView(1403)->IsOld(); };
    ASSERT_TRUE(Waits(isOld));
    SetFault("ReadRequest " + place, EBusFault::DeviceError);
    ASSERT_TRUE(Reaches([&] { return !isOld(); }));
    // The unit was known before the loss, but it must not count for the new connection until it
    // has been read again.
    EXPECT_FALSE(FindButton(page, "Calibrate"));
}

// 700 kPa are no 700 bar.
TEST_F(PressureCalibrationThreads, KeepNoValueOfAnotherUnit)
{
    const QWidget& page = OpenReady();
    Choose(page, Upper);
    const auto& value = *FindFields<CEntryBox>(page).at(1);
    // The same upper limit in two units: the field has to take the usual value of the new unit
    // rather than keep the old number.
    for (const auto& [record, usualValue] : { std::pair { "z12 b0", "101.52" }, { "z12 b2", "7.0" } }) {
        Put(Pressures, record);
        EXPECT_TRUE(Reaches([&] { return value.text() == QString::fromLatin1(usualValue); }))
            << value.text().toStdString();
    }
}

TEST_F(PressureCalibrationThreads, LookRightInAnyLanguage)
{
    // 1033 and 1031 are the Windows language identifiers for English (United States) and German.
    for (const auto& [language, name, calibrate] :
        { std::tuple { 1033, "en", "Calibrate" }, { 1031, "de", "Kalibrieren" } }) {
        Speak(language);
        QWidget& page = OpenReady();
        ASSERT_TRUE(Reaches([&] { return FindButton(page, calibrate) != nullptr; }));
        Choose(page, Upper);
        EXPECT_TRUE(Reaches([&] { return FindFields<CDial>(page).at(0)->Get().value.has_value(); }));
        Picture(page, 1403, (std::string("idle-") + name).c_str());
        ASSERT_TRUE(Press(page, calibrate));
        // Half of the 400 ms that a step takes here, so the picture shows it still running.
        LetPass(200ms);
        Picture(page, 1403, (std::string("running-") + name).c_str());
        EXPECT_TRUE(Reaches([&] { return Press(page, "OK"); }));
        // Too small for the device, which provides the failed state for the third picture.
        Type(*FindFields<CEntryBox>(page).at(1), "0.01");
        ASSERT_TRUE(Press(page, calibrate));
        EXPECT_TRUE(Reaches([&] { return FindButton(page, "OK") != nullptr; }));
        Picture(page, 1403, (std::string("failed-") + name).c_str());
        Press(page, "OK");
    }
}

}
