#pragma once

#include "OnlineParameterization/Pages/ParameterView.h"

// How the positioner controls the valve. Beside the gains stand the times that follow from them.
class CTuningView final : public CParameterView {
public:
    CTuningView(std::int32_t viewId, const SPageContext& context);

protected:
    void UpdateEditability() override;

private:
    void ShowTimes();
};
