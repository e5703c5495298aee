/*
 * Records values of the device at a fixed interval and draws them as curves that can be saved and
 * loaded. OnStart clears the log and begins the first sample; BeginSample asks for the records and
 * sets the timer, OnParameter adds values as they are told, and OnTick closes the sample, filling
 * gaps, before it begins the next or calls End. The set m_awaited links these steps: a record in
 * it is still due in the current sample. The check boxes decide which channels are shown, and
 * ShowChannels passes that on to the log.
 */
#include "OnlineParameterization/Diagnostics/DataLoggerView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/SpinBox.h"

#include <algorithm>
#include <span>

using namespace std::chrono_literals;
using namespace ParameterId;

namespace {

// The numbers are those in the second column of Table; a field renumbered there has to change here
// too.
enum EField {
    SelectAllButton = 388,
    UnselectAllButton = 387,
    Interval = 527,
    Duration = 922,
    DurationUnit = 528,
    StartButton = 466,
    StopButton = 465,
    ResetButton = 591,
    SaveButton = 592,
    LoadButton = 467,
    Status = 593,
    Curves = 559
};

constexpr char Table[] = R"(
page 598 447
group    -   6  48 160  97  "Parameter Selection"
check  320  12  63  74  11  "Position" TT_DLOV_BN_CHK_POSITION
check  324  89  63  74  11  "Setpoint" TT_DLOV_BN_CHK_SETPOINIT
check  325  12  79  74  11  "Deviation" TT_DLOV_BN_CHK_DEVIATION
check  328  89  79  74  11  "Supply Pressure" TT_DLOV_BN_CHK_SUPPLY_PRESSURE
check  326  12  95  74  11  "C+ Pressure" TT_DLOV_BN_CHK_CPLUS_PRESSURE
check  323  89  95  74  11  "C- Pressure" TT_DLOV_BN_CHK_CMINUS_PRESSURE
check  321  12 111  74  11  "Temperature" TT_DLOV_BN_CHK_TEMPERATURE
check  322  89 111  74  11  "Friction" TT_DLOV_BN_CHK_FRICTION
button 388  12 126  71  15  "Select All" TT_DLOV_BN_SELECT_ALL
button 387  89 126  71  15  "Unselect All" TT_DLOV_BN_UNSELALL
group    -   6 147 160  67  "DAQ Time Selection"
label    -  12 163  80   9  "Sampling Interval:" soft
choice 527  94 161  44  13  TT_DLOV_CMB_INTERVAL
label    - 142 163  18   9  "sec." soft
label    -  12 180  80   9  "Duration:" soft
spin   922  94 178  44  13  TT_DLV_DURATION
label    -  12 197  80   9  "Units:" soft
choice 528  94 195  66  13  TT_DLOV_CMB_UNITS
group    -   6 216 160  94  "Graph Actions"
button 466  12 229  71  15  "Start" TT_DLOV_BN_START
button 465  89 229  71  15  "Stop" TT_DLOV_BN_STOP
button 592  12 246  71  15  "Save" TT_DLOV_BN_SAVE
button 467  89 246  71  15  "Load" TT_DLOV_BN_LOAD
button 591  12 263  71  15  "Reset" TT_DLOV_BN_RESET
label  593  12 281 148  28  wrapped
plot   559 168  48 424 396
)";

constexpr std::uint32_t Settings[] = { PressureBoard, StrokeLengthUnitIndex, StrokeLengthValue, TemperatureUnitsIndex,
    PositionerPressureUnitsIndex, DeviationUnitsIndex };
// During a run RequestSettings asks for this many from the front of Settings, so the order of that
// list matters.
constexpr std::size_t SettingsInRun = 2;

// Each value comes with the others of its record; when the last one of them is told, all are there.
constexpr struct SValue {
    CDataLog::EChannel channel;
    int checkBox;
    std::uint32_t parameter;
    // The three pressures share PositionerPressureUnitsIndex, for example: one answer with it adds
    // a value to those of the three curves that are shown.
    std::uint32_t record; // by the parameter that is told last
} Values[] = {
    { CDataLog::Position, 320, Func1ReadbackValue, Func1ReadbackValue },
    { CDataLog::Setpoint, 324, Func1OutValue, Func1OutValue },
    { CDataLog::Deviation, 325, DeviationValue, DeviationUnitsIndex },
    { CDataLog::SupplyPressure, 328, SupplyPressureValue, PositionerPressureUnitsIndex },
    { CDataLog::CPlusPressure, 326, CplusPressureValue, PositionerPressureUnitsIndex },
    { CDataLog::CMinusPressure, 323, CminusPressureValue, PositionerPressureUnitsIndex },
    { CDataLog::Temperature, 321, TemperatureValue, TemperatureUnitsIndex },
    { CDataLog::Friction, 322, FrictionValue, FrictionValue },
};

