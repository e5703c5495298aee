#pragma once

#include "DTMSpecific/Parameters/BlockMode.h"
#include "DevicePages/PageMessage.h"
#include "OnlineParameterization/Pages/TimelyWrite.h"

// Who gives the setpoint: what the user has picked, beside what the device reports.
class CModePanel final : public CPagePart {
public:
    // All outlive it.
    CModePanel(CDeviceView& page, CPageMessage& message, CTimelyWrite& order);

    std::function<void()> onChange;

    // As the device reports it; out of service, the last one before. 0: none yet.
    std::uint32_t GetCurrent() const { return m_current; }
    // In which the device comes back into service.
    std::uint32_t GetPicked() const;
    // The device has told its mode since the page was opened, or since it answers again.
    bool IsKnown() const { return m_reported != 0; }
    // The user leads the valve, and the device knows it.
    bool IsLedByDtm() const { return m_reported == BlockMode::Manual && GetPicked() == BlockMode::Manual; }

    void AllowChoice(bool isAllowed);

    void OnActivate() override;
    void Refresh() override;
    void OnParameter(std::uint32_t parameter) override;

private:
    void Pick(std::uint32_t mode);
    void Check(std::uint32_t mode);
    void ShowTexts();
    void OnReported(std::uint32_t mode);
    bool ShowCurrent(std::uint32_t mode); // false out of service
    void OnWriteEnd(CTimelyWrite::EEnd end);

    CPageMessage& m_message;
    CTimelyWrite& m_order;
    std::uint32_t m_reported = 0;
    std::uint32_t m_current = 0;
    bool m_hasChoice = false; // the first is the device's mode, and that after a failure; the others are the user's
};
