/*
 * Moves a calibration through its statuses, where the table of phases tells how long each lasts,
 * where the valve goes and what follows. Execute and Continue start a phase, Advance lets time
 * pass and changes the status, and GetState derives from status and m_isWhole whether anything
 * still runs. The other methods ask GetState first, so its cases decide which commands count and
 * when a setpoint is given.
 */
#include "Frame/Positioner/SelfCalibration.h"

#include "DTMSpecific/Parameters/DeviceCommands.h"

#include <algorithm>
#include <iterator>

using enum SelfCalibration::EStatus;

namespace {

// What goes on by itself.
constexpr struct SPhase {
    std::uint8_t status;
    double length;
    double firstSetpoint; // for half of it
    double secondSetpoint;
    std::uint8_t next; // unless something is found
} Phases[] = {
    { TravelRuns, 1, 0, 100, TravelDone },
    { SearchesLeakage, 1, 50, 50, IsTight },
    { IsTight, 0.5, 50, 50, TunesPulses },
    { TunesPulses, 1, 40, 60, PulsesTuned },
    { PulsesTuned, 0.5, 50, 50, TunesSteps },
    { TunesSteps, 1, 30, 70, StepsTuned },
    { StepsTuned, 0.5, 50, 50, EstimatesFriction },
    { EstimatesFriction, 1, 45, 55, FrictionEstimated },
    { FrictionEstimated, 0.5, 50, 50, EstimatesPlay },
    { EstimatesPlay, 1, 48, 52, PlayEstimated },
    { PlayEstimated, 0.5, 50, 50, Tuned },
};

// The status must be in the table; the callers make sure of it by asking for EState::Runs first.
const SPhase& GetPhase(std::uint8_t status) { return *std::ranges::find(Phases, status, &SPhase::status); }

}

void CSelfCalibration::Enter(std::uint8_t status)
{
    m_status = status;
    m_age = 0;
}

bool CSelfCalibration::Execute(std::uint8_t command)
{
    if (command == SelfCalibration::Stop) {
        Enter(NotCalibrated);
        return true;
    }
    if (GetState() == EState::Runs)
        return false;
    // Taken before Enter changes the status. A whole run rests at TravelDone, which is no phase,
    // and at Leaks; the next command from there keeps it whole.
    const bool goesOn = m_isWhole && (m_status == TravelDone || m_status == Leaks);
    switch (command) {
    case SelfCalibration::FindEndPositions:
    case SelfCalibration::DoAll:
        m_isWhole = command == SelfCalibration::DoAll;
        Enter(TravelRuns);
        return true;
    case SelfCalibration::SearchLeakage:
        m_isWhole = goesOn;
        Enter(SearchesLeakage);
        return true;
    case SelfCalibration::Tune:
        m_isWhole = goesOn;
        Enter(TunesPulses);
        return true;
    default:
        return false;
    }
}

bool CSelfCalibration::Continue()
{
    if (GetState() != EState::Waits)
        return false;
    // Only two statuses wait: low air supply repeats the search for the end positions, a leak is
    // accepted and tuning begins.
    Enter(m_status == AirSupplyLow ? TravelRuns : TunesPulses);
    return true;
}

void CSelfCalibration::Abort()
{
    if (GetState() == EState::Runs || GetState() == EState::Waits)
        Enter(NotCalibrated);
}

void CSelfCalibration::Refuse(std::uint8_t command)
{
    if (GetState() != EState::Runs && command >= SelfCalibration::FindEndPositions
        && command <= SelfCalibration::SearchLeakage)
        Enter(NotCalibrated);
}

void CSelfCalibration::Advance(double time, const SFindings& findings)
{
    m_age += time;
    while (GetState() == EState::Runs && m_age >= GetPhase(m_status).length) {
        // Enter resets the age, so the surplus is carried over. In a whole run without leakage,
        // 1.7 from the beginning of SearchesLeakage passes IsTight and ends 0.2 into TunesPulses.
        const double rest = m_age - GetPhase(m_status).length;
        if (m_status == TravelRuns)
            Enter(findings.travelStatus);
        else if (m_status == SearchesLeakage && findings.hasLeakage)
            Enter(Leaks);
        else if (m_status == StepsTuned && !m_isWhole)
            Enter(Tuned);
        else
            Enter(GetPhase(m_status).next);
        m_age = rest;
    }
}

CSelfCalibration::EState CSelfCalibration::GetState() const
{
    if (m_status == AirSupplyLow || (m_status == Leaks && m_isWhole))
        return EState::Waits;
    if (m_status == NotCalibrated)
        return EState::Aborted;
    if (m_status >= NoMovement && m_status <= LastTravelError)
        return EState::Failed;
    const bool isPhase = std::ranges::find(Phases, m_status, &SPhase::status) != std::end(Phases);
    // IsTight leads on to tuning only in a whole run; otherwise the search for leakage is done
    // there.
    return isPhase && (m_status != IsTight || m_isWhole) ? EState::Runs : EState::Done;
}

std::optional<double> CSelfCalibration::GetSetpoint() const
{
    if (GetState() != EState::Runs)
        return {};
    const SPhase& phase = GetPhase(m_status);
    // During TravelRuns this is 0 percent up to an age of 0.5, then 100.
    return m_age < phase.length / 2 ? phase.firstSetpoint : phase.secondSetpoint;
}
