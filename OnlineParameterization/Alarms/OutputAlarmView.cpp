/*
 * Shows five output alarms on one page, where each group has its own apply button. Limits,
 * switches and valve actions are single device parameters, but category, priority and reporting
 * come in a record that holds one alarm at a time. The records are therefore read one after the
 * other through m_awaited, and ShowSettings copies each before it asks for the next. On applying,
 * EnterOwn fills the record, RequestWrites puts the writes into an order that suits the valve, and
 * CheckWrittenSettings compares what the device then holds with what was entered.
 */
#include "OnlineParameterization/Alarms/OutputAlarmView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/Alarms/AlarmCodes.h"

#include <algorithm>
#include <utility>

using namespace ParameterId;

namespace {

// The field numbers here are repeated in OutputAlarms and OutputAlarmFields, and the buttons 509
// to 512 and 514 tie the rows of a group together. A number changed in one place must be changed
// in the others.
constexpr char OutputAlarmFrame[] = R"(
page 447 438
group    -   6  48 440  71  "Deviation Alarm"
check  519  75  62  54  10  "On/Off" state TT_DOAC_ED_DEV_ON_OFF
label    -  11  79  52   9  "Distance:" soft
entry  587  75  77  38  13  right state TT_DOAC_ED_DEVDIST
label    - 116  79  14   9  "%" soft
label    -  11  97  52   9  "Time:" soft
entry  586  75  95  38  13  right state TT_DOAC_ED_DEVTIME
label    - 116  97  14   9  "s" soft
check  520 207  62  66  10  "Alarm Output" state TT_DOAC_ED_DEV_OUTPUT
label    - 142  80  52   9  "Valve Action:" soft
choice 538 207  78  68  13  state TT_DOAC_CMB_DEVVALACT
label    - 284  63  38   9  "Category:" soft
choice 539 334  61  98  13  state TT_DOAC_CMB_DEVCATEG
label    - 284  80  38   9  "Priority:" soft
choice 540 334  78  98  13  state TT_DOAC_CMB_DEVPRIOR
button 509 382  97  50  15  "Apply" TT_DOAC_BN_APPLY_DEV
group    -   6 121 440  88  "Limit Alarm"
check  521  75 135  54  10  "On/Off" state TT_DOAC_ED_LIMIT_ALARM_ON_OFF
label    -  11 153  52   9  "Lo:" soft
entry  221  75 151  38  13  right state TT_DOAC_ED_LIMLO
label    - 116 153  14   9  "%" soft
label    -  11 172  52   9  "LoLo:" soft
entry  588  75 170  38  13  right state TT_DOAC_ED_LIMLOLO
label    - 116 172  14   9  "%" soft
label    -  11 191  52   9  "Hysteresis:" soft
entry  589  75 189  38  13  right state TT_DOAC_ED_LIMHYST
label    - 116 191  14   9  "%" soft
check  522 207 135  66  10  "Alarm Output" state TT_DOAC_ED_LIMIT_ALARM_OUTPUT
label    - 142 153  52   9  "Hi:" soft
entry  590 207 151  38  13  right state TT_DOAC_ED_LIMHI
label    - 248 153  14   9  "%" soft
label    - 142 172  52   9  "HiHi:" soft
entry  224 207 170  38  13  right state TT_DOAC_ED_LIMHIHI
label    - 248 172  14   9  "%" soft
label    - 142 191  52   9  "Valve Action:" soft
choice 531 207 189  68  13  state TT_DOAC_CMB_LIMVALACT
label    - 284 136  38   9  "Category:" soft
choice 544 334 134  98  13  state TT_DOAC_CMB_LIMCATEG
label    - 284 154  38   9  "Priority:" soft
choice 545 334 152  98  13  state TT_DOAC_CMB_LIMPRIOR
button 510 382 187  50  15  "Apply" TT_DOAC_BN_APPLY_LIMIT
group    -   6 211 440  73  "Position vs Pressure Difference Alarm"
check  523  75 225  54  10  "On/Off" state TT_DOAC_ED_DIFF_ALARM_ON_OFF
label    -  11 243  52   9  "Max Difference:" soft
entry  214  75 241  38  13  right state TT_DOAC_ED_DIFFALDIST
label    - 116 243  14   9  "%" soft
check  524 207 225  66  10  "Alarm Output" state TT_DOAC_CMB_DIFF_ALARM_OUTPUT
label    - 142 244  52   9  "Valve Action:" soft
choice 534 207 242  68  13  state TT_DOAC_CMB_DIFFALVALACT
label    - 284 226  38   9  "Category:" soft
choice 548 334 224  98  13  state TT_DOAC_CMB_DIFFALCATEG
label    - 284 244  38   9  "Priority:" soft
choice 549 334 242  98  13  state TT_DOAC_CMB_DIFFALPRIOR
button 511 382 262  50  15  "Apply" TT_DOAC_BN_APPLY_DIFFERENCE
group    -   6 286 440  76  "Temperature Alarm"
check  525  75 299  54  10  "On/Off" state TT_DOAC_ED_TEMP_ALARM_ON_OFF
label    -  11 317  52   9  "Lo:" soft
entry  223  75 315  38  13  right state TT_DOAC_ED_TEMLO
label  572 116 317  20   9  soft
label    -  11 338  52   9  "Hysteresis:" soft
entry  218  75 336  38  13  right state TT_DOAC_ED_TEMHYST
label  574 116 338  20   9  soft
check  526 207 299  66  10  "Alarm Output" state TT_DOAC_ED_TEMP_ALARM_OUTPUT
label    - 142 317  52   9  "Hi:" soft
entry  228 207 315  38  13  right state TT_DOAC_ED_TEMHI
label  576 248 317  20   9  soft
label    - 142 338  52   9  "Valve Action:" soft
choice 537 207 336  68  13  state TT_DOAC_CMB_TEMVALACT
label    - 284 300  38   9  "Category:" soft
choice 550 334 298  98  13  state TT_DOAC_CMB_TEMCATEG
label    - 284 318  38   9  "Priority:" soft
choice 551 334 316  98  13  state TT_DOAC_CMB_TEMPRIOR
button 512 382 338  50  15  "Apply" TT_DOAC_BN_APPLY_TEPERATURE
group    -   6 364 440  74  "C+ Pressure Alarm"
check  546  75 377  54  10  "On/Off" state TT_DOAC_ED_CPLUS_ALARM_ON_OFF
label    -  11 394  52   9  "Lo:" soft
entry  227  75 392  38  13  right state TT_DOAC_ED_CPLUSLO
label    - 116 394  14   9  "%" soft
label    -  11 415  52   9  "Hysteresis:" soft
entry  226  75 413  38  13  right state TT_DOAC_ED_CPLUSHYST
label    - 116 415  14   9  "%" soft
check  547 207 377  66  10  "Alarm Output" state TT_DOAC_ED_CPLUS_ALARM_OUTPUT
label    - 142 394  52   9  "Hi:" soft
entry  230 207 392  38  13  right state TT_DOAC_ED_CPLUSHI
label    - 248 394  14   9  "%" soft
label    - 142 415  52   9  "Valve Action:" soft
choice 543 207 413  68  13  state TT_DOAC_CMB_CPLUSVALACT
label    - 284 378  38   9  "Category:" soft
choice 555 334 376  98  13  state TT_DOAC_CMB_CPLUSCATEG
label    - 284 396  38   9  "Priority:" soft
choice 554 334 394  98  13  state TT_DOAC_CMB_CPLUSPRIOR
button 514 382 415  50  15  "Apply" TT_DOAC_BN_APPLY_CPLUS
)";

