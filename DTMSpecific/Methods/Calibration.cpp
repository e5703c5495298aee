#include "DTMSpecific/Methods/Calibration.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/TimeLimits.h"
#include "DTMSpecific/Methods/DeviceMethod.h"
#include "DTMSpecific/Methods/ModeChange.h"
#include "DTMSpecific/Parameters/DeviceCommands.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Methods/MethodExceptions.h"

#include <algorithm>
#include <optional>

using namespace ParameterId;
using enum EMethodCommand;
using enum SelfCalibration::EStatus;

namespace {

constexpr std::uint8_t NotOfThisRun = 255; // in place of a status

constexpr std::uint32_t ReadingTime = 7; // in seconds, for a text that goes on its own

// How a run ends, in the order of the texts.
enum EEnding : std::int32_t {
    Succeeded,
    TakesTooLong,
    Unexplained,
    LacksAir,
    WasNotCalibrated,
    DidNotBegin,
    LostDevice,
    KeepsItsMode
};

struct STextNumbers {
    std::int32_t firstError;
    std::int32_t firstEnding;
};

// Has the device calibrate itself, and believes only what it says of this run: the status of an earlier one stays until
// the device begins, and comes back when it starts anew.
class CSelfCalibration {
public:
    CSelfCalibration(CDeviceMethod& method, const STextNumbers& texts, std::chrono::milliseconds limit)
        : m_method(method)
        , m_texts(texts)
        , m_limit(limit)
    {
    }

    // When the steps end early, nobody watches the valve any more: it must not go on moving.
    template <class Steps> void Follow(const Steps& steps)
    {
        try {
            steps();
        } catch (const CBuiltInAbortException&) {
            StopValve();
            Tell(LostDevice);
            throw;
        } catch (...) {
            if (!StopValve())
                Tell(LostDevice);
            throw;
        }
    }

    // Answers the status that the device ends the step with, unless that is a failure. The texts explain the step.
    std::uint8_t Do(SelfCalibration::ECommand command, std::initializer_list<std::int32_t> textNumbers);
    // True once it has tuned itself, or was to, in the latest step.
    bool HasTuned() const { return m_hasTuned; }

    // Ends the run when the user agrees. Without a success he has to judge the status.
    void PutIntoService(bool isSuccess);

private:
    using Clock = std::chrono::steady_clock;

    void Order(SelfCalibration::ECommand command);
    void ReadStatus() { m_status = m_method.Read(ReadSelfCalibrationStatus, Trans1SelfCalibrationStatus); }
    // Reads the status until the condition is met; false when the time is over.
    template <class Condition> bool Await(Clock::time_point end, const Condition& isMet);
    void StopFormerRun();
    // False when it may still move.
    bool StopValve();
    bool EnterAutomaticMode();
    void Tell(EEnding ending) { m_method.Conclude(m_texts.firstEnding + ending); }
    [[noreturn]] void Fail(std::int32_t textNumber);
    [[noreturn]] void Fail(EEnding ending) { Fail(m_texts.firstEnding + ending); }

