/*
 * Shows the rows of BusRows through CParameterView. Before the parameters are requested, ShowItems
 * fills in what it takes from the device object, so both are renewed together.
 */
#include "OnlineParameterization/Configuration/BusInformationView.h"

#include "DevicePages/BusRows.h"

namespace {

constexpr SParameterPage BusPage { BusRows::Table, { BusRows::Fields } };

}

CBusInformationView::CBusInformationView(std::int32_t viewId, const SPageContext& context)
    : CParameterView(viewId, context, BusPage)
{
}

void CBusInformationView::RequestReads(const std::vector<std::uint32_t>& parameters)
{
    BusRows::ShowItems(GetFields(), GetContext().device);
    CParameterView::RequestReads(parameters);
}
