/*
 * Builds a stored parameter page from the shared bus rows and, at each activation, shows the items
 * after the base has shown the parameters.
 */
#include "OfflineParameterization/Pages/StoredBusInformation.h"

#include "DevicePages/BusRows.h"

namespace Offline {

namespace {

constexpr SStoredPage BusPage { BusRows::Table, { BusRows::Fields } };

}

CStoredBusInformation::CStoredBusInformation(std::int32_t viewId, const SPageContext& context)
    : CStoredParameters(viewId, context, BusPage)
{
}

void CStoredBusInformation::Activate()
{
    CStoredParameters::Activate();
    BusRows::ShowItems(GetFields(), GetContext().data);
}

}
