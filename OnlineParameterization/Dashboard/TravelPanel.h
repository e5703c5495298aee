#pragma once

#include "DevicePages/PageMessage.h"
#include "OnlineParameterization/Pages/NumberMeaning.h"
#include "OnlineParameterization/Pages/TimelyWrite.h"

#include <optional>

// Setpoint, position and deviation, in the unit that the device has for its travel. While entry is allowed, the user
// leads the valve here.
class CTravelPanel final : public CPagePart {
public:
    // All outlive it.
    CTravelPanel(CDeviceView& page, CPageMessage& message, CTimelyWrite& order);

    // The control system gives the setpoint, and not the DTM.
    void SetAutomatic(bool isAutomatic);
    // Only once the unit is known.
    void AllowEntry(bool isAllowed);
    // A setpoint was written, and the device has yet to tell that it holds it.
    bool IsCheckingSetpoint() const { return m_check.IsRunning(); }
    void EndCheck() { m_check.Stop(); }

    void OnActivate() override;
    void OnParameter(std::uint32_t parameter) override;

private:
    void ApplyUnit();
    void OpenEntry(bool isOpen);
    void ShowSetpoint();
    void ShowPosition();
    void ShowDeviation();
    // In the unit of the travel; none while that is not known.
    std::optional<double> ReadTravel(std::uint32_t parameter) const;
    void WriteSetpoint(double travel);
    void OnWriteEnd(CTimelyWrite::EEnd end, double percent, const QString& setpoint);
    void CheckSetpoint();
    QString Format(double travel) const;

    CPageMessage& m_message;
    CNumberMeaning m_scale;
    CTimelyWrite& m_order;
    CPageTimer m_check;
    double m_writtenPercent = 0;
    QString m_writtenSetpoint;
    QString m_unit;
    int m_decimals = 1;
    bool m_isAutomatic = false;
    bool m_isEntryAllowed = false;
    bool m_isEntryOpen = false;
};
