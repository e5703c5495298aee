#pragma once

#include "Frame/Positioner/DeviceMemory.h"

#include <span>

struct SDeviceAlarm {
    std::uint8_t id = 0;
    std::uint8_t priority = 0;
    std::uint8_t urgency = 0;
    std::uint8_t state = 0;
};

// Shows the part of the alarms that was asked for, how many there are, and the latest one, which is the last.
void PutAlarmReport(CDeviceMemory& memory, std::span<const SDeviceAlarm> alarms);
