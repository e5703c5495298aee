/*
 * Shows the alarms of the device in a grid, with the description of the selected one and buttons
 * that lead to the configuration pages. m_alarms does the reading and calls onChange when a
 * reading is complete or has failed; ShowAlarms then refills the grid, the description and the
 * state. The selection is kept as an alarm id, since an alarm can change its row between readings.
 * A double click hands the alarm to page 1204 through the shared state, and Activate takes it back
 * from there.
 */
#include "OnlineParameterization/Alarms/AlarmStatusView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/AlarmInformation.h"
#include "OnlineParameterization/Alarms/AlarmCodes.h"
#include "OnlineParameterization/Pages/DeviceTime.h"
#include "UIFramework/Display/Grid.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Look.h"

#include <QSignalBlocker>

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;

namespace {

// These are the numbers of the controls in the table below, such as 4 for the grid, so both have
// to change together.
enum EAlarmStatusField { Enabling = 1, DigitalOutput, Diagnostic, List, Description, PollAllButton, PollState };

constexpr char AlarmStatusTable[] = R"(
page 447 308
group  -   6  48 440  31  "Alarm Configuration"
button 1  13  60 139  15  "Alarm Enabling Configuration" TT_COM_BN_ALAM_ENABLING_CONFIG
button 2 156  60 139  15  "Digital Output Alarm Configuration" TT_COM_BN_DIGITAL_OUTPUT_ALARM_CONFIG
button 3 299  60 140  15  "Diagnostic Alarm Configuration" TT_COM_BN_DIAGNOSTICS_ALARM_CONFIG
group  -   6  81 440 158  "Alarm List"
grid   4  12  94 428 142  TT_AVIE_GRID_ALARMS
group  -   6 241 340  66  "Description"
label  5  13 254 326  50  wrapped TT_AVIE_LABEL_DESCRIPTION
group  - 348 241  98  66  "Actions"
button 6 355 256  84  15  "Poll All" TT_AVIE_BN_POLLALL
label  7 355 274  84  30  wrapped soft
)";

// The headings in SetColumns and the texts in ShowAlarm are listed in this same order.
enum EAlarmColumn { Category, Alarm, Priority, Status, Id, Order };

}

CAlarmStatusView::CAlarmStatusView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, AlarmStatusTable)
    , m_grid(GetFields().Get<CGrid>(List))
    , m_alarms(*this)
    , m_failureMode(*this)
{
    for (const auto& [button, target] : { std::pair(Enabling, 1203), { DigitalOutput, 1201 }, { Diagnostic, 1202 } })
        GetFields().Get<CButton>(button).onClick = [this, target] { ShowView(GetController(), target); };
    GetFields().Get<CButton>(PollAllButton).onClick = [this] { PollAll(); };
    m_grid.onSelect = [this](int row) {
        // The id is read back from the cell, so that column has to hold the plain number. Text
        // that is no number gives 0, which stands for no selection.
        m_currentAlarm = m_grid.GetText(row, Id).toUInt();
        ShowDescription();
    };
    m_grid.onDoubleClick = [this](int) { OpenInformation(); };
    m_alarms.onChange = [this] {
        // Cleared first, because ShowAlarms ends in ShowState, which keeps the button disabled
        // while this is set.
        m_isPollingAll = false;
        ShowAlarms();
    };
    SetColumns();
    ShowDescription();
}

void CAlarmStatusView::Activate()
{
    CDeviceView::Activate();
    // Tried again at each activation until it has succeeded once.
    if (!m_hasSetTime)
        m_hasSetTime = SetDeviceTime(GetContext()); // for its log of events
    m_failureMode.CallEach(30s, [this] { GetContext().command.AskFailureMode(); });
    // Puts the alarm as the shared state now holds it into the list, so that ShowAlarms below
    // shows it before the new reading is complete. The flag is used up, so a later activation does
    // not do this again unless an alarm was opened from here.
    if (std::exchange(m_hasOpenedAlarm, false))
        m_alarms.Update(GetContext().state.m_selectedAlarm);
    m_alarmCount = GetContext().state.m_alarmIndication; // it need not be read twice
    m_alarms.Poll();
    // Otherwise only onChange clears this, and the button would stay disabled if that did not come
    // before the page was left.
    m_isPollingAll = false;
    ShowAlarms();
}

void CAlarmStatusView::SetColumns()
{
    const auto translate
        = [this](const char* heading) { return TranslateCaption(GetTexts(), QString::fromLatin1(heading)); };
    m_grid.SetColumns(
        { { .heading = translate("Category"), .width = 148 }, { .heading = translate("Alarm"), .isStretched = true },
            { .heading = translate("Priority"), .width = 62 }, { .heading = translate("Status"), .width = 116 },
            { .heading = translate("Alarm ID"), .width = 56, .kind = SGridColumn::Number },
            { .heading = translate("Received Order"), .width = 76, .kind = SGridColumn::Number } });
}

