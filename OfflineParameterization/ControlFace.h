#pragma once

#include "DevicePages/WindowFace.h"

// What stands around the pages of the stored data set.
namespace Offline::ControlFace {

enum EAction : std::int32_t { Ok = 100, Cancel = 200, Apply = 500 };
constexpr std::int32_t BusInformation = 1508; // for reading alone

inline constexpr SWindowFace::SButton Buttons[] = { { Ok, "BUTTON_LABEL_OK", true },
    { Cancel, "BUTTON_LABEL_CANCEL", true }, { Apply, "BUTTON_LABEL_APPLY", true } };

}
