#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

enum class EDeviceEvent : std::uint8_t {
    Reset,
    CalibrationStarted,
    CalibrationFinished,
    CalibrationAborted,
    TestStarted,
    TestFinished,
    TestAborted,
    ModeChanged, // with 0 to automatic, 1 to manual, 2 to the DTM's setpoint
    AlarmOn, // with its id
    AlarmOff,
    TemperatureEvent,
    TimeSet,
    SelfTestStarted,
    SelfTestEnded
};

// What the positioner remembers of its life; some of it was before it came here. The words are those that it sends.
class CDeviceHistory {
public:
    CDeviceHistory();

    void AddEvent(EDeviceEvent event, std::uint8_t argument = 0);
    // In percent, and for how many seconds.
    void AddTravel(double position, double deviation, double time);

    // Five words an event: its code and argument, and when it was, which this one doesn't know.
    std::vector<std::int16_t> GetEvents() const;
    // How much of the time it was in each sixteenth of the travel, in tenths of a percent.
    std::vector<std::int16_t> GetHistogram() const;
    // Of position, deviation or friction, over a day, a month, a year or 25 years; in hundredths, the latest last.
    std::vector<std::int16_t> GetTrend(std::size_t variable, std::size_t span) const;

private:
    struct SEvent {
        EDeviceEvent event;
        std::uint8_t argument;
    };
    std::vector<SEvent> m_events;
    std::array<double, 16> m_times; // in seconds
    // Since it is switched on.
    double m_time = 0;
    double m_positionSum = 0;
    double m_deviationSum = 0;
};
