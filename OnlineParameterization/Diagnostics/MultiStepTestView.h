#pragma once

#include "OnlineParameterization/Diagnostics/TestView.h"

// Moves the valve in growing steps above and below its start and shows how it follows, with what the device has found
// out about each step.
class CMultiStepTestView final : public CTestView {
public:
    CMultiStepTestView(std::int32_t viewId, const SPageContext& context);

    void ApplyTexts() override;

protected:
    SPlan MakePlan() const override;
    std::uint32_t ChooseCommand() const override;
    int CountVectorFrames() const override;
    void OnVectors(const CFrameUpload::SFrame& frame) override;
    void OnResults() override;
    void OnFileOpened() override { ForgetSteps(); }
    void DrawPlan() override;
    void ClearResults() override;
    void EnableButtons() override;

private:
    // In the order of the device, behind the first line of their list.
    enum EResult { NoResult, DeadTime, T63, T86, Overshoot, SettlingTime, ResultCount = SettlingTime };

    std::vector<double> GetStepTimes() const;
    EResult GetSelected() const;
    double GetResult(std::size_t step) const; // the selected one; no number (NaN) when it was lost
    void ForgetSteps();
    void ListResults();
    void HideMarks();
    void Mark(std::size_t step);

    SPlotChannel& m_resultMark;
    SPlotChannel& m_startMark;
    std::vector<double> m_results; // those of one step after those of the other; empty: none were fetched
};
