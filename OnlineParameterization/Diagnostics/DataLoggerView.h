#pragma once

#include "OnlineParameterization/Diagnostics/DataLog.h"
#include "OnlineParameterization/Pages/DeviceView.h"
#include "OnlineParameterization/Pages/ResultFiles.h"

#include <set>

// Reads up to eight values of the device again and again for a while and draws them over time. A run ends when the page
// is left.
class CDataLoggerView final : public CDeviceView {
public:
    CDataLoggerView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void Deactivate() override;
    void ApplyTexts() override;
    void RefreshControls() override;

protected:
    void OnParameter(std::uint32_t parameter) override;

private:
    void OnStart();
    void OnReset();
    void Select(bool isSelected);
    void ForgetRun();
    bool Load(const QString& path);

    void ExpectValues();
    void BeginSample();
    void EndSample();
    void OnTick();
    void End(const char* status);
    void RequestSettings() const;
    void ApplyScales();

    bool HasPressures() const;
    void ShowSensors();
    void ShowChannels();
    void ShowRunStatus();
    void ShowStatus(const QString& status);
    void EnableFields();

    CDataLog m_log;
    CResultFiles m_files;
    CPageTimer m_tick; // runs as long as the log does
    CPageTimer m_refresh;
    CClock::Duration m_start {};
    std::chrono::seconds m_interval {};
    std::int64_t m_sample = 0; // the one that is being taken
    std::int64_t m_lastSample = 0;
    std::set<std::uint32_t> m_awaited; // records of this sample
    int m_gapCount = 0;
    const char* m_runStatus = ""; // in English, without the gaps
    QString m_runEnd;
};
