#pragma once

#include "UIFramework/Control/Clock.h"

#include <utility>

// One call that is still to come, or one each period. Starting it anew replaces it; it ends with its owner.
class CTimer {
public:
    explicit CTimer(CClock& clock)
        : m_clock(clock)
    {
    }
    ~CTimer() { Stop(); }
    CTimer(const CTimer&) = delete;
    CTimer& operator=(const CTimer&) = delete;

    void CallOnce(CClock::Duration delay, std::function<void()> function)
    {
        Stop();
        m_timer = m_clock.Start(delay, [this, function = std::move(function)] {
            Stop();
            function();
        });
    }
    void CallEach(CClock::Duration period, std::function<void()> function)
    {
        Stop();
        m_timer = m_clock.Start(period, std::move(function));
    }
    void Stop() { m_clock.Stop(std::exchange(m_timer, 0)); }
    bool IsRunning() const { return m_timer != 0; }

private:
    CClock& m_clock;
    CClock::TimerId m_timer = 0;
};
