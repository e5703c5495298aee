#pragma once

#include "OnlineParameterization/DeviceAccess.h"

#include <optional>

// The numbers of the fields on the dashboard, for the parts that share it.
enum EDashboardField {
    SetpointBox = 5,
    SetpointBar,
    PositionBox,
    PositionBar,
    DeviationBox,
    ModeOptions = 20, // DTM, local, automatic
    ModeMarks = 23,
    TargetModeText = 26,
    ActualModeText,
    ServiceStatus = 30,
    ServiceButton,
    ServiceYes,
    ServiceNo,
    Thermometer = 40,
    TemperatureBox,
    PressureLabels = 50, // supply, C+, C-, balance
    PressureDials = 54,
    NoPressures = 58,
    // Ten for each row, valve, actuator, positioner and control: the bars for no alarm, warning and alarm.
    HealthBars = 100,
    HealthInfo = 103
};

inline std::optional<double> ReadNumber(const CDeviceAccess& device, std::uint32_t parameterId)
{
    bool isNumber = false;
    const double value = device.GetValue(parameterId).toDouble(&isNumber);
    return isNumber ? std::optional(value) : std::nullopt;
}
