/*
 * Describes the actuator page as constants, without a view class of its own: the table of
 * configuration pages passes Page to MakeParameterView. The frame here is joined with the rows and
 * fields of ActuatorRows.
 */
#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/ActuatorRows.h"
#include "OnlineParameterization/Pages/ParameterView.h"

namespace ActuatorPage {

using namespace ParameterId;

inline constexpr char Frame[] = R"(
page 449 239
group    -   6  48 440 186  "Actuator"
)";
inline constexpr std::uint32_t WriteOrder[] = { Trans1ActuatorMan, ActActiveAreaValue, ActuatorMfgSize, ActBodyMaterial,
    ActuatorFunction, ActSpringType, ActAirTo, Trans1ActuatorSerNum, ActActiveAreaUnitsIndex, ActDeadVolumeValue,
    ActDeadVolumeUnitsIndex, ActSpringRangeLower, ActSpringRangeUnitsIndex, ActSpringRangeUpper, StrokeLengthValue,
    StrokeLengthUnitIndex };
inline constexpr std::uint32_t Fixed[]
    = { ActuatorFunction, StrokeLengthValue, StrokeLengthUnitIndex }; // the calibration knows them

// Only the first SixLines of the shared fields are taken, while the table of rows is used whole.
inline constexpr SParameterPage Page { { Frame, ActuatorRows::Table },
    { std::span(ActuatorRows::Fields).first(ActuatorRows::SixLines), WriteOrder, ActuatorRows::SpringRange, Fixed } };

}
