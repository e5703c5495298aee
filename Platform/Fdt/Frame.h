/*
 * Declares what a DTM can call on its frame: storing and locking data, reporting events, opening
 * controls, asking the user and working on the device tree. A DTM keeps the container from its
 * environment call and asks it for the other interfaces with QueryInterface, so it has to cope
 * with a refusal. System tags name a device in these calls, and invoke ids tie a report to the
 * request that it ends.
 */
#pragma once

#include "Platform/Com/Unknown.h"

// What a frame application offers its DTMs. The container answers for all of them; only IFdtContainer is certain.

struct Y6_EXPORT IFdtContainer : IDispatch {
    static constexpr GUID Iid = "036d1487-387b-11d4-86e1-00e0987270b9"_guid;

    virtual HRESULT SaveRequest(BSTR systemTag, VARIANT_BOOL* result) = 0;
    // The frame may refuse the lock, for example while another user holds it, so the result has to
    // be looked at before data is changed. UnlockDataSet gives back what was locked here.
    virtual HRESULT LockDataSet(BSTR systemTag, VARIANT_BOOL* result) = 0;
    virtual HRESULT UnlockDataSet(BSTR systemTag, VARIANT_BOOL* result) = 0;
    virtual HRESULT GetXMLSchemaPath(BSTR* path) = 0;

protected:
    ~IFdtContainer() = default;
};

struct Y6_EXPORT IDtmEvents : IDispatch {
    static constexpr GUID Iid = "f15ba42e-bbf1-42ed-8009-7f664a002cfb"_guid;

    virtual HRESULT OnParameterChanged(BSTR systemTag, BSTR parameter) = 0;
    virtual HRESULT OnErrorMessage(BSTR systemTag, BSTR message) = 0;
    // The percentage is 16 bits wide, unlike the LONG used elsewhere; both sides have to agree on
    // that width.
    virtual HRESULT OnProgress(BSTR systemTag, BSTR title, std::int16_t percent, VARIANT_BOOL show) = 0;
    // The invoke id is the one that the frame gave to UploadRequest. An id that differs leaves the
    // frame waiting for the end of its request.
    virtual HRESULT OnUploadFinished(BSTR invokeId, VARIANT_BOOL success) = 0;
    virtual HRESULT OnDownloadFinished(BSTR invokeId, VARIANT_BOOL success) = 0;
    virtual HRESULT OnApplicationClosed(BSTR invokeId) = 0;
    virtual HRESULT OnFunctionChanged(BSTR systemTag) = 0;
    virtual HRESULT OnChannelFunctionChanged(BSTR systemTag, BSTR channelPath) = 0;
    virtual HRESULT OnPrint(BSTR systemTag, BSTR functionCall) = 0;
    virtual HRESULT OnNavigation(BSTR systemTag) = 0;
    virtual HRESULT OnOnlineStateChanged(BSTR systemTag, VARIANT_BOOL isOnline) = 0;
    // Ends the wait that PrepareToRelease of IDtm began: the frame lets go of the DTM only after
    // this event. The next method does the same for the communication.
    virtual HRESULT OnPreparedToRelease(BSTR systemTag) = 0;
    virtual HRESULT OnPreparedToReleaseCommunication(BSTR systemTag) = 0;
    virtual HRESULT OnInvokedFunctionFinished(BSTR invokeId, VARIANT_BOOL success) = 0;
    virtual HRESULT OnScanResponse(BSTR invokeId, BSTR response) = 0;

protected:
    ~IDtmEvents() = default;
};

struct Y6_EXPORT IDtmEvents2 : IDispatch {
    static constexpr GUID Iid = "494ffd2b-6e58-4e42-80db-85ebdf6e2cf5"_guid;

    virtual HRESULT OnStateChanged(BSTR systemTag, BSTR stateTransition) = 0;

protected:
    ~IDtmEvents2() = default;
};

struct Y6_EXPORT IDtmAuditTrailEvents : IDispatch {
    static constexpr GUID Iid = "036d1479-387b-11d4-86e1-00e0987270b9"_guid;

