/*
 * Hands the calibration pages to whoever builds the views, as rows that pair a page number with
 * the function that makes the view.
 */
#include "OnlineParameterization/Calibration/AutomaticCalibrationView.h"
#include "OnlineParameterization/Calibration/CalibrationSettingsPage.h"
#include "OnlineParameterization/Calibration/PressureCalibrationView.h"
#include "OnlineParameterization/Calibration/SignalCalibrationView.h"
#include "OnlineParameterization/Calibration/TransmitterCalibrationView.h"
#include "OnlineParameterization/Pages/MenuView.h"
#include "OnlineParameterization/Pages/PageTables.h"

std::span<const SPageRow> GetCalibrationPages()
{
    // Static, because the returned span only points at the rows and does not own them; an ordinary
    // local array would be gone when the caller reads it.
    static constexpr SPageRow Pages[] = {
        { 1400, MakeView<CMenuView> }, // calibration
        { 1401, MakeView<CAutomaticCalibrationView> }, // automatic calibration
        { 1402, MakeParameterView<CalibrationSettingsPage::Page> }, // its settings
        { 1403, MakeView<CPressureCalibrationView> }, // pressure sensors
        { 1404, MakeView<CSignalCalibrationView> }, // setpoint current
        { 1405, MakeView<CTransmitterCalibrationView> }, // position transmitter
    };
    return Pages;
}
