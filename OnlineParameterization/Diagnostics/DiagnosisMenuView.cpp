/*
 * Builds the diagnostics menu from two tables: Service shows the service state with the buttons
 * that change it, and Menu has one button for each of the pages 1301 to 1307. The base class gets
 * both tables, m_buttons only Menu and m_service only the field numbers of Service.
 */
#include "OnlineParameterization/Diagnostics/DiagnosisMenuView.h"

namespace {

enum EField { ServiceStatus = 1, ServiceButton, Yes, No };

// Yes starts at the same place as the change button and is hidden at first, as is No.
constexpr char Service[] = R"(
page 447 181
group     -    6  48 440  30  "Service Status"
label     1   16  60 148  14  strong
button    2  166  59 120  15  TT_COM_BN_SERVICE_CHANGE
button    3  166  59  42  15  "Yes" hidden TT_COM_BN_SERVICE_CHANGE_YES
button    4  244  59  42  15  "No" hidden TT_COM_BN_SERVICE_CHANGE_NO
)";
// These button numbers equal the page numbers in GetDiagnosticsPages; keep the two in step.
constexpr char Menu[] = R"(
page 447 181
group     -    6  81 440  97  "Diagnostics"
button 1301   52  95 120  15  "Histogram" TT_MDIV_BN_HISTOGRAM
button 1302   52 115 120  15  "Trends" TT_MDIV_BN_TRENDS
button 1303   52 135 120  15  "Multi Step Test" TT_MDIV_BN_MULSTPSIGTST
button 1304  280  95 120  15  "Ramp Test" TT_MDIV_BN_RAMPSIGTST
button 1305  280 115 120  15  "Partial Stroke Test" TT_MDIV_BN_PARSTRKTST
button 1306  280 135 120  15  "Data Logger" TT_MDIV_BN_DATALOG
button 1307  166 157 120  15  "Event Log" TT_MDIV_BN_EVENTLOG
)";

}

CDiagnosisMenuView::CDiagnosisMenuView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, { Service, Menu })
    , m_buttons(GetFields(), Menu, context.controller)
    , m_service(*this, { .status = ServiceStatus, .yes = Yes, .no = No, .button = ServiceButton })
{
}
