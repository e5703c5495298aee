#pragma once

#include "Frame/Positioner/DeviceMemory.h"

#include <chrono>
#include <map>

// The positioner's command record: a request with its argument goes in, and the record then tells what became of it.
// Diagnostic tests run for a while; what they recorded is fetched in frames of 63 words.
class CCommandRegister {
public:
    using Clock = std::chrono::steady_clock;

    // A record of commands was written to the device.
    void Execute(CDeviceMemory& memory, Clock::time_point now, std::chrono::milliseconds duration);
    // Ends what is running when its time has come.
    void Update(CDeviceMemory& memory, Clock::time_point now);
    void StoreAlarmSettings(const CDeviceMemory& memory);

private:
    using Words = std::vector<std::int16_t>;

    enum class EStatus : std::uint8_t { Clear, InProgress, Finished, Aborted, Failed };
    enum class EResponse : std::uint8_t { None, NoError, InvalidSelection, TooLarge, TooSmall, Busy = 7 };
    struct SOutcome {
        EStatus status = EStatus::Finished;
        EResponse response = EResponse::NoError;
    };

    SOutcome Answer(CDeviceMemory& memory, std::uint8_t request, float argument);
    SOutcome Begin(const CDeviceMemory& memory, std::uint8_t request, float argument);
    void LoadAlarmSettings(CDeviceMemory& memory, std::uint8_t alarm);
    static void Tell(CDeviceMemory& memory, std::uint8_t request, const SOutcome& outcome);

    std::uint8_t m_running = 0; // the request that is; none
    Clock::time_point m_end;
    bool m_isInFailureMode = false;
    Words m_positions; // of the last test, one each 0.1 s, in hundredths of a percent
    std::map<std::uint8_t, std::uint32_t> m_alarmSettings; // four bytes for each alarm
};
