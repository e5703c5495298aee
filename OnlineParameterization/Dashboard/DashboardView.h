#pragma once

#include "OnlineParameterization/Dashboard/HealthPanel.h"
#include "OnlineParameterization/Dashboard/ModePanel.h"
#include "OnlineParameterization/Dashboard/PressurePanel.h"
#include "OnlineParameterization/Dashboard/TravelPanel.h"
#include "OnlineParameterization/Pages/ServiceChange.h"

// What the positioner does right now, and the way to lead it: the first page that a user sees.
class CDashboardView final : public CDeviceView {
public:
    CDashboardView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void ApplyTexts() override;
    void RefreshControls() override;

protected:
    void OnParameter(std::uint32_t parameter) override;
    void OnAgeChanged() override;
    void showEvent(QShowEvent* event) override;

private:
    void RequestMotion();
    void RequestCondition();
    void ShowTemperature();
    void UpdateEntry();

    CPageMessage m_message;
    CTimelyWrite m_order; // the last one of the user: a setpoint or a mode
    CTravelPanel m_travel;
    CModePanel m_mode;
    CServiceChange m_service;
    CPressurePanel m_pressures;
    CHealthPanel m_health;
    CPageTimer m_motion;
    CPageTimer m_condition;
    CPageTimer m_failureMode;
    CPageTimer m_messageEnd;
};
