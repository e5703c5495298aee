#pragma once

#include "Platform/Text/Types.h"

#include <algorithm>
#include <array>
#include <cstdint>

// The parameters that hold the device's access codes. Their values go to the device and nowhere else: whoever logs,
// prints or stores values writes the mask, or nothing, in their place.
constexpr std::array<std::uint32_t, 4> AccessCodeParameterIds = { 99, 100, 101, 102 };
constexpr const OLECHAR* AccessCodeMask = u"****";

constexpr bool IsAccessCode(std::uint32_t parameterId)
{
    return std::ranges::find(AccessCodeParameterIds, parameterId) != AccessCodeParameterIds.end();
}
