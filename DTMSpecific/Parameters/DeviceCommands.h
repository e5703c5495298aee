#pragma once

#include <cstdint>

// What the device does when the number is written to the parameter CalibrationCommandRequest, with the argument beside
// it. Upper and lower are the two ends of a range; the user enters what a reference instrument shows there.
namespace DeviceCommand {

enum EDeviceCommand : std::uint32_t {
    CalibrateSupplyUpper = 1, // pressures
    CalibrateSupplyLower = 2,
    CalibrateCplusUpper = 3,
    CalibrateCplusLower = 4,
    CalibrateCminusUpper = 5,
    CalibrateCminusLower = 6,
    CalibrateSetpointUpper = 7, // the current
    CalibrateSetpointLower = 8,
    CalibrateItself = 10, // all steps in turn; Trans1SelfCalibrationStatus tells how far it is
    PutTransmitterOnline = 13,
    CalibrateTransmitterUpper = 14,
    CalibrateTransmitterLower = 15,
    RaiseTransmitterUpper = 16, // by a little
    ReduceTransmitterUpper = 17,
    RaiseTransmitterLower = 18,
    ReduceTransmitterLower = 19,
    StartSteps = 21,
    AskStepPositions = 22,
    AskStepVectors = 23,
    StartRamp = 24,
    StartRoundTrip = 25,
    AskRampPositions = 26,
    StartStroke = 28,
    AskStrokePositions = 29,
    AskStrokeVectors = 30,
    AskTravelHistogram = 31,
    EnterFailureMode = 33,
    LeaveFailureMode = 34,
    SelectTransmitterLower = 36,
    SelectTransmitterUpper = 37,
    TakeTransmitterOffline = 38,
    AskEventLog = 39,
    AskFailureMode = 44,
    AskAlarmSettings = 47,
    AskFirstAlarmEnables = 51, // of 16 alarms; the next commands tell those of the others
    AskLastAlarmEnables = 56,
    AskFirstTrend = 192, // position, deviation and friction, each over a day, a month, a year and 25 years
    AskLastTrend = 203,
    Continue = 254,
    Abort = 255
};

// The device only tells something and changes nothing: its state, the settings of an alarm, results.
constexpr bool IsQuestion(std::uint32_t command)
{
    switch (command) {
    case AskStepPositions:
    case AskStepVectors:
    case AskRampPositions:
    case AskStrokePositions:
    case AskStrokeVectors:
    case AskTravelHistogram:
    case AskEventLog:
    case AskFailureMode:
    case AskAlarmSettings:
        return true;
    default:
        return (command >= AskFirstAlarmEnables && command <= AskLastAlarmEnables)
            || (command >= AskFirstTrend && command <= AskLastTrend);
    }
}

}

// The same for the parameter Trans1SelfCalibrationCmd, which takes the steps of a calibration one by one.
namespace SelfCalibration {

enum ECommand : std::uint32_t { FindEndPositions = 2, Tune = 3, SearchLeakage = 4, DoAll = 10, Stop = 255 };

// What Trans1SelfCalibrationStatus tells, whoever has started it.
enum EStatus : std::uint8_t {
    TravelDone = 0, // after the tuning: everything
    TravelRuns = 1,
    NoMovement = 2,
    PotentiometerFailure = 3,
    LastTravelError = 5,
    AirSupplyLow = 6, // waits for it
    IsTight = 16,
    SearchesLeakage = 17,
    Leaks = 18,
    Tuned = 32,
    TunesPulses = 33,
    TunesSteps = 34,
    NotCalibrated = 48,
    PulsesTuned = 67,
    StepsTuned = 68,
    EstimatesFriction = 69,
    FrictionEstimated = 70,
    EstimatesPlay = 71,
    PlayEstimated = 72
};

// All steps of the tuning, and what lies between two of them.
constexpr bool IsTuning(std::uint32_t status)
{
    return status == TunesPulses || status == TunesSteps || (status >= PulsesTuned && status <= PlayEstimated);
}

// The valve moves.
constexpr bool IsAtWork(std::uint32_t status)
{
    return status == TravelRuns || status == SearchesLeakage || IsTuning(status);
}

}