// Connects the id of an alarm in the settings record with its apply button, its switch and its
// fields. The methods look up a row by id, by button or by switch parameter, so these three must
// be unique in the table.
struct SOutputAlarm {
    std::uint32_t id;
    int applyButton;
    std::uint32_t isOnParameter;
    int isOnField;
    int categoryField;
    int priorityField;
};

// In the order in which they are read.
constexpr SOutputAlarm OutputAlarms[] = {
    { 1, 509, DevAlarmStatCode, 519, 539, 540 }, // deviation
    { 2, 510, Limit1AlarmStatCode, 521, 544, 545 }, // limits
    { 4, 511, DiffAlarmStatCode, 523, 548, 549 }, // position against pressure
    { 6, 512, TempAlarmStatCode, 525, 550, 551 }, // temperature
    { 5, 514, CplusPressureAlarmStatCode, 546, 555, 554 }, // pressure C+
};

// The standard is off unless the caller says otherwise, as the row of DevEnOutput does with "1".
constexpr SParameterField MakeCheck(int button, int field, std::uint32_t parameter, const char* standard = "0")
{
    return { .field = field,
        .parameter = parameter,
        .kind = SParameterField::Check,
        .standard = standard,
        .applyButton = button };
}

// The entry is checked against a range. A null standard is passed for the temperatures, whose
// standard depends on the unit and is supplied by OnDefault.
constexpr SParameterField MakeNumber(int button, int field, std::uint32_t parameter, const char* standard)
{
    return { .field = field,
        .parameter = parameter,
        .kind = SParameterField::Number,
        .standard = standard,
        .check = SParameterField::Range,
        .applyButton = button };
}

