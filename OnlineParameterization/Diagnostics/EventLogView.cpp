/*
 * Fetches the event log from the device frame by frame and lists it in a grid. OnRefreshLog starts
 * the upload, OnFrame unpacks each frame into m_events and adds a row for each event, and OnEnd
 * closes the run through End. The grid holds translated text, so m_events keeps the raw codes from
 * which ApplyTexts fills it anew. The buttons depend on whether m_upload runs, so EnableButtons
 * has to follow each start and stop.
 */
#include "OnlineParameterization/Diagnostics/EventLogView.h"

#include "OnlineParameterization/AlarmInformation.h"
#include "OnlineParameterization/Pages/DeviceTime.h"
#include "UIFramework/Display/Grid.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Focus.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

enum EField { List = 657, Refresh = 876, Abort = 883, Status = 886, Progress = 888 };

constexpr char Table[] = R"(
page 447 316
group      -   6  48 440 228  "Event Log"
grid     657  12  61 428 210  TT_LOG_GRID_EVENTS
group      -   6 279 440  35  "Actions:"
button   876  16 292  74  15  "Refresh Log" TT_ELOV_BN_REFRESHLOG
button   883  97 292  50  15  "Abort" disabled TT_ELOV_BN_ABORT
label    886 156 295 142  18  wrapped
progress 888 334 296 104   7  hidden
)";

constexpr int MostFrames = 256; // the device counts them in a byte
// Only the first of the five words is read here; the others are skipped.
constexpr std::size_t EventWords = 5;
constexpr std::size_t EventBytes = 2 * EventWords;

// These values are also positions in EventNames, so a name put in before them would part the texts
// from the codes.
enum EEvent { ModeChanged = 7, AlarmOn = 8, AlarmOff = 9 };
constexpr const char* EventNames[] = { "Reset", "Calibration started", "Calibration finished", "Calibration aborted",
    "Signature started", "Signature finished", "Signature aborted", "Mode changed", "Alarm ON", "Alarm OFF",
    "Temperature event", "Time synchronisation", "Self-test started", "Self-test ended", "Self-test aborted" };
// The last entry also serves for arguments beyond the list.
constexpr const char* Modes[]
    = { "To automatic setpoint mode", "To manual setpoint mode", "To DTM setpoint mode", "To undefined mode" };

}

CEventLogView::CEventLogView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, Table)
    , m_grid(GetFields().Get<CGrid>(List))
    , m_upload(*this, { .untilFrame = 3s, .untilNext = 0s })
    , m_status(*this, Status, Progress)
{
    SetColumns();
    GetFields().Get<CButton>(Refresh).onClick = [this] { OnRefreshLog(); };
    GetFields().Get<CButton>(Abort).onClick = [this] { End("Event log upload aborted"); };
    m_upload.onFrame = [this](const auto& frame) { OnFrame(frame); };
    m_upload.onEnd = [this] { OnEnd(); };
}

void CEventLogView::Activate()
{
    CDeviceView::Activate();
    // Tried again at each activation until SetDeviceTime returns true.
    if (!m_hasSetTime)
        m_hasSetTime = SetDeviceTime(GetContext());
    EnableButtons();
}

void CEventLogView::Deactivate()
{
    if (m_upload.IsRunning())
        End("Event log upload aborted");
    CDeviceView::Deactivate();
}

void CEventLogView::OnRefreshLog()
{
    if (!GetController().IsEditAllowed())
        return;
    if (!m_upload.Start({ .command = DeviceCommand::AskEventLog, .frameCount = MostFrames, .endsWithDevice = true }))
        return End("Event log upload failed");
    // Only after the start has succeeded: a failed one leaves the old events in the list.
    m_events.clear();
    m_grid.RemoveRows();
    m_status.StartBar(300ms);
    m_status.Show("Event log upload in progress");
    EnableButtons();
}

void CEventLogView::OnFrame(const CFrameUpload::SFrame& frame)
{
    // Each frame overwrites the flag, so OnEnd sees what the last frame that came was like.
    m_isCut = frame.data.empty();
    if (m_isCut)
        return;
    // Whole events only, and no more than both sizes allow: 34 bytes in 16 words give min(3, 3) =
    // 3 events, and the rest is dropped.
    const std::size_t count = std::min(frame.byteCount / EventBytes, frame.data.size() / EventWords);
    for (std::size_t number = 0; number < count; ++number) {
        // The low byte is the code, the high byte its argument: 0x0207 is code 7 with argument 2,
        // which the grid shows as "Mode changed" and "To DTM setpoint mode".
        const auto word = std::uint16_t(frame.data[number * EventWords]);
        m_events.push_back({ std::uint8_t(word & 0xFF), std::uint8_t(word >> 8) });
        Add(m_events.back());
    }
    m_status.Show(
        QStringLiteral("Frame %1: Received"), { QStringLiteral("%1").arg(frame.number + 1, 2, 10, QChar(u'0')) });
}

void CEventLogView::OnEnd()
{
    // Read before End stops the upload, but shown after it, because End writes a status of its
    // own.
    const std::size_t lostCount = m_upload.GetLostFrames().size();
    End(m_isCut ? "Event log upload failed" : "Event log upload is completed");
    if (!m_isCut && lostCount > 0)
        m_status.Show(QStringLiteral("Lost Frames: %1"), { QString::number(lostCount) });
}

void CEventLogView::End(const char* status)
{
    // The upload stops first, since EnableButtons asks it whether it still runs.
    m_upload.Stop();
    m_status.StopBar();
    m_status.Show(status);
    EnableButtons();
}

void CEventLogView::Add(const SEvent& event)
{
    const char* const name = event.code < std::size(EventNames) ? EventNames[event.code] : "unknown event";
    // Nobody has said how the device codes the time of an event.
    m_grid.AddRow({ {}, TranslateCaption(GetTexts(), QString::fromLatin1(name)), GetInformation(event) });
}

QString CEventLogView::GetInformation(const SEvent& event) const
{
    if (event.code == ModeChanged) {
        // An argument of 9 becomes min(9, 3) = 3, the undefined mode, and so stays within the
        // list.
        const auto mode = std::min<std::size_t>(event.argument, std::size(Modes) - 1);
        return TranslateCaption(GetTexts(), QString::fromLatin1(Modes[mode]));
    }
    if (event.code == AlarmOn || event.code == AlarmOff)
        return GetContext().alarms.GetAlarm(event.argument).shortDescription;
    return {};
}

void CEventLogView::SetColumns()
{
    const auto translate
        = [this](const char* heading) { return TranslateCaption(GetTexts(), QString::fromLatin1(heading)); };
    m_grid.SetColumns(
        { { .heading = translate("Date & Time"), .width = 130 }, { .heading = translate("Event Name"), .width = 190 },
            { .heading = translate("Information"), .isStretched = true } });
}

void CEventLogView::EnableButtons()
{
    const bool isRunning = m_upload.IsRunning();
    // First: from a button that turns grey, the keyboard goes on to the next one.
    SetEnabled(GetFields().Get<CButton>(Abort), isRunning, m_grid);
    GetFields().Get<CButton>(Refresh).setEnabled(!isRunning && GetController().IsEditAllowed());
}

void CEventLogView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    SetColumns();
    // The rows hold text in the old language, so they are all made again from m_events.
    m_grid.RemoveRows();
    for (const SEvent& event : m_events)
        Add(event);
}

void CEventLogView::RefreshControls()
{
    CDeviceView::RefreshControls();
    EnableButtons();
}
