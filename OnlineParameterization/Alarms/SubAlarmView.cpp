/*
 * Shows the selected alarm with its texts, category, priority and the device's tags, and lets the
 * user acknowledge it. The alarm lies in the shared page state, so the state changes made here are
 * visible to whatever else uses that selection. m_outcome follows the last acknowledgement and
 * takes precedence over the alarm's state in the display. A polled alarm list corrects the state,
 * except while a write is pending, and ShowOutcome brings text, lamp and button into line.
 */
#include "OnlineParameterization/Alarms/SubAlarmView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/AlarmInformation.h"
#include "OnlineParameterization/Alarms/AlarmCodes.h"
#include "OnlineParameterization/Alarms/AlarmSettings.h"
#include "UIFramework/Display/Lamp.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Look.h"

#include <algorithm>

using namespace std::chrono_literals;
using namespace ParameterId;

namespace {

// The numbers are those of the frame. From 10 on they are bases to which a category or priority
// code is added: category 3 has lamp 13, icon 23 and label 33, and priority 3 has lamp 43 and
// label 53.
enum ESubAlarmField {
    Name = 1,
    Type,
    AlarmDescription,
    Recommendation,
    Tag,
    DeviceDescription,
    AcknowledgeButton,
    AcknowledgedLamp,
    Outcome,
    // And by the number of the category or priority:
    CategoryLamp = 10,
    CategoryIcon = 20,
    CategoryName = 30,
    PriorityLamp = 40,
    PriorityName = 50
};

// Lamp and icon of a category share one place, and ShowAlarm makes one of the two visible. The
// codes run from 3 in the top row down to 0.
constexpr char SubAlarmTable[] = R"(
page 447 308
group  -   6  48 440  31  "Alarm"
label  -  13  62  32  10  "Name:" soft
entry  1  47  60 206  13  readonly TT_SAV_EDIT_ALAM_NAME
label  - 264  62  40  10  "Alarm type:" soft
entry  2 308  60 131  13  readonly TT_SAV_EDIT_ALARM_TYPE
group  -   6  81 219  69  "Category"
lamp  13  14  93  12  12
icon  23  14  93  12  12
label 33  32  94 185  10  "Failure"
lamp  12  14 106  12  12
icon  22  14 106  12  12
label 32  32 107 185  10  "Check Function"
lamp  11  14 119  12  12
icon  21  14 119  12  12
label 31  32 120 185  10  "Maintenance Required"
lamp  10  14 132  12  12
icon  20  14 132  12  12
label 30  32 133 185  10  "Out of Specification"
group  - 227  81 219  69  "Priority"
lamp  43 235  93  12  12
label 53 253  94 185  10  "Very High"
lamp  42 235 106  12  12
label 52 253 107 185  10  "High"
lamp  41 235 119  12  12
label 51 253 120 185  10  "Medium"
lamp  40 235 132  12  12
label 50 253 133 185  10  "Low"
group  -   6 152 440  44  "Alarm Description"
label  3  13 165 426  28  wrapped TT_SAV_LABEL_DESCRIPTION
group  -   6 198 440  44  "Recommendation"
label  4  13 211 426  28  wrapped TT_SAV_LABEL_RECOMMENDATION
group  -   6 244 219  63  "Device Information"
label  -  13 259  48  10  "Tag:" soft
entry  5  63 257 155  13  readonly TT_SAV_DEVICE_TAG
label  -  13 278  48  10  "Description:" soft
entry  6  63 276 155  13  readonly TT_SAV_DEVICE_DESC
group  - 227 244 219  63  "Acknowledge Alarm"
button 7 235 257  84  15  "Acknowledge" TT_SAV_BUTTON_ACKNOWLEDGE
lamp   8 326 258  14  13
label  9 235 277 203  26  wrapped
)";

constexpr std::uint32_t FirstDiagnosticAlarm = 8;
constexpr std::uint32_t LastDiagnosticAlarm = 86;

