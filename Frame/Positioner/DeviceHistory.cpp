#include "Frame/Positioner/DeviceHistory.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

using enum EDeviceEvent;

CDeviceHistory::CDeviceHistory()
    : m_events { { Reset, 0 }, { TimeSet, 0 }, { ModeChanged, 2 }, { CalibrationStarted, 0 },
        { CalibrationFinished, 0 }, { ModeChanged, 0 }, { AlarmOn, 39 }, { AlarmOff, 39 }, { TestStarted, 0 },
        { TestFinished, 0 }, { TemperatureEvent, 0 }, { SelfTestStarted, 0 }, { SelfTestEnded, 0 }, { ModeChanged, 1 },
        { ModeChanged, 0 } }
    , m_times { 12, 18, 25, 40, 61, 88, 120, 142, 140, 118, 90, 60, 38, 24, 15, 9 }
{
}

void CDeviceHistory::AddEvent(EDeviceEvent event, std::uint8_t argument)
{
    constexpr std::size_t Capacity = 250;
    if (m_events.size() == Capacity)
        m_events.erase(m_events.begin());
    m_events.push_back({ event, argument });
}

void CDeviceHistory::AddTravel(double position, double deviation, double time)
{
    const auto part = static_cast<std::size_t>(position / 100 * static_cast<double>(m_times.size()));
    m_times[std::min(part, m_times.size() - 1)] += time;
    m_time += time;
    m_positionSum += position * time;
    m_deviationSum += std::abs(deviation) * time;
}

std::vector<std::int16_t> CDeviceHistory::GetEvents() const
{
    std::vector<std::int16_t> words;
    for (const auto& [event, argument] : m_events)
        words.insert(words.end(), { static_cast<std::int16_t>(argument << 8 | static_cast<int>(event)), 0, 0, 0, 0 });
    return words;
}

std::vector<std::int16_t> CDeviceHistory::GetHistogram() const
{
    const double total = std::accumulate(m_times.begin(), m_times.end(), 0.0);
    std::vector<std::int16_t> words;
    for (const double time : m_times)
        words.push_back(static_cast<std::int16_t>(std::lround(1000 * time / total)));
    return words;
}

std::vector<std::int16_t> CDeviceHistory::GetTrend(std::size_t variable, std::size_t span) const
{
    constexpr std::size_t Lengths[] = { 24, 31, 12, 25 };
    constexpr double Means[] = { 50, 0.5, 12 };
    std::vector<std::int16_t> words(Lengths[span]);
    for (std::size_t i = 0; i < words.size(); ++i) {
        const double wave = std::sin(2 * std::numbers::pi * static_cast<double>(i) / static_cast<double>(words.size()));
        words[i] = static_cast<std::int16_t>(100 * Means[variable] * (1 + 0.4 * wave));
    }
    const double sums[] = { m_positionSum, m_deviationSum };
    if (variable < std::size(sums) && m_time > 0)
        words.back() = static_cast<std::int16_t>(std::lround(100 * sums[variable] / m_time));
    return words;
}
