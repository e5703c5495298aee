/*
 * Shows the travel limits and the characteristic, and ties the latter to the service state. While
 * the device is in service, Trans1LinType is locked and a note is visible. That is brought up to
 * date when the page opens and whenever Func1ActualMode arrives.
 */
#include "OnlineParameterization/Configuration/PositionerView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/PositionerRows.h"
#include "UIFramework/Widgets/Label.h"

using namespace ParameterId;

namespace {

constexpr std::uint32_t PositionerOrder[] = { TravelControlLow, TravelControlHigh, Trans1SetpCutoffDec,
    Trans1SetpCutoffInc, Trans1TravelLimitLowerValue, Trans1TravelLimitUpperValue, Trans1LinType, LanguageCode };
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
    // The state may be known already, so this does not wait for the next mode to arrive.
    ShowService();
}

void CPositionerView::OnParameter(std::uint32_t parameter)
{
    CParameterView::OnParameter(parameter);
    if (parameter == Func1ActualMode) // for which the header asks
        ShowService();
}

void CPositionerView::ShowService()
{
    constexpr int Note = 335;
    // Lock and note depend on the same flag and have to change together.
    GetParameters().Lock(Trans1LinType, GetContext().state.m_inService);
    GetFields().Get<CLabel>(Note).setVisible(GetContext().state.m_inService);
}
