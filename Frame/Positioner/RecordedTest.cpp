#include "Frame/Positioner/RecordedTest.h"

#include <algorithm>
#include <cmath>

namespace {

// The settings of a test, in percent and seconds.
class CSettings {
public:
    CSettings(const CDeviceMemory& memory, std::uint8_t record)
        : m_memory(memory)
        , m_record(record)
    {
    }
    double GetPercent(std::size_t offset) const { return Get<std::int16_t>(offset) / 10.0; }
    double GetSeconds(std::size_t offset) const { return Get<std::uint16_t>(offset) / 1000.0; }
    template <class Number> Number Get(std::size_t offset) const
    {
        return m_memory.Get<Number>({ EDeviceBlock::Positioner, m_record, offset });
    }

private:
    const CDeviceMemory& m_memory;
    const std::uint8_t m_record;
};

// Goes on from the last point.
void Add(SetpointProfile& profile, double duration, double position)
{
    profile.push_back({ (profile.empty() ? 0 : profile.back().time) + duration, position });
}

double GetSetpoint(const SetpointProfile& profile, double time)
{
    const auto next = std::ranges::find_if(profile, [=](const SSetpoint& point) { return point.time > time; });
    if (next == profile.end())
        return profile.back().position;
    if (next == profile.begin())
        return next->position;
    const SSetpoint& last = *std::prev(next);
    return last.position + (next->position - last.position) * (time - last.time) / (next->time - last.time);
}

}

SetpointProfile GetStepProfile(const CDeviceMemory& memory)
{
    const CSettings settings(memory, 161);
    const double start = settings.GetPercent(10);
    const double amplitude = settings.GetPercent(12);
    const double length = settings.GetSeconds(14);
    SetpointProfile profile { { 0, start } };
    for (int wave = 0; wave < settings.Get<std::int8_t>(18); ++wave) {
        const double step = (wave % 2 == 0 ? 1 : -1) * (wave / 2 + 1) * amplitude;
        Add(profile, 0, start + step);
        Add(profile, length, start + step);
        Add(profile, 0, start);
        Add(profile, length, start);
    }
    return profile;
}

SetpointProfile GetRampProfile(const CDeviceMemory& memory, bool isRoundTrip)
{
    const CSettings settings(memory, 162);
    const double start = settings.GetPercent(1);
    const double pause = settings.GetSeconds(13);
    const double ramp = settings.GetSeconds(3) / (isRoundTrip ? 4 : 2);
    std::vector<double> stops { settings.GetPercent(5) };
    if (isRoundTrip)
        stops.insert(stops.end(), { start, settings.GetPercent(7) });
    stops.push_back(settings.GetPercent(9));
    SetpointProfile profile { { 0, start } };
    for (const double stop : stops) {
        Add(profile, ramp, stop);
        Add(profile, pause, stop);
    }
    return profile;
}

SetpointProfile GetStrokeProfile(const CDeviceMemory& memory)
{
    const CSettings settings(memory, 163);
    const bool isRamp = settings.Get<std::uint8_t>(1) != 0;
    const double start = memory.Get<float>({ EDeviceBlock::Output, 12 });
    const double end = start + settings.GetPercent(2);
    const double pause = settings.GetSeconds(8);
    const double wait = isRamp || pause == 0 ? settings.GetSeconds(6) : pause;
    SetpointProfile profile { { 0, start } };
    Add(profile, isRamp ? wait / 2 : 0, end);
    Add(profile, isRamp ? pause : wait, end);
    Add(profile, isRamp ? wait / 2 : 0, start);
    Add(profile, wait, start);
    return profile;
}

std::vector<std::int16_t> RecordPositions(const SetpointProfile& profile)
{
    constexpr double Interval = 0.1;
    constexpr double Lag = 0.5;
    std::vector<std::int16_t> positions;
    double position = profile.front().position;
    for (double time = 0; time < profile.back().time; time += Interval) {
        position += (GetSetpoint(profile, time) - position) * (1 - std::exp(-Interval / Lag));
        positions.push_back(static_cast<std::int16_t>(std::lround(100 * std::clamp(position, -20.0, 120.0))));
    }
    return positions;
}
