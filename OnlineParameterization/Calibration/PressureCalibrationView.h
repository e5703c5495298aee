#pragma once

#include "OnlineParameterization/Calibration/CalibrationStep.h"
#include "OnlineParameterization/Pages/NumberMeaning.h"

#include <optional>

// Calibrates the sensors for the supply and the two output pressures, without pressure and at one that the user applies
// and enters. Shows what the chosen sensor reads.
class CPressureCalibrationView final : public CDeviceView {
public:
    CPressureCalibrationView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void ApplyTexts() override;
    void RefreshControls() override;

protected:
    void OnParameter(std::uint32_t parameter) override;

private:
    void RequestSetup();
    void RequestPressure();
    void ChooseSensor();
    void Start();
    const struct SPressureSensor& GetSensor() const;
    bool IsUpper() const;
    bool HasBoard() const;
    void TakeBoard();
    void TakeUnit();
    void ResetUpperValue();
    void CheckUpperValue();
    void ShowPressure(bool isKnown);
    QString Describe(const CDeviceProcedure& procedure) const;
    void Show();

    CCalibrationStep m_step;
    CPageTimer m_refresh;
    bool m_wasIdle = true;
    CNumberMeaning m_unit;
    std::optional<std::int32_t> m_unitCode; // of the entered value; none before there was one
};
