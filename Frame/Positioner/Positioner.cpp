/*
 * Plays a valve positioner on top of a set of records. Read and Write first let the real time
 * since the last call pass, so that the caller meets the state of this moment. A write is checked
 * against the old records, stored, and only then acted on, because the handlers take their
 * arguments from the records. Advance cuts time into steps that move the valve, the calibration
 * and the running command. ShowMeasurements and ShowCalibration copy the outcome back into the
 * records, which is how a reader on the bus gets to see it.
 */
#include "Frame/Positioner/Positioner.h"

#include "DTMSpecific/Parameters/BlockMode.h"
#include "DTMSpecific/Parameters/DeviceCommands.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

using enum EDeviceBlock;

constexpr EDeviceBlock Blocks[] = { Physical, Positioner, Temperature, Transmitter, Output, FirstInput, SecondInput };
// A write changes only the target. EnterMode copies it into the first byte of Modes, which the
// rest of the code obeys, and Check tests it against the second byte.
constexpr std::uint8_t TargetMode = 5; // of every block
constexpr std::uint8_t Modes = 6; // actual, permitted and normal
constexpr SDevicePlace WriteLocking { Physical, 18 };
constexpr SDevicePlace FactoryReset { Physical, 19 };
constexpr SDevicePlace CalibrationCommand { Positioner, 33 };
constexpr SDevicePlace CalibrationStatus { Positioner, 34 };
// The entry selects which of the 33 points the next record shows and takes; the points themselves
// are kept in m_tablePoints.
constexpr SDevicePlace TableEntry { Positioner, 90 };
constexpr SDevicePlace TablePoint { Positioner, 91 };
constexpr SDevicePlace AlarmSettings { Positioner, 159 };
// Byte 0 is the request, byte 1 its status, and the argument is a float from byte 3 on.
constexpr SDevicePlace CommandRecord { Positioner, 164 };
constexpr SDevicePlace SetpointSource { Positioner, 80 };
constexpr SDevicePlace ActuatorFunction { Positioner, 102 };
constexpr SDevicePlace BoardTemperature { Positioner, 181 };
constexpr SDevicePlace Pressures { Positioner, 182 }; // supply, C+, C- and their unit
constexpr SDevicePlace HostTime { Positioner, 193 };
constexpr SDevicePlace Setpoint { Output, 9 };
constexpr SDevicePlace RemoteSetpoint { Output, 14 };
constexpr SDevicePlace Readback { Output, 12 };
constexpr SDevicePlace OutputValue { Output, 37 };

// How the positioner names the source of its setpoint.
constexpr struct {
    // The automatic row has to stay the first: ShowMeasurements takes the number of the automatic
    // source from there.
    BlockMode::EBlockMode mode;
    std::uint8_t source; // automatic, local, DTM
    std::uint8_t event; // automatic, manual, DTM
} SetpointSources[]
    = { { BlockMode::Automatic, 0, 0 }, { BlockMode::Manual, 2, 2 }, { BlockMode::LocalOverride, 1, 1 } };

CDeviceMemory::Address Locate(const SDevicePlace& place) { return CDeviceMemory::Locate(place.block, place.index); }

}

// The valve starts where the readback record says it is, so m_records has to stay declared before
// m_valve.
CPositioner::CPositioner(CDeviceMemory records)
    : m_records(std::move(records))
    , m_valve(m_records.Get<float>(Readback))
{
    // The valve follows the setpoint as it is.
    constexpr std::size_t LastPoint = 20;
    // A point is x and y as two floats of four bytes. Point 3 is 15/15 and point 20 is 100/100;
    // the points 21 to 32 repeat 100/100, so the curve never falls back.
    for (std::size_t i = 0; i < m_tablePoints.size(); ++i) {
        const auto percent = static_cast<float>(5 * std::min(i, LastPoint));
        m_tablePoints[i] = Bytes(8);
        PutNumber(m_tablePoints[i], 0, percent);
        PutNumber(m_tablePoints[i], 4, percent);
    }
    ShowMeasurements();
}

// Not free of effects: the time that passes here can finish a calibration and add events to the
// history.
EDpv1Error CPositioner::Read(std::uint8_t slot, std::uint8_t index, Bytes& record)
{
    Update();
    return m_records.Read(slot, index, record);
}

EDpv1Error CPositioner::Write(std::uint8_t slot, std::uint8_t index, const Bytes& record)
{
    // The time up to now has to pass under the old values. Otherwise a new setpoint would move the
    // valve for the seconds before it was written.
    Update();
    const CDeviceMemory::Address address { slot, index };
    EDpv1Error error = Check(address, record);
    if (error == EDpv1Error::None)
        error = m_records.Write(slot, index, record);
    if (error == EDpv1Error::None)
        React(address);
    return error;
}

