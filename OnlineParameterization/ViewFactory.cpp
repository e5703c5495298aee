/*
 * Lists the pages of the control and makes them by number. Each row joins a page's number, parent
 * and title with a function that makes its view and with what differs in its header. The parent
 * numbers form a tree below row 0, the root. Since a row holds only a pointer to an instance of
 * MakeView, no page exists until MakePage calls it. Several rows may share a class: the menus use
 * CMenuView, and pages such as Actuator and Valve use CParameterView with a page description as
 * second template argument.
 */
#include "OnlineParameterization/ViewFactory.h"

#include "DevicePages/TextPage.h"
#include "OnlineParameterization/Alarms/AlarmConfigurationView.h"
#include "OnlineParameterization/Alarms/AlarmStatusView.h"
#include "OnlineParameterization/Alarms/DiagnosticAlarmView.h"
#include "OnlineParameterization/Alarms/OutputAlarmView.h"
#include "OnlineParameterization/Alarms/SubAlarmView.h"
#include "OnlineParameterization/Calibration/AutomaticCalibrationView.h"
#include "OnlineParameterization/Calibration/CalibrationSettingsPage.h"
#include "OnlineParameterization/Calibration/PressureCalibrationView.h"
#include "OnlineParameterization/Calibration/SignalCalibrationView.h"
#include "OnlineParameterization/Calibration/TransmitterCalibrationView.h"
#include "OnlineParameterization/Configuration/ActuatorPage.h"
#include "OnlineParameterization/Configuration/BlockInformationView.h"
#include "OnlineParameterization/Configuration/BusInformationView.h"
#include "OnlineParameterization/Configuration/PositionerView.h"
#include "OnlineParameterization/Configuration/TuningView.h"
#include "OnlineParameterization/Configuration/UnitsView.h"
#include "OnlineParameterization/Configuration/ValvePage.h"
#include "OnlineParameterization/ControlFace.h"
#include "OnlineParameterization/Dashboard/DashboardView.h"
#include "OnlineParameterization/Diagnostics/DataLoggerView.h"
#include "OnlineParameterization/Diagnostics/DiagnosisMenuView.h"
#include "OnlineParameterization/Diagnostics/EventLogView.h"
#include "OnlineParameterization/Diagnostics/FailureModeView.h"
#include "OnlineParameterization/Diagnostics/MultiStepTestView.h"
#include "OnlineParameterization/Diagnostics/RampTestView.h"
#include "OnlineParameterization/Diagnostics/StrokeTestView.h"
#include "OnlineParameterization/Diagnostics/TravelHistogramView.h"
#include "OnlineParameterization/Diagnostics/TrendView.h"
#include "OnlineParameterization/Pages/MenuView.h"

namespace {

// For the root of the tree; has nothing to read or to apply.
struct CRootView final : CTextPage {
    // Has the same parameters as the other pages, as the table requires, but needs only the
    // controller from the context.
    CRootView(std::int32_t viewId, const SPageContext& context)
        : CTextPage(viewId, context.controller, QStringLiteral("ONLINE_CHOOSE_PAGE"))
    {
    }

