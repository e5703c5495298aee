/*
 * Builds setpoint profiles from settings in the device memory, and records and judges how the
 * valve followed one. A profile function makes the points and the constructor takes them; the
 * owner then reads GetSetpoint, moves the valve and reports back with Advance, until IsOver.
 * Recording starts at time 0, one sample for each Interval, so a sample's index tells its time.
 * The evaluations rest on that: they turn profile times into indexes and compare the samples there
 * with the target.
 */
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
    // Percentages are signed tenths and times unsigned thousandths: 125 reads as 12.5 percent or
    // as 0.125 seconds.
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
    // A duration of 0 puts two points at the same time, which makes the setpoint jump.
    profile.push_back({ (profile.empty() ? 0 : profile.back().time) + duration, position });
}

constexpr double Interval = 0.1; // of the recorded positions

// Rounds, because a quotient such as 0.3 / 0.1 lies just below 3 and would be cut to 2.
std::size_t ToSample(double time) { return static_cast<std::size_t>(std::lround(time / Interval)); }
std::int16_t ToHundredths(double value) { return static_cast<std::int16_t>(std::lround(100 * value)); }

}

SetpointProfile GetStepProfile(const CDeviceMemory& memory)
{
    const CSettings settings(memory, 161);
    const double start = settings.GetPercent(10);
    const double amplitude = settings.GetPercent(12);
    const double length = settings.GetSeconds(14);
    // The time before 0 holds the start position; Advance records nothing of it.
    SetpointProfile profile { { -settings.GetSeconds(16), start }, { 0, start } };
    for (int wave = 0; wave < settings.Get<std::int8_t>(18); ++wave) {
        // The waves alternate in direction and grow after each pair: an amplitude of 5 gives +5,
        // -5, +10, -10.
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
    // The ramp time is shared equally among the stops below, four or two, however far apart they
    // are.
    const double ramp = settings.GetSeconds(3) / (isRoundTrip ? 4 : 2);
    std::vector<double> stops { settings.GetPercent(5) };
    if (isRoundTrip)
        stops.insert(stops.end(), { start, settings.GetPercent(7) });
    stops.push_back(settings.GetPercent(9));
    SetpointProfile profile { { -settings.GetSeconds(11), start }, { 0, start } };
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
    // A ramp with 10 seconds at offset 6 and a pause of 2 has its points at 0, 5, 7, 12 and 22
    // seconds. A step with the same settings waits for the pause instead: 0, 0, 2, 2 and 4.
    const double wait = isRamp || pause == 0 ? settings.GetSeconds(6) : pause;
    SetpointProfile profile { { 0, start } };
    Add(profile, isRamp ? wait / 2 : 0, end);
    Add(profile, isRamp ? pause : wait, end);
    Add(profile, isRamp ? wait / 2 : 0, start);
    Add(profile, wait, start);
    return profile;
}

// The profile needs at least one point. The time is read from the member, which is declared first
// and so already filled.
CRecordedTest::CRecordedTest(SetpointProfile profile)
    : m_profile(std::move(profile))
    , m_time(m_profile.front().time)
{
}

double CRecordedTest::GetSetpoint() const
{
    // Strictly later, so that at a jump the second of the two points counts, and the division
    // below has a time difference above 0.
    const auto next = std::ranges::find_if(m_profile, [this](const SSetpoint& point) { return point.time > m_time; });
    if (next == m_profile.end())
        return m_profile.back().position;
    if (next == m_profile.begin())
        return next->position;
    const SSetpoint& last = *std::prev(next);
    return last.position + (next->position - last.position) * (m_time - last.time) / (next->time - last.time);
}

void CRecordedTest::Advance(double time, double position)
{
    m_time += time;
    // A long step fills every sample it has passed with the same position: the first one to reach
    // 0.25 seconds records three, for 0, 0.1 and 0.2.
    while (m_time >= static_cast<double>(m_positions.size()) * Interval)
        m_positions.push_back(static_cast<std::int16_t>(std::lround(100 * position)));
}

std::vector<std::int16_t> CRecordedTest::GetStepVectors() const
{
    std::vector<std::int16_t> words;
    // A step is a point at the time of its predecessor but at another position, and lasts until
    // the next point. Both neighbours are needed, so the first and last points are left out. Each
    // wave of the step profile gives two steps, there and back.
    for (std::size_t i = 1; i + 1 < m_profile.size(); ++i) {
        const auto& [time, position] = m_profile[i];
        if (time != m_profile[i - 1].time || position == m_profile[i - 1].position)
            continue;
        const Vector vector = Evaluate(ToSample(time), ToSample(m_profile[i + 1].time), position);
        words.insert(words.end(), vector.begin(), vector.end());
    }
    return words;
}

std::int16_t CRecordedTest::GetT63() const
{
    // The first point away from the start position is the target, and the whole recording so far
    // is measured against it.
    const auto target = std::ranges::find_if(
        m_profile, [this](const auto& point) { return point.position != m_profile[0].position; });
    return target == m_profile.end() ? std::int16_t { 0 } : Evaluate(0, m_positions.size(), target->position)[1];
}

CRecordedTest::Vector CRecordedTest::Evaluate(std::size_t begin, std::size_t end, double target) const
{
    // A test that is not over has fewer samples than its profile asks for. A start that equals the
    // target, as recorded, gives zeros, since the progress would divide by their difference.
    end = std::min(end, m_positions.size());
    if (begin >= end || m_positions[begin] == std::lround(100 * target))
        return {};
    const double start = m_positions[begin] / 100.0;
    // Runs from 0 at the start to 1 at the target in either direction: on the way from 50 to 40, a
    // position of 45 is 0.5.
    const auto getProgress
        = [&](std::size_t sample) { return (m_positions[sample] / 100.0 - start) / (target - start); };
    const auto getTimeTo = [&](double progress) {
        // Progress that is not reached gives the length of the whole span.
        std::size_t sample = begin;
        while (sample < end && getProgress(sample) < progress)
            ++sample;
        return ToHundredths(Interval * static_cast<double>(sample - begin));
    };
    // Starting from 1 makes the overshoot 0 when the valve stays short of the target; a farthest
    // progress of 1.08 becomes 800, which is 8 percent of the step.
    double farthest = 1;
    std::size_t settled = begin;
    for (std::size_t sample = begin; sample < end; ++sample) {
        constexpr double Tolerance = 0.05;
        farthest = std::max(farthest, getProgress(sample));
        // Ends up just behind the last sample outside the tolerance, so a valve that comes back
        // out of it has not settled before.
        if (std::abs(getProgress(sample) - 1) > Tolerance)
            settled = sample + 1;
    }
    constexpr double Beginning = 0.02;
    return { getTimeTo(Beginning), getTimeTo(0.63), getTimeTo(0.86), ToHundredths(100 * (farthest - 1)),
        ToHundredths(Interval * static_cast<double>(settled - begin)) };
}