// Ids up to LastOutputAlarm are output alarms and those from 8 to 86 diagnostic ones. Any other id
// gets an empty type.
const char* GetTypeName(std::uint32_t id)
{
    if (id <= LastOutputAlarm)
        return "Digital output alarm";
    return id >= FirstDiagnosticAlarm && id <= LastDiagnosticAlarm ? "Diagnostic alarm" : "";
}

// Indexed by the priority code, so the two lower priorities share a lamp and 3 gives the alarm
// lamp.
constexpr ELamp PriorityLamps[AlarmCodeCount] = { ELamp::On, ELamp::On, ELamp::Warning, ELamp::Alarm };

}

CSubAlarmView::CSubAlarmView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, SubAlarmTable)
    , m_tags(*this)
    , m_alarms(*this)
{
    m_alarms.onChange = [this] { FollowState(); };
    GetFields().Get<CButton>(AcknowledgeButton).onClick = [this] { Acknowledge(); };
}

// The result of an earlier visit is dropped before anything is shown. The alarm appears at once
// from the shared state, and the poll then brings its present state.
void CSubAlarmView::Activate()
{
    CDeviceView::Activate();
    m_outcome = EOutcome::None;
    ShowAlarm();
    m_alarms.Poll();
    m_tags.CallOnce(1s, [this] {
        GetContext().device.RequestRead(PhysTagDesc);
        GetContext().device.RequestRead(Trans1TagDesc);
    });
}

void CSubAlarmView::ShowAlarm()
{
    const SAlarm& alarm = GetContext().state.m_selectedAlarm;
    const CAlarmTextEntry& texts = GetContext().alarms.GetAlarm(alarm.id);
    GetFields().Get<CEntryBox>(Name).SetText(texts.shortDescription);
    GetFields().Get<CEntryBox>(Type).SetText(TranslateCaption(GetTexts(), QString::fromLatin1(GetTypeName(alarm.id))));
    GetFields().Get<CLabel>(AlarmDescription).setText(texts.faultDescription);
    GetFields().Get<CLabel>(Recommendation).setText(texts.consequences);
    const auto mark = [this](int name, bool isMeant) {
        SetLookProperty(
            GetFields().Get<CLabel>(name), "kind", isMeant ? QStringLiteral("strong") : QStringLiteral("soft"));
    };
    // Goes through the codes of category and priority together, as both have AlarmCodeCount
    // values. A code outside that range marks nothing.
    for (int code = 0; code < AlarmCodeCount; ++code) {
        const bool isCategory = code == alarm.category;
        GetFields().Get<CLamp>(CategoryLamp + code).setVisible(!isCategory);
        auto& icon = GetFields().Get<CSharedIcon>(CategoryIcon + code);
        // The result is dereferenced, so FindAlarmCategory must know each code below
        // AlarmCodeCount.
        icon.SetIcon(FindAlarmCategory(code)->icon);
        icon.setVisible(isCategory);
        mark(CategoryName + code, isCategory);
        const bool isPriority = code == alarm.priority;
        GetFields().Get<CLamp>(PriorityLamp + code).SetState(isPriority ? PriorityLamps[code] : ELamp::Off);
        mark(PriorityName + code, isPriority);
    }
    ShowOutcome();
}

