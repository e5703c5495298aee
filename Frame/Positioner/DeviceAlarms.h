#pragma once

#include "Frame/Positioner/DeviceMemory.h"

#include <map>
#include <vector>

struct SDeviceAlarm {
    enum EState : std::uint8_t { GoneUnseen, Active, Gone, ActiveAcknowledged };

    std::uint8_t id = 0;
    std::uint8_t category = 0; // out of specification, maintenance required, check function, failure
    std::uint8_t urgency = 0; // from low to very high
    std::uint8_t state = Active;

    bool IsActive() const { return state == Active || state == ActiveAcknowledged; }
};

// The alarms of the positioner and their settings. An alarm stays in the list until it is gone and acknowledged; one
// that is switched off is not reported.
class CDeviceAlarms {
public:
    // False when nothing changes.
    bool Raise(std::uint8_t id);
    bool Clear(std::uint8_t id);
    void Set(std::vector<SDeviceAlarm> alarms) { m_alarms = std::move(alarms); }
    const std::vector<SDeviceAlarm>& Get() const { return m_alarms; }

    // The part of the alarms that was asked for, how many there are, the latest one, which is the last, and the health.
    void Report(CDeviceMemory& memory) const;

    // Takes the settings of an alarm from their record, and acknowledges it.
    void Store(CDeviceMemory& memory);
    void LoadSettings(CDeviceMemory& memory, std::uint8_t id) const;

private:
    struct SSettings {
        std::uint8_t category = 1;
        std::uint8_t urgency = 1;
    };
    SSettings GetSettings(std::uint8_t id) const;
    void Acknowledge(std::uint8_t id);
    static void ReportHealth(CDeviceMemory& memory, const std::vector<SDeviceAlarm>& alarms);

    std::vector<SDeviceAlarm> m_alarms; // in the order of their coming
    std::map<std::uint8_t, SSettings> m_settings; // that were changed
};
