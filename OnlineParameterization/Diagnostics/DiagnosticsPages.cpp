/*
 * Ties the number of each diagnostic page to the MakeView instance for its view class. No view is
 * made here: the caller gets a span over the constant table and can look up a number in it.
 */
#include "OnlineParameterization/Diagnostics/DataLoggerView.h"
#include "OnlineParameterization/Diagnostics/DiagnosisMenuView.h"
#include "OnlineParameterization/Diagnostics/EventLogView.h"
#include "OnlineParameterization/Diagnostics/FailureModeView.h"
#include "OnlineParameterization/Diagnostics/MultiStepTestView.h"
#include "OnlineParameterization/Diagnostics/RampTestView.h"
#include "OnlineParameterization/Diagnostics/StrokeTestView.h"
#include "OnlineParameterization/Diagnostics/TravelHistogramView.h"
#include "OnlineParameterization/Diagnostics/TrendView.h"
#include "OnlineParameterization/Pages/PageTables.h"

std::span<const SPageRow> GetDiagnosticsPages()
{
    // Static, because the returned span only points to the rows; a table on the stack would be
    // gone by the time the caller reads it.
    static constexpr SPageRow Pages[] = {
        { 1300, MakeView<CDiagnosisMenuView> }, // diagnostics
        { 1301, MakeView<CTravelHistogramView> }, // histogram
        { 1302, MakeView<CTrendView> }, // trends
        { 1303, MakeView<CMultiStepTestView> }, // multi-step test
        { 1304, MakeView<CRampTestView> }, // ramp test
        { 1305, MakeView<CStrokeTestView> }, // partial stroke test
        { 1306, MakeView<CDataLoggerView> }, // data logger
        { 1307, MakeView<CEventLogView> }, // event log
        { 1601, MakeView<CFailureModeView> }, // failure mode
    };
    return Pages;
}