void CAlarmStatusView::ShowAlarms()
{
    const auto& alarms = m_alarms.GetAlarms();
    const QSignalBlocker blocker(m_grid); // the user has selected nothing else
    m_grid.SetRowCount(int(alarms.size()));
    int current = -1;
    for (int row = 0; row < m_grid.rowCount(); ++row) {
        ShowAlarm(row, alarms[std::size_t(row)]);
        if (alarms[std::size_t(row)].id == m_currentAlarm)
            current = row;
    }
    // If the selected alarm has moved from row 2 to row 5, the selection follows it; if it is
    // gone, -1 leaves no cell current.
    if (current != m_grid.currentRow())
        m_grid.setCurrentCell(current, current < 0 ? -1 : 0);
    // Forgotten, so that an alarm that comes back later is not selected by itself.
    if (current < 0)
        m_currentAlarm = 0;
    ShowDescription();
    ShowState();
}

void CAlarmStatusView::ShowAlarm(int row, const SAlarm& alarm)
{
    // Null for a category that is not known; the row then gets the default icon and colour.
    const SAlarmCategory* category = FindAlarmCategory(alarm.category);
    const QStringList texts { GetAlarmCategoryText(GetTexts(), alarm.category),
        GetContext().alarms.GetAlarm(alarm.id).shortDescription, GetAlarmPriorityText(GetTexts(), alarm.priority),
        GetAlarmStateText(GetTexts(), alarm.state), QString::number(alarm.id), QString::number(row + 1) };
    for (int column = Category; column <= Order; ++column)
        m_grid.SetText(row, column, texts[column]);
    m_grid.SetIcon(row, Category, category != nullptr ? category->icon : CSharedIcons::InStep);
    m_grid.SetColours(row, Category, category != nullptr ? category->pale : Colours::Card);
    const QColor state = alarm.state == GoneUnseen ? Colours::WarningPale
        : alarm.state == ActiveAcknowledged        ? QColor(0xE1, 0xEC, 0xF6)
                                                   : Colours::Card;
    m_grid.SetColours(row, Status, state, alarm.state == Active);
}

// Null when nothing is selected: the list takes in no alarm with id 0. The pointer leads into the
// list of m_alarms, so it must not be kept beyond the next reading.
const SAlarm* CAlarmStatusView::GetCurrentAlarm() const
{
    const auto& alarms = m_alarms.GetAlarms();
    const auto found = std::ranges::find(alarms, m_currentAlarm, &SAlarm::id);
    return found != alarms.end() ? &*found : nullptr;
}

void CAlarmStatusView::ShowDescription()
{
    const SAlarm* alarm = GetCurrentAlarm();
    GetFields()
        .Get<CLabel>(Description)
        .setText(alarm != nullptr
                ? GetContext().alarms.GetAlarm(alarm->id).faultDescription
                : TranslateCaption(GetTexts(),
                    QStringLiteral("Click on an alarm in the Alarm List to see the description, double click to "
                                   "redirect to the Alarm Information view.")));
}

void CAlarmStatusView::OpenInformation()
{
    const SAlarm* alarm = GetCurrentAlarm();
    if (alarm == nullptr)
        return;
    // A copy, as the list may be replaced while the other page is open.
    GetContext().state.m_selectedAlarm = *alarm;
    m_hasOpenedAlarm = true;
    GetController().ActivateView(1204);
}

void CAlarmStatusView::PollAll()
{
    m_isPollingAll = true;
    m_alarms.Poll();
    ShowState();
}

void CAlarmStatusView::ShowState()
{
    using enum CAlarmList::EState;
    const CAlarmList::EState state = m_alarms.GetState();
    // The list sends no requests during a transfer, so this text goes before the others. A list
    // that is current is not reported as delayed.
    const bool isDelayed = state != Current && GetContext().device.IsTransferring();
    const char* text = isDelayed         ? "Wait until the transfer has ended"
        : m_isPollingAll || state == Old ? "Read request is in progress"
        : state == Failing               ? "The alarms could not be read"
                                         : "";
    SetPale(m_grid, IsOld() || state != Current);
    GetFields().Get<CLabel>(PollState).setText(TranslateCaption(GetTexts(), QString::fromLatin1(text)));
    SetEnabled(GetFields().Get<CButton>(PollAllButton), !m_isPollingAll && !GetController().IsObserver(), GetPage());
}

void CAlarmStatusView::OnAgeChanged()
{
    CDeviceView::OnAgeChanged();
    ShowState();
    // Polls only when the page is shown and its data has just ceased to be old.
    if (!IsOld() && IsActive())
        m_alarms.Poll(); // what has come meanwhile
}

void CAlarmStatusView::OnParameter(std::uint32_t parameter)
{
    // The header asks more often than the list.
    if (parameter != ParameterId::AlarmsInDevice || m_alarms.IsPolling())
        return;
    const int count = GetContext().state.m_alarmIndication;
    // A change from 3 to 4 starts a reading, another 4 does not. A count that comes during a
    // reading is not stored above, so the next report after it is still compared with the earlier
    // count.
    if (std::exchange(m_alarmCount, count) != count)
        m_alarms.Poll();
}

void CAlarmStatusView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    SetColumns();
    // The cells hold translated categories, priorities and states, so new headings alone would not
    // do.
    ShowAlarms();
}

void CAlarmStatusView::RefreshControls()
{
    CDeviceView::RefreshControls();
    ShowState();
}
