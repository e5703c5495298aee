#pragma once

#include "UIFramework/Control/Clock.h"

#include <cstdint>
#include <functional>
#include <map>
#include <optional>

// How old the values are that the pages show: notes what the device is asked for and what it tells, and asks it when
// nobody else does. The edit model owns it and tells it what the DTM says; CDeviceAccess tells it what is asked. Pages
// name the parameters behind their fields (CPageFields::SetSource) and need do no more. On the window thread.
class CDeviceAnswers {
public:
    explicit CDeviceAnswers(CClock& clock)
        : m_clock(clock)
    {
    }
    ~CDeviceAnswers() { Stop(); }
    CDeviceAnswers(const CDeviceAnswers&) = delete;
    CDeviceAnswers& operator=(const CDeviceAnswers&) = delete;

    // All that is shown is old: there is no connection, the device leaves questions without an answer, or nobody has
    // asked for a while. True until its next answer.
    bool IsStale() const { return m_state != EState::Answering; }
    // And the device is to blame.
    bool IsSilent() const { return m_state == EState::Silent; }
    // What is shown of this parameter, whatever becomes of the others; 0 stands for all together.
    bool IsOld(std::uint32_t parameter) const;
    // The device was asked for it, and has not told it in time.
    bool IsOverdue(std::uint32_t parameter) const;

    // Another number each time that the connection was lost, as also happens when the device is switched off.
    std::uint32_t GetLossCount() const { return m_lossCount; }
    QDateTime GetLastAnswer() const { return m_lastAnswer; } // null: none since the control was opened

    std::function<void()> onChange = [] {}; // of IsStale or IsSilent
    std::function<void()> onAge = [] {}; // a value may be old by now, or is up to date again
    enum class EQuestion {
        Impossible, // nobody can expect an answer
        Asked,
        Delayed // something else has the device
    };
    std::function<EQuestion()> ask; // the device, for any value

    void Start();
    void Stop();
    void OnQuestion(std::uint32_t parameter);
    void OnAnswer(std::uint32_t parameter);
    // A page comes into sight: what it knows from long ago is old until the device tells it again.
    void OnPageShown();
    // Of the connection, or of an answer that was waited for long enough.
    void OnLoss();

private:
    enum class EState { Answering, Unheard, Silent };
    struct SValue {
        std::optional<CClock::Duration> answer; // the latest
        std::optional<CClock::Duration> question; // the first one since then
    };

    void Look();
    void SetState(EState state);
    bool IsPast(const std::optional<CClock::Duration>& time) const;

    CClock& m_clock;
    CClock::TimerId m_timer = 0;
    std::map<std::uint32_t, SValue> m_values; // by their parameters
    QDateTime m_lastAnswer;
    bool m_hasAnswered = false; // since the last look
    bool m_hasAsked = false;
    int m_unanswered = 0;
    std::uint32_t m_lossCount = 0;
    EState m_state = EState::Silent;
};
