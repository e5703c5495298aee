/*
 * Declares what a frame can call on a DTM, from its start to its release; the DTM's reports go the
 * other way, through the interfaces of the frame. By the FDT rules a DTM first gets its
 * environment, then new or loaded data, then its configuration, and communication only after that.
 * Methods named Request start work that ends later, and the invoke id given to them comes back in
 * the event that tells of the end.
 */
#pragma once

#include "Platform/Com/Channels.h"
#include "Platform/Com/Unknown.h"
#include "Platform/Fdt/Communication.h"
#include "Platform/Fdt/Frame.h"

// What a DTM offers its frame. Documents are XML texts; out texts are new ones that the caller frees.

struct Y6_EXPORT IDtm : IDispatch {
    static constexpr GUID Iid = "036d1481-387b-11d4-86e1-00e0987270b9"_guid;

    // Gives the DTM the tag by which it names itself in calls to the frame, and the container on
    // which it finds the frame's other interfaces by QueryInterface.
    virtual HRESULT Environment(BSTR systemTag, IFdtContainer* container, VARIANT_BOOL* result) = 0;
    virtual HRESULT InitNew(BSTR deviceType, VARIANT_BOOL* result) = 0;
    virtual HRESULT Config(BSTR userInformation, VARIANT_BOOL* result) = 0;
    virtual HRESULT SetCommunication(IFdtCommunication* communication, VARIANT_BOOL* result) = 0;
    virtual HRESULT PrepareToRelease(VARIANT_BOOL* result) = 0;
    // Communication is taken away in two steps: the DTM brings its transfers to an end and tells
    // so with OnPreparedToReleaseCommunication, and then the frame calls ReleaseCommunication.
    // Without the wait, requests could still be under way.
    virtual HRESULT PrepareToReleaseCommunication(VARIANT_BOOL* result) = 0;
    virtual HRESULT ReleaseCommunication(VARIANT_BOOL* result) = 0;
    virtual HRESULT PrepareToDelete(VARIANT_BOOL* result) = 0;
    virtual HRESULT SetLanguage(LONG languageId, VARIANT_BOOL* result) = 0;
    virtual HRESULT GetFunctions(BSTR operationState, BSTR* functions) = 0;
    // The end is told by OnInvokedFunctionFinished of IDtmEvents, with this invoke id.
    virtual HRESULT InvokeFunctionRequest(BSTR invokeId, BSTR functionCall, VARIANT_BOOL* result) = 0;
    virtual HRESULT PrivateDialogEnabled(VARIANT_BOOL enabled, VARIANT_BOOL* result) = 0;

protected:
    ~IDtm() = default;
};

struct Y6_EXPORT IDtm2 : IDispatch {
    static constexpr GUID Iid = "51e1f44b-d6a1-423d-b11f-ad38ede78047"_guid;

    // Takes the place of Environment for a frame that also passes its FDT version document; a DTM
    // gets one of the two calls.
    virtual HRESULT Environment2(BSTR systemTag, IFdtContainer* container, BSTR frameVersion, VARIANT_BOOL* result) = 0;
    virtual HRESULT SetSystemGuiLabel(BSTR label, VARIANT_BOOL* result) = 0;

protected:
    ~IDtm2() = default;
};

struct Y6_EXPORT IDtmActiveXInformation : IDispatch {
    static constexpr GUID Iid = "036d1480-387b-11d4-86e1-00e0987270b9"_guid;

    virtual HRESULT GetActiveXGuid(BSTR functionCall, BSTR* classId) = 0;
    virtual HRESULT GetActiveXProgId(BSTR functionCall, BSTR* progId) = 0;

protected:
    ~IDtmActiveXInformation() = default;
};

struct Y6_EXPORT IDtmInformation : IDispatch {
    static constexpr GUID Iid = "036d147f-387b-11d4-86e1-00e0987270b9"_guid;

    virtual HRESULT GetInformation(BSTR* document) = 0;

protected:
    ~IDtmInformation() = default;
};

struct Y6_EXPORT IDtmInformation2 : IDispatch {
    static constexpr GUID Iid = "c2934cc6-b72d-4611-890f-1c6531d1f8eb"_guid;

    virtual HRESULT GetDeviceIdentificationInformation(BSTR deviceType, BSTR protocolId, BSTR* document) = 0;

protected:
    ~IDtmInformation2() = default;
};

struct Y6_EXPORT IDtmParameter : IDispatch {
    static constexpr GUID Iid = "036d147d-387b-11d4-86e1-00e0987270b9"_guid;

    virtual HRESULT GetParameters(BSTR parameterPath, BSTR* document) = 0;
    virtual HRESULT SetParameters(BSTR parameterPath, BSTR document, VARIANT_BOOL* result) = 0;

protected:
    ~IDtmParameter() = default;
};

// Carries news from the frame to the DTM. IDtmEvents has an OnParameterChanged with the same
// arguments for the opposite direction, so take care which of the two a class implements.
struct Y6_EXPORT IFdtEvents : IDispatch {
    static constexpr GUID Iid = "036d1478-387b-11d4-86e1-00e0987270b9"_guid;

    virtual HRESULT OnChildParameterChanged(BSTR systemTag) = 0;
    virtual HRESULT OnParameterChanged(BSTR systemTag, BSTR parameter) = 0;
    virtual HRESULT OnLockDataSet(BSTR systemTag, BSTR userName) = 0;
    virtual HRESULT OnUnlockDataSet(BSTR systemTag, BSTR userName, VARIANT_BOOL* result) = 0;

protected:
    ~IFdtEvents() = default;
};

struct Y6_EXPORT IDtmChannel : IDispatch {
    static constexpr GUID Iid = "036d1489-387b-11d4-86e1-00e0987270b9"_guid;

    // By the COM rules the collection comes with a reference that the caller has to release.
    virtual HRESULT GetChannels(IFdtChannelCollection** channels) = 0;

protected:
    ~IDtmChannel() = default;
};

struct Y6_EXPORT IDtmOnlineParameter : IDispatch {
    static constexpr GUID Iid = "036d1483-387b-11d4-86e1-00e0987270b9"_guid;

    virtual HRESULT CancelAction(BSTR invokeId, VARIANT_BOOL* result) = 0;
    // The result tells only whether the download was accepted; OnDownloadFinished brings its
    // outcome under the same invoke id, as OnUploadFinished does for an upload. CancelAction takes
    // that id as well.
    virtual HRESULT DownloadRequest(BSTR invokeId, BSTR parameterPath, VARIANT_BOOL* result) = 0;
    virtual HRESULT UploadRequest(BSTR invokeId, BSTR parameterPath, VARIANT_BOOL* result) = 0;

protected:
    ~IDtmOnlineParameter() = default;
};

struct Y6_EXPORT IDtmDocumentation : IDispatch {
    static constexpr GUID Iid = "036d147c-387b-11d4-86e1-00e0987270b9"_guid;

    virtual HRESULT GetDocumentation(BSTR functionCall, BSTR* document) = 0;

protected:
    ~IDtmDocumentation() = default;
};
