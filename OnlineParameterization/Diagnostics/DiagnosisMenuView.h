#pragma once

#include "DevicePages/MenuButtons.h"
#include "OnlineParameterization/Pages/ServiceChange.h"

// The menu of the diagnostic tests. Some of them want the device out of service, so that can be changed here.
class CDiagnosisMenuView final : public CDeviceView {
public:
    CDiagnosisMenuView(std::int32_t viewId, const SPageContext& context);

private:
    const CMenuButtons m_buttons;
    CServiceChange m_service;
};