constexpr int Intervals[] = { 2, 5, 10, 15, 20, 30, 60 };
constexpr struct {
    const char* name;
    std::chrono::seconds length;
} DurationUnits[] = { { "minute(s)", 1min }, { "hour(s)", 1h } };

std::optional<double> ReadValue(const CDeviceAccess& device, std::uint32_t parameter)
{
    bool isNumber = false;
    const double value = device.GetValue(parameter).toDouble(&isNumber);
    return isNumber ? std::optional(value) : std::nullopt;
}

}

CDataLoggerView::CDataLoggerView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, Table)
    , m_log(GetFields().Get<CPlot>(Curves))
    , m_files(*this, { "lgr", "Save data log as", "Open data log" })
    , m_tick(*this)
    , m_refresh(*this)
{
    for (const SValue& value : Values) {
        auto& box = GetFields().Get<CCheckBox>(value.checkBox);
        box.setChecked(true);
        box.onClick = [this] { ShowChannels(); };
    }
    const auto connect = [this](EField button, auto function) {
        GetFields().Get<CButton>(button).onClick = [this, function] { function(*this); };
    };
    connect(SelectAllButton, [](auto& page) { page.Select(true); });
    connect(UnselectAllButton, [](auto& page) { page.Select(false); });
    connect(StartButton, [](auto& page) { page.OnStart(); });
    connect(StopButton, [](auto& page) { page.End("Recording stopped"); });
    connect(ResetButton, [](auto& page) { page.OnReset(); });
    connect(SaveButton,
        [](auto& page) { page.m_files.Save([&page](const QString& path) { return page.m_log.Save(path); }); });
    connect(
        LoadButton, [](auto& page) { page.m_files.Open([&page](const QString& path) { return page.Load(path); }); });
    m_files.onMessage = [this](const QString& text) { ShowStatus(text); };

    QStringList intervals;
    for (const int interval : Intervals)
        intervals.append(QString::number(interval));
    GetFields().Get<CChoiceBox>(Interval).SetItems(intervals);
    GetFields().Get<CChoiceBox>(Interval).Select(0);
    GetFields().Get<CSpinBox>(Duration).setRange(1, 60);
    // Fills the box of duration units, which has to happen before its first entry can be selected
    // below.
    CDataLoggerView::ApplyTexts();
    GetFields().Get<CChoiceBox>(DurationUnit).Select(0);
}

void CDataLoggerView::Activate()
{
    CDeviceView::Activate();
    // A run asks for settings itself with each sample it begins, so this timer keeps quiet
    // meanwhile.
    m_refresh.CallEachWhileVisible(2s, [this] {
        if (!m_tick.IsRunning())
            RequestSettings();
    });
    ApplyScales();
    ShowChannels(); // whether there are sensors the device may not have told yet
    RequestSettings();
}

void CDataLoggerView::Deactivate()
{
    if (m_tick.IsRunning())
        End("Recording stopped");
    CDeviceView::Deactivate();
}

// A run

void CDataLoggerView::OnStart()
{
    // Also drops the scales of a loaded file, so that the new run takes the units of the device.
    OnReset();
    const int unit = GetFields().Get<CChoiceBox>(DurationUnit).GetSelected();
    const auto duration = std::chrono::duration_cast<std::chrono::seconds>(
        GetFields().Get<CSpinBox>(Duration).value() * DurationUnits[unit].length);
    m_interval = std::chrono::seconds(Intervals[GetFields().Get<CChoiceBox>(Interval).GetSelected()]);
    // One minute at 5 s gives (60 + 2) / 5 = 12, so samples 0 to 12, thirteen in all, and a status
    // that names the end 65 s from now.
    m_lastSample = (duration + m_interval / 2) / m_interval; // the nearest to the end
    m_log.Begin(duration, std::size_t(m_lastSample) + 1);
    m_sample = 0;

    CClock& clock = GetController().GetClock();
    m_start = clock.GetElapsed();
    const auto length = (m_lastSample + 1) * m_interval; // the last one may take as long as the others
    const QDateTime end = clock.GetLocalTime().addSecs(length.count());
    const bool isToday = end.date() == clock.GetLocalTime().date();
    m_runStatus = "Recording until %1";
    m_runEnd = end.toString(isToday ? QStringLiteral("HH:mm:ss") : QStringLiteral("yyyy-MM-dd HH:mm"));
    ShowRunStatus();
    BeginSample();
    // After BeginSample, as the fields go by whether the timer runs.
    EnableFields();
}

