#pragma once

#include "OnlineParameterization/Diagnostics/TestView.h"

// The partial stroke test: the valve leaves its position for a moment and comes back, which proves that it can move.
// The user starts it, or the device does so by itself at regular intervals, until that is switched off here.
class CStrokeTestView final : public CTestView {
public:
    CStrokeTestView(std::int32_t viewId, const SPageContext& context);

    void ApplyTexts() override;

protected:
    SPlan MakePlan() const override;
    std::uint32_t ChooseCommand() const override;
    void DrawPlan() override;
    void OnApplied() override;
    void OnFinished() override;
    void OnFirstPosition(double position) override;
    void OnVectors(const CFrameUpload::SFrame& frame) override;
    void OnResults() override;
    void OnFileOpened() override;
    void ClearResults() override;
    void OnParameter(std::uint32_t parameter) override;
    void UpdateEditability() override;
    void EnableButtons() override;

private:
    void SwitchAutomatic();
    void StopAutomatic();
    bool IsRamp() const;
    double GetWaitingTime() const;
    void ShowT63(double time);
    void ShowAutomatic();
    QStringList ListAutomatic() const;

    CDeviceCommand::CCaller m_switch; // of the automatic test
    SPlotChannel& m_t63;
    std::optional<double> m_startPosition; // where the valve stood in the recorded test
    QStringList m_lines; // of the list
    bool m_hasTested = false; // with the settings that are in the device
    bool m_hasUploaded = false;
    bool m_isAutomatic = false; // as the device has told last
    bool m_isStarting = false; // the automatic test
    CClock::Duration m_orderTime {}; // of that
    bool m_isStopping = false; // or should, as nobody knows whether it is on; until it is off
};
