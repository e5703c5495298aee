/*
 * Follows one procedure of the device as a state machine: the user's calls push it and the
 * device's answers move it on. Replies to commands come in through OnReply, values of the status
 * parameter through OnStatus; whether such a parameter is set decides which of them tells the end.
 * Begin opens a run and notes the status from before it, so that an old value does not pass for
 * the new end. The state changes through SetState, which starts or stops the polling, sets the bar
 * and tells the page last.
 */
#include "OnlineParameterization/Pages/DeviceProcedure.h"

#include "DTM/Foundation/TimeLimits.h"

#include <algorithm>

using namespace std::chrono_literals;
using EStatus = CDeviceCommand::EStatus;
using EOutcome = CDeviceCommand::EOutcome;

namespace {

constexpr int ProgressStep = 5; // percent

struct SStateText {
    CDeviceProcedure::EState state;
    const char* text;
};

// Idle has no entry, so GetText is empty then. %1 takes the translated name.
constexpr SStateText StateTexts[] = {
    { CDeviceProcedure::EState::Starting, "%1 started." },
    { CDeviceProcedure::EState::Running, "%1 in progress." },
    { CDeviceProcedure::EState::Waiting, "%1: continue or abort?" },
    { CDeviceProcedure::EState::Aborting, "%1 is being aborted." },
    { CDeviceProcedure::EState::Finished, "%1 finished." },
    { CDeviceProcedure::EState::Aborted, "%1 aborted." },
    { CDeviceProcedure::EState::Failed, "%1 failed." },
    { CDeviceProcedure::EState::Refused, "%1 has not started: the device did not take the command." },
    { CDeviceProcedure::EState::Unseen, "%1: the device has not told whether it ran to its end." },
    { CDeviceProcedure::EState::Lost, "%1: the device tells nothing about it. It may still run." },
    { CDeviceProcedure::EState::TimedOut, "%1: the device has not ended it in time." },
};

CDeviceProcedure::EState GetState(EStatus status)
{
    switch (status) {
    case EStatus::InProgress:
        return CDeviceProcedure::EState::Running;
    case EStatus::Finished:
        return CDeviceProcedure::EState::Finished;
    case EStatus::Aborted:
        return CDeviceProcedure::EState::Aborted;
    default:
        return CDeviceProcedure::EState::Failed;
    }
}

}

CDeviceProcedure::CDeviceProcedure(CDeviceView& page, SSettings settings)
    : CPagePart(page)
    , m_settings(std::move(settings))
    , m_device(page.GetContext().device)
    , m_command(page.GetContext().command)
    , m_caller(m_command, [this](const auto& reply) { OnReply(reply); })
    , m_step(page)
    , m_poll(page)
    , m_sweep(page)
    , m_news(page)
{
}

// What the user does

bool CDeviceProcedure::Start(std::uint32_t command, double argument)
{
    if (IsRunning() || !m_device.IsEditAllowed())
        return false;
    // The device would go on with the old one, and its end would pass for that of the new one.
    if (m_isLeftRunning || CanAbort())
        SendAbort();
    // Before Send, since replies are matched against m_number; after the abort, since this clears
    // m_isLeftRunning.
    Begin(command, EState::Starting);
    return m_caller.Send(command, argument);
}

bool CDeviceProcedure::StartWith(std::uint32_t parameter, std::uint32_t value)
{
    if (IsRunning() || !m_device.IsEditAllowed())
        return false;
    // With the number 0, OnAnswer takes the answer to any start command for this run's.
    Begin(0, EState::Starting);
    if (!WriteStep(parameter, value))
        SetState(EState::Refused);
    return true;
}

bool CDeviceProcedure::GoOnWith(std::uint32_t parameter, std::uint32_t value)
{
    const bool mayGoOn = m_state == EState::Running || m_state == EState::Waiting;
    return mayGoOn && m_device.IsEditAllowed() && WriteStep(parameter, value);
}

bool CDeviceProcedure::WriteStep(std::uint32_t parameter, std::uint32_t value)
{
    return m_step.Write({ { parameter, QString::number(value) } }, [this](CTimelyWrite::EEnd end) { OnStepEnd(end); })
        .isEmpty();
}

