#pragma once

#include "OnlineParameterization/Pages/DeviceProcedure.h"

// The group "Result" of the pages on which the user calibrates a sensor or a current end by end: it starts a step in
// the device, follows it, and keeps its result until the user has seen it.
class CCalibrationStep final : public CPagePart {
public:
    // A label with a caption does not turn pale when the device is silent.
    static constexpr char Table[] = R"(
group    -  224  48 222 108  "Result"
progress 447 232  63 206   7
label    448 232  74 206  30  "Result" strong wrapped
label    453 232 106 206  22  "For information on calibration, please see help (F1)." soft wrapped
button   502 232 133  76  15  "Calibrate"
button   489 312 133  66  15  "Cancel"
button   449 382 133  56  15  "OK"
)";
    enum EField { Progress = 447, Result = 448, CalibrateButton = 502, CancelButton = 489, OkButton = 449 };

    struct SSettings {
        const char* tips; // what the keys of the buttons' tips begin with
        std::vector<std::uint32_t> commands;
        std::chrono::milliseconds longest { 0 }; // then the device is stopped; 0: without an end
    };

    CCalibrationStep(CDeviceView& page, const SSettings& settings);

    std::function<void()> onStart; // the user has pressed Calibrate
    std::function<void()> onChange;
    // In place of the device's own words; empty: those.
    std::function<QString(const CDeviceProcedure& procedure)> describe;

    bool Start(std::uint32_t command, double argument = 0) { return m_procedure.Start(command, argument); }
    // Stops the device: it would end the step by itself, at a value that nobody applies any more.
    void Cancel() { m_procedure.Abort(); }
    // There is neither a step nor a result.
    bool IsIdle() const { return m_procedure.GetState() == CDeviceProcedure::EState::Idle; }
    const CDeviceProcedure& GetProcedure() const { return m_procedure; }
    void AllowStart(bool isAllowed);
    // Of what the user has done beside a step; a caption in English.
    void ShowMessage(const QString& caption);
    void Refresh() override;

private:
    void OnChange();
    QString GetText() const;

    const SSettings m_settings;
    CDeviceProcedure m_procedure;
    bool m_isLate = false; // the page has stopped it
    bool m_isStartAllowed = false;
    QString m_message;
};
