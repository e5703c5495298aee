#pragma once

#include "OnlineParameterization/Pages/DeviceView.h"

// The dials for the air, if the device has the sensors.
class CPressurePanel final : public CPagePart {
public:
    CPressurePanel(CDeviceView& page);

    void OnActivate() override { Show(); }
    void OnParameter(std::uint32_t parameter) override;

private:
    void Show();
};
