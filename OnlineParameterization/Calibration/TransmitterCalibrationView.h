#pragma once

#include "OnlineParameterization/Calibration/CalibrationStep.h"
#include "OnlineParameterization/Calibration/CurrentEndPoints.h"

// Calibrates the current output that tells the position: the user tunes it in small steps until a meter shows the
// current of the end, and confirms that. Also chooses what it tells.
class CTransmitterCalibrationView final : public CDeviceView {
public:
    CTransmitterCalibrationView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void RefreshControls() override;

protected:
    void OnParameter(std::uint32_t parameter) override;
    void OnWriteFailed(std::uint32_t parameter) override;

private:
    bool Order(std::uint32_t command, double argument = 0);
    void Switch(std::uint32_t command);
    void AskStatus();
    void OnReply(const CDeviceCommand::SReply& reply);
    void Start(std::uint32_t upper, std::uint32_t lower);
    bool CanStart() const;
    void Show();
    void Enable(int number, bool isEnabled);

    CCurrentEndPoints m_end { *this, "TT_TCAV", true }; // the user begins with the other one, which tells the device
    CCalibrationStep m_step;
    CDeviceCommand::CCaller m_orders; // of what takes no time
    CPageTimer m_refresh;
    bool m_isSwitching = false; // the device has not answered yet whether it goes online or offline
    bool m_isStatusKnown = false; // since the page was opened, and since it was switched
    const QWidget* m_lastFocus = nullptr; // had it until it could not be used any more
};
