#pragma once

#include "OnlineParameterization/Alarms/AlarmSettings.h"
#include "OnlineParameterization/Pages/ParameterView.h"

// The settings of one diagnostic alarm that the user picks, and the limits that make the device raise it. Nothing can
// be changed before it was read for this very alarm.
class CDiagnosticAlarmView final : public CParameterView {
public:
    CDiagnosticAlarmView(std::int32_t viewId, const SPageContext& context);

    void ApplyTexts() override;

protected:
    void OnParameter(std::uint32_t parameter) override;
    void OnWriteFailed(std::uint32_t parameter) override;
    void RequestReads(const std::vector<std::uint32_t>& parameters) override;
    void RequestWrites(const std::vector<std::uint32_t>& parameters) override;
    void UpdateEditability() override;

private:
    void ListAlarms();
    void PickAlarm();
    void ClearFields();
    void ShowSymptoms();
    void OnSettings();

    CAlarmSettings m_settings { *this };
    std::vector<std::uint32_t> m_alarms; // as listed, after the first item
    std::uint32_t m_alarm = 0; // picked; 0: none
    std::vector<SParameterField> m_rows;
    SParameterTable m_table;
};
