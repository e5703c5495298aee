/*
 * Builds the dashboard from a text table, hands its fields to panels for travel, mode, service,
 * pressures and health, and keeps their data fresh. While the page is visible, timers ask the
 * device for motion every 5 seconds, for condition every 10 and for the failure mode every 30.
 * Setpoint and mode share one order and one message. Whether the user may enter something is
 * decided in UpdateEntry, which runs again when the mode, the service change or the age of the
 * data changes.
 */
#include "OnlineParameterization/Dashboard/DashboardView.h"

#include "DTMSpecific/Parameters/BlockMode.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/UIServices.h"
#include "OnlineParameterization/Dashboard/DashboardFields.h"
#include "UIFramework/Display/HealthBar.h"
#include "UIFramework/Display/Thermometer.h"
#include "UIFramework/Display/ValueBox.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"
#include "UIFramework/Widgets/Label.h"

#include <cmath>
#include <limits>

using namespace std::chrono_literals;

namespace {

// EDashboardField has the numbers.
constexpr char Table[] = R"(
page 447 306
group    -   6  48  48 220  "Setpoint"
value    5  10  58  40  12  TT_DB_SETPOINT_BOX
travel   6  11  72  38 192  TT_DB_SETPOINT_BAR
group    -  54  48  47 220  "Position"
value    7  57  58  40  13  TT_DB_POSITION_BOX
travel   8  59  72  38 192  TT_DB_POSITION_BAR
group    -   6 269  95  36  "Deviation"
value    9  27 279  52  22  TT_DB_DEVIATION_BOX

group    - 103  48 116  53  "Setpoint Mode"
label    - 182  52  36   9  "Current" centre soft
option  20 109  61  85  10  "DTM Mode" first TT_DB_RDB_DTM_MODE
option  21 109  73  85  10  "Local Override Mode" TT_DB_RDB_LOCAL_OVERRIDE_MODE
option  22 109  85  85  10  "Automatic Mode" TT_DB_RDB_AUTO_SETTING_MODE
icon    23 196  62  10   9  icon:250 hidden
icon    24 196  74  10   9  icon:250 hidden
icon    25 196  86  10   9  icon:250 hidden

group    - 221  48 225  53  "Service Status"
label   30 224  60 100  17  centre strong wrapped
button  31 233  78  84  15  TT_COM_BN_SERVICE_CHANGE
button  32 229  78  40  15  "Yes" hidden TT_COM_BN_SERVICE_CHANGE_YES
button  33 282  78  40  15  "No" hidden TT_COM_BN_SERVICE_CHANGE_NO
label    - 325  60  45  10  "Target Mode:" soft
label   26 371  59  71  12  chip TT_DB_ED_TARGET_MODE
label    - 325  80  45  10  "Actual Mode:" soft
label   27 371  79  71  12  chip TT_DB_ED_ACTUAL_MODE

group    - 103 101 284 105  "Health Status"
label    - 151 107  44  10  "No Alarm" centre soft
label    - 202 107 101  10  "Warning" centre soft
label    - 310 107  46  10  "Alarm" centre soft
label    - 109 124  39   9  "Valve:" soft
health 100 151 123  44  11  TT_DB_VALVE_HEALTH_BAR_NO_ALARM
health 101 202 123 101  11  TT_DB_VALVE_HEALTH_BAR_WARNING
health 102 310 123  46  11  TT_DB_VALVE_HEALTH_BAR_ALARM
button 103 364 121  18  14  "Info" disabled TT_DBV_BUTTON_VALVE_HEALTH
label    - 109 145  39   9  "Actuator:" soft
health 110 151 144  44  11  TT_DB_ACTUATOR_HEALTH_BAR_NO_ALARM
health 111 202 144 101  11  TT_DB_ACTUATOR_HEALTH_BAR_WARNING
health 112 310 144  46  11  TT_DB_ACTUATOR_HEALTH_BAR_ALARM
button 113 364 142  18  14  "Info" disabled TT_DBV_BUTTON_ACTUATOR_HEALTH
label    - 109 166  39   9  "Positioner:" soft
health 120 151 165  44  11  TT_DB_POSITIONER_HEALTH_BAR_NO_ALARM
health 121 202 165 101  11  TT_DB_POSITIONER_HEALTH_BAR_WARNING
health 122 310 165  46  11  TT_DB_POSITIONER_HEALTH_BAR_ALARM
button 123 364 163  18  14  "Info" disabled TT_DBV_BUTTON_POSITIONER_HEALTH
label    - 109 188  39   9  "Control:" soft
health 130 151 187  44  11  TT_DB_CONTROL_HEALTH_BAR_NO_ALARM
health 131 202 187 101  11  TT_DB_CONTROL_HEALTH_BAR_WARNING
health 132 310 187  46  11  TT_DB_CONTROL_HEALTH_BAR_ALARM
button 133 364 185  18  14  "Info" disabled TT_DBV_BUTTON_CONTROL_HEALTH

group       - 389 101  57 105  "Temperature"
thermometer 40 394 112  43  77  TT_DB_THERMOMETER
value       41 397 191  38  12  TT_DB_TEMPERATURE_BOX

group    - 103 207 343  99  "Pressures"
label   50 105 216  82  10  "Supply Pressure" centre soft hidden
label   51 189 216  82  10  "C+ Pressure" centre soft hidden
label   52 273 216  82  10  "C- Pressure" centre soft hidden
label   53 357 216  82  10  "Balance Pressure" centre soft hidden
dial    54 105 230  82  73  hidden TT_DB_ANGULAR_GUAGE_PRESSURE_SUPPLY
dial    55 189 230  82  73  hidden TT_DB_ANGULAR_GUAGE_PRESSURE_PORT_1
dial    56 273 230  82  73  hidden TT_DB_ANGULAR_GUAGE_PRESSURE_PORT_2
dial    57 357 230  82  73  hidden TT_DB_ANGULAR_GUAGE_PRESSURE_BALANCED
label   58 170 254 208  10  "PRESSURE SENSORS NOT AVAILABLE" centre hidden
)";

