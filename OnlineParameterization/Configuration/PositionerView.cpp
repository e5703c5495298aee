#include "OnlineParameterization/Configuration/PositionerView.h"

#include "DevicePages/PositionerRows.h"
#include "UIFramework/Widgets/Label.h"

namespace {

constexpr std::uint32_t PositionerOrder[] = { 96, 95, 73, 74, 78, 80, 59, 97 };
constexpr SParameterPage PositionerPage { PositionerRows::Table,
    { .fields = PositionerRows::Fields,
        .writeOrder = PositionerOrder,
        .pairs = PositionerRows::Pairs,
        .writesUsedAlone = true },
    std::chrono::milliseconds(50) };

}

CPositionerView::CPositionerView(std::int32_t viewId, const SPageContext& context)
    : CParameterView(viewId, context, PositionerPage)
{
}

void CPositionerView::Activate()
{
    CParameterView::Activate();
    ShowService();
}

void CPositionerView::OnParameter(std::uint32_t parameter)
{
    CParameterView::OnParameter(parameter);
    constexpr std::uint32_t ActualMode = 750;
    if (parameter == ActualMode) // for which the header asks
        ShowService();
}

void CPositionerView::ShowService()
{
    constexpr std::uint32_t Characteristic = 59;
    constexpr int Note = 335;
    GetParameters().Lock(Characteristic, GetContext().state.m_inService);
    GetFields().Get<CLabel>(Note).setVisible(GetContext().state.m_inService);
}
