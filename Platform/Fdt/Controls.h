#pragma once

#include "Platform/Com/Unknown.h"

// Between the DTM and its user-interface controls. Numbers are 32 bits wide, out texts are new ones that the caller
// frees.

// What the DTM tells its controls, with a text as data.
namespace ControlUpdate {

enum : LONG {
    StatusChanged = 1, // a DTMInfo element with the one attribute that is new
    ExplorerCalled = 3, // the second text of the call
    // Of a parameter: its identifier.
    ParameterReceived = 100, // from the device
    // How a requested write has ended, unless it was taken back or a newer one of the parameter is on its way.
    ParameterWriteFailed = 105, // the device has not taken what a user entered
    ParameterWritten = 106, // the device has taken it
    ParameterAttributeChanged = 110,
    LayoutChanged = 120, // of the shown page, which is then built anew; this DTM never tells it
    ParameterUpdatersRan = 130, // after its value was set
    // While the online values are brought in line with the device.
    ConsistencyProgress = 140, // in percent
    ConsistencyStarted = 141,
    ConsistencyEnded = 142, // success, canceled or error
    // To the online control alone.
    IdentityCheckStarted = 150,
    IdentityCheckEnded = 151, // "1" for the right device, "2" for another one, "3" when it does not answer
    // Transfers of the whole data set, once each; their ends tell "Success", "Error" or "Canceled".
    DownloadStarted = 500,
    UploadStarted = 501,
    DownloadEnded = 502,
    UploadEnded = 503,
    ModulesEditable = 600, // "1", or "0" while the frame has assigned a channel
    // The action around an edit of a view or parameter.
    EditActionStarted = 1600, // a page to show meanwhile
    EditActionEnded = 1601,
    ObserveListChanged = 1700,
    MethodPage = 5000, // the page's document
    MethodFinished = 5001
};

}

// Where the values that a control works on are.
namespace DataSource {

enum : LONG {
    Offline = 1, // the data set
    Online = 2 // the device
};

}

// What a user interface may ask for a data source; the data that goes with it.
enum class EEditRequest : std::int32_t {
    ForgetReads = 0, // what was read counts as old
    CancelConsistencyUpload = 1, // "CancelConsistencyUpload"
    AcceptEdits = 2,
    DiscardEdits = 3,
    Read = 4, // a parameter's number
    // The same. Of several, such as "105 104", each is written only when the device has taken those before it.
    Write = 5,
    CancelReads = 6, // their context; empty for those that were requested here
    CancelWrites = 7, // the same
    Print = 8, // a function's number
    StoreDocumentation = 9, // a UserDocumentation document
    LogEvent = 11, // the event's text
    BeginEdit = 12, // the ListOfControls of a view
    EndEdit = 13 // a parameter's number
};

// Carried by a control: a notification of the DTM.
struct Y6_EXPORT IUpdateUI : IDispatch {
    static constexpr GUID Iid = "b8464836-297a-4ad8-9862-e5a5b78fbb18"_guid;

    virtual HRESULT UpdateUI(LONG kind, VARIANT data) = 0;

protected:
    ~IUpdateUI() = default;
};

// Carried by a control: how the frame binds it to its DTM.
struct Y6_EXPORT IDtmActiveXControl : IDispatch {
    static constexpr GUID Iid = "036d1486-387b-11d4-86e1-00e0987270b9"_guid;

    virtual HRESULT Init(BSTR invokeId, IDispatch* dtm, BSTR functionCall, VARIANT_BOOL* result) = 0;
    virtual HRESULT PrepareToRelease(VARIANT_BOOL* result) = 0;

protected:
    ~IDtmActiveXControl() = default;
};

struct Y6_EXPORT IDTMBaseServices : IDispatch {
    static constexpr GUID Iid = "70ebb744-50d3-41de-a132-2e4a967d6b4a"_guid;

    virtual HRESULT CloseRequest(BSTR invokeId) = 0;
    virtual HRESULT GetText(BSTR key, BSTR* text) = 0;
    virtual HRESULT LockDataSet(VARIANT_BOOL* isLocked) = 0;
    virtual HRESULT UnlockDataSet(VARIANT_BOOL* isUnlocked) = 0;
    virtual HRESULT GetVersionInfo(BSTR* version) = 0;
    virtual HRESULT GetDTMInfo(BSTR* document) = 0;
    virtual HRESULT GetItem(BSTR name, VARIANT* value) = 0;
    virtual HRESULT SetItem(BSTR name, VARIANT value, VARIANT_BOOL* isAccepted) = 0;
    virtual HRESULT RegisterActiveXControl(
        BSTR progId, BSTR invokeId, IUnknown* control, VARIANT_BOOL lockDataSet, VARIANT_BOOL* result)
        = 0;
    virtual HRESULT UnregisterActiveXControl(BSTR invokeId, VARIANT_BOOL unlockDataSet, VARIANT_BOOL* result) = 0;

protected:
    ~IDTMBaseServices() = default;
};