void CDataLoggerView::ExpectValues()
{
    for (const SValue& value : Values) {
        // Without sensors the pressures are not awaited: an answer that fails to come would keep
        // m_awaited from running empty and delay the painting until the tick.
        if (value.record != PositionerPressureUnitsIndex || GetContext().state.m_pressureSensorsFitted)
            m_awaited.insert(value.record);
    }
}

void CDataLoggerView::BeginSample()
{
    ExpectValues();
    for (const std::uint32_t record : m_awaited)
        GetContext().device.RequestRead(record);
    // Counted from the start, so that no delays add up.
    const CClock::Duration due = m_start + (m_sample + 1) * m_interval;
    // Sample 3 at 5 s is due 20 s after the start, however late its own timer was set.
    m_tick.CallOnce(due - GetController().GetClock().GetElapsed(), [this] { OnTick(); });
    RequestSettings();
}

void CDataLoggerView::OnParameter(std::uint32_t parameter)
{
    if (parameter == PressureBoard)
        ShowSensors();
    // Has to come before the values are added: a record such as TemperatureUnitsIndex may bring a
    // new unit, and the points already there must be converted first.
    if (std::ranges::find(Settings, parameter) != std::end(Settings))
        ApplyScales();
    // Drops answers that belong to no open sample, and a second answer within one, so that a
    // record adds its values once per sample.
    if (m_awaited.erase(parameter) == 0)
        return;
    for (const SValue& value : Values) {
        if (value.record != parameter || !m_log.IsShown(value.channel))
            continue;
        // Placed at the nominal time of the sample, not at the moment of arrival.
        m_log.Add(value.channel, m_sample * m_interval, ReadValue(GetContext().device, value.parameter));
        m_files.SetUnsaved(true);
    }
    if (m_awaited.empty())
        GetFields().Get<CPlot>(Curves).update();
}

// What has not come until now leaves a gap, and so does what the user has not selected.
void CDataLoggerView::EndSample()
{
    for (const SValue& value : Values) {
        const bool isSelected = m_log.IsShown(value.channel);
        const bool isMissing = m_awaited.contains(value.record);
        if (isMissing || !isSelected)
            m_log.Add(value.channel, m_sample * m_interval, {});
        // The count takes in missing values that the user wanted, not those left out by choice.
        m_gapCount += isMissing && isSelected ? 1 : 0;
    }
    // Empties the set for the next sample and tells whether anything was still due; if not,
    // OnParameter has painted already.
    if (!std::exchange(m_awaited, {}).empty())
        GetFields().Get<CPlot>(Curves).update();
}

void CDataLoggerView::OnTick()
{
    EndSample();
    // With 5 s, sample 2 should end at 15 s. If the tick comes at 22 s, due is 4: sample 3 is
    // passed over as gaps and sample 4 begins, so the curves keep their true time.
    const std::int64_t due = (GetController().GetClock().GetElapsed() - m_start) / m_interval;
    // More than one when the computer was busy with something else.
    for (++m_sample; m_sample < due && m_sample <= m_lastSample; ++m_sample) {
        ExpectValues();
        EndSample();
    }
    if (m_sample > m_lastSample)
        return End("Recording completed");
    ShowRunStatus();
    BeginSample();
}

void CDataLoggerView::End(const char* status)
{
    // Stopped first, since EnableFields asks whether it runs. Emptying m_awaited makes late
    // answers to a sample broken off go nowhere; what it still lacked is not counted.
    m_tick.Stop();
    m_awaited.clear();
    m_runStatus = status;
    ShowRunStatus();
    EnableFields();
}

void CDataLoggerView::OnReset()
{
    // Cleared first: while the log counts as one from a file, ApplyScales would change nothing and
    // ShowSensors would leave pressures selected that the device lacks.
    m_log.Clear();
    m_files.SetUnsaved(false);
    ApplyScales();
    ShowSensors();
    ForgetRun();
}

// Also needed after loading: status and count tell of a recording that is no longer in the log.
void CDataLoggerView::ForgetRun()
{
    m_runStatus = "";
    m_gapCount = 0;
    ShowRunStatus();
}

