/*
 * Declares the page that uploads and shows the event log: m_upload brings the frames, m_events
 * keeps what was read from them and m_grid shows it.
 */
#pragma once

#include "OnlineParameterization/Pages/FrameUpload.h"
#include "OnlineParameterization/Pages/PageStatus.h"

class CGrid;

// The events that the device has logged, in its order.
class CEventLogView final : public CDeviceView {
public:
    CEventLogView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void Deactivate() override;
    void ApplyTexts() override;
    void RefreshControls() override;

private:
    struct SEvent {
        std::uint8_t code = 0;
        std::uint8_t argument = 0;
    };

    void OnRefreshLog();
    void OnFrame(const CFrameUpload::SFrame& frame);
    void OnEnd();
    void End(const char* status);
    void Add(const SEvent& event);
    QString GetInformation(const SEvent& event) const;
    void SetColumns();
    void EnableButtons();

    CGrid& m_grid;
    CFrameUpload m_upload;
    CPageStatus m_status;
    // Kept beside the grid, so that its rows can be made again in another language.
    std::vector<SEvent> m_events;
    bool m_isCut = false; // nobody knows what follows the last frame
    // Stays set when the page is left, so a later visit does not set the time again.
    bool m_hasSetTime = false;
};
