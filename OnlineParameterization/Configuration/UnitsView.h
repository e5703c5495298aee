#pragma once

#include "OnlineParameterization/Pages/ParameterView.h"

// The units in which the device tells its values.
class CUnitsView final : public CParameterView {
public:
    CUnitsView(std::int32_t viewId, const SPageContext& context);

    void OnDefault() override;
};
