#include "DTMSpecific/Methods/ModeChange.h"

#include "DTMSpecific/Methods/DeviceMethod.h"
#include "DTMSpecific/Parameters/BlockMode.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Methods/MethodExceptions.h"

using namespace ParameterId;
using enum EMethodCommand;

void ChangeMode(CDeviceMethod& method)
{
    constexpr std::uint32_t ReadingTime = 2;
    const bool isOutOfService = method.Read(ReadFunc1Mode, Func1ActualMode) == BlockMode::OutOfService;
    const std::int32_t firstText = isOutOfService ? 3 : 1;
    method.Delay(ReadingTime, firstText);
    method.Acknowledge(firstText + 1);

    const std::int32_t mode = isOutOfService ? BlockMode::Automatic : BlockMode::OutOfService;
    try {
        method.Write(WriteFunc1TargetMode, Func1TargetMode, mode);
        method.Write(WriteFunc2TargetMode, Func2TargetMode, mode);
        method.Write(WriteFunc3TargetMode, Func3TargetMode, mode);
    } catch (const CBuiltInAbortException&) {
        method.Conclude(5);
        throw;
    }
}
