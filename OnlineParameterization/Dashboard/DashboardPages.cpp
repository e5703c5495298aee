/*
 * Lists the dashboard under its page number, with the function that makes it.
 */
#include "OnlineParameterization/Dashboard/DashboardView.h"
#include "OnlineParameterization/Pages/PageTables.h"

std::span<const SPageRow> GetDashboardPages()
{
    static constexpr SPageRow Pages[] = {
        { 1100, MakeView<CDashboardView> },
    };
    return Pages;
}
