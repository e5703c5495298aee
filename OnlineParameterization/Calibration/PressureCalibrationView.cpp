/*
 * Calibrates the lower or upper end of one of three pressure sensors while a dial shows what the
 * chosen one reads. The setup and, every two seconds, the board and the pressure are requested
 * from the device; OnParameter takes the answers into the shared state. Show works out from that
 * state, the options and the step what may be used, so handlers change something and then call it.
 * The step group runs the command and asks Describe for the wording. Sensor and end stay locked
 * until the step is idle again, so they still match the result on display.
 */
#include "OnlineParameterization/Calibration/PressureCalibrationView.h"

#include "DTM/Foundation/TimeLimits.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/UIServices.h"
#include "UIFramework/Display/Dial.h"
#include "UIFramework/Display/Scale.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/OptionButton.h"

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;

// Ties an option on the page to the parameter and the commands of its sensor. It stands outside
// the unnamed namespace because GetSensor, a member of the class, returns it.
struct SPressureSensor {
    int option;
    std::uint32_t parameter; // what it reads
    std::uint32_t upperCommand; // the lower one follows
    const char* name;
    const char* lowerAdvice;
    const char* upperAdvice;
};

using namespace ParameterId;

namespace {

enum EField {
    Lower = 796,
    Upper = 797,
    LowerValue = 441,
    UpperValue = 442,
    LowerUnit = 814,
    UpperUnit = 220,
    ResetButton = 499,
    Advice = 322,
    SensorName = 819,
    Gauge = 622
};

constexpr char Table[] = R"(
page 447 252
group     -   6  48 216  30 "Pressure Calibration Selection"
option  799  16  61  72  12 "Supply Pressure" first
option  816  92  61  60  12 "C+ Pressure"
option  798 156  61  60  12 "C- Pressure"
group     -   6  80 216  76 "Endpoint selection"
option  796  16  94  74  12 "Lower Value:" first
entry   441 106  93  40  13 right disabled TT_PCAV_ED_EDITLOWER
label   814 149  94  18   9 soft
option  797  16 112  74  12 "Upper Value:"
entry   442 106 111  40  13 right state TT_PCAV_ED_EDITUPPER
label   220 149 112  18   9 soft
button  499 168 110  48  15 "Reset" TT_PCAV_BN_RESET
label   322  16 130 200  22 "Make sure that the physical supply pressure is depressurized." wrapped
)";
constexpr char Output[] = R"(
group     -   6 158 440  92 "Sensor Output"
label   819  16 196 150  14 "Supply Pressure" name
dial    622 178 166  93  80
)";

// The order counts: the first row is the choice at the start, the fallback and the source of the
// limits for the entry, and the third has to remain C-.
constexpr SPressureSensor Sensors[] = {
    { 799, 252, DeviceCommand::CalibrateSupplyUpper, "Supply Pressure",
        "Make sure that the physical supply pressure is depressurized.",
        "Make sure that the physical supply pressure is same as the entered value." },
    { 816, 253, DeviceCommand::CalibrateCplusUpper, "C+ Pressure",
        "Make sure that the physical C+ pressure is depressurized.",
        "Make sure that the physical C+ pressure is same as the entered value." },
    { 798, 254, DeviceCommand::CalibrateCminusUpper, "C- Pressure",
        "Make sure that the physical C- pressure is depressurized.",
        "Make sure that the physical C- pressure is same as the entered value." },
};
constexpr const SPressureSensor& MinusSensor = Sensors[2]; // of double-acting actuators alone

// By the number of the unit in the device.
constexpr struct {
    const char16_t* name;
    double scale; // of the gauge
    const char* usualValue;
    int decimals;
} Units[] = { { u"psi", 15, "101.52", 2 }, { u"kpa", 100, "700.0", 0 }, { u"bar", 1, "7.0", 2 } };

// Code 0 is psi and 1 is kpa; each other number, a negative one too, gives bar, so the index
// cannot leave the table.
const auto& GetUnit(std::int32_t code) { return Units[code == 0 || code == 1 ? code : 2]; }

}

