/*
 * An actuator page whose whole content is given to CParameterView.
 */
#pragma once

#include "OnlineParameterization/Pages/ParameterView.h"

class CActuatorConfigurationView final : public CParameterView {
public:
    CActuatorConfigurationView(std::int32_t viewId, const SPageContext& context);
};
