/*
 * Builds the strip on top of a page from a text table and keeps it in step with the device. Values
 * come in through OnParameter, are stored in the shared CDeviceUIState and are drawn from there by
 * Refresh, so what was learned on one page is at hand on the next. Activate first shows the values
 * that are not old, then RequestState asks the device anew. The buttons change the page through
 * ShowView or switch the sound. The constructor needs a viewId that is in the page table.
 */
#include "OnlineParameterization/Pages/ViewHeader.h"

#include "DTMSpecific/Parameters/BlockMode.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/AlarmInformation.h"
#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Display/Lamp.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Look.h"

#include <QApplication>

namespace {

// The values are the field numbers in Table, from 1 for AlarmLamp to 10 for Sound, so both have to
// change together.
enum EField { AlarmLamp = 1, AlarmCount, LatestAlarm, FailureMode, Service, Mode, Title, Back, Dashboard, Sound };

constexpr std::int32_t DashboardView = 1100;

// In place of the title's second half and of the other buttons; the number of each is that of its page.
constexpr char DashboardTable[] = R"(
page 447 48
button 1200 141 26 50 15  "Alarms" TT_COM_BN_ALARMS
button 1300 203 26 50 15  "Diagnostics" TT_COM_BN_DIAGNOSTICS
button 1400 265 26 50 15  "Calibration" TT_COM_BN_CALIBRATION
button 1500 327 26 50 15  "Configuration" TT_COM_BN_CONFIGURATION
)";

constexpr char Table[] = R"(
page 447 48
lamp    1   6  4  14 13  TT_COM_ILED_ALARM
label   -  27  6  47 10  "Active Alarms:" soft
label   2  75  4  24 14  centre chipStrong TT_COM_ED_ALARM
label   - 112  6  25 10  "Alarm:" soft
label   3 137  4 140 14  chip TT_COM_ED_ACTALAR
label   4 361  4  25 14  "F M" centre chipAlarm hidden TT_COM_ED_FAILMOD
label   5 387  4  25 14  centre chipStrong TT_COM_ED_SERVSTATUS
label   6 413  4  25 14  centre chipStrong TT_COM_ED_STPTMODE
label   7  10 27 250 13  title upper
button  8 265 26  50 15  "Back" icon:233
button  9 327 26  50 15  "Dashboard" TT_COM_BN_DASHBOARD
button 10 389 26  50 15  TT_COM_BN_SOUND
)";

// Works on a copy of the table, since place, caption and visibility depend on the page. On a page
// 600 wide the shift is 600 - 447 = 153: the Sound button moves from 389 to 542 and ends at 592,
// as far from the right edge as in the table. Below a width of 500 nothing moves.
SPageTable MakeTable(const SPageRow& page, const QSize& size)
{
    SPageTable table = ReadPageTable(Table);
    // On wide pages all but the alarms and the title stands at the right edge.
    const int shift = size.width() >= 500 ? size.width() - table.size.width() : 0;
    table.size = size;
    if (page.viewId == DashboardView) {
        const SPageTable buttons = ReadPageTable(DashboardTable);
        table.fields.insert(table.fields.end(), buttons.fields.begin(), buttons.fields.end());
    }
    for (SPageField& field : table.fields) {
        // The title then ends at 10 + 125 = 135, left of the first added button at 141.
        if (field.number == EField::Title && page.viewId == DashboardView)
            field.place.width = 125;
        if (field.place.x >= 265)
            field.place.x += shift;
        if (field.number == EField::Title)
            field.caption = QString::fromLatin1(page.GetTitle());
        // A page directly below the root has parent 0. The lookup still finds a row for it, that
        // of the root, so value() holds although the button is hidden.
        if (field.number == EField::Back) {
            field.isHidden = page.parent == 0;
            field.tip = QString::fromLatin1(FindPage(GetPages(), page.parent).value().backTip);
        }
        if (field.number == EField::Dashboard)
            field.isHidden = !page.header.hasDashboard;
    }
    return table;
}

}

// m_page is declared before m_fields and so is set first; MakeTable relies on that.
CViewHeader::CViewHeader(std::int32_t viewId, QWidget& page, const QSize& size, const SPageContext& context)
    : m_context(context)
    , m_page(FindPage(GetPages(), viewId).value())
    , m_fields(page, MakeTable(m_page, size), context.controller.GetTextResource())
{
    m_fields.SetSource({ AlarmLamp, AlarmCount, LatestAlarm }, ParameterId::AlarmsInDevice);
    m_fields.SetSource({ Service, Mode }, ParameterId::Func1ActualMode);
    m_fields.Get<CButton>(EField::Back).onClick = [this] { ShowView(m_context.controller, m_page.parent); };
    m_fields.Get<CButton>(EField::Dashboard).onClick = [this] { ShowView(m_context.controller, DashboardView); };
    m_fields.Get<CButton>(EField::Sound).onClick = [this] { ToggleSound(); };
    // The fields numbered 1200 to 1500 exist in the dashboard's table alone, so they are asked for
    // only there.
    if (viewId != DashboardView)
        return;
    for (const std::int32_t target : { 1200, 1300, 1400, 1500 })
        m_fields.Get<CButton>(target).onClick = [this, target] { ShowView(m_context.controller, target); };
}

