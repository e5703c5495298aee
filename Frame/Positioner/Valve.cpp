#include "Frame/Positioner/Valve.h"

#include <algorithm>
#include <cmath>

void CValve::Advance(double setpoint, double time)
{
    constexpr double Frequency = 4; // in radians each second
    constexpr double Damping = 0.7;
    constexpr double Friction = 0.1;
    constexpr double Standstill = 0.05; // percent each second

    const double acceleration = Frequency * Frequency * (setpoint - m_actuator) - 2 * Damping * Frequency * m_speed;
    m_speed += acceleration * time;
    m_actuator += m_speed * time;
    m_isSliding = m_isSliding ? std::abs(m_speed) > Standstill : std::abs(m_actuator - m_position) > Friction;
    if (m_isSliding)
        m_position = std::clamp(m_actuator, 0.0, 100.0);
}
