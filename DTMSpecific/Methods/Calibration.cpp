#include "DTMSpecific/Methods/Calibration.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTMSpecific/Methods/BlockMode.h"
#include "DTMSpecific/Methods/DeviceMethod.h"
#include "DTMSpecific/Parameters/ParameterIds.h"

using namespace ParameterId;
using enum EMethodCommand;

namespace {

using Clock = std::chrono::steady_clock;

enum ECalibrationCommand : std::int32_t { FindEndPositions = 2, Tune = 3, SearchLeakage = 4, Stop = 255 };

enum ECalibrationStatus : std::uint8_t {
    TravelDone = 0,
    TravelRuns = 1,
    FirstTravelError = 2,
    LastTravelError = 5,
    IsTight = 16,
    SearchesLeakage = 17,
    Leaks = 18,
    TunesPulses = 33,
    TunesSteps = 34
};

constexpr std::uint32_t ReadingTime = 7; // in seconds, for a text that goes on its own

// When the device must be done, and the text for the user when it isn't.
struct SDeadline {
    Clock::time_point time;
    std::int32_t textNumber;
};

void Order(CDeviceMethod& method, ECalibrationCommand command)
{
    method.Write(WriteSelfCalibrationCommand, Trans1SelfCalibrationCmd, command);
}

// Answers the first status that is not the given one.
std::uint8_t AwaitEndOf(CDeviceMethod& method, std::uint8_t phase, const SDeadline& deadline)
{
    constexpr std::uint32_t Interval = 250;
    for (std::uint32_t pause = 0;; pause = Interval) {
        method.Pause(pause);
        const std::uint8_t status = method.Read(ReadSelfCalibrationStatus, Trans1SelfCalibrationStatus);
        if (status != phase)
            return status;
        if (Clock::now() < deadline.time)
            continue;
        method.Delay(ReadingTime, deadline.textNumber);
        CDeviceMethod::ThrowAbort();
    }
}

// When the phases end early, nobody watches the valve any more: it must not go on moving.
template <class Phases> std::uint8_t Follow(CDeviceMethod& method, const Phases& phases)
{
    try {
        return phases();
    } catch (...) {
        IgnoreFailureOf([&] { Order(method, Stop); }); // a failed transfer is in the log
        throw;
    }
}

void TakeOutOfService(CDeviceMethod& method, std::int32_t textNumber)
{
    if (method.Read(ReadFunc1Mode, Func1ActualMode) != BlockMode::Automatic)
        return;
    method.Acknowledge(textNumber);
    method.Write(WriteFunc1TargetMode, Func1TargetMode, BlockMode::OutOfService);
}

// The text shows the status: it may be one that nobody here knows, and only the user can tell what it means.
void PutIntoService(CDeviceMethod& method, std::int32_t textNumber)
{
    method.Acknowledge(textNumber, { Trans1SelfCalibrationStatus });
    method.Write(WriteFunc1TargetMode, Func1TargetMode, BlockMode::Automatic);
}

// The texts of the errors follow one another from the given number on.
std::uint8_t MeasureTravel(
    CDeviceMethod& method, std::int32_t textNumber, std::int32_t firstErrorNumber, const SDeadline& deadline)
{
    method.Pause(0); // the user may have thought better of it since the last page
    const std::uint8_t status = Follow(method, [&] {
        Order(method, FindEndPositions);
        method.Delay(ReadingTime, textNumber);
        return AwaitEndOf(method, TravelRuns, deadline);
    });
    if (status >= FirstTravelError && status <= LastTravelError) {
        method.Delay(ReadingTime, firstErrorNumber + status - FirstTravelError);
        CDeviceMethod::ThrowAbort();
    }
    return status;
}

// Ends when the device no longer says that it tunes itself.
std::uint8_t SearchLeakageAndTune(CDeviceMethod& method, std::uint8_t travelStatus, const SDeadline& deadline)
{
    if (travelStatus == TravelDone) {
        Order(method, SearchLeakage);
        method.Delay(ReadingTime, 16);
    }
    const std::uint8_t leakage = AwaitEndOf(method, SearchesLeakage, deadline);
    if (leakage == IsTight || leakage == Leaks) {
        Order(method, Tune);
        method.Delay(ReadingTime, leakage == IsTight ? 21 : 22);
    }
    AwaitEndOf(method, TunesPulses, deadline);
    method.Delay(ReadingTime, 23);
    return AwaitEndOf(method, TunesSteps, deadline);
}

void EnterActuator(CDeviceMethod& method, std::int32_t functionNumber, std::int32_t directionNumber)
{
    const bool isDoubleActing = method.Select(functionNumber, functionNumber + 1) == 1;
    method.Write(WriteActuatorFunction, ActuatorFunction, isDoubleActing ? 0 : 1);
    const std::uint32_t direction = method.Select(directionNumber, directionNumber + 1);
    method.Write(WriteFunc1IncreaseClose, Func1IncreaseClose, static_cast<std::int32_t>(direction));
}

void EnterValve(CDeviceMethod& method)
{
    constexpr std::int32_t DefaultLeverLength = 50;
    const bool isLinear = method.Select(4, 5) == 1;
    method.Assign(Trans1ValveType, isLinear ? 0 : 1);
    if (isLinear) {
        EnterActuator(method, 6, 8);
        method.Assign(LeverLength, DefaultLeverLength);
        method.Read(ReadLeverLength);
        method.Enter(10, LeverLength); // a refused one leaves the device's
        method.Write(WriteLeverLength);
    } else {
        EnterActuator(method, 11, 13);
    }
    method.Write(WriteValveType);
}

}

void CalibrateValve(CDeviceMethod& method, std::chrono::milliseconds limit)
{
    if (method.Select(1, 2) != 0)
        return;
    TakeOutOfService(method, 3);
    EnterValve(method);

    const SDeadline deadline { Clock::now() + limit, 25 };
    const std::uint8_t travelStatus = MeasureTravel(method, 15, 17, deadline);
    Follow(method, [&] { return SearchLeakageAndTune(method, travelStatus, deadline); });
    PutIntoService(method, 24);
}

void CalibrateTravel(CDeviceMethod& method, std::chrono::milliseconds limit)
{
    if (method.Select(1, 2) != 0)
        return;
    TakeOutOfService(method, 3);
    MeasureTravel(method, 4, 5, { Clock::now() + limit, 10 });
    PutIntoService(method, 9);
}