// Once written, the start counts as arrived; withdrawn, it counts as refused. With any other end
// nobody knows, so the start is dated back beyond TimeLimit::Beginning and the next unchanged
// status decides at once.
void CDeviceProcedure::OnStepEnd(CTimelyWrite::EEnd end)
{
    if (end == CTimelyWrite::EEnd::Written)
        m_isStartOnItsWay = false;
    else if (end == CTimelyWrite::EEnd::Withdrawn && (m_isStartOnItsWay || m_state == EState::Starting))
        SetState(EState::Refused);
    else if (m_state == EState::Starting)
        m_startTime = GetTimeSince(2 * TimeLimit::Beginning); // the device may have it: its next status tells
}

bool CDeviceProcedure::Continue()
{
    if (m_state != EState::Waiting || !m_device.IsEditAllowed())
        return false;
    // Keeps the number, so that later answers still count as this run's. With a status parameter,
    // the waiting value becomes the old status: repeated, it does not bring Waiting back until
    // TimeLimit::Beginning has passed.
    Begin(m_number, EState::Running);
    return m_caller.Send(0) && m_caller.Send(DeviceCommand::Continue);
}

bool CDeviceProcedure::CanAbort() const
{
    return IsRunning() || m_state == EState::Lost || m_state == EState::TimedOut;
}

bool CDeviceProcedure::IsDeviceBusy() const
{
    constexpr std::uint32_t Busy = 7;
    return m_state == EState::Failed && m_result == Busy;
}

bool CDeviceProcedure::Abort()
{
    if (!m_device.IsEditAllowed())
        return false;
    m_isAbortFailed = false;
    // From here m_startTime measures the abort and no longer the run: still in progress after
    // TimeLimit::Telegram, the abort counts as failed.
    m_startTime = m_answerTime = GetTimeSince({});
    SetState(EState::Aborting);
    return SendAbort();
}

bool CDeviceProcedure::SendAbort()
{
    if (m_settings.abortParameter == 0)
        return m_caller.Abort();
    // A start that has not gone out yet must not come after the abort.
    m_caller.Drop();
    m_step.Withdraw();
    return m_caller.AbortBy(m_settings.abortParameter);
}

void CDeviceProcedure::Reset()
{
    if (IsRunning())
        return;
    // Idle forgets that the device may still be at it; this flag has the next Start send an abort
    // first.
    m_isLeftRunning = m_isLeftRunning || CanAbort();
    SetState(EState::Idle);
}

// What the device tells

void CDeviceProcedure::OnReply(const CDeviceCommand::SReply& reply)
{
    const bool isAbort = reply.command == DeviceCommand::Abort;
    if (reply.command == m_number)
        m_isStartOnItsWay = false;
    if (reply.outcome == EOutcome::Answered)
        return OnAnswer(reply);
    if (isAbort)
        return OnAbortFailed();
    // A late failure of the start must not end the wait for the abort.
    if (m_state == EState::Aborting || reply.command == 0) // whose second half tells more
        return;
    if (reply.command == DeviceCommand::Continue && reply.outcome == EOutcome::Refused)
        SetState(EState::Waiting);
    else if (reply.outcome == EOutcome::Refused)
        SetState(EState::Refused);
    else if (m_settings.statusParameter == 0)
        SetState(reply.status == EStatus::Clear ? EState::Lost : EState::Unseen);
}

void CDeviceProcedure::OnAnswer(const CDeviceCommand::SReply& answer)
{
    const bool isInProgress = answer.IsInProgress();
    const bool isStart = answer.command != 0 && answer.command < DeviceCommand::Continue;
    const bool isOwn = isStart && (m_number == 0 || answer.command == m_number);
    // After an end only a start in progress counts, as a new run. Lost is the exception: an answer
    // to the own start takes the run up again.
    if (!IsRunning() && !(m_state == EState::Lost && isOwn)) {
        if (isInProgress && isStart)
            Begin(answer.command, EState::Running); // somebody has started it
        return;
    }
    // Without the :: the member GetState would hide the free function.
    const EState state = ::GetState(answer.status);
    m_answerTime = GetTimeSince({});
    if (m_state == EState::Aborting) {
        // Any end counts as Aborted, unless the abort had failed before: then the run's own answer
        // tells how it really ended.
        if (!isInProgress)
            SetState(m_isAbortFailed && isOwn ? state : EState::Aborted);
        else if (GetTimeSince(m_startTime) > TimeLimit::Telegram)
            OnAbortFailed();
        return;
    }
    // Where a parameter tells the rest, the command itself can only fail.
    if (!isOwn || (m_settings.statusParameter != 0 && state != EState::Failed))
        return;
    if (m_settings.statusParameter == 0)
        m_status = std::uint32_t(answer.status);
    // Before SetState, because the page may ask for the text, with this reason in it, while it is
    // being told.
    m_result = answer.result;
    SetState(state);
}

