/*
 * Answers a frame's COM calls by handing them to the member m_dtm, whose methods bear the same
 * names behind an underscore. Arguments go through unchecked and the HRESULT comes back as it is.
 * Nothing is caught here, so m_dtm has to turn its failures into HRESULTs, as an exception must
 * not cross a COM call. The communication events are different: they end here. Lifetime has two
 * sides: the interfaces count on the outer object if there is one, while COwnIdentity counts on
 * the core itself.
 */
#pragma once

#include "DTMCore/DTMCoreImpl.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Fdt/Dtm.h"

#include <cstdint>

// Names the object itself; no methods of its own.
struct IDTMCore : IDispatch {
    // Clients ask for the interface by this value, so a new one would turn away those built with
    // the present one.
    static constexpr GUID Iid = "04e0b885-4aca-4449-b103-dd62be271b46"_guid;

protected:
    // Protected and not virtual: nobody can delete the object through this interface, its life
    // ends by Release.
    ~IDTMCore() = default;
};

// What a frame creates for every device in its project: hands each call on to the DTM inside. On the frame's thread.
class CDTMCore final
    : public ComObject<IDTMCore, IDtm, IDtm2, IDtmActiveXInformation, IDTMBaseServices, IDtmInformation, IDtmParameter,
          IFdtEvents, IPersistStreamInit, IDtmChannel, IDtmOnlineParameter, IDtmDocumentation, IFdtCommunicationEvents,
          IParameterAccess, IUserInteraction, IMethodInteraction, IDtmInformation2, IBasicDTMProfibusDPV0Access,
          IObserveUIAccess> {
public:
    // Alone, or as a part of an outer object, which then answers for its identity.
    static HRESULT Create(IUnknown* outer, REFIID iid, void** object);

    // One override serves all the base interfaces, so that each of them answers for the same
    // identity, as COM demands.
    HRESULT QueryInterface(REFIID iid, void** object) override;
    // With an outer object, a reference to one of these interfaces keeps the outer object alive,
    // which in turn holds this one.
    ULONG AddRef() override { return m_outer != nullptr ? m_outer->AddRef() : ComObject::AddRef(); }
    ULONG Release() override { return m_outer != nullptr ? m_outer->Release() : ComObject::Release(); }

    // IDtm
    HRESULT Environment(BSTR systemTag, IFdtContainer* container, VARIANT_BOOL* result) override
    {
        return m_dtm._Environment(systemTag, container, result);
    }
    // Two answers come back: the HRESULT tells whether the call itself worked, result whether the
    // DTM agrees. True is -1 in a VARIANT_BOOL, so compare with 0 and not with 1.
    HRESULT InitNew(BSTR deviceType, VARIANT_BOOL* result) override { return m_dtm._InitNew(deviceType, result); }
    HRESULT Config(BSTR userInformation, VARIANT_BOOL* result) override
    {
        return m_dtm._Config(userInformation, result);
    }
    HRESULT SetCommunication(IFdtCommunication* communication, VARIANT_BOOL* result) override
    {
        return m_dtm._SetCommunication(communication, result);
    }
    HRESULT PrepareToRelease(VARIANT_BOOL* result) override { return m_dtm._PrepareToRelease(result); }
    HRESULT PrepareToReleaseCommunication(VARIANT_BOOL* result) override
    {
        return m_dtm._PrepareToReleaseCommunication(result);
    }
    // In FDT the frame calls this only after PrepareToReleaseCommunication and the DTM's event
    // that it is ready, as the preparation may complete asynchronously.
    HRESULT ReleaseCommunication(VARIANT_BOOL* result) override { return m_dtm._ReleaseCommunication(result); }
    HRESULT PrepareToDelete(VARIANT_BOOL* result) override { return m_dtm._PrepareToDelete(result); }
    HRESULT SetLanguage(LONG languageId, VARIANT_BOOL* result) override
    {
        return m_dtm._SetLanguage(languageId, result);
    }
    // By COM's rules the caller owns the string it gets back and has to free it. Strings passed in
    // remain the caller's and are valid only during the call. The same goes for the other methods
    // here that take a BSTR or fill a BSTR*.
    HRESULT GetFunctions(BSTR operationState, BSTR* functions) override
    {
        return m_dtm._GetFunctions(operationState, functions);
    }
    HRESULT InvokeFunctionRequest(BSTR invokeId, BSTR functionCall, VARIANT_BOOL* result) override
    {
        return m_dtm._InvokeFunctionRequest(invokeId, functionCall, result);
    }
    HRESULT PrivateDialogEnabled(VARIANT_BOOL enabled, VARIANT_BOOL* result) override
    {
        return m_dtm._PrivateDialogEnabled(enabled, result);
    }

    // IDtm2
    HRESULT Environment2(BSTR systemTag, IFdtContainer* container, BSTR frameVersion, VARIANT_BOOL* result) override
    {
        // Environment has no argument for the frame version, so of the two only this call can tell
        // it.
        return m_dtm._Environment2(systemTag, container, frameVersion, result);
    }
    HRESULT SetSystemGuiLabel(BSTR label, VARIANT_BOOL* result) override
    {
        return m_dtm._SetSystemGuiLabel(label, result);
    }

    // IDtmActiveXInformation
    HRESULT GetActiveXGuid(BSTR functionCall, BSTR* classId) override
    {
        return m_dtm._GetActiveXGuid(functionCall, classId);
    }
    HRESULT GetActiveXProgId(BSTR functionCall, BSTR* progId) override
    {
        return m_dtm._GetActiveXProgId(functionCall, progId);
    }

    // IDTMBaseServices
    HRESULT CloseRequest(BSTR invokeId) override { return m_dtm._CloseRequest(invokeId); }
    HRESULT GetText(BSTR key, BSTR* text) override { return m_dtm._GetText(key, text); }
    HRESULT LockDataSet(VARIANT_BOOL* isLocked) override { return m_dtm._LockDataSet(isLocked); }
    HRESULT UnlockDataSet(VARIANT_BOOL* isUnlocked) override { return m_dtm._UnlockDataSet(isUnlocked); }
    HRESULT GetVersionInfo(BSTR* version) override { return m_dtm._GetVersionInfo(version); }
    HRESULT GetDTMInfo(BSTR* document) override { return m_dtm._GetDTMInfo(document); }
    HRESULT GetItem(BSTR name, VARIANT* value) override { return m_dtm._GetItem(name, value); }
    // The VARIANT comes by value, yet what it points to still belongs to the caller; whoever wants
    // to keep it beyond the call has to copy it.
    HRESULT SetItem(BSTR name, VARIANT value, VARIANT_BOOL* isAccepted) override
    {
        return m_dtm._SetItem(name, value, isAccepted);
    }
    // UnregisterActiveXControl takes neither progId nor control, so invokeId is the one link
    // between the two calls and has to be the same in both. Each call carries its own flag for the
    // lock on the data set.
    HRESULT RegisterActiveXControl(
        BSTR progId, BSTR invokeId, IUnknown* control, VARIANT_BOOL lockDataSet, VARIANT_BOOL* result) override
    {
        return m_dtm._RegisterActiveXControl(progId, invokeId, control, lockDataSet, result);
    }
    HRESULT UnregisterActiveXControl(BSTR invokeId, VARIANT_BOOL unlockDataSet, VARIANT_BOOL* result) override
    {
        return m_dtm._UnregisterActiveXControl(invokeId, unlockDataSet, result);
    }

    // IDtmInformation
    HRESULT GetInformation(BSTR* document) override { return m_dtm._GetInformation(document); }

    // IDtmInformation2
    HRESULT GetDeviceIdentificationInformation(BSTR deviceType, BSTR protocolId, BSTR* document) override
    {
        return m_dtm._GetDeviceIdentificationInformation(deviceType, protocolId, document);
    }

    // IDtmParameter
    HRESULT GetParameters(BSTR parameterPath, BSTR* document) override
    {
        return m_dtm._GetParameters(parameterPath, document);
    }
    HRESULT SetParameters(BSTR parameterPath, BSTR document, VARIANT_BOOL* result) override
    {
        return m_dtm._SetParameters(parameterPath, document, result);
    }

    // IFdtEvents
    HRESULT OnChildParameterChanged(BSTR systemTag) override { return m_dtm._OnChildParameterChanged(systemTag); }
    HRESULT OnParameterChanged(BSTR systemTag, BSTR parameter) override
    {
        return m_dtm._OnParameterChanged(systemTag, parameter);
    }
    HRESULT OnLockDataSet(BSTR systemTag, BSTR userName) override { return m_dtm._OnLockDataSet(systemTag, userName); }
    HRESULT OnUnlockDataSet(BSTR systemTag, BSTR userName, VARIANT_BOOL* result) override
    {
        return m_dtm._OnUnlockDataSet(systemTag, userName, result);
    }

    // IPersistStreamInit
    HRESULT GetClassID(CLSID* classId) override { return m_dtm._GetClassID(classId); }
    // S_OK means changed and S_FALSE unchanged. Both pass SUCCEEDED, so a caller has to compare
    // with S_OK.
    HRESULT IsDirty() override { return m_dtm._IsDirty(); }
    HRESULT Load(IStream* stream) override { return m_dtm._Load(stream); }
    // The test against 0 turns the Win32 BOOL into a bool, so 1 and -1 both ask for the dirty mark
    // to be cleared. With 0 the object is to stay dirty, as after saving a mere copy.
    HRESULT Save(IStream* stream, LONG clearDirty) override { return m_dtm._Save(stream, clearDirty != 0); }
    // By COM's contract an upper bound, in bytes, for what Save will write, so that a caller can
    // reserve the room beforehand.
    HRESULT GetSizeMax(std::uint64_t* size) override { return m_dtm._GetSizeMax(size); }
    // The counterpart of Load, not of InitNew with a device type: COM has a container call either
    // this or Load on a fresh object. The two overloads differ in their arguments alone and lead
    // to different overloads of _InitNew.
    HRESULT InitNew() override { return m_dtm._InitNew(); }

    // IDtmChannel
    HRESULT GetChannels(IFdtChannelCollection** channels) override { return m_dtm._GetChannels(channels); }

    // IFdtCommunicationEvents: the DTM has a receiver of its own for each connection
    HRESULT OnAbort(BSTR) override { return S_OK; }
    // Reports success and drops the arguments, so a response sent to this object does not reach
    // m_dtm.
    HRESULT OnConnectResponse(BSTR, BSTR) override { return S_OK; }
    HRESULT OnDisconnectResponse(BSTR, BSTR) override { return S_OK; }
    HRESULT OnTransactionResponse(BSTR, BSTR) override { return S_OK; }

    // IDtmOnlineParameter
    HRESULT CancelAction(BSTR invokeId, VARIANT_BOOL* result) override { return m_dtm._CancelAction(invokeId, result); }
    // CancelAction is given nothing but an invokeId, so a transfer can be named there only by the
    // id it was requested with, here or in UploadRequest.
    HRESULT DownloadRequest(BSTR invokeId, BSTR parameterPath, VARIANT_BOOL* result) override
    {
        return m_dtm._DownloadRequest(invokeId, parameterPath, result);
    }
    HRESULT UploadRequest(BSTR invokeId, BSTR parameterPath, VARIANT_BOOL* result) override
    {
        return m_dtm._UploadRequest(invokeId, parameterPath, result);
    }

    // IDtmDocumentation
    HRESULT GetDocumentation(BSTR functionCall, BSTR* documentation) override
    {
        return m_dtm._GetDocumentation(functionCall, documentation);
    }

    // IUserInteraction
    HRESULT ShowMessage(LONG messageType, BSTR title, BSTR message) override
    {
        return m_dtm._ShowMessage(messageType, title, message);
    }
    // The user's choice comes back in answer; ShowMessage has no such argument and so cannot tell
    // how the user reacted.
    HRESULT ShowDialog(
        LONG messageType, BSTR title, BSTR message, LONG buttons, LONG defaultButton, LONG* answer) override
    {
        return m_dtm._ShowDialog(messageType, title, message, buttons, defaultButton, answer);
    }

    // IParameterAccess
    HRESULT GetLayoutDescription(BSTR progId, LONG dataSource, BSTR* layout) override
    {
        return m_dtm._GetLayoutDescription(progId, dataSource, layout);
    }
    // Names the view by number and adds the control's progId, whereas GetViewData takes the view
    // as text and no progId.
    HRESULT GetViewDataForUser(BSTR progId, LONG dataSource, LONG viewId, BSTR* viewData) override
    {
        return m_dtm._GetViewDataForUser(progId, dataSource, viewId, viewData);
    }
    HRESULT GetViewData(LONG dataSource, BSTR view, BSTR* viewData) override
    {
        return m_dtm._GetViewData(dataSource, view, viewData);
    }
    HRESULT GetControlData(LONG dataSource, LONG parameterId, LONG* parameterType, BSTR* controlData) override
    {
        return m_dtm._GetControlData(dataSource, parameterId, parameterType, controlData);
    }
    // Takes the value as text, whatever the parameter's type. The caller has to clear errorText
    // with VariantClear afterwards, as it may hold a string.
    HRESULT SetEngineeringValue(LONG dataSource, LONG parameterId, BSTR value, VARIANT* errorText) override
    {
        return m_dtm._SetEngineeringValue(dataSource, parameterId, value, errorText);
    }
    // The last argument is not handed on and stays as the caller set it; the HRESULT alone tells
    // how the request fared. The same holds for RequestParameterWrite.
    HRESULT RequestParameterRead(
        LONG dataSource, BSTR context, LONG parameterId, VARIANT_BOOL isUrgent, VARIANT_BOOL*) override
    {
        return m_dtm._RequestParameterRead(dataSource, context, parameterId, isUrgent);
    }
    HRESULT RequestParameterWrite(
        LONG dataSource, BSTR context, LONG parameterId, VARIANT_BOOL isUrgent, VARIANT_BOOL*) override
    {
        return m_dtm._RequestParameterWrite(dataSource, context, parameterId, isUrgent);
    }
    // No parameter id goes along, so reads cannot be cancelled one parameter at a time; context
    // and all are the only means of choosing.
    HRESULT CancelParameterReads(BSTR context, VARIANT_BOOL all, VARIANT_BOOL* isDone) override
    {
        return m_dtm._CancelParameterReads(context, all, isDone);
    }
    HRESULT CancelParameterWrites(BSTR context, VARIANT_BOOL all, VARIANT_BOOL* isDone) override
    {
        return m_dtm._CancelParameterWrites(context, all, isDone);
    }
    HRESULT ManageEditSession(LONG dataSource, LONG requestCode, BSTR data, VARIANT_BOOL* isAccepted) override
    {
        return m_dtm._ManageEditSession(dataSource, requestCode, data, isAccepted);
    }
    HRESULT GetDataSourceOfFunction(BSTR functionCall, LONG* dataSource) override
    {
        return m_dtm._GetDataSourceOfFunction(functionCall, dataSource);
    }
    HRESULT GetLayoutDescriptionById(BSTR progId, LONG dataSource, LONG viewId, BSTR* layout) override
    {
        return m_dtm._GetLayoutDescriptionById(progId, dataSource, viewId, layout);
    }

    // IMethodInteraction
    HRESULT StartMethod(BSTR control, BSTR methodName, VARIANT_BOOL* isQueued) override
    {
        return m_dtm._StartMethod(control, methodName, isQueued);
    }
    // The caller's number is dropped: _CancelMethod learns that it shall cancel, but not what, so
    // every number has the same effect.
    HRESULT CancelMethod(LONG, VARIANT_BOOL* isDone) override { return m_dtm._CancelMethod(isDone); }
    HRESULT SetMethodResponse(BSTR response, VARIANT_BOOL* isDone) override
    {
        return m_dtm._SetMethodResponse(response, isDone);
    }

    // IBasicDTMProfibusDPV0Access
    HRESULT GetDPV0Configuration(BSTR* configuration) override { return m_dtm._GetDPV0Configuration(configuration); }
    HRESULT SetDPV0Configuration(BSTR configuration, VARIANT_BOOL* isChanged) override
    {
        return m_dtm._SetDPV0Configuration(configuration, isChanged);
    }
    HRESULT GetModuleSelectionLayout(BSTR selection, BSTR* layout) override
    {
        return m_dtm._GetModuleSelectionLayout(selection, layout);
    }

    // IObserveUIAccess
    HRESULT GetObserveUIParams(BSTR* parameters) override { return m_dtm._GetObserveUIParams(parameters); }

private:
    // The object itself, as the outer object holds it.
    class COwnIdentity final : public IUnknown {
    public:
        // Runs while the core is still under construction, so it may bind the reference but not
        // call the core.
        explicit COwnIdentity(CDTMCore& core)
            : m_core(core)
        {
        }
        HRESULT QueryInterface(REFIID iid, void** object) override;
        // The qualified call bypasses the core's override. Without it, the outer object's
        // reference to its inner part would be counted on the outer object itself, whose count
        // could then never reach zero.
        ULONG AddRef() override { return m_core.ComObject::AddRef(); }
        ULONG Release() override { return m_core.ComObject::Release(); }

    private:
        // A plain reference is enough, as this object is a member of the core and lives as long as
        // it does.
        CDTMCore& m_core;
    };

    // Private, so that objects come from Create alone, which checks the rules of aggregation and
    // initializes m_dtm.
    explicit CDTMCore(IUnknown* outer)
        : m_outer(outer)
    {
    }
    // m_dtm is still whole at this point, which a Terminate in the course of its destruction could
    // not rely on.
    void FinalRelease() override { m_dtm.Terminate(); }
    void* Find(REFIID iid) override;

    // Null for an object that stands alone. Must not change after construction, or AddRef and
    // Release would go to different counts.
    IUnknown* m_outer; // not counted: it holds this object
    COwnIdentity m_ownIdentity { *this };
    // Declared last and so destroyed first, while m_outer and m_ownIdentity still exist.
    CDTMCoreImpl m_dtm;
};
