#pragma once

#include "OnlineParameterization/Diagnostics/TrendFile.h"
#include "OnlineParameterization/Pages/FrameUpload.h"
#include "OnlineParameterization/Pages/PageStatus.h"
#include "OnlineParameterization/Pages/ResultFiles.h"

// What the device remembers of its position, its deviation or its friction over a day, a month, a year and 25 years.
class CTrendView final : public CDeviceView {
public:
    CTrendView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void Deactivate() override;
    void ApplyTexts() override;
    void RefreshControls() override;

private:
    void OnVariableSelected();
    void ShowNone();
    void OnUpload();
    void RequestSpan();
    void OnFrame(const CFrameUpload::SFrame& frame);
    void OnSpanEnd();
    void End(const char* status);
    bool Load(const QString& path);
    void SetTrends(STrends trends);
    void SetRange(double minimum, double maximum);
    void ShowTitle();
    void Plot(std::size_t span);
    void EnableButtons();

    STrends m_trends;
    bool m_isFromFile = false;
    CFrameUpload m_upload;
    CResultFiles m_files;
    CPageStatus m_status;
    std::size_t m_span = 0; // that is being fetched
};
