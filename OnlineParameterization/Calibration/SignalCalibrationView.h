#pragma once

#include "OnlineParameterization/Calibration/CalibrationStep.h"
#include "OnlineParameterization/Calibration/CurrentEndPoints.h"

// Calibrates the current input for the setpoint, one end at a time, against a current source.
class CSignalCalibrationView final : public CDeviceView {
public:
    CSignalCalibrationView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void RefreshControls() override;

private:
    void Start();
    void Show();

    CCurrentEndPoints m_end { *this, "TT_SCAV" };
    CCalibrationStep m_step;
    bool m_wasIdle = true;
};