// One parameter of each record of the device: the others come with it. The header asks for the alarms.
constexpr std::uint32_t Motion[]
    = { ParameterId::DeviationUnitsIndex, ParameterId::StrokeLengthValue, ParameterId::StrokeLengthUnitIndex,
          ParameterId::Func1TargetMode, ParameterId::Func1ActualMode, ParameterId::Trans1FeedbackValue,
          ParameterId::Func1ReadbackValue, ParameterId::Func1OutValue, ParameterId::Func1SetpointValue };
constexpr std::uint32_t Condition[] = { ParameterId::HealthStatus0, ParameterId::ActuatorFunction,
    ParameterId::PressureBoard, ParameterId::TemperatureUnitsIndex };

}

// The base class gets Table first, so the body can look up the fields by number. Members are
// initialised in the order of their declaration, so m_message and m_order must stay declared
// before m_travel and m_mode, which are given both.
CDashboardView::CDashboardView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, Table)
    , m_message(GetPage(), GetTexts(), ToPixels({ 10, 23, 129, 20 })) // the title
    , m_order(*this)
    , m_travel(*this, m_message, m_order)
    , m_mode(*this, m_message, m_order)
    , m_service(*this, { .status = ServiceStatus, .yes = ServiceYes, .no = ServiceNo, .button = ServiceButton })
    , m_pressures(*this)
    , m_health(*this)
    , m_motion(*this)
    , m_condition(*this)
    , m_failureMode(*this)
    , m_messageEnd(*this)
{
    // The rows start at 100, 110, 120 and 130. For row 2 this makes bar 121 the warning and 122
    // the alarm; bar 120 keeps the grade it was made with.
    for (int row = 0; row < 4; ++row) {
        GetFields().Get<CHealthBar>(HealthBars + 10 * row + 1).SetGrade(CHealthBar::EGrade::Warning);
        GetFields().Get<CHealthBar>(HealthBars + 10 * row + 2).SetGrade(CHealthBar::EGrade::Alarm);
    }
    GetFields().Get<CLabel>(ServiceStatus).setAlignment(Qt::AlignCenter); // seldom fills its two lines
    // Not a number means that there is no reading yet; ShowTemperature passes the same when the
    // value is missing.
    GetFields().Get<CThermometer>(Thermometer).Set({ .value = std::numeric_limits<double>::quiet_NaN() });
    GetFields().SetSource({ Thermometer, TemperatureBox }, ParameterId::TemperatureUnitsIndex);
    GetFields().SetSource({ TargetModeText }, ParameterId::Func1TargetMode);
    GetFields().SetSource({ ModeMarks, ModeMarks + 1, ModeMarks + 2, ActualModeText }, ParameterId::Func1ActualMode);
    m_message.onShow = [this] {
        m_travel.EndCheck(); // it has told its end, or the user has gone on
        // The timer repeats because a tick during a running order or check leaves the message
        // alone. If the order ends after 14 seconds and no new message comes, the tick at 20
        // seconds clears it.
        m_messageEnd.CallEach(10s, [this] {
            if (m_order.IsRunning() || m_travel.IsCheckingSetpoint()) // of which it speaks
                return;
            m_message.Clear();
            m_messageEnd.Stop();
        });
    };
    m_mode.onChange = [this] { UpdateEntry(); };
    // Runs at the end of a service change as well as at its start: the order is withdrawn only
    // while a change is going on, but UpdateEntry is needed both times, to lock the entry and to
    // free it again.
    m_service.onChange = [this] {
        if (m_service.IsChanging() && m_order.IsRunning()) {
            m_order.Withdraw(); // it would come right before
            m_message.Clear();
        }
        UpdateEntry();
    };
    m_service.chooseMode = [this] { return m_mode.GetPicked(); };
}

