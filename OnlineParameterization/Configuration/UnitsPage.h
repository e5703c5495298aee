/*
 * Describes the units page as constants, joining its own frame and write order with the rows and
 * fields of UnitsRows.
 */
#pragma once

#include "DevicePages/UnitsRows.h"
#include "OnlineParameterization/Pages/ParameterView.h"

namespace UnitsPage {

inline constexpr char Frame[] = R"(
page 447 160
group    -   6  48 440 108  "Units"
)";
inline constexpr std::uint32_t WriteOrder[] = { 257, 251, 255, 217, 222, 224, 242, 227 };

inline constexpr SParameterPage Page { { Frame, UnitsRows::Table, UnitsRows::FifthLine },
    { UnitsRows::Fields, WriteOrder } };

}
