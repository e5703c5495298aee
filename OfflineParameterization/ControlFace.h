#pragma once

#include "DevicePages/WindowFace.h"

// What stands around the pages of the stored data set.
namespace Offline::ControlFace {

enum EAction : std::int32_t { Ok = 100, Cancel = 200, Apply = 500 };
constexpr std::int32_t BusInformation = 1508; // for reading alone

inline constexpr SWindowFace::SEntry Tree[] = {
    { 0, "Y6 PA (offline)", 0 },
    { 1, "Configuration", 3000 },
    { 2, "Custom", 3001 },
    { 3, "Positioner", 3002 },
    { 3, "Units", 3003 },
    { 2, "Information", 3004 },
    { 3, "Actuator", 3006 },
    { 3, "Valve", 3007 },
    { 3, "PB Information", BusInformation },
};

inline constexpr SWindowFace::SButton Buttons[] = { { Ok, "BUTTON_LABEL_OK", true },
    { Cancel, "BUTTON_LABEL_CANCEL", true }, { Apply, "BUTTON_LABEL_APPLY", true } };

inline constexpr SWindowFace Face { Tree, Buttons, Ok, 3000 };

}
