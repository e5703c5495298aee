#include "OfflineParameterization/Pages/StoredBusInformation.h"

#include "DevicePages/BusRows.h"
#include "Platform/Text/Variant.h"
#include "UIFramework/Widgets/EntryBox.h"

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
    ShowItem(BusRows::NodeAddress, u"DeviceNodeId");
    ShowItem(BusRows::DtmRevision, u"DTMVersion");
}

void CStoredBusInformation::ShowItem(int field, const _bstr_t& name)
{
    const ComPtr<IDTMBaseServices> dtm = GetContext().data.GetInterface();
    _variant_t value;
    const bool isKnown = dtm && SUCCEEDED(dtm->GetItem(name.GetBSTR(), &value));
    GetFields().Get<CEntryBox>(field).SetText(isKnown ? ToQString(value.ToText()) : QString());
}