CPressureCalibrationView::CPressureCalibrationView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, { Table, CCalibrationStep::Table, Output })
    , m_step(*this,
          { .tips = "TT_PCAV",
              .commands = { DeviceCommand::CalibrateSupplyUpper, DeviceCommand::CalibrateSupplyLower,
                  DeviceCommand::CalibrateCplusUpper, DeviceCommand::CalibrateCplusLower,
                  DeviceCommand::CalibrateCminusUpper, DeviceCommand::CalibrateCminusLower },
              .longest = TimeLimit::Silence })
    , m_refresh(*this)
    , m_unit(*this, { PositionerPressureUnitsIndex })
{
    for (const SPressureSensor& sensor : Sensors)
        GetFields().Get<COptionButton>(sensor.option).onClick = [this] { ChooseSensor(); };
    for (const int option : { Lower, Upper })
        GetFields().Get<COptionButton>(option).onClick = [this] { ResetUpperValue(); };
    GetFields().Get<CEntryBox>(UpperValue).onChange = [this] { Show(); };
    GetFields().Get<CButton>(ResetButton).onClick = [this] { ResetUpperValue(); };
    GetFields().Get<COptionButton>(Sensors[0].option).setChecked(true);
    GetFields().Get<COptionButton>(Lower).setChecked(true);
    GetFields().Get<CEntryBox>(LowerValue).SetText(QStringLiteral("0"));
    m_step.onStart = [this] { Start(); };
    m_step.describe = [this](const auto& procedure) { return Describe(procedure); };
    m_step.onChange = [this] {
        // True only on the change from busy to idle: exchange returns the old value, and the right
        // side then reads the new one. So the setup is read again once as a step is left, not at
        // each change.
        if (!std::exchange(m_wasIdle, m_step.IsIdle()) && m_wasIdle)
            RequestSetup();
        Show();
    };
    m_unit.onChange = [this] { Show(); };
}

void CPressureCalibrationView::Activate()
{
    CDeviceView::Activate();
    RequestSetup();
    // Empties the gauge before the first answer, since it may still show what was read on an
    // earlier visit.
    ChooseSensor();
    m_refresh.CallEachWhileVisible(2s, [this] {
        GetContext().device.RequestRead(PressureBoard);
        RequestPressure();
    });
}

void CPressureCalibrationView::RequestSetup()
{
    for (const std::uint32_t parameter : { PositionerPressureUnitsIndex, ActuatorFunction, PressureBoard })
        GetContext().device.RequestRead(parameter);
}

void CPressureCalibrationView::RequestPressure() { GetContext().device.RequestRead(GetSensor().parameter); }

const SPressureSensor& CPressureCalibrationView::GetSensor() const
{
    const auto* const found = std::ranges::find_if(Sensors,
        [this](const SPressureSensor& sensor) { return GetFields().Get<COptionButton>(sensor.option).isChecked(); });
    return found != std::end(Sensors) ? *found : Sensors[0];
}

bool CPressureCalibrationView::IsUpper() const { return GetFields().Get<COptionButton>(Upper).isChecked(); }

bool CPressureCalibrationView::HasBoard() const
{
    // An empty value means that the device has not told yet, which the flag in the shared state
    // cannot say by itself.
    return GetContext().state.m_pressureSensorsFitted && !GetContext().device.GetValue(PressureBoard).isEmpty();
}

// What the user does

void CPressureCalibrationView::ChooseSensor()
{
    ShowPressure(false); // it was that of another one, or of another time
    RequestPressure();
    Show();
}

void CPressureCalibrationView::ResetUpperValue()
{
    const char* const value = GetUnit(GetContext().state.m_pressureUnitCode).usualValue;
    GetFields().Get<CEntryBox>(UpperValue).SetText(QString::fromLatin1(value));
}

void CPressureCalibrationView::Start()
{
    const std::uint32_t upperCommand = GetSensor().upperCommand;
    // The upper end needs the pressure that is really applied, in the unit on display; the lower
    // one is sent with the default argument 0.
    if (IsUpper())
        m_step.Start(upperCommand, GetFields().Get<CEntryBox>(UpperValue).text().toDouble());
    else
        m_step.Start(upperCommand + 1);
}

// What the device tells

