/*
 * Creates the offline control together with its edit model; Create refuses aggregation and
 * otherwise returns the interface that was asked for.
 */
#include "OfflineParameterization/UICtrl.h"

#include "DTMSpecific/Controls.h"
#include "OfflineParameterization/EditModel.h"

namespace Offline {

CUICtrl::CUICtrl()
    : CFdtActiveXImpl(OfflineControl, std::make_unique<CEditModel>())
{
}

HRESULT CUICtrl::Create(IUnknown* outer, REFIID iid, void** object)
{
    if (outer != nullptr)
        return CLASS_E_NOAGGREGATION;
    return ComPtr<CUICtrl>(new CUICtrl)->QueryInterface(iid, object);
}

}
