#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/Pages/DeviceView.h"

// Whether the device reports an alarm, and its category and priority. The device has one record for these settings of
// all its alarms, and has to be asked to put those of the wanted one there.
class CAlarmSettings final : public CPagePart {
public:
    enum EParameter : std::uint32_t {
        Alarm = ParameterId::AlarmBasicSettingsId,
        IsOn = ParameterId::AlarmBasicSettingsEnable,
        Category = ParameterId::AlarmBasicSettingsCategory,
        Priority = ParameterId::AlarmBasicSettingsUrgency,
        Acknowledgement = ParameterId::AlarmBasicSettingsAcknowledge
    };

    explicit CAlarmSettings(CDeviceView& page);

    // The parameters hold the settings of the alarm that was asked for last. Nothing is told when there is no answer.
    std::function<void(std::uint32_t alarm)> onRead;
    void Read(std::uint32_t alarm);
    void Stop(); // reading: what comes now may be older than what is entered next
    struct SValues { // empty: stays as it is
        QString isOn {};
        QString category {};
        QString priority {};
        bool isAcknowledged = false;
    };
    // To enter; the write of the parameter Alarm then stands for all of them.
    static std::vector<CDeviceAccess::SEntry> MakeRecord(std::uint32_t alarm, const SValues& values);

    static bool IsPart(std::uint32_t parameter) { return parameter >= Alarm && parameter <= Acknowledgement; }

    void OnLeave() override { Stop(); }
    void OnParameter(std::uint32_t parameter) override;

private:
    void OnReply(const CDeviceCommand::SReply& reply);

    const CDeviceAccess& m_device;
    CDeviceCommand::CCaller m_caller;
    std::uint32_t m_alarm = 0; // that is awaited
    bool m_isReady = false; // the device says that it has put them there
};
