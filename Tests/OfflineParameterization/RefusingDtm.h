/*
 * Wraps a hosted DTM so that a control under test can be told no at a chosen point, while the rest
 * of the DTM works as usual. Calls go on to the two interfaces taken in the constructor, but for
 * three answers that can differ: setting one parameter, accepting the edits, and describing a page
 * by its id. The last two hang on public fields, which a test may change while a control is
 * already using the object. The four requests for reading and writing parameters are not passed on
 * at all.
 */
#pragma once

#include "Frame/HostedDtm.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Text/Variant.h"

#include <optional>

// Stands before the DTM and refuses the values of one parameter, or to store them, or describes a page of its own.
class CRefusingDtm final : public ComObject<IDTMBaseServices, IParameterAccess> {
public:
    // The number 0 is given by tests that refuse no value of a page and want only one of the two
    // fields below.
    CRefusingDtm(const CHostedDtm& dtm, LONG parameter)
        : m_services(dtm.As<IDTMBaseServices>())
        , m_dtm(dtm.As<IParameterAccess>())
        , m_refused(parameter)
    {
    }

    // While it holds a value, AcceptEdits is answered with VARIANT_FALSE and this result, and does
    // not reach the DTM. After reset() the request goes through again.
    std::optional<HRESULT> answerToStoring; // S_OK is a no, too
    _bstr_t layout; // of the page; empty: the DTM's

    HRESULT QueryInterface(REFIID iid, void** object) override
    {
        // The wrapper's own interfaces come first. If the DTM were asked first, it would hand out
        // its own IParameterAccess and the caller would go past the refusals.
        const HRESULT result = ComObject::QueryInterface(iid, object);
        return SUCCEEDED(result) ? result : m_dtm->QueryInterface(iid, object);
    }
    HRESULT SetEngineeringValue(LONG source, LONG parameter, BSTR value, VARIANT* errorText) override
    {
        if (parameter != m_refused)
            return m_dtm->SetEngineeringValue(source, parameter, value, errorText);
        *errorText = _variant_t(_bstr_t(u"Not today")).Detach();
        // The call itself succeeds; the text in errorText is the refusal, so a caller that looks
        // at the HRESULT alone takes the value for set.
        return S_OK;
    }
    HRESULT GetLayoutDescription(BSTR progId, LONG source, BSTR* result) override
    {
        return m_dtm->GetLayoutDescription(progId, source, result);
    }
    HRESULT GetViewDataForUser(BSTR progId, LONG source, LONG view, BSTR* data) override
    {
        return m_dtm->GetViewDataForUser(progId, source, view, data);
    }
    HRESULT GetViewData(LONG source, BSTR view, BSTR* data) override { return m_dtm->GetViewData(source, view, data); }
    HRESULT GetControlData(LONG source, LONG parameter, LONG* type, BSTR* data) override
    {
        return m_dtm->GetControlData(source, parameter, type, data);
    }
    HRESULT RequestParameterRead(LONG, BSTR, LONG, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT RequestParameterWrite(LONG, BSTR, LONG, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT CancelParameterReads(BSTR, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT CancelParameterWrites(BSTR, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT ManageEditSession(LONG source, LONG request, BSTR data, VARIANT_BOOL* isAccepted) override
    {
        if (answerToStoring && request == LONG(EEditRequest::AcceptEdits)) {
            *isAccepted = VARIANT_FALSE;
            return *answerToStoring;
        }
        return m_dtm->ManageEditSession(source, request, data, isAccepted);
    }
    HRESULT GetDataSourceOfFunction(BSTR call, LONG* source) override
    {
        return m_dtm->GetDataSourceOfFunction(call, source);
    }
    HRESULT GetLayoutDescriptionById(BSTR progId, LONG source, LONG view, BSTR* result) override
    {
        // Looked at anew in each call, so a changed text counts from the next request on. The
        // caller gets a copy, since it has to free the BSTR it receives.
        if (layout.empty())
            return m_dtm->GetLayoutDescriptionById(progId, source, view, result);
        *result = layout.Copy();
        return S_OK;
    }

    HRESULT CloseRequest(BSTR invokeId) override { return m_services->CloseRequest(invokeId); }
    HRESULT GetText(BSTR key, BSTR* text) override { return m_services->GetText(key, text); }
    HRESULT LockDataSet(VARIANT_BOOL* isLocked) override { return m_services->LockDataSet(isLocked); }
    HRESULT UnlockDataSet(VARIANT_BOOL* isUnlocked) override { return m_services->UnlockDataSet(isUnlocked); }
    HRESULT GetVersionInfo(BSTR* version) override { return m_services->GetVersionInfo(version); }
    HRESULT GetDTMInfo(BSTR* document) override { return m_services->GetDTMInfo(document); }
    HRESULT GetItem(BSTR name, VARIANT* value) override { return m_services->GetItem(name, value); }
    HRESULT SetItem(BSTR name, VARIANT value, VARIANT_BOOL* isAccepted) override
    {
        return m_services->SetItem(name, value, isAccepted);
    }
    HRESULT RegisterActiveXControl(
        BSTR progId, BSTR invokeId, IUnknown* control, VARIANT_BOOL lock, VARIANT_BOOL* result) override
    {
        return m_services->RegisterActiveXControl(progId, invokeId, control, lock, result);
    }
    HRESULT UnregisterActiveXControl(BSTR invokeId, VARIANT_BOOL unlock, VARIANT_BOOL* result) override
    {
        return m_services->UnregisterActiveXControl(invokeId, unlock, result);
    }

private:
    const ComPtr<IDTMBaseServices> m_services;
    const ComPtr<IParameterAccess> m_dtm;
    const LONG m_refused;
};
