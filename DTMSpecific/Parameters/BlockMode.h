#pragma once

#include <cstdint>

// The modes of a block.
namespace BlockMode {

enum EBlockMode : std::uint32_t {
    // In service; of the analog output they tell who gives the setpoint:
    RemoteCascade = 2, // the control system, by a value of its own
    Automatic = 8, // the control system
    Manual = 16, // the DTM
    LocalOverride = 32, // the keys on the device
    OutOfService = 128
};

}
