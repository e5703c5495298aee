#pragma once

#include "OnlineParameterization/Alarms/AlarmSettings.h"
#include "OnlineParameterization/Pages/ParameterView.h"

#include <deque>
#include <map>

// The five alarms that can switch the digital output. Each is written by its own button.
class COutputAlarmView final : public CParameterView {
public:
    COutputAlarmView(std::int32_t viewId, const SPageContext& context);

    void OnRead() override;
    void OnDefault() override;

protected:
    void OnParameter(std::uint32_t parameter) override;
    void OnWriteFailed(std::uint32_t parameter) override;
    void RequestReads(const std::vector<std::uint32_t>& parameters) override;
    void RequestWrites(const std::vector<std::uint32_t>& parameters) override;
    bool CanDoWithout(std::uint32_t parameter) const override { return parameter == CAlarmSettings::Alarm; }
    CParameterFields::SOutcome EnterOwn(int applyButton, std::vector<std::uint32_t>& entered) override;

private:
    void ShowSettings(std::uint32_t alarm);
    void CheckWrittenSettings();

    CAlarmSettings m_settings { *this };
    std::deque<std::uint32_t> m_awaited; // alarms whose settings are read, one after the other
    std::map<std::uint32_t, QString> m_isOn; // whether the device reports the alarm
    QString m_temperatureUnit; // of what is entered
    std::uint32_t m_written = 0; // the alarm whose settings should be what the user has entered
    bool m_isJudged = false; // by what was known when its write failed
};