    void Activate() override
    {
        CTextPage::Activate();
        // Comes after the base class, so that nothing done there can change the buttons again.
        EnablePageButtons(GetController(), false, false, false);
    }
};

// In the order of the tree. Titles of their own have those that are not in it, or that it calls something shorter in
// some language.
constexpr SPageRow Pages[] = {
    { { 0, 0, "Y6 PA Online" }, MakeView<CRootView> },
    { { 1100, 0, "Dashboard" }, MakeView<CDashboardView>, { .hasDashboard = false } },

    { { 1200, 0, "Alarms", "TT_COM_BN_ALARMS" }, MakeView<CAlarmStatusView> },
    { { 1203, 1200, "Alarm Enabling Configuration" }, MakeView<CAlarmConfigurationView> },
    { { 1201, 1200, "Digital Output Alarm Configuration" }, MakeView<COutputAlarmView> },
    { { 1202, 1200, "Diagnostic Alarm Configuration" }, MakeView<CDiagnosticAlarmView> },
    { { .viewId = 1204, .parent = 1200, .title = "ALARM INFORMATION" }, MakeView<CSubAlarmView>,
        { .hasDashboard = false } },

    { { 1300, 0, "Diagnostics", "TT_COM_BN_DIAGNOSTICS" }, MakeView<CDiagnosisMenuView> },
    { { 1301, 1300, "Histogram" }, MakeView<CTravelHistogramView> },
    { { 1302, 1300, "Trends" }, MakeView<CTrendView> },
    { { 1303, 1300, "Multi Step Test" }, MakeView<CMultiStepTestView> },
    { { 1304, 1300, "Ramp Test" }, MakeView<CRampTestView> },
    { { 1305, 1300, "Partial Stroke Test" }, MakeView<CStrokeTestView>, { .needsService = true } },
    { { 1306, 1300, "Data Logger" }, MakeView<CDataLoggerView> },
    { { 1307, 1300, "Event Log" }, MakeView<CEventLogView> },

    { { 1400, 0, "Calibration", "TT_COM_BN_CALIBRATION" }, MakeView<CMenuView> },
    { { 1401, 1400, "Automatic Calibration", "TT_COM_BN_AUTO_CALIBRATION" }, MakeView<CAutomaticCalibrationView> },
    { { 1402, 1401, "Automatic Calibration Settings", "", "AUTOMATIC CALIBRATION SETTINGS" },
        MakeView<CParameterView, CalibrationSettingsPage::Page> },
    { { 1403, 1400, "Pressure Sensors Calibration", "", "PRESSURE SENSORS CALIBRATION" },
        MakeView<CPressureCalibrationView> },
    { { .viewId = 1404, .parent = 1400, .title = "SETPOINT CURRENT CALIBRATION" }, MakeView<CSignalCalibrationView> },
    { { .viewId = 1405, .parent = 1400, .title = "TRANSMITTER CALIBRATION" }, MakeView<CTransmitterCalibrationView> },

    { { 1500, 0, "Configuration", "TT_COM_BN_CONFIGURATION" }, MakeView<CMenuView> },
    { { 1501, 1500, "Custom", "TT_COM_BN_CUSTOM" }, MakeView<CMenuView> },
    { { 1502, 1501, "Positioner" }, MakeView<CPositionerView> },
    { { 1503, 1501, "Tuning" }, MakeView<CTuningView> },
    { { 1504, 1501, "Units" }, MakeView<CUnitsView> },
    { { 1505, 1500, "Information", "TT_COM_BN_INFORMATION" }, MakeView<CMenuView> },
    { { 1506, 1505, "Actuator" }, MakeView<CParameterView, ActuatorPage::Page> },
    { { 1507, 1505, "Valve" }, MakeView<CParameterView, ValvePage::Page> },
    { { 1508, 1505, "PB Information" }, MakeView<CBusInformationView> },
    { { 1509, 1505, "PB Block Information" }, MakeView<CBlockInformationView> },
    { { 1600, 1500, "Wizards", "TT_COM_BN_WIZARDS" }, MakeView<CMenuView> },
    { { 1601, 1600, "Failure Mode" }, MakeView<CFailureModeView>, { .asksFailureMode = false } },
};

}

// The table is static, so the span stays valid as long as the program runs. Each parent has to be
// the number of another row, because CViewHeader looks it up and takes the result for granted:
// 1402 leads to 1401, then 1400, then 0. The order is that of the tree and not of the numbers, so
// 1203 stands before 1201. Header habits that a row does not name keep their defaults: 1305 sets
// needsService and still has the Dashboard button. The numbers 1100, 1200, 1300, 1400 and 1500 are
// also written out in the header's code and must change there too.
std::span<const SPageRow> GetPages() { return Pages; }

// Makes a new page at each call, which the caller owns. The number is handed on to the page
// because its class alone does not tell which one it is: CMenuView serves 1400, 1500, 1501, 1505
// and 1600. The page gets the context by reference, so the context has to outlive it.
std::unique_ptr<CApplicationViewBase> MakePage(std::int32_t viewId, const SPageContext& context)
{
    const auto page = FindPage(GetPages(), viewId);
    return page ? page->make(viewId, context) : nullptr;
}
