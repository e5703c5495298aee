#pragma once

#include "OnlineParameterization/Alarms/AlarmList.h"
#include "OnlineParameterization/Pages/TimelyWrite.h"

#include <map>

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
    void FollowState();

    CPageTimer m_tags;
    CAlarmList m_alarms; // the alarm may come anew
    std::map<std::uint32_t, CTimelyWrite> m_writes; // by alarm: none takes the place of another one's
    std::uint32_t m_newest = 0; // whose alarm it is: the DTM tells the end of that write alone
    EOutcome m_outcome = EOutcome::None; // of the user's acknowledgement
};
