#include "OnlineParameterization/ViewFactory.h"

#include "DevicePages/TextPage.h"
#include "OnlineParameterization/ControlFace.h"
#include "OnlineParameterization/Pages/PageTables.h"

#include <algorithm>

namespace {

// For the root of the tree; has nothing to read or to apply.
struct CRootView final : CTextPage {
    CRootView(std::int32_t viewId, const SPageContext& context)
        : CTextPage(viewId, context.controller, QStringLiteral("ONLINE_CHOOSE_PAGE"))
    {
    }

    void Activate() override
    {
        CTextPage::Activate();
        EnablePageButtons(GetController(), false, false, false);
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
