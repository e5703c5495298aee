#include "Frame/Positioner/Positioner.h"

#include <cmath>

namespace {

using enum EDeviceBlock;

constexpr EDeviceBlock Blocks[] = { Physical, Positioner, Temperature, Transmitter, Output, FirstInput, SecondInput };
constexpr std::uint8_t TargetMode = 5; // of every block
constexpr std::uint8_t Modes = 6; // actual, permitted and normal
constexpr SDevicePlace WriteLocking { Physical, 18 };
constexpr SDevicePlace FactoryReset { Physical, 19 };
constexpr SDevicePlace CalibrationCommand { Positioner, 33 };
constexpr SDevicePlace CalibrationStatus { Positioner, 34 };
constexpr SDevicePlace TableEntry { Positioner, 90 };
constexpr SDevicePlace TablePoint { Positioner, 91 };
constexpr SDevicePlace AlarmRequest { Positioner, 158 };
constexpr SDevicePlace AlarmSettings { Positioner, 159 };
constexpr SDevicePlace CommandRecord { Positioner, 164 };
constexpr SDevicePlace Setpoint { Output, 9 };
constexpr SDevicePlace RemoteSetpoint { Output, 14 };
constexpr SDevicePlace Readback { Output, 12 };
constexpr SDevicePlace OutputValue { Output, 37 };

enum EMode : std::uint8_t { RemoteCascade = 2, Automatic = 8, Manual = 16 };

enum ECalibrationStatus : std::uint8_t {
    TravelDone = 0,
    TravelRuns = 1,
    IsTight = 16,
    SearchesLeakage = 17,
    Leaks = 18,
    Tuned = 32,
    TunesPulses = 33,
    TunesSteps = 34,
    NotCalibrated = 48
};

// As a calibration command and, where the command record has it too, as a command there.
enum ECalibration : std::uint8_t { Travel = 2, Tune = 3, Leakage = 4, Full = 10, Continue = 254, Abort = 255 };

CDeviceMemory::Address Locate(const SDevicePlace& place) { return CDeviceMemory::Locate(place.block, place.index); }

}

CPositioner::CPositioner(CDeviceMemory records)
    : m_records(std::move(records))
{
    // The valve follows the setpoint as it is.
    constexpr std::size_t LastPoint = 20;
    for (std::size_t i = 0; i < m_tablePoints.size(); ++i) {
        const auto percent = static_cast<float>(5 * std::min(i, LastPoint));
        m_tablePoints[i] = Bytes(8);
        PutNumber(m_tablePoints[i], 0, percent);
        PutNumber(m_tablePoints[i], 4, percent);
    }
}

EDpv1Error CPositioner::Read(std::uint8_t slot, std::uint8_t index, Bytes& record)
{
    Update();
    return m_records.Read(slot, index, record);
}

EDpv1Error CPositioner::Write(std::uint8_t slot, std::uint8_t index, const Bytes& record)
{
    Update();
    const CDeviceMemory::Address address { slot, index };
    EDpv1Error error = Check(address, record);
    if (error == EDpv1Error::None)
        error = m_records.Write(slot, index, record);
    if (error == EDpv1Error::None)
        React(address);
    return error;
}

void CPositioner::Set(std::uint8_t slot, std::uint8_t index, const Bytes& record, bool isWritable)
{
    m_records.Set(slot, index, record, isWritable);
}

void CPositioner::SetAlarms(std::vector<SDeviceAlarm> alarms)
{
    m_alarms = std::move(alarms);
    PutAlarmReport(m_records, m_alarms);
}

EDpv1Error CPositioner::Check(const CDeviceMemory::Address& address, const Bytes& record) const
{
    if (address != Locate(WriteLocking) && m_records.Get<std::uint16_t>(WriteLocking) == 0)
        return EDpv1Error::AccessDenied;
    if (record.size() != 1)
        return EDpv1Error::None;
    bool isInRange = address != Locate(TableEntry) || record[0] < TablePointCount;
    for (const EDeviceBlock block : Blocks) {
        if (address == CDeviceMemory::Locate(block, TargetMode))
            isInRange = (record[0] & m_records.Get<std::uint8_t>({ block, Modes, 1 })) != 0;
    }
    return isInRange ? EDpv1Error::None : EDpv1Error::InvalidRange;
}

