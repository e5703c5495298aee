/*
 * Declares the page for the travel histogram, which keeps no copy of the bars beside the chart.
 */
#pragma once

#include "OnlineParameterization/Pages/FrameUpload.h"
#include "OnlineParameterization/Pages/PageStatus.h"
#include "OnlineParameterization/Pages/ResultFiles.h"

class CBarChart;

// How much of its time the valve has spent in each part of its travel.
class CTravelHistogramView final : public CDeviceView {
public:
    CTravelHistogramView(std::int32_t viewId, const SPageContext& context);

    void Deactivate() override;
    void ApplyTexts() override;
    void RefreshControls() override;

private:
    void OnUpload();
    void OnFrame(const CFrameUpload::SFrame& frame);
    void OnClear();
    bool Save(const QString& path) const;
    // False, with the chart unchanged, when the file can't be read, has fewer than sixteen words
    // or has something else than whole numbers among the first sixteen.
    bool Load(const QString& path);
    void End(const char* status);
    void EnableButtons();

    CBarChart& m_chart;
    CFrameUpload m_upload;
    CResultFiles m_files;
    CPageStatus m_status;
};