void CViewHeader::Activate()
{
    for (const std::uint32_t parameter :
        { ParameterId::AlarmsInDevice, ParameterId::LatestAlarm, ParameterId::Func1ActualMode }) {
        if (!m_context.answers.IsOld(parameter)) // others have read it while no header was shown
            OnParameter(parameter);
    }
    // The loop draws nothing when all three values are old, so the strip needs this call of its
    // own.
    Refresh();
    if (m_page.header.asksFailureMode)
        m_context.command.AskFailureMode();
    RequestState();
}

void CViewHeader::RequestState()
{
    m_context.device.RequestRead(ParameterId::AlarmsInDevice); // the latest one comes with it
    if (m_page.viewId != DashboardView) // which does it in its own time
        m_context.device.RequestRead(ParameterId::Func1ActualMode);
    // Refresh sets the old mark also when the answers are stale. While they are, the question is
    // held back; a later call of RequestState asks it once they are not.
    if (m_page.header.asksFailureMode && m_context.state.m_isFailureModeOld && !m_context.answers.IsStale())
        m_context.command.AskFailureMode(); // the page may stay open for long
}

void CViewHeader::OnParameter(std::uint32_t parameter)
{
    // A lambda, so that the value is fetched only for the three parameters handled below.
    const auto read = [&] { return m_context.device.GetValue(parameter).toInt(); };
    if (parameter == ParameterId::AlarmsInDevice)
        m_context.state.m_alarmIndication = read();
    else if (parameter == ParameterId::LatestAlarm)
        m_context.state.m_alarmText = m_context.alarms.GetAlarm(std::uint32_t(read())).shortDescription;
    else if (parameter == ParameterId::Func1ActualMode)
        StoreMode(read());
    Refresh(); // the failure mode is known by the answer to its question
}

void CViewHeader::StoreMode(int mode)
{
    // Leaves the service state and both texts as they were.
    if (mode == 0)
        return; // not known
    CDeviceUIState& state = m_context.state;
    state.m_inService = mode != BlockMode::OutOfService;
    state.m_serviceText = state.m_inService ? QStringLiteral("SRV") : QStringLiteral("OOS");
    // A mode without a branch here keeps the last mode text: after Automatic, OutOfService gives
    // OOS beside AUTO.
    if (mode == BlockMode::Automatic)
        state.m_modeText = QStringLiteral("AUTO");
    else if (mode == BlockMode::Manual)
        state.m_modeText = QStringLiteral("DTM");
    else if (mode == BlockMode::LocalOverride)
        state.m_modeText = QStringLiteral("LO");
}

void CViewHeader::Refresh()
{
    const CDeviceUIState& state = m_context.state;
    const auto get = [this](EField field) -> CLabel& { return m_fields.Get<CLabel>(field); };
    // The lamp is off while the count is old, so that an outdated zero does not shine as good.
    m_fields.Get<CLamp>(EField::AlarmLamp)
        .SetState(m_context.answers.IsOld(ParameterId::AlarmsInDevice) ? ELamp::Off
                : state.m_alarmIndication != 0                         ? ELamp::Alarm
                                                                       : ELamp::Good);
    get(EField::AlarmCount).setText(QString::number(state.m_alarmIndication));
    get(EField::LatestAlarm).setText(state.m_alarmText);
    get(EField::FailureMode).setVisible(state.m_headerIndicatorShown);
    if (m_context.answers.IsStale() || m_context.answers.IsOverdue(ParameterId::CalibrationCommandRequest))
        m_context.state.m_isFailureModeOld = true; // until it is asked for that again, whatever else it tells
    // state refers to the same object as m_context.state, so a mark set just above already counts
    // here.
    SetPale(get(EField::FailureMode), state.m_isFailureModeOld);
    // Follows the service state at each refresh: on a page with needsService the button is locked
    // while the device is out of service, and free again with the next known mode that is not
    // OutOfService.
    m_fields.Get<CButton>(EField::Back).setEnabled(!m_page.header.needsService || state.m_inService);
    get(EField::Service).setText(state.m_serviceText);
    SetLookProperty(
        get(EField::Service), "kind", state.m_inService ? QStringLiteral("chipStrong") : QStringLiteral("chipWarning"));
    get(EField::Mode).setText(state.m_modeText);
    get(EField::Mode).setVisible(!state.m_modeText.isEmpty());
    // Set here and not in Table, because the caption changes with the state; it is therefore
    // translated anew at each refresh.
    m_fields.Get<CButton>(EField::Sound)
        .setText(TranslateCaption(m_context.controller.GetTextResource(),
            state.m_soundOn ? QStringLiteral("Sound ON") : QStringLiteral("Sound OFF")));
}

void CViewHeader::ToggleSound()
{
    m_context.state.m_soundOn = !m_context.state.m_soundOn;
    Refresh();
}

void CViewHeader::Beep() const
{
    // The count is the last one stored, even if it has grown old since.
    if (m_context.state.m_soundOn && m_context.state.m_alarmIndication != 0)
        QApplication::beep();
}

void CViewHeader::ApplyTexts()
{
    // Goes first, as Refresh then sets the captions that depend on the state, such as that of
    // Sound.
    m_fields.ApplyTexts(m_context.controller.GetTextResource());
    Refresh();
}

void ShowView(const IUIController& controller, std::int32_t viewId)
{
    if (auto* navigation = controller.GetNavigationArea())
        navigation->SelectView(viewId);
}
