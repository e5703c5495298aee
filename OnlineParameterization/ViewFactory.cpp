#include "OnlineParameterization/ViewFactory.h"

#include "OnlineParameterization/Pages/PageTables.h"
#include "OnlineParameterization/Pages/TextView.h"

#include <algorithm>

namespace {

struct CRootView final : CTextView {
    CRootView(std::int32_t viewId, const SPageContext& context)
        : CTextView(viewId, context, QStringLiteral("ONLINE_CHOOSE_PAGE"))
    {
    }
};

constexpr SPageRow Root[] = { { 0, MakeView<CRootView> } };

}

std::unique_ptr<CApplicationViewBase> MakePage(std::int32_t viewId, const SPageContext& context)
{
    for (const std::span<const SPageRow> pages : { std::span<const SPageRow>(Root), GetDashboardPages(),
             GetAlarmPages(), GetDiagnosticsPages(), GetCalibrationPages(), GetConfigurationPages() }) {
        const auto page = std::ranges::find(pages, viewId, &SPageRow::viewId);
        if (page != pages.end())
            return page->make(viewId, context);
    }
    return nullptr;
}