// Goes past Check and React, so a mode or command placed here starts nothing. The calibration
// status is the exception: m_calibration has to learn of it, or the next ShowCalibration would
// write its own status over the record. An empty record for it throws.
void CPositioner::Set(std::uint8_t slot, std::uint8_t index, const Bytes& record, bool isWritable)
{
    m_records.Set(slot, index, record, isWritable);
    if (CDeviceMemory::Address { slot, index } == Locate(CalibrationStatus))
        m_calibration.Enter(record.at(0));
}

// Asks neither the permitted modes nor keepsMode, which hold only for writes from the bus.
void CPositioner::SetMode(std::uint8_t mode)
{
    Update();
    m_records.Put({ Output, TargetMode }, mode);
    EnterMode(Output);
}

void CPositioner::RaiseAlarm(std::uint8_t id)
{
    if (m_alarms.Raise(id))
        m_history.AddEvent(EDeviceEvent::AlarmOn, id);
    m_alarms.Report(m_records);
}

void CPositioner::ClearAlarm(std::uint8_t id)
{
    if (m_alarms.Clear(id))
        m_history.AddEvent(EDeviceEvent::AlarmOff, id);
    m_alarms.Report(m_records);
}

// Replaces the whole list and, unlike RaiseAlarm and ClearAlarm, leaves no events in the history.
void CPositioner::SetAlarms(std::vector<SDeviceAlarm> alarms)
{
    m_alarms.Set(std::move(alarms));
    m_alarms.Report(m_records);
}

EDpv1Error CPositioner::Check(const CDeviceMemory::Address& address, const Bytes& record) const
{
    // While the lock record is 0 it is the only one that takes a write; otherwise nobody could
    // unlock the device from the bus.
    if (address != Locate(WriteLocking) && m_records.Get<std::uint16_t>(WriteLocking) == 0)
        return EDpv1Error::AccessDenied;
    if (record.size() != 1)
        return EDpv1Error::None;
    // React uses the entry as an index into m_tablePoints, so 32 is the last one accepted.
    bool isInRange = address != Locate(TableEntry) || record[0] < TablePointCount;
    for (const EDeviceBlock block : Blocks) {
        // The permitted modes are a mask. With 152 (128 + 16 + 8) a target of 8 shares a bit and
        // passes; 4 shares none and is out of range, and so is 0.
        if (address == CDeviceMemory::Locate(block, TargetMode))
            isInRange = (record[0] & m_records.Get<std::uint8_t>({ block, Modes, 1 })) != 0;
    }
    return isInRange ? EDpv1Error::None : EDpv1Error::InvalidRange;
}

void CPositioner::React(const CDeviceMemory::Address& address)
{
    for (const EDeviceBlock block : Blocks) {
        if (address == CDeviceMemory::Locate(block, TargetMode) && !keepsMode)
            EnterMode(block);
    }
    // After a write of the entry this is already the new one. Writing 4 there brings point 4 into
    // the point record, and a point written next goes back into m_tablePoints[4].
    const auto selected = m_records.Get<std::uint8_t>(TableEntry);
    if (address == Locate(TableEntry))
        m_records.Set(Locate(TablePoint).first, Locate(TablePoint).second, m_tablePoints[selected], true);
    else if (address == Locate(TablePoint))
        m_records.Read(address.first, address.second, m_tablePoints[selected]);
    else if (address == Locate(CalibrationCommand))
        Calibrate();
    else if (address == Locate(AlarmSettings))
        m_alarms.Store(m_records);
    else if (address == Locate(CommandRecord))
        Command();
    else if (address == Locate(HostTime))
        m_history.AddEvent(EDeviceEvent::TimeSet);
    else if (address == Locate(FactoryReset) && m_records.Get<std::uint16_t>(FactoryReset) == 1)
        return ResetToFactory();
    m_alarms.Report(m_records); // some are switched on and off with a record
    ShowMeasurements(); // which some records bring along
}

// The settings of SPositionerBehaviour are put aside and restored, since the assignment replaces
// them too. All else starts anew, including the valve, the alarms, the history and the command
// log. React returns right after this, as the constructor has already shown the measurements.
void CPositioner::ResetToFactory()
{
    const SPositionerBehaviour behaviour = *this;
    *this = CPositioner();
    static_cast<SPositionerBehaviour&>(*this) = behaviour;
}