bool CDeviceProcedure::MayHaveRestarted() const { return GetContext().answers.GetLossCount() != m_lossCount; }

void CDeviceProcedure::OnParameter(std::uint32_t parameter)
{
    // 0 stands for no status parameter. Then judge may be empty, and calling an empty
    // std::function throws.
    if (parameter == m_settings.statusParameter && parameter != 0)
        OnStatus(m_device.GetValue(parameter).toUInt());
}

void CDeviceProcedure::OnStatus(std::uint32_t status)
{
    const EState state = m_settings.judge(status);
    const bool mayRun = state == EState::Running || state == EState::Waiting;
    m_answerTime = GetTimeSince({});
    if (mayRun)
        m_lossCount = GetContext().answers.GetLossCount();
    // Nothing is being followed: the value is only kept for GetStatus, unless it shows the device
    // at work, which opens a run.
    if (!IsRunning() && m_state != EState::Lost) {
        m_status = status;
        if (!mayRun)
            return;
        Begin(0, state);
    }
    if (m_state == EState::Aborting) {
        const bool isFinished = m_isAbortFailed && state == EState::Finished;
        if (state == EState::Running)
            m_oldStatus.reset();
        // While an abort is still due, a status proves nothing about it. After a failed abort,
        // Finished is believed only if the value is not the one from before the start; otherwise
        // the end is Unseen.
        if (state != EState::Running && !m_caller.IsAbortDue())
            SetState(!isFinished ? EState::Aborted : m_oldStatus == status ? EState::Unseen : state);
        else if (GetTimeSince(m_startTime) > TimeLimit::Telegram)
            OnAbortFailed();
        return;
    }
    if (state == EState::Running)
        m_isStartOnItsWay = false;
    else if (m_isStartOnItsWay)
        m_oldStatus = status;
    // What the device said before it began is no end of this run.
    if (m_oldStatus == status && state != EState::Running) {
        const bool isKnown = state == EState::Failed || state == EState::Waiting;
        // Perhaps its answer alone was lost.
        const bool isRefused = m_isStartOnItsWay && !m_device.IsWriteDoubtful(m_settings.abortParameter);
        // The old value has stood too long. If the start never arrived and no doubt is left about
        // the write, it was refused; if it arrived, Failed and Waiting are believed. An unchanged
        // Finished becomes Unseen, as it may be the previous run's.
        if (GetTimeSince(m_startTime) > TimeLimit::Beginning)
            SetState(isRefused ? EState::Refused : isKnown && !m_isStartOnItsWay ? state : EState::Unseen);
        return;
    }
    // From now on the old value counts again. If 1 means running and 2 finished, and 2 was there
    // at the start: 2 is held back, 1 clears it, and the next 2 ends the run.
    m_oldStatus.reset();
    // Idle is no end and leaves the state alone. SetState tells the page itself, so Tell is needed
    // only for a new value within the same state.
    const bool isNew = std::exchange(m_status, status) != status;
    if (state != EState::Idle && state != m_state)
        SetState(state);
    else if (isNew)
        Tell();
}

void CDeviceProcedure::OnAbortFailed()
{
    // The state stays Aborting, so the user can abort again and a late end is still noticed. The
    // page is told once for each abort.
    if (m_state != EState::Aborting || std::exchange(m_isAbortFailed, true))
        return;
    Tell();
}

// Following it

void CDeviceProcedure::Begin(std::uint32_t command, EState state)
{
    m_number = command;
    m_result = 0;
    m_isAbortFailed = m_isLeftRunning = false;
    m_isStartOnItsWay = state == EState::Starting;
    m_lossCount = GetContext().answers.GetLossCount();
    m_oldStatus.reset();
    // Not for Waiting: there the device is already at work, and its value belongs to this run.
    if (m_settings.statusParameter != 0 && state != EState::Waiting)
        m_oldStatus = m_device.GetValue(m_settings.statusParameter).toUInt();
    m_startTime = m_answerTime = GetTimeSince({});
    SetProgress(0);
    // Last, since it starts the timers and tells the page, which may read what is set above.
    SetState(state);
}

