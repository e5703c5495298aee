#pragma once

#include <cstdint>

// The modes of a block.
namespace BlockMode {

enum EBlockMode : std::uint8_t { Automatic = 8, Manual = 16, LocalOverride = 32, OutOfService = 128 };

}
