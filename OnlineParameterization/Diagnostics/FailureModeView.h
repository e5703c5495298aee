#pragma once

#include "OnlineParameterization/Pages/DeviceView.h"

// Puts the positioner into its failure mode and takes it out again. The status is what the device has said last; until
// it has answered an order, the page says that it waits.
class CFailureModeView final : public CDeviceView {
public:
    CFailureModeView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void Deactivate() override;
    void ApplyTexts() override;
    void RefreshControls() override;
    void ShowAges() override;

protected:
    void OnAgeChanged() override;

private:
    void Order(std::uint32_t command);
    void RepeatOrder();
    void Query();
    void OnReply(const CDeviceCommand::SReply& reply);
    void QueryLater();
    void OnSilence();
    void ShowState();
    const char* GetStatus() const;
    bool IsWaiting() const { return m_silence.IsRunning(); } // for what has become of an order
    // Unlike what the user has ordered last.
    bool IsUnmet() const { return m_ordered && *m_ordered != GetContext().state.m_headerIndicatorShown; }

    CDeviceCommand::CCaller m_caller;
    CPageTimer m_query; // until the device has said what it does
    CPageTimer m_watch;
    CPageTimer m_silence;
    std::optional<bool> m_ordered; // on or off
    bool m_hasNoAnswer = false; // to it
};
