#pragma once

#include "OnlineParameterization/Pages/ParameterView.h"

// How the positioner limits the travel, and its characteristic, which takes a device that is out of service.
class CPositionerView final : public CParameterView {
public:
    CPositionerView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;

protected:
    void OnParameter(std::uint32_t parameter) override;

private:
    void ShowService();
};
