/*
 * Serves the general calls of a frame: texts, version, a summary document, named items, the data
 * set lock and the registration of controls. The methods check the result pointer themselves or
 * leave the answer to AnswerFrame, and hand the work to the persistence manager, the UI manager or
 * a Callback_ method. Where a failure has to reach the caller as more than a plain code, the body
 * runs in CaptureFailure and the result goes through AnswerFailure.
 */
#include "DTM/Framework/Object/DTMBase.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Xml/XMLLoader.h"

#include <utility>

HRESULT CDTMBase::_CloseRequest(const _bstr_t& invokeId)
{
    Trace(HERE);
    RunBody(HERE, {}, [&] { GetUIManager().RequestClose(invokeId); });
    return S_OK;
}

HRESULT CDTMBase::_GetText(const _bstr_t& key, BSTR* text)
{
    return text != nullptr ? ReturnText(GetLanguageText(key), text) : E_POINTER;
}

HRESULT CDTMBase::_LockDataSet(VARIANT_BOOL* isLocked)
{
    return AnswerFrame(HERE, {}, isLocked, [&] { return GetPersistenceManager().LockDataSet(); });
}

HRESULT CDTMBase::_UnlockDataSet(VARIANT_BOOL* isUnlocked)
{
    return AnswerFrame(HERE, {}, isUnlocked, [&] { return GetPersistenceManager().UnlockDataSet(); });
}

HRESULT CDTMBase::_GetVersionInfo(BSTR* version)
{
    return AnswerFrame(HERE, {}, version, [&](_bstr_t& answer) { answer = GetVersionInfo(); });
}

HRESULT CDTMBase::_GetDTMInfo(BSTR* document)
{
    Trace(HERE);
    if (document == nullptr)
        return E_POINTER;
    // Stands as the answer until the body has finished, so a failure on the way still gives the
    // caller a well-formed, empty element.
    _bstr_t answer = u"<DTMInfo/>";
    const CBaseException failure = CaptureFailure(HERE, [&] {
        // The values are collected before the document is built; one that throws leaves the answer
        // untouched.
        const std::pair<const OLECHAR*, _bstr_t> attributes[] = {
            { u"state", StateName(GetState()) },
            { u"dataSetState", FdtDataSetStateToString(GetDataSetState()) },
            { u"tag", GetTag() },
            { u"name", GetDeviceType().GetVerInfo_Name() },
            { u"userLevel", FdtUserLevelToString(GetUserInfo().GetUserLevel()) },
            { u"isPrivateDialogEnabled", CConversions::ToString(IsPrivateDialogEnabled()) },
            { u"modifiedInDevice", CConversions::ToString(GetIsModifiedInDevice()) },
        };
        const IXMLDOMDocument2Ptr information = GetXMLLoader().LoadFromString(answer, false, GetNullNamespaceManager());
        for (const auto& [name, value] : attributes)
            information->documentElement()->setAttribute(name, value);
        answer = information->xml();
    });
    const HRESULT result = failure.HasError() ? AnswerFailure(failure) : S_OK;
    // The text is handed over even after a failure, but the failure of the body takes precedence
    // over that of the copying.
    const HRESULT copyResult = ReturnText(answer, document);
    return FAILED(result) ? result : copyResult;
}

HRESULT CDTMBase::_GetItem(const _bstr_t& name, VARIANT* value)
{
    if (value == nullptr)
        return E_POINTER;
    const CBaseException failure = CaptureFailure(HERE, [&] {
        // The callback fills a local variant, so the caller's value is written only after it has
        // returned; Detach then passes the ownership to the caller.
        _variant_t item;
        Callback_GetItem(name, item);
        *value = item.Detach();
    });
    return failure.HasError() ? AnswerFailure(failure) : S_OK;
}

HRESULT CDTMBase::_SetItem(const _bstr_t& name, const VARIANT& value, VARIANT_BOOL* isAccepted)
{
    if (isAccepted == nullptr)
        return E_POINTER;
    *isAccepted = VARIANT_FALSE;
    // The answer is already VARIANT_FALSE here, so a callback that throws counts as not accepted.
    const CBaseException failure
        = CaptureFailure(HERE, [&] { *isAccepted = ToVariantBool(Callback_SetItem(name, value)); });
    return failure.HasError() ? AnswerFailure(failure) : S_OK;
}

HRESULT CDTMBase::_RegisterActiveXControl(const _bstr_t& progId, const _bstr_t& invokeId,
    const ComPtr<IUnknown>& control, VARIANT_BOOL lockDataSet, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, {}, result, [&] {
        GetUIManager().RegisterControl(progId, invokeId, control);
        // Without a wish to lock, the answer is true and the lock is not touched; otherwise it is
        // the result of LockDataSet. The control is registered by then in both cases.
        return !FromVariantBool(lockDataSet) || GetPersistenceManager().LockDataSet();
    });
}

HRESULT CDTMBase::_UnregisterActiveXControl(const _bstr_t& invokeId, VARIANT_BOOL unlockDataSet, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, {}, result, [&] {
        GetUIManager().UnregisterControl(invokeId);
        // Same pattern as in _RegisterActiveXControl: the unlock is tried only when asked for, and
        // after the control is gone.
        return !FromVariantBool(unlockDataSet) || GetPersistenceManager().UnlockDataSet();
    });
}
