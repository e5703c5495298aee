/*
 * Calls a report function at intervals from a worker thread, with a percentage that either climbs
 * in steps and starts over or follows the elapsed time. RunProgress stores the parameters, sets
 * the state and wakes the thread, which reports 0, goes through one of two loops, reports 100 and
 * returns to Ready. The loops fetch the parameters anew in each round, so a change takes effect
 * during a run. Initialize must come before a run, and Terminate waits for the thread to end.
 */
#include "DTM/Foundation/Threads/ProgressTicker.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Threads/Decouplers.h"
#include "DTM/Foundation/Threads/MessagePump.h"

#include <algorithm>
#include <new>
#include <utility>

namespace {

class CProgressTickerImpl final : public CProgressTicker {
public:
    // The thread works on this object's members, so it must be gone before they are destroyed.
    ~CProgressTickerImpl() override { Terminate(); }

    bool Initialize(Report report, std::function<void()> onCompleted, bool show) override;
    void Terminate() override;
    bool RunProgress(std::uint32_t interval, std::int16_t percentStep, const _bstr_t& text) override;
    bool RunProgress(std::uint32_t interval, std::uint32_t totalTime, const _bstr_t& text) override;
    EProgressState StopProgress(bool pumpMessages) override;
    EProgressState GetState() const override;

private:
    // What a run goes by; may be replaced while it is going.
    struct Parameters {
        Report report;
        std::function<void()> onCompleted;
        bool show = true;
        std::uint32_t interval = 0;
        std::uint32_t totalTime = Platform::Infinite;
        std::int16_t percentStep = 0;
        _bstr_t text;
    };

    bool IsRunning() const { return m_state == EProgressState::TimedRun || m_state == EProgressState::CyclicRun; }
    void SetState(EProgressState state);
    Parameters GetParameters() const;

    void RunThread();
    void RunCyclic();
    void RunTimed();
    // True when the run is to end.
    bool WaitForEnd(std::uint32_t milliseconds);
    void SendReport(std::int32_t percent, bool isLast = false);

    mutable Platform::CriticalSection m_lock; // guards the parameters and the state
    Parameters m_parameters;
    EProgressState m_state = EProgressState::NotInitialized;

