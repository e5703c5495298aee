#pragma once

#include "UIFramework/Control/Clock.h"

#include <cstdint>
#include <functional>

// How old the values are that the pages show: knows whether the device still answers, and asks it when nobody else
// does. The edit model owns it and tells it what the DTM says; pages ask it through their context, and override
// CApplicationViewBase::OnAgeChanged. On the window thread.
class CDeviceAnswers {
public:
    explicit CDeviceAnswers(CClock& clock)
        : m_clock(clock)
    {
    }
    ~CDeviceAnswers() { Stop(); }
    CDeviceAnswers(const CDeviceAnswers&) = delete;
    CDeviceAnswers& operator=(const CDeviceAnswers&) = delete;

    // What is shown is old: there is no connection, or the device has left two questions in a row without an answer.
    // True until its first answer.
    bool IsStale() const { return m_isStale; }
    // Another number each time that the connection was lost, as also happens when the device is switched off.
    std::uint32_t GetLossCount() const { return m_lossCount; }
    QDateTime GetLastAnswer() const { return m_lastAnswer; } // null: none since the control was opened

    std::function<void()> onChange; // of IsStale
    // Asks the device for any value. False while nobody can expect an answer.
    std::function<bool()> ask;

    void Start();
    void Stop();
    void OnAnswer();
    // Of the connection, or of an answer that was waited for long enough.
    void OnLoss()
    {
        ++m_lossCount;
        SetStale(true);
    }

private:
    void Look();
    void SetStale(bool isStale);

    CClock& m_clock;
    CClock::TimerId m_timer = 0;
    QDateTime m_lastAnswer;
    bool m_hasAnswered = false; // since the last look
    bool m_hasAsked = false;
    int m_unanswered = 0;
    std::uint32_t m_lossCount = 0;
    bool m_isStale = true;
};