constexpr SParameterField MakeValveAction(int button, int field, std::uint32_t parameter)
{
    return {
        .field = field, .parameter = parameter, .kind = SParameterField::Choice, .standard = "0", .applyButton = button
    };
}

// Has no parameter, because the value lies in the record that the five alarms share. ShowSettings
// fills the field and EnterOwn writes it.
constexpr SParameterField MakeCategory(int button, int field)
{
    return { .field = field,
        .kind = SParameterField::Position,
        .standard = AlarmCode::MaintenanceRequired,
        .applyButton = button,
        .items = AlarmCategories };
}

// Works like MakeCategory, without a parameter of its own, but the standard differs between the
// alarms.
constexpr SParameterField MakePriority(int button, int field, const char* standard)
{
    return { .field = field,
        .kind = SParameterField::Position,
        .standard = standard,
        .applyButton = button,
        .items = AlarmPriorities };
}

// Comes when the settings of all alarms have come that were asked for.
constexpr SParameterField MakeSettings(int button)
{
    return { .parameter = CAlarmSettings::Alarm, .applyButton = button };
}

// These fields have names because OnDefault and OnParameter treat them apart from the others:
// their meaning depends on the temperature unit.
enum ETemperatureField { LowTemperature = 223, HighTemperature = 228, TemperatureHysteresis = 218 };