void CPositioner::EnterMode(EDeviceBlock block)
{
    const auto mode = m_records.Get<std::uint8_t>({ block, TargetMode });
    // Has to be read before the next line overwrites it, or no change of mode would ever be
    // noticed.
    const auto last = m_records.Get<std::uint8_t>({ block, Modes });
    m_records.Put({ block, Modes }, mode);
    const auto* const source = std::ranges::find(SetpointSources, mode, [](const auto& row) { return row.mode; });
    // Modes without a row leave the setpoint source alone. Going from automatic to 128 keeps
    // source 0, and by that ShowMeasurements knows which setpoint to go on showing.
    if (block != Output || mode == last || source == std::end(SetpointSources))
        return;
    m_records.Put(SetpointSource, source->source);
    m_history.AddEvent(EDeviceEvent::ModeChanged, source->event);
}

void CPositioner::Command()
{
    // Logged before it is executed, so that the log holds the request as it was written, whatever
    // comes of it.
    m_commandLog.push_back(
        { m_records.Get<std::uint8_t>(CommandRecord), m_records.Get<float>({ Positioner, CommandRecord.index, 3 }) });
    m_commands.Execute(GetDevice(), Duration(duration).count());
    const SDevicePlace status { Positioner, CommandRecord.index, 1 };
    constexpr std::uint8_t Finished = 2;
    // A status of finished right after Execute means that the command took no time. One that ends
    // later, in Step, keeps its status.
    if (isTerse && m_records.Get<std::uint8_t>(status) == Finished)
        m_records.Put<std::uint8_t>(status, 0);
    const SDevicePlace frameOwner { Positioner, 186, 1 };
    // Only a frame that bears the number of this command is passed off as another's, so a command
    // that leaves no such frame uses up none of the count.
    if (foreignFrames > 0 && m_records.Get<std::uint8_t>(frameOwner) == m_records.Get<std::uint8_t>(CommandRecord)) {
        --foreignFrames;
        constexpr std::int16_t Foreign = 12345;
        m_records.Put<std::uint8_t>(frameOwner, 99);
        m_records.Put({ Positioner, frameOwner.index, 4 }, Foreign); // the first value
    }
    ShowCalibration();
}

void CPositioner::Calibrate()
{
    const auto command = m_records.Get<std::uint8_t>(CalibrationCommand);
    const auto mode = m_records.Get<std::uint8_t>({ Output, Modes });
    const bool isInUse = mode == BlockMode::Automatic || mode == BlockMode::RemoteCascade;
    // The actual mode counts, not the target. Stop gets through in every mode, so that a
    // calibration can still be ended after a change to automatic.
    if (isInUse && command != SelfCalibration::Stop)
        m_calibration.Refuse(command);
    else
        m_calibration.Execute(command);
    ShowCalibration();
}

// Called after everything that may move the calibration on. The record is written each time, an
// event only when the state has changed. Waiting is remembered but not logged: running, waiting,
// done gives one start and one finish.
void CPositioner::ShowCalibration()
{
    m_records.Put(CalibrationStatus, m_calibration.GetStatus());
    const auto state = m_calibration.GetState();
    if (state == std::exchange(m_calibrationState, state) || state == CSelfCalibration::EState::Waits)
        return;
    const bool isDone = state == CSelfCalibration::EState::Done;
    m_history.AddEvent(state == CSelfCalibration::EState::Runs ? EDeviceEvent::CalibrationStarted
            : isDone                                           ? EDeviceEvent::CalibrationFinished
                                                               : EDeviceEvent::CalibrationAborted);
}

// With a speed of 10, three real seconds become 30. At speed 0 no step is made, but the
// measurements are still brought up to date from the records.
void CPositioner::Update()
{
    const Clock::time_point now = Clock::now();
    const Duration passed = now - m_lastUpdate;
    m_lastUpdate = now;
    Advance(passed * speed);
}

void CPositioner::Advance(Duration time)
{
    constexpr double ShortStep = 0.01;
    constexpr double LongStep = 10; // while nothing happens
    double step = 0;
    // Whether it is idle is asked anew for each step, since a step can end what was going on. At
    // rest, 25 s take three steps of 10, 10 and 5. The last step is the rest itself, so the loop
    // ends at exactly 0 despite rounding.
    for (double rest = time.count(); rest > 0; rest -= step) {
        const bool isCalibrating = m_calibration.GetState() == CSelfCalibration::EState::Runs;
        const bool isIdle = !isCalibrating && !m_commands.IsRunning() && m_valve.IsAtRest(GetSetpoint());
        step = std::min(rest, isIdle ? LongStep : ShortStep);
        Step(step);
    }
    ShowMeasurements();
}

// The setpoint is taken once and holds for the whole step. The valve moves first, so that the
// history and the commands get its new position. A stuck positioner still follows its setpoint and
// only stops getting on with calibrations and commands.
void CPositioner::Step(double time)
{
    const double setpoint = GetSetpoint();
    m_time += time;
    m_valve.Advance(setpoint, time);
    m_history.AddTravel(m_valve.GetPosition(), setpoint - m_valve.GetPosition(), time);
    if (isStuck)
        return;
    constexpr double PhaseSteps = 8;
    // Counted in phases: at a duration of 1000 ms a phase lasts 8 s, and a step of 0.01 s is
    // 0.00125 of it.
    m_calibration.Advance(time / (PhaseSteps * Duration(duration).count()), { calibrationFault, hasLeakage });
    ShowCalibration();
    m_commands.Advance(GetDevice(), time, m_valve.GetPosition());
}

