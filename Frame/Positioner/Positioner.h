#pragma once

#include "Frame/Positioner/CommandRegister.h"
#include "Frame/Positioner/Valve.h"

#include <array>
#include <chrono>

// What a test or a person can change of a positioner at any time.
struct SPositionerBehaviour {
    double speed = 1; // of its time; at 0 only Advance lets it pass
    std::chrono::milliseconds duration { 1000 }; // of a calibration step; a phase of a self-calibration takes eight
    bool isStuck = false; // never ends what it has begun
    // What a search for the end positions ends with: 2 is a valve that doesn't move, 6 a low air supply, which it
    // finds again after Continue until this is 0.
    std::uint8_t calibrationFault = 0;
    bool hasLeakage = false;
    bool keepsMode = false; // takes another one and does not enter it
    bool isTerse = false; // gives no status to commands that take no time
    int foreignFrames = 0; // so many of the next frames of results are those of another command
};

struct SDeviceCommand {
    std::uint8_t request = 0;
    float argument = 0;
    bool operator==(const SDeviceCommand&) const = default;
};

// A valve positioner as the bus sees it: its records, and what it does of its own when they are written and time
// passes. The valve follows the setpoint, calibrations and tests take their time.
class CPositioner : public SPositionerBehaviour {
public:
    using Clock = std::chrono::steady_clock;
    using Duration = std::chrono::duration<double>;
    static constexpr std::size_t TablePointCount = 33;

    CPositioner(CDeviceMemory records = CDeviceMemory());

    EDpv1Error Read(std::uint8_t slot, std::uint8_t index, Bytes& record);
    EDpv1Error Write(std::uint8_t slot, std::uint8_t index, const Bytes& record);
    void Set(std::uint8_t slot, std::uint8_t index, const Bytes& record, bool isWritable = false);
    // Lets so much time pass at once.
    void Advance(Duration time);

    void SetMode(std::uint8_t mode); // 8 is automatic, 128 out of service
    void RaiseAlarm(std::uint8_t id);
    void ClearAlarm(std::uint8_t id);
    void SetAlarms(std::vector<SDeviceAlarm> alarms);
    const std::vector<SDeviceAlarm>& GetAlarms() const { return m_alarms.Get(); }
    // Every write of the command record since the start, the newest last.
    const std::vector<SDeviceCommand>& GetCommands() const { return m_commandLog; }
    // A point of the characteristic table, x and y, whichever is selected.
    const Bytes& GetTablePoint(std::size_t number) const { return m_tablePoints.at(number); }

private:
    EDpv1Error Check(const CDeviceMemory::Address& address, const Bytes& record) const;
    void React(const CDeviceMemory::Address& address);
    void EnterMode(EDeviceBlock block);
    void Command();
    void Calibrate();
    void ResetToFactory();
    void Update();
    // By a moment in which nothing changes but the valve's position.
    void Step(double time);
    double GetSetpoint() const;
    void ShowMeasurements();
    void ShowCalibration();
    CCommandRegister::SDevice GetDevice() { return { m_records, m_calibration, m_history, m_alarms }; }

    CDeviceMemory m_records;
    CCommandRegister m_commands;
    CSelfCalibration m_calibration;
    CSelfCalibration::EState m_calibrationState = CSelfCalibration::EState::Done; // that the log of events knows
    CDeviceHistory m_history;
    CDeviceAlarms m_alarms;
    CValve m_valve;
    std::array<Bytes, TablePointCount> m_tablePoints;
    std::vector<SDeviceCommand> m_commandLog;
    double m_time = 0; // since it was switched on, in seconds
    Clock::time_point m_lastUpdate = Clock::now();
};
