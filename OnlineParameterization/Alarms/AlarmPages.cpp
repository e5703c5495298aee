/*
 * Ties view ids to the functions that make the alarm pages. The alarm status page opens the other
 * four by these numbers, so both places have to agree.
 */
#include "OnlineParameterization/Alarms/AlarmConfigurationView.h"
#include "OnlineParameterization/Alarms/AlarmStatusView.h"
#include "OnlineParameterization/Alarms/DiagnosticAlarmView.h"
#include "OnlineParameterization/Alarms/OutputAlarmView.h"
#include "OnlineParameterization/Alarms/SubAlarmView.h"
#include "OnlineParameterization/Pages/PageTables.h"

std::span<const SPageRow> GetAlarmPages()
{
    // Static, because the returned span only points at it.
    static constexpr SPageRow Pages[] = {
        { 1200, MakeView<CAlarmStatusView> }, // alarms
        { 1201, MakeView<COutputAlarmView> }, // digital output alarms
        { 1202, MakeView<CDiagnosticAlarmView> }, // diagnostic alarms
        { 1203, MakeView<CAlarmConfigurationView> }, // alarm enabling
        { 1204, MakeView<CSubAlarmView> }, // one alarm
    };
    return Pages;
}
