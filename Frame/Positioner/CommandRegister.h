#pragma once

#include "Frame/Positioner/DeviceAlarms.h"
#include "Frame/Positioner/DeviceHistory.h"
#include "Frame/Positioner/RecordedTest.h"
#include "Frame/Positioner/SelfCalibration.h"

// The positioner's command record: a request with its argument goes in, and the record then tells what became of it.
// Calibrations and diagnostic tests run for a while; what was recorded is fetched in frames of 63 words.
class CCommandRegister {
public:
    // What the commands work on.
    struct SDevice {
        CDeviceMemory& memory;
        CSelfCalibration& calibration;
        CDeviceHistory& history;
        const CDeviceAlarms& alarms;
    };

    // A record of commands was written to the device; a calibration step takes so many seconds.
    void Execute(const SDevice& device, double stepTime);
    // The valve has moved for so many seconds. Ends what is running when its time has come.
    void Advance(const SDevice& device, double time, double position);
    bool IsRunning() const { return m_running != 0; }
    // Where a test wants the valve; none when no test runs.
    std::optional<double> GetSetpoint() const;

private:
    using Words = std::vector<std::int16_t>;

    enum class EStatus : std::uint8_t { Clear, InProgress, Finished, Aborted, Failed };
    enum class EResponse : std::uint8_t { None, NoError, InvalidSelection, TooLarge, TooSmall, Busy = 7 };
    struct SOutcome {
        EStatus status = EStatus::Finished;
        EResponse response = EResponse::NoError;
    };

    bool IsTesting() const;
    void StartTest(const SDevice& device, SetpointProfile profile);
    // The positioner tests itself again and again when it is told to.
    void AwaitStroke(const SDevice& device, double time);
    SOutcome Answer(const SDevice& device, std::uint8_t request, float argument);
    SOutcome Begin(const SDevice& device, std::uint8_t request, float argument);
    // Nothing while it runs on.
    static std::optional<SOutcome> GetOutcome(const CSelfCalibration& calibration);
    void Abort(const SDevice& device);
    static void Tell(CDeviceMemory& memory, std::uint8_t request, const SOutcome& outcome);

    std::uint8_t m_running = 0; // the request that is; none
    double m_rest = 0; // of a calibration step, in seconds
    bool m_isOwnTest = false; // of which the record doesn't tell
    double m_strokeAge = 0; // the time since the last stroke that it made of its own, in seconds
    bool m_isInFailureMode = false;
    CRecordedTest m_test; // the last one
};