void CPositioner::React(const CDeviceMemory::Address& address)
{
    for (const EDeviceBlock block : Blocks) {
        if (address == CDeviceMemory::Locate(block, TargetMode))
            m_records.Put({ block, Modes }, m_records.Get<std::uint8_t>({ block, TargetMode }));
    }
    const auto selected = m_records.Get<std::uint8_t>(TableEntry);
    if (address == Locate(TableEntry))
        m_records.Set(Locate(TablePoint).first, Locate(TablePoint).second, m_tablePoints[selected], true);
    else if (address == Locate(TablePoint))
        m_records.Read(address.first, address.second, m_tablePoints[selected]);
    else if (address == Locate(CalibrationCommand))
        Calibrate(m_records.Get<std::uint8_t>(CalibrationCommand));
    else if (address == Locate(AlarmRequest))
        PutAlarmReport(m_records, m_alarms);
    else if (address == Locate(AlarmSettings))
        m_commands.StoreAlarmSettings(m_records);
    else if (address == Locate(CommandRecord))
        Command();
    else if (address == Locate(FactoryReset) && m_records.Get<std::uint16_t>(FactoryReset) == 1)
        *this = CPositioner();
}

void CPositioner::Command()
{
    const auto request = m_records.Get<std::uint8_t>(CommandRecord);
    if (request == Full || request == Continue || request == Abort)
        Calibrate(request);
    m_commands.Execute(m_records, m_lastUpdate, duration);
}

void CPositioner::Calibrate(std::uint8_t command)
{
    const auto begin = [this](std::initializer_list<std::uint8_t> phases) {
        m_phases = phases;
        m_phaseEnd = m_lastUpdate + duration;
        m_records.Put(CalibrationStatus, m_phases.front());
    };
    switch (command) {
    case Travel:
    case Full:
        m_isFullCalibration = command == Full;
        return begin({ TravelRuns, calibrationFault });
    case Leakage:
        if (m_isFullCalibration && !hasLeakage)
            return begin({ SearchesLeakage, IsTight, TunesPulses, TunesSteps, Tuned });
        return begin({ SearchesLeakage, hasLeakage ? Leaks : IsTight });
    case Tune:
    case Continue:
        return begin({ TunesPulses, TunesSteps, Tuned });
    case Abort:
        return begin({ NotCalibrated });
    default:
        return;
    }
}

void CPositioner::Update()
{
    using namespace std::chrono_literals;
    const Clock::time_point now = Clock::now();
    MoveValve(std::chrono::duration<float>(now - m_lastUpdate) / std::max(lag, 1ms));
    m_lastUpdate = now;
    if (isStuck)
        return;
    m_commands.Update(m_records, now);
    while (m_phases.size() > 1 && now >= m_phaseEnd) {
        m_phases.pop_front();
        m_phaseEnd += duration;
        m_records.Put(CalibrationStatus, m_phases.front());
    }
}

// By the time that has passed, in lags.
void CPositioner::MoveValve(float time)
{
    const auto mode = m_records.Get<std::uint8_t>({ Output, Modes });
    if (mode != RemoteCascade && mode != Automatic && mode != Manual)
        return; // it stays where it is
    if (mode != Manual)
        m_records.Put(OutputValue, m_records.Get<float>(mode == Automatic ? Setpoint : RemoteSetpoint));
    const auto target = m_records.Get<float>(OutputValue);
    const auto start = m_records.Get<float>(Readback);
    constexpr float Resolution = 0.01F;
    const float rest = (target - start) * std::exp(-time);
    const float position = std::abs(rest) < Resolution ? target : target - rest;
    if (position == start)
        return;

    m_records.Put({ Positioner, 57 }, target);
    for (const SDevicePlace& place : { Readback, SDevicePlace { Positioner, 58 }, SDevicePlace { FirstInput, 10 } })
        m_records.Put(place, position);
    for (const SDevicePlace& place : { SDevicePlace { Output, 32 }, SDevicePlace { Positioner, 183 } })
        m_records.Put(place, target - position);
    enum EPosition : std::uint8_t { Closed = 1, Open = 2, Between = 3 };
    m_records.Put<std::uint8_t>({ Output, 31 }, position <= 0 ? Closed : position >= 100 ? Open : Between);
    constexpr float SupplyPressure = 600;
    m_records.Put({ Positioner, 182, 4 }, SupplyPressure * position / 100);
}
