#pragma once

#include "OnlineParameterization/Pages/ParameterView.h"

// Who the device is, for reading alone.
class CBusInformationView final : public CParameterView {
public:
    CBusInformationView(std::int32_t viewId, const SPageContext& context);

protected:
    void RequestReads(const std::vector<std::uint32_t>& parameters) override;
};
