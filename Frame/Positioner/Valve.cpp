/*
 * Models the actuator as a damped spring that is drawn to the setpoint, and the valve as a body
 * that sticks to or slides with it.
 */
#include "Frame/Positioner/Valve.h"

#include <algorithm>
#include <cmath>

bool CValve::IsAtRest(double setpoint) const
{
    constexpr double Trace = 1e-4;
    return !m_isSliding && std::abs(m_speed) < Trace && std::abs(m_actuator - setpoint) < Trace;
}

void CValve::Advance(double setpoint, double time)
{
    if (IsAtRest(setpoint))
        return;
    constexpr double Frequency = 4; // in radians each second
    constexpr double Damping = 0.7;
    constexpr double Friction = 0.1;
    constexpr double Standstill = 0.05; // percent each second

    const double acceleration = Frequency * Frequency * (setpoint - m_actuator) - 2 * Damping * Frequency * m_speed;
    m_speed += acceleration * time;
    m_actuator += m_speed * time;
    // A valve at rest breaks loose beyond 0.1 percent of strain, then slides until the actuator
    // has almost stopped.
    m_isSliding = m_isSliding ? std::abs(m_speed) > Standstill : std::abs(m_actuator - m_position) > Friction;
    if (m_isSliding)
        m_position = std::clamp(m_actuator, 0.0, 100.0);
}
