#include "OnlineParameterization/Pages/FrameUpload.h"

#include <utility>

namespace {

constexpr std::uint32_t FirstWord = 262; // the parameter
constexpr int MostAttempts = 3;
constexpr auto LongestBusSilence = std::chrono::seconds(10);

}

bool CFrameUpload::Start(std::uint32_t command, int frameCount, bool endsWithDevice)
{
    Stop();
    if (!m_device.IsEditAllowed())
        return false;
    m_reservation.emplace(m_command);
    m_request = command;
    m_frameCount = frameCount;
    m_endsWithDevice = endsWithDevice;
    m_frame = 0;
    m_attempt = 1;
    Request();
    return true;
}

void CFrameUpload::Stop()
{
    m_clock.Stop(std::exchange(m_timer, 0));
    m_isReading = false;
    m_reservation.reset();
}

void CFrameUpload::After(std::chrono::milliseconds time, void (CFrameUpload::*step)())
{
    m_clock.Stop(m_timer);
    m_timer = m_clock.Start(time, [this, step] {
        m_clock.Stop(std::exchange(m_timer, 0));
        (this->*step)();
    });
}

void CFrameUpload::Request()
{
    m_command.Send(m_request, m_frame);
    After(m_timing.untilFrame, &CFrameUpload::Read);
}

void CFrameUpload::Read()
{
    m_received.reset();
    m_isReading = true;
    After(LongestBusSilence, &CFrameUpload::TryAgain);
    for (std::uint32_t word = 0; word < WordCount; ++word)
        m_device.RequestRead(FirstWord + word);
}

void CFrameUpload::OnParameter(std::uint32_t parameter)
{
    if (!m_isReading || parameter < FirstWord || parameter >= FirstWord + WordCount)
        return;
    m_received.set(parameter - FirstWord);
    if (m_received.all())
        TakeFrame();
}

void CFrameUpload::TakeFrame()
{
    m_isReading = false;
    const auto getWord = [this](std::uint32_t word) { return m_device.GetValue(FirstWord + word).toInt(); };
    // The first word tells which command and frame this is, the second one whether there are more.
    const auto origin = std::uint16_t(getWord(0));
    if ((origin & 0xFF) != m_request || origin >> 8 != m_frame)
        return TryAgain();
    std::vector<std::int16_t> data;
    for (std::uint32_t word = 2; word < WordCount; ++word)
        data.push_back(std::int16_t(getWord(word)));
    GoOn(data, std::int8_t(getWord(1)) > 0);
}

void CFrameUpload::TryAgain()
{
    m_isReading = false;
    if (m_attempt < MostAttempts) {
        ++m_attempt;
        return After(m_timing.untilNext, &CFrameUpload::Request);
    }
    m_attempt = 1;
    GoOn({}, true); // another frame does not tell whether there are more
}

void CFrameUpload::GoOn(const std::vector<std::int16_t>& data, bool hasMore)
{
    const int number = m_frame++;
    const bool isLast = m_frame >= m_frameCount || (m_endsWithDevice && !hasMore);
    if (isLast)
        Stop();
    else
        After(m_timing.untilNext, &CFrameUpload::Request);
    if (onFrame)
        onFrame(number, data);
    if (isLast && onEnd)
        onEnd();
}
