#pragma once

#include <cstdint>
#include <optional>

// How a positioner calibrates itself: one phase after the other, each with its own status, and each moves the valve.
class CSelfCalibration {
public:
    enum class EState { Runs, Waits, Done, Failed, Aborted };

    // What it will find.
    struct SFindings {
        std::uint8_t travelStatus = 0; // that the search for the end positions ends with
        bool hasLeakage = false;
    };

    // True when it begins, or ends, with such a command. The one to stop counts even when nothing runs.
    bool Execute(std::uint8_t command);
    // False when it doesn't wait for that.
    bool Continue();
    void Abort();
    // The valve is in use.
    void Refuse(std::uint8_t command);
    // By so many phases.
    void Advance(double time, const SFindings& findings);

    std::uint8_t GetStatus() const { return m_status; }
    EState GetState() const;
    // Where it wants the valve, in percent; none when it lets go of it.
    std::optional<double> GetSetpoint() const;

    // Begins the phase with that status, or stays at it.
    void Enter(std::uint8_t status);

private:
    std::uint8_t m_status = 0;
    double m_age = 0; // of the present phase
    bool m_isWhole = false; // goes on after the search for leakage
};