struct Y6_EXPORT IUserInteraction : IDispatch {
    static constexpr GUID Iid = "784ad341-6d8d-40be-8d35-60954412b711"_guid;

    virtual HRESULT ShowMessage(LONG messageType, BSTR title, BSTR message) = 0;
    virtual HRESULT ShowDialog(
        LONG messageType, BSTR title, BSTR message, LONG buttons, LONG defaultButton, LONG* answer)
        = 0;

protected:
    ~IUserInteraction() = default;
};

struct Y6_EXPORT IParameterAccess : IDispatch {
    static constexpr GUID Iid = "da3367b7-d428-4ec1-b193-ade5705dcc33"_guid;

    virtual HRESULT GetLayoutDescription(BSTR progId, LONG dataSource, BSTR* layout) = 0;
    virtual HRESULT GetViewDataForUser(BSTR progId, LONG dataSource, LONG viewId, BSTR* viewData) = 0;
    virtual HRESULT GetViewData(LONG dataSource, BSTR view, BSTR* viewData) = 0;
    virtual HRESULT GetControlData(LONG dataSource, LONG parameterId, LONG* parameterType, BSTR* controlData) = 0;
    virtual HRESULT SetEngineeringValue(LONG dataSource, LONG parameterId, BSTR value, VARIANT* errorText) = 0;
    // Reads and writes of one context are cancelled together. Writes go out in the order in which they were requested,
    // with the values of that time, and before what is read. An urgent write, such as an abort, goes before everything
    // that waits, also in the middle of an upload, a download or a document, and replaces older writes of its
    // parameter that still wait.
    virtual HRESULT RequestParameterRead(
        LONG dataSource, BSTR context, LONG parameterId, VARIANT_BOOL isUrgent, VARIANT_BOOL* unused)
        = 0;
    virtual HRESULT RequestParameterWrite(
        LONG dataSource, BSTR context, LONG parameterId, VARIANT_BOOL isUrgent, VARIANT_BOOL* unused)
        = 0;
    virtual HRESULT CancelParameterReads(BSTR context, VARIANT_BOOL all, VARIANT_BOOL* isDone) = 0;
    virtual HRESULT CancelParameterWrites(BSTR context, VARIANT_BOOL all, VARIANT_BOOL* isDone) = 0;
    virtual HRESULT ManageEditSession(LONG dataSource, LONG requestCode, BSTR data, VARIANT_BOOL* isAccepted) = 0;
    virtual HRESULT GetDataSourceOfFunction(BSTR functionCall, LONG* dataSource) = 0;
    virtual HRESULT GetLayoutDescriptionById(BSTR progId, LONG dataSource, LONG viewId, BSTR* layout) = 0;

protected:
    ~IParameterAccess() = default;
};

struct Y6_EXPORT IMethodInteraction : IDispatch {
    static constexpr GUID Iid = "71cbceda-2813-4b89-a42a-5c6a45a381af"_guid;

    virtual HRESULT StartMethod(BSTR data, BSTR methodName, VARIANT_BOOL* isQueued) = 0;
    virtual HRESULT CancelMethod(LONG number, VARIANT_BOOL* isDone) = 0;
    virtual HRESULT SetMethodResponse(BSTR response, VARIANT_BOOL* isDone) = 0;

protected:
    ~IMethodInteraction() = default;
};

struct Y6_EXPORT IBasicDTMProfibusDPV0Access : IDispatch {
    static constexpr GUID Iid = "cff37f20-9061-4ff5-971f-955ca38f536a"_guid;

    virtual HRESULT GetDPV0Configuration(BSTR* configuration) = 0;
    virtual HRESULT SetDPV0Configuration(BSTR configuration, VARIANT_BOOL* isChanged) = 0;
    virtual HRESULT GetModuleSelectionLayout(BSTR selection, BSTR* layout) = 0;

protected:
    ~IBasicDTMProfibusDPV0Access() = default;
};

struct Y6_EXPORT IObserveUIAccess : IDispatch {
    static constexpr GUID Iid = "e8647fb8-7acd-4bab-ab1d-3d625a3c2be0"_guid;

    virtual HRESULT GetObserveUIParams(BSTR* parameters) = 0;

protected:
    ~IObserveUIAccess() = default;
};
