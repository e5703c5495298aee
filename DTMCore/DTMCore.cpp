/*
 * Creates the COM object, alone or inside an outer one, and settles who answers QueryInterface.
 * With an outer object, requests on the core's interfaces go there, while m_ownIdentity reaches
 * the core itself. Create initializes the DTM inside before it hands out an interface.
 */
#include "DTMCore/DTMCore.h"

HRESULT CDTMCore::Create(IUnknown* outer, REFIID iid, void** object)
{
    if (object == nullptr)
        return E_POINTER;
    *object = nullptr;
    if (outer != nullptr && iid != IUnknown::Iid)
        return CLASS_E_NOAGGREGATION;

    auto* core = new CDTMCore(outer);
    const ComPtr<IUnknown> ownIdentity(&core->m_ownIdentity);
    static const char AddressInModule = 0;
    // Takes the delegating QueryInterface, so m_dtm gets the outer object's identity where there
    // is one.
    const ComPtr<IUnknown> identity = QueryAs<IUnknown>(static_cast<IDtm*>(core));
    if (!core->m_dtm.Initialize(&AddressInModule, identity))
        return E_FAIL;
    return ownIdentity->QueryInterface(iid, object);
}

HRESULT CDTMCore::QueryInterface(REFIID iid, void** object)
{
    return m_outer != nullptr ? m_outer->QueryInterface(iid, object) : ComObject::QueryInterface(iid, object);
}

HRESULT CDTMCore::COwnIdentity::QueryInterface(REFIID iid, void** object)
{
    // Calls ComObject directly; through the core's own override the request would go back to the
    // outer object.
    if (m_core.m_outer == nullptr || iid != IUnknown::Iid)
        return m_core.ComObject::QueryInterface(iid, object);
    if (object == nullptr)
        return E_POINTER;
    *object = this;
    AddRef();
    return S_OK;
}

// IDTMCore is an IDispatch too, so the choice is fixed here: callers by name get IDtm's methods.
void* CDTMCore::Find(REFIID iid) { return iid == IDispatch::Iid ? static_cast<IDtm*>(this) : ComObject::Find(iid); }