// Removes the message of an earlier visit and shows a temperature that is still fresh, instead of
// leaving it until the next answer. Motion and condition are requested at once besides their
// timers; the failure mode is left to its timer.
void CDashboardView::Activate()
{
    CDeviceView::Activate();
    m_message.Clear();
    if (!GetContext().answers.IsOld(ParameterId::TemperatureUnitsIndex)) // others have read it
        ShowTemperature();
    RefreshControls();
    m_motion.CallEachWhileVisible(5s, [this] { RequestMotion(); });
    m_condition.CallEachWhileVisible(10s, [this] { RequestCondition(); });
    m_failureMode.CallEachWhileVisible(30s, [this] { GetContext().command.AskFailureMode(); });
    RequestMotion();
    RequestCondition();
}

// When an active page becomes visible again, its values may be outdated, so it asks at once and
// does not wait up to 5 or 10 seconds for a tick. Before activation it asks nothing, since
// Activate does so itself.
void CDashboardView::showEvent(QShowEvent* event)
{
    CDeviceView::showEvent(event);
    if (IsActive())
        RunHandler(this, [this] {
            RequestMotion();
            RequestCondition();
        });
}

void CDashboardView::RequestMotion()
{
    const SPageContext& context = GetContext();
    // Looked up at each request, so the supply pressure joins in with the next tick once the
    // sensors are known to be fitted.
    if (context.state.m_pressureSensorsFitted)
        context.device.RequestRead(ParameterId::SupplyPressureValue);
    for (const std::uint32_t parameter : Motion)
        context.device.RequestRead(parameter);
}

void CDashboardView::RequestCondition()
{
    for (const std::uint32_t parameter : Condition)
        GetContext().device.RequestRead(parameter);
}

// Waits for the unit because reacting to the value before it could pair a new number with the
// previous unit.
void CDashboardView::OnParameter(std::uint32_t parameter)
{
    if (parameter == ParameterId::TemperatureUnitsIndex) // the last one of its record
        ShowTemperature();
}

void CDashboardView::ShowTemperature()
{
    const CDeviceUIState& state = GetContext().state;
    const auto& temperature = GetContext().device.Describe<CNumericParameterDescriptor>(ParameterId::TemperatureValue);
    const auto value = ReadNumber(GetContext().device, ParameterId::TemperatureValue);
    auto& box = GetFields().Get<CValueBox>(TemperatureBox);
    box.SetValue(value);
    box.SetUnit(state.m_temperatureUnitText);

    constexpr const char* Units[] = { "°C", "°F", "K" };
    // A negative code would become a huge number here, so one comparison rejects it too. The box
    // is already up to date by then; the thermometer keeps its last scale and reading.
    const auto unit = std::uint32_t(state.m_temperatureUnitCode);
    if (unit >= std::size(Units))
        return;
    // The DTM gives the lower limit in Fahrenheit and the upper one in Kelvin. The scale ends at full tens.
    const auto convert = [&](const char* from, const QString& limit) {
        // Cutting the fraction keeps a rounding error of the conversion from adding ten degrees:
        // an upper limit of 80.00001 becomes 80, then 8, and the scale ends at 80 and not at 90. A
        // limit of 85 gives 8.5, rounded up to 9, so the scale ends at 90.
        const double converted = CY6FFUIServices::ConvertUnitValue(
            QString::fromUtf8(from), QString::fromUtf8(Units[unit]), limit.toDouble());
        return std::trunc(converted) / 10;
    };
    GetFields()
        .Get<CThermometer>(Thermometer)
        .Set({ .minimum = 10 * std::trunc(convert("°F", temperature.GetMin())),
            .maximum = 10 * std::ceil(convert("K", temperature.GetMax())),
            .value = value.value_or(std::numeric_limits<double>::quiet_NaN()) });
}

void CDashboardView::OnAgeChanged()
{
    CDeviceView::OnAgeChanged();
    UpdateEntry();
}

void CDashboardView::RefreshControls()
{
    CDeviceView::RefreshControls();
    UpdateEntry();
}

// Works out everything from the present state and remembers nothing, so it can be called at any
// time. The setpoint needs one condition more than the mode: while the DTM does not lead, the user
// can still choose another mode but cannot enter a setpoint.
void CDashboardView::UpdateEntry()
{
    m_travel.SetAutomatic(m_mode.GetCurrent() == BlockMode::Automatic);
    // What waits for a silent device would move the valve when nobody expects it any more, and another mode would
    // bring a device back that is just being taken out of service.
    const bool isAllowed = GetController().IsEditAllowed() && !IsOld() && m_mode.IsKnown() && !m_service.IsChanging();
    m_mode.AllowChoice(isAllowed);
    m_travel.AllowEntry(m_mode.IsLedByDtm() && isAllowed);
}

void CDashboardView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    // The message is no row of Table but a member of its own, so it is told separately.
    m_message.ApplyTexts();
}
