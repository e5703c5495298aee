#pragma once

#include "Frame/Positioner/DeviceMemory.h"

#include <array>
#include <vector>

// The way that a diagnostic test takes the setpoint: it goes straight from one point to the next.
struct SSetpoint {
    double time = 0; // in seconds; before 0 the valve only gets ready
    double position = 0; // in percent
};
using SetpointProfile = std::vector<SSetpoint>;

// By the settings in the device.
SetpointProfile GetStepProfile(const CDeviceMemory& memory);
SetpointProfile GetRampProfile(const CDeviceMemory& memory, bool isRoundTrip);
SetpointProfile GetStrokeProfile(const CDeviceMemory& memory);

// A diagnostic test that leads the valve along a profile and records where it really was.
class CRecordedTest {
public:
    CRecordedTest() = default;
    explicit CRecordedTest(SetpointProfile profile);

    double GetSetpoint() const;
    bool IsOver() const { return m_profile.empty() || m_time >= m_profile.back().time; }
    // The valve has moved for so many seconds.
    void Advance(double time, double position);

    // Hundredths of a percent each tenth of a second.
    const std::vector<std::int16_t>& GetPositions() const { return m_positions; }
    // Five words for each step, in hundredths.
    std::vector<std::int16_t> GetStepVectors() const;
    // Of the first movement, in hundredths of a second.
    std::int16_t GetT63() const;

private:
    // Dead time, T63, T86, overshoot and settling time.
    using Vector = std::array<std::int16_t, 5>;
    // Of the samples from one to the other, on the way to the target.
    Vector Evaluate(std::size_t begin, std::size_t end, double target) const;

    SetpointProfile m_profile;
    double m_time = 0;
    std::vector<std::int16_t> m_positions;
};
