#pragma once

#include <chrono>

class CDeviceMethod;

constexpr std::chrono::milliseconds CalibrationLimit = std::chrono::hours(1); // far beyond the slowest valve

// The device calibrates itself; these lead the user through it. The first function block is out of service meanwhile,
// and stays so unless the user agrees at the end. A success is told only when the device has said so to this run; one
// that the user cancels, whose control closes, or that takes longer than the limit, is stopped.

// Travel, leakage and tuning, after the user has told what valve and actuator it is.
void CalibrateValve(CDeviceMethod& method, std::chrono::milliseconds limit = CalibrationLimit);
void CalibrateTravel(CDeviceMethod& method, std::chrono::milliseconds limit = CalibrationLimit);
