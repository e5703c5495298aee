#pragma once

#include "DevicePages/ActuatorRows.h"
#include "OnlineParameterization/Pages/ParameterView.h"

namespace ActuatorPage {

inline constexpr char Frame[] = R"(
page 449 239
group    -   6  48 440 186  "Actuator"
)";
inline constexpr std::uint32_t WriteOrder[]
    = { 66, 223, 228, 218, 103, 219, 220, 67, 224, 221, 222, 225, 227, 226, 216, 217 };
inline constexpr std::uint32_t Fixed[] = { 103, 216, 217 }; // the calibration knows them

inline constexpr SParameterPage Page { { Frame, ActuatorRows::Table },
    { std::span(ActuatorRows::Fields).first(ActuatorRows::SixLines), WriteOrder, ActuatorRows::SpringRange, Fixed } };

}
