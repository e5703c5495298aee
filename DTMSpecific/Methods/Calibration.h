#pragma once

#include <chrono>

class CDeviceMethod;

constexpr std::chrono::milliseconds CalibrationLimit = std::chrono::hours(1); // far beyond the slowest valve

// The device calibrates itself; these lead the user through it. The first function block is out of service meanwhile,
// and stays so after a failure. One that the user cancels, or that takes longer than the limit, is stopped. The only
// failures known are those that the device reports of the travel; any other status ends a phase like a success.

// Travel, leakage and tuning, after the user has told what valve and actuator it is.
void CalibrateValve(CDeviceMethod& method, std::chrono::milliseconds limit = CalibrationLimit);
void CalibrateTravel(CDeviceMethod& method, std::chrono::milliseconds limit = CalibrationLimit);