void CDeviceProcedure::OnActivate()
{
    m_isStartOnItsWay = false;
    m_isLeftRunning = false; // if it still does, it is followed again; by now the device may do something else
    m_caller.Follow(m_settings.commands);
    // The time away must count neither as silence nor towards the longest duration.
    m_startTime = m_answerTime = GetTimeSince({});
    Follow();
    Poll();
    if (std::exchange(m_hasNews, false))
        m_news.CallOnce(0ms, [this] { Tell(); }); // once the page stands
}

void CDeviceProcedure::OnLeave() { m_reservation.reset(); }

// Brings reservation and timers in line with the state. It may be called at any time, as timers
// that run are not restarted. Lost is still polled, because a late answer can bring the run back.
void CDeviceProcedure::Follow()
{
    const bool mayRun = IsRunning() || m_state == EState::Lost;
    if (!mayRun || !GetPage().IsActive()) {
        m_reservation.reset();
        m_poll.Stop();
        m_sweep.Stop();
        return;
    }
    if (!m_reservation)
        m_reservation.emplace(m_command);
    if (!m_poll.IsRunning())
        m_poll.CallEach(m_settings.pollPeriod, [this] { Poll(); });
    // The default sweep of 2000 ms gives 2000 * 5 / 100 = 100 ms for each step, so 20 steps fill
    // the bar.
    if (!m_sweep.IsRunning())
        m_sweep.CallEach(m_settings.sweep * ProgressStep / 100, [this] { MoveProgress(); });
}

void CDeviceProcedure::Poll()
{
    // An abort has its own limit, checked when an answer or a status comes in.
    if (IsRunning() && m_state != EState::Aborting) {
        // Returns without asking: TimedOut has stopped the polling, whereas Lost below goes on
        // asking.
        if (m_settings.longest != 0ms && GetTimeSince(m_startTime) >= m_settings.longest)
            return SetState(EState::TimedOut);
        if (GetTimeSince(m_answerTime) > TimeLimit::Silence)
            SetState(EState::Lost);
    }
    Ask();
}

void CDeviceProcedure::Ask()
{
    if (m_settings.statusParameter != 0)
        m_device.RequestRead(m_settings.statusParameter);
    else
        m_caller.Ask();
}

// With {} this is the present time itself, which is how start and answer times are noted.
CDeviceProcedure::Duration CDeviceProcedure::GetTimeSince(Duration time) const
{
    return GetPage().GetController().GetClock().GetElapsed() - time;
}

void CDeviceProcedure::MoveProgress()
{
    // The bar shows activity and no measured progress: after 100 it begins again at 0. It rests
    // while the device waits or is silent.
    if (m_state != EState::Waiting && m_state != EState::Lost)
        SetProgress(m_progress < 100 ? m_progress + ProgressStep : 0);
}

void CDeviceProcedure::SetProgress(int percent)
{
    m_progress = percent;
    if (onProgress && GetPage().IsActive())
        onProgress(percent);
}

void CDeviceProcedure::SetState(EState state)
{
    // The same state again is no news, so repeated answers do not disturb the page.
    if (std::exchange(m_state, state) == state)
        return;
    Follow();
    if (!IsRunning())
        SetProgress(state == EState::Finished ? 100 : 0);
    // Last, because onChange may start the next run, and nothing here may then overwrite that
    // one's state.
    Tell();
}

void CDeviceProcedure::Tell()
{
    // However many changes come while the page is away, OnActivate tells them as one.
    m_hasNews = !GetPage().IsActive();
    if (!m_hasNews && onChange)
        onChange();
}

QString CDeviceProcedure::GetText() const
{
    const ITextResource& texts = GetPage().GetController().GetTextResource();
    const auto translate = [&](const QString& text) { return TranslateCaption(texts, text); };
    const auto* found = std::ranges::find(StateTexts, m_state, &SStateText::state);
    if (found == std::end(StateTexts))
        return {};
    const QString name = *m_settings.name != '\0' ? QString::fromLatin1(m_settings.name)
                                                  : CDeviceUIState::GetCalibrationText(m_number);
    const bool isUnheard = m_state == EState::Aborting && m_isAbortFailed;
    // The name goes in after the translation, so that the sentence is looked up with its %1.
    QString text
        = translate(QString::fromLatin1(isUnheard ? "%1 still runs. Abort again." : found->text)).arg(translate(name));
    constexpr std::uint32_t NoError = 1;
    const QString reason = m_result != NoError ? CDeviceUIState::GetCommandResultText(m_result) : QString();
    if ((m_state == EState::Failed || m_state == EState::Aborted) && !reason.isEmpty())
        text += u' ' + translate(reason);
    return text;
}
