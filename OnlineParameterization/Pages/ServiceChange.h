#pragma once

#include "OnlineParameterization/Pages/TimelyWrite.h"

// Shows whether the device is in service and lets the user change that, after a question. What the page shows is what
// the device reports; what was asked for and has not happened, it says.
class CServiceChange final : public CPagePart {
public:
    // Fields of the page. Without a button the question stands there all the time.
    struct SFields {
        int status; // label
        int yes;
        int no;
        int button = 0;
        int question = 0; // label; 0: the status asks
    };

    CServiceChange(CDeviceView& page, const SFields& fields);

    // The mode for a device that is put back in service: 8 automatic, 16 by the DTM, 32 local. Without it, the mode
    // that it had.
    std::function<std::uint32_t()> chooseMode;
    // The device is in service now, or no longer: CDeviceUIState::m_inService. Also when IsChanging does.
    std::function<void()> onChange;

    // Whether the user may be asked now. Without it, while the device does not calibrate itself, whoever has started
    // that.
    std::function<bool()> mayAsk;

    // The device has been asked to, and has not said yet what has become of it.
    bool IsChanging() const { return m_write.IsRunning() || m_timeout.IsRunning(); }

    // Also when mayAsk answers something else.
    void Refresh() override;
    void OnActivate() override;
    void OnLeave() override { m_isAsking = false; }
    void OnParameter(std::uint32_t parameter) override;

private:
    void Ask(bool isAsking);
    void Change();
    void Fail(const char* reason);
    void OnProgress();
    bool IsCalibrating() const;
    void ShowField(int number, bool isShown) const;

    const SFields m_fields;
    CTimelyWrite m_write;
    CPageTimer m_timeout; // runs while the device has the order and has not changed yet
    CPageTimer m_failure; // runs while the page tells that it has failed
    const char* m_reason = ""; // of that, a caption in English
    bool m_isAsking = false;
    bool m_wasInService = true;
};