    CDeviceMethod& m_method;
    const STextNumbers m_texts;
    const std::chrono::milliseconds m_limit;
    std::optional<Clock::time_point> m_deadline; // from the first step on
    std::uint8_t m_status = NotOfThisRun;
    std::uint32_t m_connection = 0; // over which the device was last heard to be at work for this run
    bool m_mayMove = false;
    bool m_hasTuned = false;
};

void CSelfCalibration::Order(SelfCalibration::ECommand command)
{
    m_mayMove = true; // also when the answer is lost
    m_method.Write(WriteSelfCalibrationCommand, Trans1SelfCalibrationCmd, command);
    m_mayMove = command != SelfCalibration::Stop;
}

template <class Condition> bool CSelfCalibration::Await(Clock::time_point end, const Condition& isMet)
{
    constexpr std::uint32_t Interval = 250;
    for (std::uint32_t pause = 0;; pause = Interval) {
        m_method.Pause(pause);
        ReadStatus();
        if (isMet())
            return true;
        if (Clock::now() >= end)
            return false;
    }
}

// Its end could not be told from that of the new one.
void CSelfCalibration::StopFormerRun()
{
    m_deadline = Clock::now() + m_limit;
    ReadStatus();
    if (!SelfCalibration::IsAtWork(m_status))
        return;
    Order(SelfCalibration::Stop);
    if (!Await(Clock::now() + TimeLimit::Beginning, [this] { return !SelfCalibration::IsAtWork(m_status); }))
        Fail(DidNotBegin);
}

std::uint8_t CSelfCalibration::Do(SelfCalibration::ECommand command, std::initializer_list<std::int32_t> textNumbers)
{
    m_method.Pause(0); // the user may have thought better of it since the last page
    if (!m_deadline)
        StopFormerRun();
    const std::uint8_t former = m_status;
    m_hasTuned = command == SelfCalibration::Tune;
    Order(command);
    m_connection = m_method.GetConnectionNumber();
    if (!Await(Clock::now() + std::min<Clock::duration>(TimeLimit::Beginning, m_limit),
            [&] { return m_status != former; }))
        Fail(DidNotBegin);
    for (const std::int32_t textNumber : textNumbers)
        m_method.Delay(ReadingTime, textNumber);

    const bool hasEnded = Await(*m_deadline, [this] {
        if (!SelfCalibration::IsAtWork(m_status))
            return true;
        m_connection = m_method.GetConnectionNumber();
        m_hasTuned |= SelfCalibration::IsTuning(m_status);
        return false;
    });
    if (!hasEnded)
        Fail(TakesTooLong);
    if (m_status == AirSupplyLow)
        Fail(LacksAir);
    const bool isError = m_status >= NoMovement && m_status <= LastTravelError;
    m_mayMove = !isError && m_status != NotCalibrated;
    if (isError)
        Fail(m_texts.firstError + m_status - NoMovement);
    if (m_status == NotCalibrated)
        Fail(WasNotCalibrated);
    return m_connection == m_method.GetConnectionNumber() ? m_status : NotOfThisRun;
}

bool CSelfCalibration::StopValve()
{
    // Whoever failed to write has reported it. One lost telegram must not leave the valve on its way.
    for (int attempts = 2; m_mayMove && attempts > 0; --attempts)
        IgnoreFailureOf([this] { Order(SelfCalibration::Stop); });
    return !m_mayMove;
}

void CSelfCalibration::Fail(std::int32_t textNumber)
{
    if (StopValve())
        m_method.Conclude(textNumber, DescribeMode(m_method));
    else
        Tell(LostDevice);
    m_mayMove = false;
    CDeviceMethod::ThrowAbort();
}

bool CSelfCalibration::EnterAutomaticMode()
{
    bool hasEntered = false;
    // The user may also be tired of waiting.
    IgnoreFailureOf([&] {
        m_method.Write(WriteFunc1TargetMode, Func1TargetMode, BlockMode::Automatic);
        hasEntered = HasEntered(m_method, BlockMode::Automatic, std::min(TimeLimit::Beginning, m_limit));
    });
    return hasEntered;
}

void CSelfCalibration::PutIntoService(bool isSuccess)
{
    if (isSuccess)
        m_mayMove = false;
    m_method.Acknowledge(m_texts.firstEnding + (isSuccess ? Succeeded : Unexplained), { Trans1SelfCalibrationStatus },
        DescribeMode(m_method));
    m_mayMove = false;
    if (EnterAutomaticMode())
        return;
    Tell(KeepsItsMode);
    CDeviceMethod::ThrowAbort();
}

void TakeOutOfService(CDeviceMethod& method, std::int32_t textNumber)
{
    if (method.Read(ReadFunc1Mode, Func1ActualMode) != BlockMode::Automatic)
        return;
    method.Acknowledge(textNumber);
    method.Write(WriteFunc1TargetMode, Func1TargetMode, BlockMode::OutOfService);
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
    CSelfCalibration calibration(method, { .firstError = 17, .firstEnding = 24 }, limit);
    calibration.Follow([&] {
        TakeOutOfService(method, 3);
        EnterValve(method);
        std::uint8_t status = calibration.Do(SelfCalibration::FindEndPositions, { 15 });
        if (status == TravelDone)
            status = calibration.Do(SelfCalibration::SearchLeakage, { 16 });
        if (status == IsTight || status == Leaks)
            status = calibration.Do(SelfCalibration::Tune, { status == IsTight ? 21 : 22, 23 });
        calibration.PutIntoService(status == Tuned || (status == TravelDone && calibration.HasTuned()));
    });
}

void CalibrateTravel(CDeviceMethod& method, std::chrono::milliseconds limit)
{
    if (method.Select(1, 2) != 0)
        return;
    CSelfCalibration calibration(method, { .firstError = 5, .firstEnding = 9 }, limit);
    calibration.Follow([&] {
        TakeOutOfService(method, 3);
        calibration.PutIntoService(calibration.Do(SelfCalibration::FindEndPositions, { 4 }) == TravelDone);
    });
}
