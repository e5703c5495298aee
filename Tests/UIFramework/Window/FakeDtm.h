/*
 * Plays the DTM's side for a control under test, answering from public fields that a test may
 * change beforehand. Registering stores the control's IUpdateUI and unregistering drops it, so the
 * field control is set just while a control is registered. Registrations, unregistrations and
 * close requests are written to calls in the order they arrive.
 */
#pragma once

#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Controls.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

// What a user interface sees of its DTM: keeps the calls and answers as it is told.
class CFakeDtm final : public ComObject<IDTMBaseServices> {
public:
    // An entry is the call, a space and its argument, for example "Register Test.UICtrl". GetText
    // and GetDTMInfo leave none.
    std::vector<std::string> calls;
    bool grantsLock = true;
    bool canRegister = true;
    _bstr_t information = u"<DTMInfo name='Y6 PA DTM' state='Online' dataSetState='default' userLevel='maintenance' "
                          u"isPrivateDialogEnabled='1'/>";
    std::function<_bstr_t(const _bstr_t& key)> getText = [](const _bstr_t& key) { return u"##" + key; };
    ComPtr<IUpdateUI> control;

    HRESULT CloseRequest(BSTR invokeId) override { return Note("CloseRequest", invokeId); }
    HRESULT GetText(BSTR key, BSTR* text) override
    {
        *text = getText(_bstr_t::FromBstr(key)).Copy();
        return S_OK;
    }
    HRESULT LockDataSet(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT UnlockDataSet(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetVersionInfo(BSTR*) override { return E_NOTIMPL; }
    HRESULT GetDTMInfo(BSTR* document) override
    {
        *document = information.Copy();
        return S_OK;
    }
    HRESULT GetItem(BSTR, VARIANT*) override { return E_NOTIMPL; }
    HRESULT SetItem(BSTR, VARIANT, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT RegisterActiveXControl(
        BSTR progId, BSTR, IUnknown* newControl, VARIANT_BOOL lockDataSet, VARIANT_BOOL* result) override
    {
        // Returns before anything is stored, so a refused registration leaves neither a control
        // nor an entry.
        if (!canRegister)
            return E_FAIL;
        control = QueryAs<IUpdateUI>(newControl);
        *result = grantsLock ? lockDataSet : VARIANT_FALSE;
        return Note("Register", progId);
    }
    HRESULT UnregisterActiveXControl(BSTR invokeId, VARIANT_BOOL unlockDataSet, VARIANT_BOOL* result) override
    {
        control.Reset();
        *result = VARIANT_TRUE;
        // The wording shows whether the data set lock was given back: "Unregister and unlock ID"
        // against "Unregister ID".
        return Note(unlockDataSet == VARIANT_TRUE ? "Unregister and unlock" : "Unregister", invokeId);
    }

private:
    HRESULT Note(const std::string& call, BSTR argument)
    {
        calls.push_back(call + " " + _bstr_t::FromBstr(argument).ToUtf8());
        return S_OK;
    }
};