void CPressureCalibrationView::OnParameter(std::uint32_t parameter)
{
    // A pressure on its own changes nothing here and returns without Show; the gauge waits for the
    // unit, which comes after it.
    if (parameter == PressureBoard)
        TakeBoard();
    else if (parameter == PositionerPressureUnitsIndex)
        TakeUnit();
    else if (parameter == ActuatorFunction)
        GetContext().state.m_doubleActing = GetContext().device.GetValue(parameter) == QStringLiteral("0");
    else
        return;
    Show();
}

void CPressureCalibrationView::TakeBoard()
{
    const bool isFitted = GetContext().device.GetValue(PressureBoard).toInt() != 0;
    GetContext().state.m_pressureSensorsFitted = isFitted;
    if (isFitted)
        return;
    ShowPressure(false);
    if (m_step.GetProcedure().IsRunning())
        m_step.Cancel();
}

// The last one of the record that has the pressures.
void CPressureCalibrationView::TakeUnit()
{
    const std::int32_t code = GetContext().state.m_pressureUnitCode;
    // Only a changed code replaces the entry: 700.0 meant as kpa would be far too high as bar,
    // while a repeated reading of the same unit leaves the typed value alone.
    if (std::exchange(m_unitCode, code) != code)
        ResetUpperValue(); // the entered value was in another unit
    ShowPressure(true);
}

// Showing it

void CPressureCalibrationView::ShowPressure(bool isKnown)
{
    GetFields().SetSource({ Gauge }, GetSensor().parameter);
    const auto& unit = GetUnit(GetContext().state.m_pressureUnitCode);
    SDial dial;
    // For kpa, with scale 100, the dial ends at 1000 and its boundaries are 100, 200, 700 and 800;
    // for bar it ends at 10.
    dial.maximum = 10 * unit.scale;
    dial.boundaries = { unit.scale, 2 * unit.scale, 7 * unit.scale, 8 * unit.scale };
    dial.unit = m_unit.IsKnown() ? GetContext().state.m_pressureUnitText : QString();
    bool isNumber = false;
    const double pressure = GetContext().device.GetValue(GetSensor().parameter).toDouble(&isNumber);
    // If one of the three is lacking, the dial gets its scale but no value, which keeps an old or
    // foreign reading off the display.
    if (isKnown && isNumber && HasBoard()) {
        dial.value = pressure;
        dial.valueText = FormatFixed(pressure, unit.decimals);
    }
    GetFields().Get<CDial>(Gauge).Set(dial);
}

void CPressureCalibrationView::CheckUpperValue()
{
    // Without a unit the limits cannot be converted; the entry keeps its last verdict, and Show
    // holds the start back meanwhile.
    if (!m_unit.IsKnown())
        return;
    // The limits of the supply sensor serve all three. They are taken as kpa: a limit of 700
    // becomes 7 when the unit is bar.
    const auto& limits = GetContext().device.Describe<CNumericParameterDescriptor>(Sensors[0].parameter);
    const QString unit = QString::fromUtf16(GetUnit(GetContext().state.m_pressureUnitCode).name);
    const auto convert = [&](const QString& limit) {
        return CY6FFUIServices::ConvertUnitValue(QStringLiteral("kpa"), unit, limit.toDouble());
    };
    auto& entry = GetFields().Get<CEntryBox>(UpperValue);
    const QString flaw
        = CY6FFUIServices::CheckRealRange(GetTexts(), entry.text(), convert(limits.GetMin()), convert(limits.GetMax()));
    entry.SetRejected(!flaw.isEmpty(), flaw);
    GetFields().GetStateIcon(UpperValue).SetIcon(flaw.isEmpty() ? CSharedIcons::InStep : CSharedIcons::Rejected);
}

