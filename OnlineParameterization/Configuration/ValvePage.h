/*
 * Describes the valve page entirely from the shared ValveRows.
 */
#pragma once

#include "DevicePages/ValveRows.h"
#include "OnlineParameterization/Pages/ParameterView.h"

namespace ValvePage {

inline constexpr SParameterPage Page { ValveRows::Table, { ValveRows::Fields } };

}
