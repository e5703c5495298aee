#pragma once

#include <cstdint>
#include <span>

class CDeviceMethod;

// The two parts of a status byte.
struct SStatusParameters {
    std::uint32_t quality;
    std::uint32_t limit;
};

struct SBlockStatuses {
    std::span<const SStatusParameters> inputs;
    SStatusParameters output; // the user's own while the block is in manual mode
    std::uint32_t targetMode;
    bool hasLocalOverride; // another mode in which it is
};

extern const SBlockStatuses Func1Statuses;
extern const SBlockStatuses Func2Statuses;
extern const SBlockStatuses Func3Statuses;

// A good status has no limit: takes it away in the store, not in the device.
void ClearLimitsOfGoodStatuses(CDeviceMethod& method, const SBlockStatuses& block);
// Does so only while the output is the user's own.
void ClearLimitsInManualMode(CDeviceMethod& method, const SBlockStatuses& block);