// Rows with the same button are applied together. RequestWrites also looks here for the kind of a
// parameter, so whatever is written by this page needs a row. The temperature unit has three rows,
// one for the label behind each temperature entry.
constexpr SParameterField OutputAlarmFields[] = {
    MakeCheck(509, 519, DevAlarmStatCode),
    MakeNumber(509, 587, DevAlarmDistance, "10.00"),
    MakeNumber(509, 586, DevAlarmTime, "10.00"),
    MakeCheck(509, 520, DevEnOutput, "1"),
    MakeValveAction(509, 538, DevValveAction),
    MakeCategory(509, 539),
    MakePriority(509, 540, AlarmCode::Medium),
    MakeSettings(509),
    MakeCheck(510, 521, Limit1AlarmStatCode),
    MakeNumber(510, 588, Limit2PositionMin, "0.00"),
    MakeNumber(510, 221, Limit1PositionMin, "0.00"),
    MakeNumber(510, 590, Limit1PositionMax, "100.00"),
    MakeNumber(510, 224, Limit2PositionMax, "100.00"),
    MakeNumber(510, 589, Limit1Hysteresis, "2.00"),
    MakeCheck(510, 522, Limit1EnOutput),
    MakeValveAction(510, 531, Limit1ValveAction),
    MakeCategory(510, 544),
    MakePriority(510, 545, AlarmCode::Medium),
    MakeSettings(510),
    MakeCheck(511, 523, DiffAlarmStatCode),
    MakeNumber(511, 214, DiffAlarmDistance, "3.00"),
    MakeCheck(511, 524, DiffEnOutput),
    MakeValveAction(511, 534, DiffValveAction),
    MakeCategory(511, 548),
    MakePriority(511, 549, AlarmCode::Medium),
    MakeSettings(511),
    { .field = 572, .parameter = TemperatureUnitsIndex, .applyButton = 512 },
    { .field = 574, .parameter = TemperatureUnitsIndex, .applyButton = 512 },
    { .field = 576, .parameter = TemperatureUnitsIndex, .applyButton = 512 },
    MakeCheck(512, 525, TempAlarmStatCode),
    MakeNumber(512, LowTemperature, TempMin, nullptr),
    MakeNumber(512, HighTemperature, TempMax, nullptr),
    MakeNumber(512, TemperatureHysteresis, TempHysteresis, nullptr),
    MakeCheck(512, 526, TempEnOutput),
    MakeValveAction(512, 537, TempValveAction),
    MakeCategory(512, 550),
    MakePriority(512, 551, AlarmCode::VeryHigh),
    MakeSettings(512),
    MakeCheck(514, 546, CplusPressureAlarmStatCode),
    MakeNumber(514, 227, CplusPressureMinValue, "0.00"),
    MakeNumber(514, 230, CplusPressureMaxValue, "100.00"),
    MakeNumber(514, 226, CplusPressureHysteresis, "2.00"),
    MakeCheck(514, 547, CplusPressureEnOutput),
    MakeValveAction(514, 543, CplusPressureValveAction),
    MakeCategory(514, 555),
    MakePriority(514, 554, AlarmCode::VeryHigh),
    MakeSettings(514),
};

constexpr SParameterPage OutputAlarmPage {
    .table = OutputAlarmFrame,
    .parameters = { .fields = OutputAlarmFields },
    .canObserversRead = true,
};

// By unit: °C, °F and K.
constexpr struct {
    const char* low;
    const char* high;
    const char* hysteresis;
} StandardTemperatures[] = {
    { "-30.00", "80.00", "2.00" },
    { "-22.00", "176.00", "3.60" },
    { "243.16", "353.16", "2.00" },
};

}

COutputAlarmView::COutputAlarmView(std::int32_t viewId, const SPageContext& context)
    : CParameterView(viewId, context, OutputAlarmPage)
{
    // Runs when the record of one alarm has been read, and thereby drives the queue in m_awaited.
    m_settings.onRead = [this](std::uint32_t alarm) { ShowSettings(alarm); };
}

void COutputAlarmView::OnRead()
{
    // With m_written at 0, ShowSettings takes the settings that arrive as plain values and does
    // not judge them as the result of a write.
    m_written = 0; // the user takes it back
    CParameterView::OnRead();
}

// Supplies the temperature standards that the table leaves null and leaves the other rows to the
// base class. A unit beyond the three known ones sets none of the temperatures.
void COutputAlarmView::OnDefault()
{
    if (!IsEditable())
        return;
    const std::size_t unit = GetContext().device.GetValue(TemperatureUnitsIndex).toUInt();
    if (unit < std::size(StandardTemperatures)) {
        const auto& standard = StandardTemperatures[unit];
        GetParameters().ShowStandardValue(LowTemperature, QString::fromLatin1(standard.low));
        GetParameters().ShowStandardValue(HighTemperature, QString::fromLatin1(standard.high));
        GetParameters().ShowStandardValue(TemperatureHysteresis, QString::fromLatin1(standard.hysteresis));
    }
    CParameterView::OnDefault();
}

