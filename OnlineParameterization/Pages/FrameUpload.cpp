#include "OnlineParameterization/Pages/FrameUpload.h"

#include "DTM/Foundation/TimeLimits.h"
#include "DTMSpecific/Parameters/ParameterIds.h"

#include <stdexcept>

using namespace ParameterId;

namespace {

constexpr int MostAttempts = 3;
constexpr std::size_t MostLost = 3; // in a row: the device has nothing more to say
constexpr auto LongestCommand = TimeLimit::Write + 3 * TimeLimit::Silence; // behind another one

}

CFrameUpload::CFrameUpload(CDeviceView& page, const STiming& timing)
    : CPagePart(page)
    , m_device(page.GetContext().device)
    , m_command(page.GetContext().command)
    , m_caller(m_command, [this](const auto& reply) { OnReply(reply); })
    , m_timer(page)
    , m_timing(timing)
{
}

bool CFrameUpload::Start(const SRequest& request)
{
    // An order would be withdrawn when it is late, kept from observers and noted as a change.
    if (!DeviceCommand::IsQuestion(request.command))
        throw std::logic_error("not a question: command " + std::to_string(request.command));
    Stop();
    if (!m_device.IsReady())
        return false;
    m_request = request;
    m_frame = 0;
    m_attempt = 1;
    m_lost.clear();
    m_reservation.emplace(m_command);
    Request();
    return true;
}

void CFrameUpload::Stop()
{
    m_timer.Stop();
    m_caller.Drop();
    m_isReading = false;
    m_reservation.reset();
}

void CFrameUpload::Request()
{
    m_caller.Drop();
    m_timer.CallOnce(LongestCommand, [this] { TryAgain(); });
    m_caller.Send(m_request.command, m_frame);
}

// What is there before the device has the command, is of another one.
void CFrameUpload::OnReply(const CDeviceCommand::SReply& reply)
{
    if (m_isReading || !IsRunning())
        return;
    if (reply.outcome == CDeviceCommand::EOutcome::Refused)
        TryAgain();
    else
        m_timer.CallOnce(m_timing.untilFrame, [this] { Read(); });
}

void CFrameUpload::Read()
{
    m_received.reset();
    m_isReading = true;
    m_timer.CallOnce(TimeLimit::Silence, [this] { TryAgain(); });
    for (std::uint32_t word = 0; word < WordCount; ++word)
        m_device.RequestRead(TestResults0 + word);
}

void CFrameUpload::OnParameter(std::uint32_t parameter)
{
    if (!m_isReading || parameter < TestResults0 || parameter >= TestResults0 + WordCount)
        return;
    const std::size_t word = parameter - TestResults0;
    if (m_received.test(word))
        return;
    m_received.set(word);
    if (m_received.all())
        TakeFrame();
    else
        m_timer.CallOnce(TimeLimit::Silence, [this] { TryAgain(); });
}

void CFrameUpload::TakeFrame()
{
    m_isReading = false;
    const auto getWord
        = [this](std::uint32_t word) { return std::uint16_t(m_device.GetValue(TestResults0 + word).toInt()); };
    // The first word tells which command and frame this is, the second one whether there are more, and how much is
    // here.
    const std::uint16_t origin = getWord(0);
    const std::uint32_t command = origin & 0xFF;
    const bool isOfCommand = command == m_request.command || (command == 0 && m_request.mayBeNameless);
    if (!isOfCommand || (m_request.hasIndex && origin >> 8 != m_frame))
        return TryAgain();
    const std::uint16_t extent = getWord(1);
    SFrame frame { .number = m_frame, .byteCount = std::uint8_t(extent >> 8) };
    for (std::uint32_t word = 2; word < WordCount; ++word)
        frame.data.push_back(std::int16_t(getWord(word)));
    GoOn(frame, (extent & 0xFF) != 0);
}

void CFrameUpload::TryAgain()
{
    m_isReading = false;
    if (m_attempt < MostAttempts) {
        ++m_attempt;
        return m_timer.CallOnce(m_timing.untilNext, [this] { Request(); });
    }
    m_lost.push_back(m_frame);
    // Another frame does not tell whether there are more.
    const bool isSilent = m_lost.size() >= MostLost && m_lost[m_lost.size() - MostLost] == m_frame + 1 - int(MostLost);
    if (isSilent) {
        while (!m_request.endsWithDevice && m_lost.back() + 1 < m_request.frameCount)
            m_lost.push_back(m_lost.back() + 1);
        m_request.frameCount = m_frame + 1;
    }
    GoOn({ .number = m_frame }, true);
}

void CFrameUpload::GoOn(const SFrame& frame, bool hasMore)
{
    m_attempt = 1;
    ++m_frame;
    const bool isLast = m_frame >= m_request.frameCount || (m_request.endsWithDevice && !hasMore);
    if (isLast)
        Stop();
    else
        m_timer.CallOnce(m_timing.untilNext, [this] { Request(); });
    if (onFrame)
        onFrame(frame);
    if (isLast && onEnd)
        onEnd();
}
