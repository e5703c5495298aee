/*
 * Runs any number of timers on one single-shot QTimer, which is armed for the earliest due time.
 * When it fires, one due timer is called and the wake-up is armed again. A valid m_frozenStart
 * switches the clock from the steady clock to m_elapsed, which then moves only in Advance.
 */
#include "UIFramework/Control/Clock.h"

#include "DTM/Foundation/Failures/FailureFrames.h"

#include <QScopedValueRollback>

#include <algorithm>

CClock::CClock()
{
    m_wakeUp.setSingleShot(true);
    m_wakeUp.setTimerType(Qt::PreciseTimer);
    QObject::connect(&m_wakeUp, &QTimer::timeout, &m_wakeUp, [this] { RunDue(); });
}

CClock::Duration CClock::GetElapsed() const
{
    if (m_frozenStart.isValid())
        return m_elapsed;
    return std::chrono::duration_cast<Duration>(std::chrono::steady_clock::now() - m_start);
}

QDateTime CClock::GetLocalTime() const
{
    return m_frozenStart.isValid() ? m_frozenStart.addMSecs(m_elapsed.count()) : QDateTime::currentDateTime();
}

CClock::TimerId CClock::Start(Duration period, std::function<void()> function)
{
    // With a period of 0 a timer would still be due after its call, and the loop in Advance would
    // never end.
    period = std::max(period, Duration(1));
    m_timers[++m_lastTimer] = { .period = period, .due = GetElapsed() + period, .function = std::move(function) };
    WakeForNext();
    return m_lastTimer;
}

void CClock::Stop(TimerId timer) { m_timers.erase(timer); }

void CClock::Advance(Duration duration)
{
    if (!m_frozenStart.isValid()) {
        m_elapsed = GetElapsed();
        m_frozenStart = QDateTime::currentDateTime().addMSecs(-m_elapsed.count());
        m_wakeUp.stop();
    }
    const Duration end = m_elapsed + duration;
    for (auto next = FindNext(); next != m_timers.end() && next->second.due <= end; next = FindNext()) {
        // A timer may be overdue already, and time must not go back to it. With a period of 100
        // ms, advancing from 0 by 250 calls at 100 and 200 and ends at 250.
        m_elapsed = std::max(m_elapsed, next->second.due);
        RunDue();
    }
    m_elapsed = std::max(m_elapsed, end);
}

std::map<CClock::TimerId, CClock::STimer>::iterator CClock::FindNext()
{
    auto next = m_timers.end();
    for (auto timer = m_timers.begin(); timer != m_timers.end(); ++timer) {
        if (!timer->second.isCalling && (next == m_timers.end() || timer->second.due < next->second.due))
            next = timer;
    }
    return next;
}

void CClock::RunDue()
{
    const auto next = FindNext();
    if (next != m_timers.end() && next->second.due <= GetElapsed()) {
        // Counts from now, not from the missed time: due at 100 with a period of 100 but run at
        // 350, it is next due at 450.
        next->second.due = GetElapsed() + next->second.period;
        next->second.isCalling = true;
        WakeForNext(); // the function may ask the user something
        const TimerId timer = next->first;
        const auto function = next->second.function; // it may stop its timer
        const QScopedValueRollback calling(m_isCalling, true);
        LogFailureOf(u"A user interface failed to handle a timer.", HERE, function);
        // Looked up anew, as the function may have erased the entry that next points to.
        if (const auto called = m_timers.find(timer); called != m_timers.end())
            called->second.isCalling = false;
    }
    WakeForNext();
}

void CClock::WakeForNext()
{
    const auto next = FindNext();
    if (!m_frozenStart.isValid() && next != m_timers.end())
        m_wakeUp.start(std::max(next->second.due - GetElapsed(), Duration(0)));
}