// An empty answer, as for a refused or timed out command, makes the step use its own words.
QString CPressureCalibrationView::Describe(const CDeviceProcedure& procedure) const
{
    using EState = CDeviceProcedure::EState;
    const auto translate = [this](const QString& caption) { return TranslateCaption(GetTexts(), caption); };
    const QString name = translate(CDeviceUIState::GetCalibrationText(procedure.GetCommand()));
    // Rests on the numbering of the commands: upper ends are odd, and Start adds 1 for the lower
    // end, which makes it even.
    const QString side = procedure.GetCommand() % 2 == 1 ? QStringLiteral("Upper ") : QStringLiteral("Lower ");
    const QString reason = translate(CDeviceUIState::GetCommandResultText(procedure.GetResult()));
    const auto tellFailure
        = [&](const char* text) { return name + QStringLiteral(": ") + translate(side + QString::fromLatin1(text)); };
    constexpr std::uint32_t NoError = 1;
    constexpr std::uint32_t TooLarge = 3;
    constexpr std::uint32_t TooSmall = 4;
    switch (procedure.GetState()) {
    case EState::Starting:
    case EState::Running:
        return translate(QStringLiteral("Calibration in progress."));
    case EState::Finished:
        return translate(side + QStringLiteral("calibration was successful."));
    case EState::Aborted:
    case EState::Failed:
        // The size comes before the state: an abort with result 3 reads as too large, not as
        // aborted. With result 1 it is a plain abort, with 5 the reason is added.
        if (procedure.GetResult() == TooLarge)
            return tellFailure("calibration failed, parameter too large.");
        if (procedure.GetResult() == TooSmall)
            return tellFailure("calibration failed, parameter too small.");
        if (procedure.GetState() == EState::Aborted && procedure.GetResult() <= NoError)
            return translate(QStringLiteral("%1 calibration is aborted")).arg(name);
        if (procedure.GetState() == EState::Aborted)
            return translate(QStringLiteral("%1 calibration is aborted (%2)")).arg(name, reason);
        return tellFailure("calibration failed (%1).").arg(reason);
    default:
        return {};
    }
}

void CPressureCalibrationView::Show()
{
    const CDeviceUIState& state = GetContext().state;
    // C- can be chosen only with a double-acting actuator. The steps of ChooseSensor are repeated
    // here rather than called, as it would enter Show a second time.
    if (!state.m_doubleActing && GetFields().Get<COptionButton>(MinusSensor.option).isChecked()) {
        GetFields().Get<COptionButton>(MinusSensor.option).setChecked(false);
        GetFields().Get<COptionButton>(Sensors[0].option).setChecked(true);
        ShowPressure(false);
        RequestPressure();
    }
    CheckUpperValue();
    const bool canChoose = m_step.IsIdle() && HasBoard() && GetController().IsEditAllowed();
    // The entered value is sent as a bare number, so no step starts until its unit is known.
    const bool canCalibrate = canChoose && m_unit.IsKnown();
    for (const SPressureSensor& sensor : Sensors) {
        // Compares addresses, which works because the loop takes each row by reference; with
        // copies no row would equal the one in the table, and C- would stay open.
        const bool isThere = &sensor != &MinusSensor || state.m_doubleActing;
        GetFields().Find(sensor.option)->setEnabled(canChoose && isThere);
    }
    for (const int option : { Lower, Upper })
        GetFields().Find(option)->setEnabled(canChoose);
    for (const int field : { UpperValue, ResetButton })
        GetFields().Find(field)->setEnabled(canCalibrate && IsUpper());
    // A rejected upper value blocks the upper end alone, as the lower one does not send it.
    m_step.AllowStart(canCalibrate && (!IsUpper() || !GetFields().Get<CEntryBox>(UpperValue).IsRejected()));

    const SPressureSensor& sensor = GetSensor();
    // Before the first answer the value is empty and the usual advice stays; only a value that was
    // read and counts as 0 leads to the message.
    const bool isMissing = !HasBoard() && !GetContext().device.GetValue(PressureBoard).isEmpty();
    const char* const advice
        = isMissing ? "NO PRESSURE BOARD AVAILABLE" : (IsUpper() ? sensor.upperAdvice : sensor.lowerAdvice);
    const auto tell = [this](int label, const char* caption) {
        GetFields().Get<CLabel>(label).setText(TranslateCaption(GetTexts(), QString::fromLatin1(caption)));
    };
    tell(Advice, advice);
    tell(SensorName, sensor.name);
    for (const int label : { LowerUnit, UpperUnit })
        GetFields().Get<CLabel>(label).setText(m_unit.IsKnown() ? state.m_pressureUnitText : QString());
}

void CPressureCalibrationView::ApplyTexts()
{
    // Show runs after the base class, so that its captions and locks have the last word.
    CDeviceView::ApplyTexts();
    Show();
}

void CPressureCalibrationView::RefreshControls()
{
    CDeviceView::RefreshControls();
    Show();
}