bool CDataLoggerView::Load(const QString& path)
{
    if (!m_log.Load(path))
        return false;
    ForgetRun();
    // The boxes take over what the loaded log shows before ShowSensors runs, which would otherwise
    // copy the old boxes into the log.
    for (const SValue& value : Values)
        GetFields().Get<CCheckBox>(value.checkBox).setChecked(m_log.IsShown(value.channel));
    // Done here because ApplyScales leaves a loaded log alone, while its axes need the captions of
    // the file.
    m_log.ApplyTexts(GetTexts());
    ShowSensors();
    return true;
}

// What the device is

// The others come with the values of a run.
void CDataLoggerView::RequestSettings() const
{
    const auto settings = std::span(Settings);
    for (const std::uint32_t setting : m_tick.IsRunning() ? settings.first(SettingsInRun) : settings)
        GetContext().device.RequestRead(setting);
}

void CDataLoggerView::ApplyScales()
{
    if (m_log.SetScales(GetDataLogScales(GetContext().device, GetContext().state)))
        m_log.ApplyTexts(GetTexts());
}

// The page

void CDataLoggerView::Select(bool isSelected)
{
    for (const SValue& value : Values)
        GetFields().Get<CCheckBox>(value.checkBox).setChecked(isSelected);
    ShowSensors();
}

// A log from a file may have pressures that this device does not know.
bool CDataLoggerView::HasPressures() const { return GetContext().state.m_pressureSensorsFitted || m_log.IsFromFile(); }

void CDataLoggerView::ShowSensors()
{
    // Clears boxes but does not set them again when sensors appear later; that is left to the
    // user.
    for (const SValue& value : Values) {
        if (value.record == PositionerPressureUnitsIndex && !HasPressures())
            GetFields().Get<CCheckBox>(value.checkBox).setChecked(false);
    }
    ShowChannels();
}

void CDataLoggerView::ShowChannels()
{
    for (const SValue& value : Values)
        m_log.Show(value.channel, GetFields().Get<CCheckBox>(value.checkBox).isChecked());
    EnableFields();
}

void CDataLoggerView::ShowRunStatus()
{
    QString status = TranslateCaption(GetTexts(), QString::fromLatin1(m_runStatus));
    // Unlike arg, replace leaves texts without %1 as they are, such as "Recording stopped".
    status.replace(QStringLiteral("%1"), m_runEnd);
    if (m_gapCount > 0)
        status += QStringLiteral(". ")
            + TranslateCaption(GetTexts(), QStringLiteral("Values that have not come: %1")).arg(m_gapCount);
    ShowStatus(status);
}

void CDataLoggerView::ShowStatus(const QString& status) { GetFields().Get<CLabel>(Status).setText(status); }

void CDataLoggerView::EnableFields()
{
    const bool isObserver = GetController().IsObserver();
    const bool isRunning = m_tick.IsRunning();
    // First: from a button that turns grey, the keyboard goes on to the next one. Start would clear what was recorded.
    SetEnabled(GetFields().Get<CButton>(StopButton), isRunning && !isObserver, GetFields().Get<CPlot>(Curves));
    bool isAnySelected = false;
    for (const SValue& value : Values) {
        auto& box = GetFields().Get<CCheckBox>(value.checkBox);
        box.setEnabled(!isObserver && (value.record != PositionerPressureUnitsIndex || HasPressures()));
        isAnySelected |= box.isChecked();
    }
    const auto enable = [&](std::initializer_list<EField> fields, bool isEnabled) {
        for (const EField field : fields)
            GetFields().Find(field)->setEnabled(isEnabled && !isObserver);
    };
    enable({ SelectAllButton, UnselectAllButton }, true);
    // Load or Reset in the middle of a run would take away the log that samples are still added
    // to.
    enable({ Interval, Duration, DurationUnit, ResetButton, SaveButton, LoadButton }, !isRunning);
    enable({ StartButton }, !isRunning && isAnySelected);
}

void CDataLoggerView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    auto& unit = GetFields().Get<CChoiceBox>(DurationUnit);
    // SetItems replaces the entries, so the selection is kept by its index, which means the same
    // unit in each language.
    const int selected = unit.GetSelected();
    QStringList units;
    for (const auto& row : DurationUnits)
        units.append(TranslateCaption(GetTexts(), QString::fromLatin1(row.name)));
    unit.SetItems(units);
    unit.Select(selected);
    m_log.ApplyTexts(GetTexts());
    ShowRunStatus();
}

void CDataLoggerView::RefreshControls()
{
    CDeviceView::RefreshControls();
    // After the base class, so that the rules of this page have the last word.
    EnableFields();
}
