#pragma once

#include <QDateTime>
#include <QTimer>

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>

// The time of one control: pages ask it and take their timers from it, so that a test can let hours pass at once.
// On the window thread.
class CClock {
public:
    using Duration = std::chrono::milliseconds;
    using TimerId = std::uint32_t; // 0: none

    CClock();

    // Never goes back.
    Duration GetElapsed() const;
    QDateTime GetLocalTime() const;

    // Calls the function each time that the period has passed, until it is stopped. A slow receiver misses calls; they
    // never pile up. While one asks the user something, the others go on.
    TimerId Start(Duration period, std::function<void()> function);
    void Stop(TimerId timer);
    // One of these functions runs.
    bool IsCalling() const { return m_isCalling; }

    // From the first call on, time passes here alone. Timers run in the order of their time.
    void Advance(Duration duration);

private:
    struct STimer {
        Duration period;
        Duration due;
        std::function<void()> function;
        bool isCalling = false;
    };

    std::map<TimerId, STimer>::iterator FindNext(); // of those that are not being called
    void RunDue();
    void WakeForNext();

    std::map<TimerId, STimer> m_timers;
    TimerId m_lastTimer = 0;
    bool m_isCalling = false;
    QTimer m_wakeUp;
    std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
    QDateTime m_frozenStart; // local time at m_start, once time passes by hand
    Duration m_elapsed {}; // then only
};
