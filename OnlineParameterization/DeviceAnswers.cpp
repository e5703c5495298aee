#include "OnlineParameterization/DeviceAnswers.h"

#include <utility>

namespace {

// Two of them outlast a telegram that the bus has lost (5 s) and the next one.
constexpr auto TimeBetweenLooks = std::chrono::seconds(3);
constexpr int MostUnanswered = 2;

}

void CDeviceAnswers::Start()
{
    Stop();
    m_timer = m_clock.Start(TimeBetweenLooks, [this] { Look(); });
}

void CDeviceAnswers::Stop() { m_clock.Stop(std::exchange(m_timer, 0)); }

void CDeviceAnswers::OnAnswer()
{
    m_hasAnswered = true;
    m_lastAnswer = m_clock.GetLocalTime();
    SetStale(false);
}

void CDeviceAnswers::Look()
{
    const bool wasAsked = std::exchange(m_hasAsked, false);
    if (std::exchange(m_hasAnswered, false)) {
        m_unanswered = 0;
        return; // whoever has asked goes on
    }
    if (!ask()) {
        m_unanswered = 0;
        return;
    }
    m_hasAsked = true;
    if (wasAsked && ++m_unanswered >= MostUnanswered)
        SetStale(true);
}

void CDeviceAnswers::SetStale(bool isStale)
{
    if (std::exchange(m_isStale, isStale) != isStale)
        onChange();
}
