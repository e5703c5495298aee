#pragma once

// A valve with its actuator. It follows the setpoint with some lag and a little overshoot, and friction holds it until
// the force is large enough.
class CValve {
public:
    explicit CValve(double position)
        : m_actuator(position)
        , m_position(position)
    {
    }

    // In percent and seconds; a valve that moves needs steps of a hundredth.
    void Advance(double setpoint, double time);
    bool IsAtRest(double setpoint) const;

    double GetPosition() const { return m_position; }
    // What the actuator still pushes against the friction, in percent of travel.
    double GetStrain() const { return m_actuator - m_position; }

private:
    double m_actuator; // where it would be without friction
    double m_speed = 0;
    double m_position;
    bool m_isSliding = false;
};
