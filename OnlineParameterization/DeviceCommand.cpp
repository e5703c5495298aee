#include "OnlineParameterization/DeviceCommand.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"

namespace {

enum ERecord : std::uint32_t { Request = 199, Status = 200, Response = 201, Argument = 202, Completion = 203 };

constexpr auto LongestWait = std::chrono::seconds(30); // for the bus to answer or to fail

std::uint32_t ToNumber(const QString& value) { return value.toUInt(); } // 0 when it is not known

}

void CDeviceCommand::Stop()
{
    m_waiting.clear();
    m_wantsFailureMode = false;
    m_clock.Stop(std::exchange(m_timeout, 0));
}

bool CDeviceCommand::Send(std::uint32_t command, double argument)
{
    if (!m_device.IsEditAllowed())
        return false;
    Push({ command, argument });
    return true;
}

void CDeviceCommand::AskFailureMode()
{
    if (!IsFree())
        return;
    // The end of what runs is for the page that has begun it.
    m_wantsFailureMode = !m_answer || m_answer->status != EStatus::InProgress;
    RequestAnswer();
}

// What runs in the device may have been begun by an earlier user interface.
void CDeviceCommand::AskFailureModeNow()
{
    if (!std::exchange(m_wantsFailureMode, false) || !IsFree())
        return;
    if (EStatus(ToNumber(m_device.GetValue(Status))) != EStatus::InProgress)
        Push({ AskFailureModeCommand });
}

void CDeviceCommand::ForgetAnswer(std::uint32_t command)
{
    if (m_answered == command)
        m_answer.reset();
}

void CDeviceCommand::Push(const SCommand& command)
{
    ForgetAnswer(command.command);
    m_waiting.push_back(command);
    SendNext();
}

void CDeviceCommand::SendNext()
{
    if (m_isSending || m_waiting.empty())
        return;
    const SCommand next = m_waiting.front();
    m_waiting.pop_front();
    ForgetAnswer(next.command);
    m_isLost = false;
    m_isSending = true;
    m_state.m_lastCommand = next.command;
    m_state.m_commandState = m_state.m_commandResult = 0;
    m_timeout = m_clock.Start(LongestWait, [this] { EndSending(false); }); // its answer may still come
    const auto enter = [this](std::uint32_t parameter, const QString& value) {
        const QString refusal = m_device.Enter(parameter, value);
        if (!refusal.isEmpty())
            throw CBaseException(HERE, ToBstr(refusal), {});
    };
    const bool isRequested = LogFailureOf(u"A command could not be given to the device.", HERE, [&] {
        // A command never goes out with the argument of another one.
        enter(Argument, QString::number(next.argument, 'g', 9));
        // Entered values stay until the record has gone out: a clear status is then no answer from before.
        for (const std::uint32_t answer : { Status, Response, Completion })
            m_device.Enter(answer, QStringLiteral("0"));
        enter(Request, QString::number(next.command));
        m_device.RequestWrite(Request);
        m_device.RequestUrgentRead(Request); // after the write
    });
    if (!isRequested)
        EndSending(true);
}

void CDeviceCommand::EndSending(bool isLost)
{
    m_clock.Stop(std::exchange(m_timeout, 0));
    m_isSending = false;
    m_isLost = isLost;
    SendNext();
}

void CDeviceCommand::RequestAnswer() const { m_device.RequestRead(Request); }

bool CDeviceCommand::IsAnswer(std::int32_t kind, const _bstr_t& data)
{
    return kind == ControlUpdate::ParameterReceived && data == CConversions::ToString(std::uint32_t { Completion });
}

std::optional<CDeviceCommand::SAnswer> CDeviceCommand::GetAnswer(std::uint32_t command) const
{
    return m_answered == command ? m_answer : std::nullopt;
}

void CDeviceCommand::OnUpdateUI(std::int32_t kind, const _bstr_t& data)
{
    if (IsAnswer(kind, data)) {
        ReadAnswer();
        AskFailureModeNow();
    } else if (kind == ControlUpdate::ParameterWriteFailed && !GetAnswer(m_state.m_lastCommand)
        && data == CConversions::ToString(std::uint32_t { Request })) {
        EndSending(true);
    }
}

void CDeviceCommand::ReadAnswer()
{
    const SAnswer answer { EStatus(ToNumber(m_device.GetValue(Status))), ToNumber(m_device.GetValue(Response)),
        m_device.GetValue(Argument).toDouble(), ToNumber(m_device.GetValue(Completion)) };
    // What was not sent has no answer, even if the device remembers one to an earlier command of the same number.
    if (m_isLost || ToNumber(m_device.GetValue(Request)) != m_state.m_lastCommand || answer.status == EStatus::Clear)
        return;
    m_answered = m_state.m_lastCommand;
    m_answer = answer;
    m_state.m_commandState = std::uint32_t(answer.status);
    m_state.m_commandResult = answer.response;
    if (m_answered == AskFailureModeCommand && answer.status != EStatus::InProgress)
        m_state.m_headerIndicatorShown = answer.argument == 1;
    if (m_isSending)
        EndSending(false);
}