// A running or failed write is reported ahead of the state of the alarm, so a refusal stays
// visible although the state is unchanged.
void CSubAlarmView::ShowOutcome()
{
    const SAlarm& alarm = GetContext().state.m_selectedAlarm;
    const bool isAcknowledged = IsAcknowledged(alarm.state);
    const char* text = "";
    if (m_outcome == EOutcome::Waiting)
        text = "Writing to the device";
    else if (m_outcome == EOutcome::Refused)
        text = "The device has not confirmed the acknowledgement.";
    else if (isAcknowledged)
        text = "The alarm is acknowledged";
    GetFields().Get<CLabel>(Outcome).setText(TranslateCaption(GetTexts(), QString::fromLatin1(text)));
    const bool hasFailed = m_outcome == EOutcome::Refused;
    GetFields()
        .Get<CLamp>(AcknowledgedLamp)
        .SetState(hasFailed      ? ELamp::Failed
                : isAcknowledged ? ELamp::Good
                                 : ELamp::Off);
    // Acknowledging needs an alarm, an unacknowledged state, no write under way and the right to
    // edit.
    SetEnabled(GetFields().Get<CButton>(AcknowledgeButton),
        alarm.id != 0 && !isAcknowledged && m_outcome != EOutcome::Waiting && GetContext().device.IsEditAllowed(),
        *this);
}

void CSubAlarmView::Acknowledge()
{
    const std::uint32_t alarm = GetContext().state.m_selectedAlarm.id;
    m_newest = alarm;
    // Each alarm has its own write, and try_emplace returns the existing one when the alarm is
    // acknowledged again. A write thus goes on when the user turns to another alarm.
    CTimelyWrite& write = m_writes.try_emplace(alarm, *this).first->second;
    const QString refusal = write.Write(
        CAlarmSettings::MakeRecord(alarm, { .isAcknowledged = true }), [this, alarm](CTimelyWrite::EEnd end) {
            const bool isWritten = end == CTimelyWrite::EEnd::Written;
            // Not once the page was left: the alarm may have come anew since, which the device tells.
            if (alarm == m_newest && alarm == GetContext().state.m_selectedAlarm.id
                && (!isWritten || m_outcome == EOutcome::Waiting))
                EndAcknowledging(isWritten ? EOutcome::Acknowledged : EOutcome::Refused);
        });
    if (!refusal.isEmpty())
        return EndAcknowledging(EOutcome::Refused);
    m_outcome = EOutcome::Waiting;
    ShowOutcome();
}

void CSubAlarmView::EndAcknowledging(EOutcome outcome)
{
    m_outcome = outcome;
    int& state = GetContext().state.m_selectedAlarm.state;
    // An alarm that had gone without being seen becomes Gone; any other state becomes
    // ActiveAcknowledged.
    if (outcome == EOutcome::Acknowledged)
        state = state == GoneUnseen ? Gone : ActiveAcknowledged;
    ShowOutcome();
    m_alarms.Poll(); // what has come so far is from before
}

// Takes the state of the shown alarm from the polled list. It is left alone during a write, while
// the list is not current, or when the alarm is not in the list.
void CSubAlarmView::FollowState()
{
    SAlarm& shown = GetContext().state.m_selectedAlarm;
    const auto& alarms = m_alarms.GetAlarms();
    const auto found = std::ranges::find(alarms, shown.id, &SAlarm::id);
    if (m_outcome == EOutcome::Waiting || m_alarms.GetState() != CAlarmList::EState::Current || found == alarms.end())
        return;
    shown.state = found->state;
    // Once the device itself says that the alarm is acknowledged, an earlier refusal no longer
    // applies.
    if (IsAcknowledged(shown.state))
        m_outcome = EOutcome::None;
    ShowOutcome();
}

void CSubAlarmView::OnParameter(std::uint32_t parameter)
{
    if (parameter == PhysTagDesc)
        GetFields().Get<CEntryBox>(Tag).SetText(GetContext().device.GetValue(parameter).trimmed());
    else if (parameter == Trans1TagDesc)
        GetFields().Get<CEntryBox>(DeviceDescription).SetText(GetContext().device.GetValue(parameter).trimmed());
}

void CSubAlarmView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    // Name, type and descriptions are texts too, so the whole alarm is shown again.
    ShowAlarm();
}

void CSubAlarmView::RefreshControls()
{
    CDeviceView::RefreshControls();
    // The right to edit may have changed, and the button depends on it.
    ShowOutcome();
}