// Requests the single parameters at once and queues the records. The parameter of the settings is
// the same for all five alarms, so the switches in the list tell which alarms are meant: with the
// settings, DevAlarmStatCode and TempAlarmStatCode in it, alarms 1 and 6 are queued.
void COutputAlarmView::RequestReads(const std::vector<std::uint32_t>& parameters)
{
    const auto isWanted
        = [&](std::uint32_t parameter) { return std::ranges::find(parameters, parameter) != parameters.end(); };
    for (const std::uint32_t parameter : parameters) {
        if (parameter != CAlarmSettings::Alarm)
            GetContext().device.RequestRead(parameter);
    }
    if (!isWanted(CAlarmSettings::Alarm))
        return;
    for (const SOutputAlarm& alarm : OutputAlarms) {
        // An alarm that still waits from an earlier request is not queued twice.
        if (isWanted(alarm.isOnParameter) && std::ranges::find(m_awaited, alarm.id) == m_awaited.end())
            m_awaited.push_back(alarm.id);
    }
    // Starts with the front of the queue; ShowSettings asks for the others in turn.
    if (!m_awaited.empty())
        m_settings.Read(m_awaited.front());
}

void COutputAlarmView::OnParameter(std::uint32_t parameter)
{
    // The exchange stores the new unit and compares the former one in the same step, so the
    // entries are taken back when the unit changes and not each time it is read.
    if (parameter == TemperatureUnitsIndex) {
        const QString unit = GetContext().device.GetValue(TemperatureUnitsIndex);
        // What the user has entered in another unit would mean something else now.
        if (std::exchange(m_temperatureUnit, unit) != unit) {
            for (const int field : { LowTemperature, HighTemperature, TemperatureHysteresis })
                GetParameters().TakeBack(field);
        }
    }
    // A part of the record does not say which of the five alarms it belongs to. ShowSettings takes
    // the parts instead, as it is told the id.
    if (!CAlarmSettings::IsPart(parameter))
        CParameterView::OnParameter(parameter);
}

// Copies the record into the fields of its alarm. This must be done before the next Read, since
// the following alarm's settings replace these. The id must be one from OutputAlarms, which holds
// for what RequestReads queues.
void COutputAlarmView::ShowSettings(std::uint32_t id)
{
    const auto* alarm = std::ranges::find(OutputAlarms, id, &SOutputAlarm::id);
    const CDeviceAccess& device = GetContext().device;
    m_isOn[id] = device.GetValue(CAlarmSettings::IsOn);
    ShowOwn(alarm->categoryField, device.GetValue(CAlarmSettings::Category));
    ShowOwn(alarm->priorityField, device.GetValue(CAlarmSettings::Priority));
    // A written alarm is compared once its settings are read back, after ShowOwn has brought in
    // the device's values. Clearing m_written keeps later reads from being judged against the same
    // write.
    if (m_written == id) {
        if (HasOutcome())
            CheckWrittenSettings();
        m_written = 0;
    }
    std::erase(m_awaited, id);
    // The base class hears of the settings when the queue is empty, not per alarm. With 1 and 2
    // waiting, the arrival of 1 starts the read of 2, and the arrival of 2 reports the parameter.
    if (m_awaited.empty())
        return CParameterView::OnParameter(CAlarmSettings::Alarm);
    OnReadProgress();
    m_settings.Read(m_awaited.front());
}

// Marks what the device, as far as is known, does not hold.
void COutputAlarmView::CheckWrittenSettings()
{
    const auto* alarm = std::ranges::find(OutputAlarms, m_written, &SOutputAlarm::id);
    const auto refuse = [&](int field) {
        // The check can run twice for one write, first when the write fails and again when the
        // settings are read back. The second time, a field that is refused already is passed over,
        // so it is not counted double.
        if (!m_isJudged || !GetParameters().IsFieldRefused(field)) // else it counts already
            OnOwnWriteFailed(field);
    };
    bool isTaken = true;
    for (const int field : { alarm->categoryField, alarm->priorityField }) {
        // A field that still differs from the device's value was not taken over.
        if (!GetParameters().IsChanged(field))
            continue;
        refuse(field);
        isTaken = false;
    }
    // The alarm would do its work and never be reported.
    if (isTaken && m_isOn[alarm->id] != GetParameters().GetValue(alarm->isOnField))
        refuse(alarm->isOnField);
    m_isJudged = true;
}

