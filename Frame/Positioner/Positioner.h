#pragma once

#include "Frame/Positioner/AlarmReport.h"
#include "Frame/Positioner/CommandRegister.h"

#include <array>
#include <deque>

// A valve positioner as the bus sees it: its records, and what it does of its own when they are written and time
// passes. The valve follows the setpoint, calibrations and tests take their time.
class CPositioner {
public:
    using Clock = CCommandRegister::Clock;
    static constexpr std::size_t TablePointCount = 33;

    CPositioner(CDeviceMemory records = CDeviceMemory());

    // How it behaves from now on.
    std::chrono::milliseconds lag { 500 }; // of the valve behind its setpoint
    std::chrono::milliseconds duration { 1000 }; // of a test, and of each phase of a calibration
    bool isStuck = false; // never ends what it has begun
    std::uint8_t calibrationFault = 0; // what a travel calibration ends with: 2 is a valve that doesn't move
    bool hasLeakage = false;

    EDpv1Error Read(std::uint8_t slot, std::uint8_t index, Bytes& record);
    EDpv1Error Write(std::uint8_t slot, std::uint8_t index, const Bytes& record);
    void Set(std::uint8_t slot, std::uint8_t index, const Bytes& record, bool isWritable = false);
    void SetAlarms(std::vector<SDeviceAlarm> alarms);
    // A point of the characteristic table, x and y, whichever is selected.
    const Bytes& GetTablePoint(std::size_t number) const { return m_tablePoints.at(number); }

private:
    EDpv1Error Check(const CDeviceMemory::Address& address, const Bytes& record) const;
    void React(const CDeviceMemory::Address& address);
    void Update();
    void MoveValve(float time);
    void Command();
    void Calibrate(std::uint8_t command);

    CDeviceMemory m_records;
    CCommandRegister m_commands;
    std::array<Bytes, TablePointCount> m_tablePoints;
    std::vector<SDeviceAlarm> m_alarms;
    std::deque<std::uint8_t> m_phases; // the present one of a calibration and those to come
    bool m_isFullCalibration = false; // tunes the controller after the search for leakage
    Clock::time_point m_phaseEnd;
    Clock::time_point m_lastUpdate = Clock::now();
};
