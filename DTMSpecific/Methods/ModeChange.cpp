/*
 * Switches the function blocks between automatic mode and out of service, and tells which of the
 * two the first block is in. The target mode is only a request, so success is judged by reading
 * the actual mode until it matches or time is up.
 */
#include "DTMSpecific/Methods/ModeChange.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTMSpecific/Methods/DeviceMethod.h"
#include "DTMSpecific/Parameters/ParameterIds.h"

#include <chrono>

using namespace ParameterId;
using enum EMethodCommand;

void ChangeMode(CDeviceMethod& method)
{
    constexpr std::uint32_t ReadingTime = 2;
    const bool isOutOfService = method.Read(ReadFunc1Mode, Func1ActualMode) == BlockMode::OutOfService;
    // Texts 1 and 2 lead out of service, 3 and 4 back into automatic mode; 5 tells of a failure in
    // either direction.
    const std::int32_t firstText = isOutOfService ? 3 : 1;
    method.Delay(ReadingTime, firstText);
    method.Acknowledge(firstText + 1);

    const BlockMode::EBlockMode mode = isOutOfService ? BlockMode::Automatic : BlockMode::OutOfService;
    // Cancelling before this point changes nothing and needs no text. From here on some blocks may
    // have their new target already, and they keep it.
    try {
        method.Write(WriteFunc1TargetMode, Func1TargetMode, mode);
        method.Write(WriteFunc2TargetMode, Func2TargetMode, mode);
        method.Write(WriteFunc3TargetMode, Func3TargetMode, mode);
        if (!HasEntered(method, mode))
            CDeviceMethod::ThrowAbort();
    } catch (...) {
        method.Conclude(5);
        throw;
    }
}

bool HasEntered(CDeviceMethod& method, BlockMode::EBlockMode mode, TimeLimit::Duration limit)
{
    constexpr std::uint32_t Interval = 250;
    const auto end = std::chrono::steady_clock::now() + limit;
    while (method.Read(ReadFunc1Mode, Func1ActualMode) != mode) {
        // Checked after a read, so even a limit of zero asks the device once.
        if (std::chrono::steady_clock::now() >= end)
            return false;
        method.Pause(Interval);
    }
    return true;
}

_bstr_t DescribeMode(CDeviceMethod& method)
{
    // Remains when the device can't be read: callers add this to a final text, which must come out
    // even then. Any mode but out of service counts as in service.
    const OLECHAR* key = u"method_valve_mode_unknown";
    IgnoreFailureOf([&] {
        const bool isOutOfService = method.Read(ReadFunc1Mode, Func1ActualMode) == BlockMode::OutOfService;
        key = isOutOfService ? u"method_valve_out_of_service" : u"method_valve_in_service";
    });
    return GetLanguageText(key);
}