// When the record could not be written, it is judged at once by the values known last. m_written
// stays set, so ShowSettings judges again if the device does answer.
void COutputAlarmView::OnWriteFailed(std::uint32_t parameter)
{
    CParameterView::OnWriteFailed(parameter);
    if (parameter == CAlarmSettings::Alarm && !IsReading() && m_written != 0)
        CheckWrittenSettings(); // and again when the device tells them
}

// The valve may follow at once: what stops an alarm comes before its limits, and the alarm is switched on last, when
// the device has taken all the rest.
void COutputAlarmView::RequestWrites(const std::vector<std::uint32_t>& parameters)
{
    // Gives 0 to what is being switched off, 2 to an alarm being switched on and 1 to the rest.
    // With DevAlarmStatCode at 1, DevAlarmDistance at 5 and DevEnOutput at 0, the output goes
    // first, then the distance, and the alarm last.
    const auto getTurn = [this](std::uint32_t parameter) {
        const auto* row = std::ranges::find(OutputAlarmFields, parameter, &SParameterField::parameter);
        // Numbers are left out here because a limit of 0 is an ordinary limit and stops nothing.
        if (row->kind != SParameterField::Number && GetContext().device.GetValue(parameter) == QStringLiteral("0"))
            return 0;
        const bool isSwitch
            = std::ranges::find(OutputAlarms, parameter, &SOutputAlarm::isOnParameter) != std::end(OutputAlarms);
        return isSwitch ? 2 : 1;
    };
    std::vector<std::uint32_t> ordered = parameters;
    // The stable sort keeps the given order among parameters with the same turn.
    std::ranges::stable_sort(ordered, {}, getTurn);
    GetContext().device.RequestWrites(ordered);
}

// Enters the record of the alarm whose button was pressed and tells the base class how many
// changes were accepted or refused. The record's parameter is added to entered, so that it is
// written along with the others.
CParameterFields::SOutcome COutputAlarmView::EnterOwn(int applyButton, std::vector<std::uint32_t>& entered)
{
    // Reading is stopped before the record is filled, as reads use the same record for one alarm
    // after another.
    m_settings.Stop();
    const auto* alarm = std::ranges::find(OutputAlarms, applyButton, &SOutputAlarm::applyButton);
    const CParameterFields& fields = GetParameters();
    const QString isOn = fields.GetValue(alarm->isOnField);
    // Counts the changed fields of the record, from 0 to 2. If neither has changed, the record is
    // still needed when the switch differs from what the device reports.
    const int changed = int(fields.IsChanged(alarm->categoryField)) + int(fields.IsChanged(alarm->priorityField));
    // An alarm that is on here and not reported would be none.
    if (changed == 0 && isOn == m_isOn[alarm->id])
        return {};
    // A record written for the switch alone counts as one change: changed is 0 and count is 1.
    // With both category and priority changed, count is 2.
    const int count = std::max(changed, 1);
    const QString refusal = GetContext().device.EnterRecord(CAlarmSettings::MakeRecord(
        alarm->id, { isOn, fields.GetValue(alarm->categoryField), fields.GetValue(alarm->priorityField) }));
    if (!refusal.isEmpty())
        return { .refused = count };
    for (const int field : { alarm->categoryField, alarm->priorityField })
        GetParameters().SetFieldRefused(field, {}); // that was the time before
    // From here ShowSettings compares this alarm with what was entered. m_isJudged starts anew, so
    // that marks from an earlier write do not suppress the count of this one.
    entered.push_back(CAlarmSettings::Alarm);
    m_written = alarm->id;
    m_isJudged = false;
    return { .accepted = count };
}
