/*
 * Hides which interfaces a DTM offers. Registering prefers IControlRegistration, texts and the
 * information document prefer IExtendedDTMServices, and each falls back to IDTMBaseServices. A
 * default object has none of them and answers as if there were no DTM.
 */
#include "UIFramework/Window/DtmServices.h"

#include "Platform/Com/ComError.h"

CDtmServices::CDtmServices(const ComPtr<IUnknown>& dtm)
    : m_registration(dtm)
    , m_extended(dtm)
    , m_base(dtm)
{
}

bool CDtmServices::Register(const _bstr_t& progId, const _bstr_t& invokeId, IUnknown* control) const
{
    VARIANT_BOOL isLocked = VARIANT_FALSE;
    // The base interface is used unchecked here, so call this only after CanRegister answered
    // true.
    const HRESULT result = m_registration
        ? m_registration->Register(progId.GetBSTR(), invokeId.GetBSTR(), control, VARIANT_TRUE, &isLocked)
        : m_base->RegisterActiveXControl(progId.GetBSTR(), invokeId.GetBSTR(), control, VARIANT_TRUE, &isLocked);
    CheckResult(result);
    return isLocked == VARIANT_TRUE;
}

void CDtmServices::Unregister(const _bstr_t& invokeId, bool unlockDataSet) const
{
    const VARIANT_BOOL unlock = unlockDataSet ? VARIANT_TRUE : VARIANT_FALSE;
    VARIANT_BOOL isDone = VARIANT_FALSE;
    // The DTM's answer is dropped, for the caller is leaving anyway; without either interface
    // nothing happens.
    if (m_registration)
        m_registration->Unregister(invokeId.GetBSTR(), unlock, &isDone);
    else if (m_base)
        m_base->UnregisterActiveXControl(invokeId.GetBSTR(), unlock, &isDone);
}

std::optional<_bstr_t> CDtmServices::GetText(const _bstr_t& key) const
{
    _bstr_t text;
    // E_NOINTERFACE stands for having nobody to ask, so that this and a failed call both give
    // nullopt, while an empty text that was found stays a value.
    const HRESULT result = m_extended ? m_extended->GetText(key.GetBSTR(), text.GetAddress())
        : m_base                      ? m_base->GetText(key.GetBSTR(), text.GetAddress())
                                      : E_NOINTERFACE;
    return SUCCEEDED(result) ? std::optional(text) : std::nullopt;
}

_bstr_t CDtmServices::GetInformation() const
{
    _bstr_t document;
    if (m_extended)
        m_extended->GetDTMInfo(document.GetAddress());
    else if (m_base)
        m_base->GetDTMInfo(document.GetAddress());
    return document;
}
