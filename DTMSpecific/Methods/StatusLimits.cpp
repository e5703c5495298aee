/*
 * Sets the limit part of a block's statuses to 0 where their quality is one of two good ones. The
 * inputs are treated alike, the output only when the target mode leaves it to the user. All of it
 * works on values in the store of the run, so these must be there before.
 */
#include "DTMSpecific/Methods/StatusLimits.h"

#include "DTMSpecific/Methods/DeviceMethod.h"
#include "DTMSpecific/Parameters/BlockMode.h"
#include "DTMSpecific/Parameters/ParameterIds.h"

using namespace ParameterId;

namespace {

// Quality comes first, then limit. Both are parameter ids, so a swapped pair would still compile.
constexpr SStatusParameters Func1Inputs[] = {
    { Func1SetpointStatusQuality, Func1SetpointStatusLimit },
    { Func1RcasInStatusQuality, Func1RcasInStatusLimit },
    { Func1SimulateStatusQuality, Func1SimulateStatusLimit },
};
constexpr SStatusParameters Func2Inputs[] = {
    { Func2AOSetpointStatusQuality, Func2AOSetpointStatusLimit },
    { Func2AORcasInStatusQuality, Func2AORcasInStatusLimit },
    { Func2AOSimulateStatusQuality, Func2AOSimulateStatusLimit },
};
constexpr SStatusParameters Func3Inputs[] = {
    { Func3AISimulateStatusQuality, Func3AISimulateStatusLimit },
};

// With quality 32 or 48 the limit becomes 0; with any other it stays as it is.
void ClearLimit(CDeviceMethod& method, const SStatusParameters& status)
{
    constexpr std::uint8_t Good = 32;
    constexpr std::uint8_t GoodRemoteCascade = 48;
    const std::uint8_t quality = method.GetValue(status.quality);
    if (quality == Good || quality == GoodRemoteCascade)
        method.Assign(status.limit, 0);
}

// LocalOverride counts only for a block that has it, here the second; Manual counts for all three.
bool IsOutputTheUsers(const CDeviceMethod& method, const SBlockStatuses& block)
{
    const std::uint8_t mode = method.GetValue(block.targetMode);
    return mode == BlockMode::Manual || (block.hasLocalOverride && mode == BlockMode::LocalOverride);
}

}

const SBlockStatuses Func1Statuses
    = { Func1Inputs, { Func1OutStatusQuality, Func1OutStatusLimit }, Func1TargetMode, false };
const SBlockStatuses Func2Statuses
    = { Func2Inputs, { Func2AOOutStatusQuality, Func2AOOutStatusLimit }, Func2AOTargetMode, true };
const SBlockStatuses Func3Statuses
    = { Func3Inputs, { Func3AIOutStatusQuality, Func3AIOutStatusLimit }, Func3AITargetMode, false };

// With the first block in automatic mode, its three inputs are looked at and its output is left
// alone.
void ClearLimitsOfGoodStatuses(CDeviceMethod& method, const SBlockStatuses& block)
{
    for (const SStatusParameters& input : block.inputs)
        ClearLimit(method, input);
    if (IsOutputTheUsers(method, block))
        ClearLimit(method, block.output);
}

// In other modes the inputs stay untouched too. Once the condition holds, the output is always
// included, as the called function tests the same mode.
void ClearLimitsInManualMode(CDeviceMethod& method, const SBlockStatuses& block)
{
    if (IsOutputTheUsers(method, block))
        ClearLimitsOfGoodStatuses(method, block);
}
