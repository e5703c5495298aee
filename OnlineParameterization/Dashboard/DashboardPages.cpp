#include "OnlineParameterization/Pages/PageTables.h"
#include "OnlineParameterization/Pages/TextView.h"

std::span<const SPageRow> GetDashboardPages()
{
    static constexpr SPageRow Pages[] = {
        { 1100, MakeView<CMissingView> }, // dashboard
    };
    return Pages;
}
