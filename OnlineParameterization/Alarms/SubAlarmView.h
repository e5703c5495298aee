#pragma once

#include "OnlineParameterization/Pages/TimelyWrite.h"

// What one alarm means and what to do about it. The user can acknowledge it here.
class CSubAlarmView final : public CDeviceView {
public:
    CSubAlarmView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void ApplyTexts() override;
    void RefreshControls() override;

protected:
    void OnParameter(std::uint32_t parameter) override;

private:
    enum class EOutcome { None, Waiting, Acknowledged, Refused };

    void ShowAlarm();
    void ShowOutcome();
    void Acknowledge();
    void EndAcknowledging(EOutcome outcome);

    CPageTimer m_tags;
    CTimelyWrite m_write; // the alarm may come anew meanwhile
    EOutcome m_outcome = EOutcome::None; // of the user's acknowledgement
};
