#pragma once

#include "Frame/Positioner/DeviceMemory.h"

// The way that a diagnostic test takes the setpoint: it goes straight from one point to the next.
struct SSetpoint {
    double time = 0; // in seconds
    double position = 0; // in percent
};
using SetpointProfile = std::vector<SSetpoint>;

// By the settings in the device.
SetpointProfile GetStepProfile(const CDeviceMemory& memory);
SetpointProfile GetRampProfile(const CDeviceMemory& memory, bool isRoundTrip);
SetpointProfile GetStrokeProfile(const CDeviceMemory& memory);

// How a valve follows it: hundredths of a percent each tenth of a second.
std::vector<std::int16_t> RecordPositions(const SetpointProfile& profile);
