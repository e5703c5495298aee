#pragma once

#include <cstdint>

// The device methods.
namespace MethodId {

enum EMethodId : std::int32_t {
    SetStatusLimitFunc2AO = 20019,
    Func3SetStatusLimit = 20020,
    SetTabEntry = 20027,
    ReadTabSize = 20028,
    SetStatusLimit = 20029,
    ResetCheckback = 20030,
    TravelCalibration = 20031,
    Calibration = 20032,
    ChangeMode = 20033,
    SetStatusLimitFunc2AOUnderCertainCondition = 20034,
    SetStatusLimitForFunc1TargetMode16 = 20035,
    Func3SetStatusLimitForFunc3TargetMode16 = 20036,
    // These run before a point of the characteristic is read or written. Add the parameter that holds its x value.
    PreReadTablePoint = 0x0A000000,
    PreWriteTablePoint = 0x0F000000
};

}
