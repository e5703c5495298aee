/*
 * Judges from the times of questions and answers whether single values are old and whether the
 * device still answers at all. OnQuestion and OnAnswer keep a pair of times for each parameter,
 * and a timer calls Look, which asks a question of its own when nothing has come since the last
 * look. State changes go out through onChange, ageing through onAge, and both must be set before
 * they are needed.
 */
#include "OnlineParameterization/DeviceAnswers.h"

#include "DTM/Foundation/TimeLimits.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int MostUnanswered = 2;
// So many of them outlast a telegram that the bus has lost and the next one.
constexpr auto TimeBetweenLooks = (TimeLimit::Telegram + std::chrono::seconds(1)) / MostUnanswered;
// A value may have to wait for such a telegram, and for the other values of its page.
constexpr auto LongestWait = TimeLimit::Telegram + std::chrono::seconds(3);

}

void CDeviceAnswers::Start()
{
    Stop();
    m_timer = m_clock.Start(TimeBetweenLooks, [this] {
        Look();
        onAge();
    });
}

void CDeviceAnswers::Stop() { m_clock.Stop(std::exchange(m_timer, 0)); }

bool CDeviceAnswers::IsPast(const std::optional<CClock::Duration>& time) const
{
    return time && m_clock.GetElapsed() - *time > LongestWait;
}

bool CDeviceAnswers::IsOld(std::uint32_t parameter) const
{
    // Parameter 0 stands for no particular value, so just the state of the device counts.
    if (IsStale() || parameter == 0)
        return IsStale();
    const auto value = m_values.find(parameter);
    // An answer does not age by itself here: it takes a later question that has waited too long.
    return value == m_values.end() || !value->second.answer || IsPast(value->second.question);
}

bool CDeviceAnswers::IsOverdue(std::uint32_t parameter) const
{
    const auto value = m_values.find(parameter);
    return value != m_values.end() && IsPast(value->second.question);
}

void CDeviceAnswers::OnQuestion(std::uint32_t parameter)
{
    auto& question = m_values[parameter].question;
    // Keeps the time of the first open question. Otherwise asking again and again would put off
    // the moment at which the value is overdue.
    question = question.value_or(m_clock.GetElapsed());
}

void CDeviceAnswers::OnAnswer(std::uint32_t parameter)
{
    m_hasAnswered = true;
    m_lastAnswer = m_clock.GetLocalTime();
    // Has to come before the two steps below, as both change what IsOld returns.
    const bool wasOld = IsOld(parameter);
    m_values[parameter] = { .answer = m_clock.GetElapsed(), .question = {} };
    SetState(EState::Answering);
    if (wasOld)
        onAge();
}

void CDeviceAnswers::OnPageShown()
{
    // Drops values that were never answered or whose answer is too old, so that the new page does
    // not take them for current.
    std::erase_if(m_values, [this](const auto& value) { return !value.second.answer || IsPast(value.second.answer); });
    for (auto& [parameter, value] : m_values)
        value.question.reset(); // the page asks anew
    if (m_values.empty() && !IsStale())
        SetState(EState::Unheard);
    onAge();
}

void CDeviceAnswers::OnLoss()
{
    ++m_lossCount;
    m_values.clear();
    SetState(EState::Silent);
}

void CDeviceAnswers::Look()
{
    const bool wasAsked = std::exchange(m_hasAsked, false);
    if (std::exchange(m_hasAnswered, false)) {
        m_unanswered = 0;
        return; // whoever has asked goes on
    }
    const EQuestion question = ask();
    if (question == EQuestion::Impossible) {
        m_unanswered = 0;
        return;
    }
    m_hasAsked = true;
    // With no answers at all, the first look just asks, the second counts 1, and the third counts
    // 2 and changes the state. An answer in between starts this over.
    if (!wasAsked || ++m_unanswered < MostUnanswered)
        return;
    const bool isDelayed = question == EQuestion::Delayed;
    SetState(isDelayed ? EState::Unheard : EState::Silent);
    if (isDelayed)
        m_unanswered = 0; // it gets its time once it can answer
}

void CDeviceAnswers::SetState(EState state)
{
    // The new state is stored before onChange runs, so a handler that asks for it gets the new
    // one.
    if (std::exchange(m_state, state) != state)
        onChange();
}
