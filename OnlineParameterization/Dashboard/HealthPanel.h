#pragma once

#include "OnlineParameterization/Pages/DeviceView.h"

// How near valve, actuator, positioner and control are to an alarm, and why.
class CHealthPanel final : public CPagePart {
public:
    CHealthPanel(CDeviceView& page);

    void OnActivate() override;
    void OnParameter(std::uint32_t parameter) override;

private:
    void ShowAll();
    void Show(int row, double percent);
    void ShowCause(std::uint32_t parameter) const;
};
