#include "OnlineParameterization/Pages/PageTables.h"
#include "OnlineParameterization/Pages/TextView.h"

std::span<const SPageRow> GetAlarmPages()
{
    static constexpr SPageRow Pages[] = {
        { 1200, MakeView<CMissingView> }, // alarms
        { 1201, MakeView<CMissingView> }, // digital output alarms
        { 1202, MakeView<CMissingView> }, // diagnostic alarms
        { 1203, MakeView<CMissingView> }, // alarm enabling
        { 1204, MakeView<CMissingView> }, // one alarm
    };
    return Pages;
}
