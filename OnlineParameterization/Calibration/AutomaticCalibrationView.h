#pragma once

#include "DevicePages/ParameterFields.h"
#include "OnlineParameterization/Pages/DeviceProcedure.h"
#include "OnlineParameterization/Pages/ServiceChange.h"

// Lets the positioner find the ends of its travel, look for leakage and tune itself, in one go or each alone. The
// device tells how far it is. Of the whole calibration it does the first part by itself and then waits for the page.
class CAutomaticCalibrationView final : public CDeviceView {
public:
    CAutomaticCalibrationView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void Deactivate() override;
    void ApplyTexts() override;
    void RefreshControls() override;

protected:
    void OnParameter(std::uint32_t parameter) override;
    void OnWriteFailed(std::uint32_t parameter) override;

private:
    using EState = CDeviceProcedure::EState;
    // As in the list from which the user chooses.
    enum EKind { Whole, Travel, LeakTest, Tuning, Unknown };
    // The second part of the whole calibration.
    enum class ELeakTest {
        TooEarly,
        Due, // when the first part has ended
        Ordered,
        LeftToUser // who was away, whose order was lost, or whose valve is in service again
    };

    void Start();
    void Continue();
    void OrderLeakTest();
    EState Judge(std::uint32_t status) const;
    EState JudgeTravelEnd(std::uint32_t status) const;
    void OnChange();
    void LogStatus();
    void Log(const QString& caption);
    QString GetStatusText() const;
    QString GetResultText() const;
    void Show();
    void ShowSettings();
    void FillList();

    CParameterFields m_settings;
    CDeviceProcedure m_procedure;
    CServiceChange m_service;
    CPageTimer m_watch; // of what the device does when nothing was started here
    EKind m_kind = Unknown; // of what runs
    ELeakTest m_leakTest = ELeakTest::TooEarly;
    CClock::Duration m_orderTime {}; // of the leak test
    bool m_mayRun = false;
    QStringList m_log; // captions in English
};
