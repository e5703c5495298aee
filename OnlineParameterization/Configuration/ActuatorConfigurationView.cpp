/*
 * Describes the actuator page as data and hands it to CParameterView, which does the work. The
 * rows come from ActuatorRows and the frame, write order and fixed parameters from here.
 */
#include "OnlineParameterization/Configuration/ActuatorConfigurationView.h"

#include "DevicePages/ActuatorRows.h"

namespace {

constexpr char ActuatorFrame[] = R"(
page 449 239
group    -   6  48 440 186  "Actuator"
)";
constexpr std::uint32_t ActuatorWriteOrder[]
    = { 66, 223, 228, 218, 103, 219, 220, 67, 224, 221, 222, 225, 227, 226, 216, 217 };
constexpr std::uint32_t ActuatorFixed[] = { 103, 216, 217 }; // the calibration knows them

// Of the shared fields only the first SixLines are used.
constexpr SParameterPage Actuator { { ActuatorFrame, ActuatorRows::Table },
    { std::span(ActuatorRows::Fields).first(ActuatorRows::SixLines), ActuatorWriteOrder, ActuatorRows::SpringRange,
        ActuatorFixed } };

}

CActuatorConfigurationView::CActuatorConfigurationView(std::int32_t viewId, const SPageContext& context)
    : CParameterView(viewId, context, Actuator)
{
}
