#pragma once

#include "OnlineParameterization/Alarms/AlarmList.h"

class CGrid;

// The list of the device's alarms. It leads to the information on each of them and to their configuration.
class CAlarmStatusView final : public CDeviceView {
public:
    CAlarmStatusView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void ApplyTexts() override;
    void RefreshControls() override;

protected:
    void OnAgeChanged() override;
    void OnParameter(std::uint32_t parameter) override;

private:
    void SetColumns();
    void ShowAlarms();
    void ShowAlarm(int row, const SAlarm& alarm);
    void ShowDescription();
    void ShowState();
    const SAlarm* GetCurrentAlarm() const; // null: none
    void OpenInformation();
    void PollAll();

    CGrid& m_grid;
    CAlarmList m_alarms;
    CPageTimer m_failureMode;
    std::uint32_t m_currentAlarm = 0; // its row moves
    int m_alarmCount = 0; // that the device has told last
    bool m_isPollingAll = false; // at the user's request
    bool m_hasSetTime = false;
    bool m_hasOpenedAlarm = false; // there the user may have acknowledged it
};