// Who leads the valve; nobody lets it stand still.
double CPositioner::GetSetpoint() const
{
    // A running command goes before a calibration, and both go before the mode.
    const auto procedure = m_commands.GetSetpoint() ? m_commands.GetSetpoint() : m_calibration.GetSetpoint();
    if (procedure)
        return *procedure;
    // Anything can be written there.
    const auto follow
        = [this](const SDevicePlace& place) { return std::fmin(std::fmax(m_records.Get<float>(place), -20.0), 120.0); };
    // Unlike clamp, fmax and fmin drop a NaN: it becomes -20, and 500 becomes 120. In a mode
    // without a setpoint of its own the valve gets its own position and so stays where it is.
    switch (m_records.Get<std::uint8_t>({ Output, Modes })) {
    case BlockMode::Automatic:
        return follow(Setpoint);
    case BlockMode::RemoteCascade:
        return follow(RemoteSetpoint);
    case BlockMode::Manual:
        return follow(OutputValue);
    default:
        return m_valve.GetPosition();
    }
}

void CPositioner::ShowMeasurements()
{
    const double position = m_valve.GetPosition();
    const auto put = [this](float value, std::initializer_list<SDevicePlace> places) {
        for (const SDevicePlace& place : places)
            m_records.Put(place, value);
    };
    const auto mode = m_records.Get<std::uint8_t>({ Output, Modes });
    // The output value goes along with the setpoint, so that a change to manual takes over the
    // last one and the valve doesn't jump.
    if (mode == BlockMode::Automatic || mode == BlockMode::RemoteCascade)
        put(m_records.Get<float>(mode == BlockMode::Automatic ? Setpoint : RemoteSetpoint), { OutputValue });
    // A valve that follows nobody deviates from the setpoint that the positioner still shows.
    const bool isAutomatic = m_records.Get<std::uint8_t>(SetpointSource) == SetpointSources[0].source;
    // Out of service with a setpoint of 50 and the valve at 30, this shows a deviation of 20;
    // GetSetpoint would give 30 and hide it.
    const double setpoint = mode == BlockMode::OutOfService || mode == BlockMode::LocalOverride
        ? m_records.Get<float>(isAutomatic ? Setpoint : OutputValue)
        : GetSetpoint();
    put(float(setpoint), { { Positioner, 57 } });
    put(float(position), { Readback, { Positioner, 58 }, { SecondInput, 10 } });
    put(float(setpoint - position), { { Output, 32 }, { Positioner, 183 } });
    enum EPosition : std::uint8_t { Closed = 1, Open = 2, Between = 3 };
    m_records.Put<std::uint8_t>({ Output, 31 }, position <= 0 ? Closed : position >= 100 ? Open : Between);

    // The air breathes a little, and the spring or the other chamber holds against the first one.
    const double supply = 600 + 3 * std::sin(m_time / 11);
    const bool isDoubleActing = m_records.Get<std::uint8_t>(ActuatorFunction) == 0;
    const double force = 2 * position + 20 * m_valve.GetStrain();
    // Double acting at position 50, without strain and with a supply of 600: the force is 100, the
    // chambers get 350 and 250, and their difference is the force again. With a spring it is 200
    // and 0.
    const double first = std::clamp(isDoubleActing ? supply / 2 + force / 2 : 100 + force, 0.0, supply);
    const double second = isDoubleActing ? std::clamp(supply - first, 0.0, supply) : 0;
    const double pressures[] = { supply, first, second };
    for (std::size_t i = 0; i < std::size(pressures); ++i)
        m_records.Put({ Positioner, Pressures.index, 4 * i }, float(pressures[i] / GetPressureUnit(m_records)));

    const double celsius = 24.5 + 0.4 * std::sin(m_time / 97);
    const double temperatures[] = { celsius, celsius * 1.8 + 32, celsius + 273.15 };
    // A unit beyond the table counts as the last one. 24.5 degrees are shown as 24.5, 76.1 or
    // 297.65; the two temperature inputs below stay in Celsius whatever is chosen here.
    const std::size_t temperatureUnit = m_records.Get<std::uint8_t>({ Positioner, BoardTemperature.index, 4 });
    m_records.Put(BoardTemperature, float(temperatures[std::min(temperatureUnit, std::size(temperatures) - 1)]));
    put(float(celsius), { { Temperature, 8 }, { FirstInput, 10 } });
}