    Platform::Event m_startEvent { Platform::EReset::Automatic };
    Platform::Event m_stopEvent { Platform::EReset::Automatic };
    // Manual, because one signal has to end two waits: the one inside a run and then the one in
    // RunThread.
    Platform::Event m_terminateEvent { Platform::EReset::Manual };
    Platform::Event m_idleEvent { Platform::EReset::Manual, true }; // signalled while no run is going
    std::unique_ptr<Platform::Thread> m_thread;
};

bool CProgressTickerImpl::Initialize(Report report, std::function<void()> onCompleted, bool show)
{
    const CAutoLock lock(m_lock);
    m_parameters.report = std::move(report);
    m_parameters.onCompleted = std::move(onCompleted);
    m_parameters.show = show;
    // With a thread already there, only the two functions and the flag are replaced.
    if (m_state != EProgressState::NotInitialized)
        return true;

    // The terminate event is still set after an earlier Terminate and would end the new thread at
    // once.
    m_startEvent.Reset();
    m_stopEvent.Reset();
    m_terminateEvent.Reset();
    m_thread = Threading::BeginThread(this, &CProgressTickerImpl::RunThread);
    if (m_thread)
        SetState(EProgressState::Ready);
    return m_thread != nullptr;
}

void CProgressTickerImpl::Terminate()
{
    if (GetState() == EProgressState::NotInitialized)
        return;
    // A run under way still sends its last report. The lock must be free during the wait, since
    // the thread takes it for the parameters and the state.
    m_terminateEvent.Set();
    WaitForSingleObjectWithMessageLoop(*m_thread, Platform::Infinite);
    m_thread.reset();
    SetState(EProgressState::NotInitialized);
}

bool CProgressTickerImpl::RunProgress(std::uint32_t interval, std::int16_t percentStep, const _bstr_t& text)
{
    const CAutoLock lock(m_lock);
    if (m_state == EProgressState::NotInitialized)
        throw CBaseException(HERE, ErrorCode::NotInitialized, {});
    if (percentStep < 0 || percentStep > 100)
        throw CBaseException(
            HERE, ErrorCode::InvalidArgument, u"dwPercentStep=" + CConversions::ToString(std::int32_t { percentStep }));
    // A refused call leaves the parameters of the present run as they are, unlike the timed
    // overload.
    if (IsRunning())
        return false;
    m_parameters.percentStep = percentStep;
    m_parameters.interval = interval;
    m_parameters.text = text;
    // The state goes before the event: the thread chooses its loop by it, and the idle event is
    // reset with it, so that a StopProgress right after this call waits for the run.
    SetState(EProgressState::CyclicRun);
    m_startEvent.Set();
    return true;
}

bool CProgressTickerImpl::RunProgress(std::uint32_t interval, std::uint32_t totalTime, const _bstr_t& text)
{
    const CAutoLock lock(m_lock);
    // Stored before the check for a run, so that a timed run under way takes them up in its next
    // round. Its start time stays: with 4000 ms gone, a new total of 8000 gives 50 percent.
    m_parameters.interval = interval;
    m_parameters.totalTime = totalTime;
    m_parameters.text = text;
    if (IsRunning())
        return false;
    if (m_state == EProgressState::NotInitialized)
        throw CBaseException(HERE, ErrorCode::NotInitialized, {});
    if (totalTime == Platform::Infinite)
        return false;
    SetState(EProgressState::TimedRun);
    m_startEvent.Set();
    return true;
}

// Not for the report or completion function: the idle event is set only after they have returned,
// so the thread would wait for itself.
EProgressState CProgressTickerImpl::StopProgress(bool pumpMessages)
{
    m_stopEvent.Set();
    if (pumpMessages)
        WaitForSingleObjectWithMessageLoop(m_idleEvent, Platform::Infinite);
    else
        Platform::WaitForOne(m_idleEvent, Platform::Infinite);
    return GetState();
}

EProgressState CProgressTickerImpl::GetState() const
{
    const CAutoLock lock(m_lock);
    return m_state;
}

void CProgressTickerImpl::SetState(EProgressState state)
{
    // Some callers hold the lock already, so it must be one that its owner can enter again.
    const CAutoLock lock(m_lock);
    m_state = state;
    if (IsRunning())
        m_idleEvent.Reset();
    else
        m_idleEvent.Set();
}

// Answers a copy, so that the report and completion functions are called without the lock.
CProgressTickerImpl::Parameters CProgressTickerImpl::GetParameters() const
{
    const CAutoLock lock(m_lock);
    return m_parameters;
}

void CProgressTickerImpl::RunThread()
{
    CoInitialize();
    Platform::Waitable* const events[] = { &m_terminateEvent, &m_startEvent };
    // Index 1 is the start event; the terminate event or a failed wait ends the loop.
    while (Platform::WaitForAny(events, Platform::Infinite) == 1) {
        SendReport(0);
        if (GetState() == EProgressState::CyclicRun)
            RunCyclic();
        else
            RunTimed();
        // Sent after a stop or a termination too, and before the state changes, so that the last
        // report is over when StopProgress returns.
        SendReport(100, true);
        SetState(EProgressState::Ready);
    }
    CoUninitialize();
}

void CProgressTickerImpl::RunCyclic()
{
    std::int32_t percent = 0;
    while (!WaitForEnd(GetParameters().interval)) {
        // The cap makes each climb end at exactly 100, and the remainder below turns that into 0.
        // A step of 30 reports 30, 60, 90, 100 and then 30 again.
        percent = std::min(percent + GetParameters().percentStep, 100);
        SendReport(percent);
        percent %= 100;
    }
}

void CProgressTickerImpl::RunTimed()
{
    const std::uint32_t start = Platform::GetTickCount();
    std::uint32_t elapsed = 0;
    for (;;) {
        const Parameters parameters = GetParameters();
        // Tested before waiting, so a total of 0 completes at once. A stopped run leaves further
        // down, without onCompleted.
        if (elapsed >= parameters.totalTime) {
            if (parameters.onCompleted)
                LogFailureOf({}, HERE, parameters.onCompleted);
            return;
        }
        // RunThread has just reported 0, so the first round skips it. The sum is done in floating
        // point, where it cannot overflow, and rounded: 333 of 1000 ms gives 33.8, cut to 33.
        if (elapsed > 0)
            SendReport(static_cast<std::int32_t>(100.0 * elapsed / parameters.totalTime + 0.5));
        // The last wait is shortened to end with the total time: with an interval of 3000 and a
        // total of 10000, about 1000 ms remain after the third. The test above keeps the
        // subtraction from going below zero.
        if (WaitForEnd(std::min(parameters.interval, parameters.totalTime - elapsed)))
            return;
        // The unsigned difference stays right when the tick count wraps round to 0.
        elapsed = Platform::GetTickCount() - start;
    }
}

bool CProgressTickerImpl::WaitForEnd(std::uint32_t milliseconds)
{
    Platform::Waitable* const events[] = { &m_terminateEvent, &m_stopEvent };
    // A failed wait ends the run too, instead of looping without a pause.
    return Platform::WaitForAny(events, milliseconds) != Platform::WaitTimeout;
}

void CProgressTickerImpl::SendReport(std::int32_t percent, bool isLast)
{
    const Parameters parameters = GetParameters();
    LogFailureOf({}, HERE,
        [&] { parameters.report(parameters.text, static_cast<std::int16_t>(percent), parameters.show && !isLast); });
}

}

std::unique_ptr<CProgressTicker> CProgressTicker::Create() noexcept
{
    return std::unique_ptr<CProgressTicker>(new (std::nothrow) CProgressTickerImpl);
}
