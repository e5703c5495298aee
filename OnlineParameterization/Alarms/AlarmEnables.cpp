/*
 * Reads the enable bits as six frames of 16, one command each, and writes them back as three
 * parameters of 32 bits. Each finished reply stores its bits and asks for the next frame, until
 * the last one leads to onRead. After a silence only the frame that got no answer is asked for
 * again, so the earlier ones are kept.
 */
#include "OnlineParameterization/Alarms/AlarmEnables.h"

#include "DTM/Foundation/TimeLimits.h"

using namespace std::chrono_literals;

namespace {

constexpr std::uint32_t BitsOfFrame = 16;
constexpr std::uint32_t BitsOfWord = 32;
constexpr auto UntilNextAttempt = TimeLimit::Telegram + 2s; // what was asked last has failed by then

}

CAlarmEnables::CAlarmEnables(CDeviceView& page)
    : CPagePart(page)
    , m_caller(page.GetContext().command, [this](const auto& reply) { OnReply(reply); })
    , m_pause(page)
    , m_silence(page)
{
}

void CAlarmEnables::Stop()
{
    m_pause.Stop();
    m_silence.Stop();
    m_caller.Drop();
}

void CAlarmEnables::Read()
{
    Stop();
    m_enables.reset();
    m_frame = 0;
    Ask();
}

void CAlarmEnables::Ask()
{
    m_silence.CallOnce(TimeLimit::Silence, [this] {
        Stop();
        m_pause.CallOnce(UntilNextAttempt, [this] { Ask(); });
        onSilence();
    });
    m_caller.Send(DeviceCommand::AskFirstAlarmEnables + m_frame);
}

void CAlarmEnables::OnReply(const CDeviceCommand::SReply& reply)
{
    if (!m_silence.IsRunning())
        return;
    // The silence timer is not started anew here, so a device that never finishes still ends in
    // onSilence.
    if (!reply.IsFinished())
        return m_pause.CallOnce(500ms, [this] { m_caller.Send(DeviceCommand::AskFirstAlarmEnables + m_frame); });
    for (std::uint32_t bit = 0; bit < BitsOfFrame; ++bit)
        m_enables.set(m_frame * BitsOfFrame + bit, (reply.completion >> bit & 1) != 0);
    if (++m_frame < Count / BitsOfFrame)
        return Ask();
    m_silence.Stop();
    onRead(m_enables);
}

CAlarmEnables::SOutcome CAlarmEnables::Write(const Bits& before, const Bits& enables) const
{
    SOutcome outcome;
    const Bits wordMask(0xFFFFFFFF);
    for (std::uint32_t word = 0; word < WordCount; ++word) {
        // Word 1 holds bits 32 to 63. The mask keeps the value within 32 bits, else to_ulong could
        // throw.
        const Bits value = enables >> word * BitsOfWord & wordMask;
        if (value == (before >> word * BitsOfWord & wordMask))
            continue;
        const QString refusal = GetContext().device.Write(FirstWord + word, QString::number(value.to_ulong()));
        ++(refusal.isEmpty() ? outcome.accepted : outcome.refused);
    }
    return outcome;
}