    // Events between the start and the end belong to one transaction, so a start that was accepted
    // needs its end on every path, also after a failure.
    virtual HRESULT OnStartTransaction(BSTR systemTag, VARIANT_BOOL* result) = 0;
    virtual HRESULT OnAuditTrailEvent(BSTR systemTag, BSTR event) = 0;
    virtual HRESULT OnEndTransaction(BSTR systemTag, VARIANT_BOOL* result) = 0;

protected:
    ~IDtmAuditTrailEvents() = default;
};

struct Y6_EXPORT IFdtActiveX : IDispatch {
    static constexpr GUID Iid = "5959f485-2c51-4a55-80a7-dd3c45d8baf2"_guid;

    // Opening takes a function call and closing takes an invoke id. The control learns that id
    // from the frame, as the first argument of its Init.
    virtual HRESULT OpenActiveXControlRequest(BSTR systemTag, BSTR functionCall, VARIANT_BOOL* result) = 0;
    virtual HRESULT CloseActiveXControlRequest(BSTR invokeId, VARIANT_BOOL* result) = 0;

protected:
    ~IFdtActiveX() = default;
};

// Answers when the user has.
struct Y6_EXPORT IFdtDialog : IDispatch {
    static constexpr GUID Iid = "15c19931-6161-11d4-a0a9-005004011a04"_guid;

    virtual HRESULT UserDialog(BSTR systemTag, BSTR userMessage, BSTR* answer) = 0;

protected:
    ~IFdtDialog() = default;
};

struct Y6_EXPORT IFdtTopology : IDispatch {
    static constexpr GUID Iid = "036d147a-387b-11d4-86e1-00e0987270b9"_guid;

    virtual HRESULT GetParentNodes(BSTR systemTag, BSTR* parents) = 0;
    virtual HRESULT GetChildNodes(BSTR systemTag, BSTR channelPath, BSTR* children) = 0;
    virtual HRESULT CreateChild(BSTR deviceType, BSTR channelPath, BSTR* systemTag) = 0;
    virtual HRESULT DeleteChild(BSTR systemTag, BSTR channelPath, VARIANT_BOOL* result) = 0;
    // Gives a plain IUnknown, which has to be asked for IDtm or another interface.
    // ReleaseDtmForSystemTag is its counterpart and tells the frame that the DTM is no longer
    // needed.
    virtual HRESULT GetDtmForSystemTag(BSTR systemTag, IUnknown** dtm) = 0;
    virtual HRESULT GetDtmInfoList(BSTR* list) = 0;
    virtual HRESULT MoveChild(BSTR systemTag, BSTR sourceChannelPath, BSTR targetChannelPath, VARIANT_BOOL* result) = 0;
    virtual HRESULT ReleaseDtmForSystemTag(BSTR systemTag, VARIANT_BOOL* result) = 0;

protected:
    ~IFdtTopology() = default;
};

// For scan answers that are no topology scan document.
struct Y6_EXPORT IFdtScanEvents : IDispatch {
    static constexpr GUID Iid = "515590b9-5177-474a-9310-708a3e785b2b"_guid;

    // Has the name and arguments of the method in IDtmEvents, so in a class with both interfaces
    // one function answers for both.
    virtual HRESULT OnScanResponse(BSTR invokeId, BSTR response) = 0;

protected:
    ~IFdtScanEvents() = default;
};

// Offered by one kind of frame.
struct Y6_EXPORT IFdtExplorer : IDispatch {
    static constexpr GUID Iid = "2357691c-e69a-4e0a-a8aa-eb7f1d080cef"_guid;

    // The four calls have the same arguments, and only their slots tell them apart. Swapping two
    // of them would still compile and send each call to the wrong one.
    virtual HRESULT ExplorerCall1(BSTR first, BSTR second) = 0;
    virtual HRESULT ExplorerCall2(BSTR first, BSTR second) = 0;
    virtual HRESULT ExplorerCall3(BSTR first, BSTR second) = 0;
    virtual HRESULT ExplorerCall4(BSTR first, BSTR second) = 0;

protected:
    ~IFdtExplorer() = default;
};
