/*
 * Gives the frame a COM object with the FDT and persistence interfaces it calls, while the
 * behaviour sits in one CDTMCoreImpl member. Most calls go straight to that member's method of the
 * same name with a leading underscore, and its HRESULT comes back unchanged. Connection events are
 * acknowledged and dropped, and a group of device functions answers E_NOTIMPL. The object can be
 * aggregated: references to its interfaces are then counted by the outer object, while a small
 * inner IUnknown works on the object's own count. The final release terminates the DTM.
 */
#pragma once

#include "DTM/Core/DTMCoreImpl.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Fdt/Dtm.h"

#include <cstdint>

// Names the object itself; no methods of its own.
struct IDTMCore : IDispatch {
    static constexpr GUID Iid = "04e0b885-4aca-4449-b103-dd62be271b46"_guid;

protected:
    // Protected and not virtual, so deleting through an IDTMCore pointer does not compile; a
    // holder ends its use with Release.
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

    // COM's aggregation rules want the interfaces of an inner object to answer as the outer object
    // does. COwnIdentity has the counterpart that speaks for this object alone.
    HRESULT QueryInterface(REFIID iid, void** object) override;
    // With an outer object the reference is counted there and the own count does not move;
    // standing alone, the count kept by ComObject is used. The base has to be named in the call,
    // or the override would call itself without end.
    ULONG AddRef() override { return m_outer != nullptr ? m_outer->AddRef() : ComObject::AddRef(); }
    // Has to choose the same counter as AddRef. That holds because m_outer is set in the
    // constructor, before anyone can take a reference.
    ULONG Release() override { return m_outer != nullptr ? m_outer->Release() : ComObject::Release(); }

    // IDtm
    HRESULT Environment(BSTR systemTag, IFdtContainer* container, VARIANT_BOOL* result) override
    {
        // Pointers are passed on as they came, without a test for null; whatever checking they
        // need belongs to the method called, here and in the calls below.
        return m_dtm._Environment(systemTag, container, result);
    }
    // One of two overloads: this one belongs to IDtm and names the device type, the one without
    // arguments further down belongs to IPersistStreamInit.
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
        // First half of a pair: FDT has the frame ask here whether the communication may go before
        // it calls ReleaseCommunication.
        return m_dtm._PrepareToReleaseCommunication(result);
    }
    HRESULT ReleaseCommunication(VARIANT_BOOL* result) override { return m_dtm._ReleaseCommunication(result); }
    HRESULT PrepareToDelete(VARIANT_BOOL* result) override { return m_dtm._PrepareToDelete(result); }
    HRESULT SetLanguage(LONG languageId, VARIANT_BOOL* result) override
    {
        // The identifier stays a number here, whereas CDTMCoreImpl compares languages as text such
        // as "1033"; the conversion is not made at this level.
        return m_dtm._SetLanguage(languageId, result);
    }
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
        // Differs from Environment only in the frame version it also carries, so a change to one
        // usually concerns the other.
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
    HRESULT SetItem(BSTR name, VARIANT value, VARIANT_BOOL* isAccepted) override
    {
        // The VARIANT comes by value as an input, so by COM's rules its contents still belong to
        // the caller after the call.
        return m_dtm._SetItem(name, value, isAccepted);
    }
    HRESULT RegisterActiveXControl(
        BSTR progId, BSTR invokeId, IUnknown* control, VARIANT_BOOL lockDataSet, VARIANT_BOOL* result) override
    {
        // The invoke id is what ties this call to UnregisterActiveXControl, which receives neither
        // the ProgID nor the control. The data set lock is asked for by a flag here and given back
        // by a flag there, so the two flags have to match.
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
    // The HRESULT is the answer itself: by COM's contract S_OK means changed and S_FALSE
    // unchanged. Both pass SUCCEEDED, so a caller has to compare with S_OK.
    HRESULT IsDirty() override { return m_dtm._IsDirty(); }
    HRESULT Load(IStream* stream) override { return m_dtm._Load(stream); }
    // The flag is a Win32 BOOL in the shape of a LONG; comparing with zero makes 1 and -1 both
    // mean true.
    HRESULT Save(IStream* stream, LONG clearDirty) override { return m_dtm._Save(stream, clearDirty != 0); }
    // By contract the size is an upper bound in bytes for what Save will write, not necessarily
    // the exact length.
    HRESULT GetSizeMax(std::uint64_t* size) override { return m_dtm._GetSizeMax(size); }
    // By the contract of IPersistStreamInit this takes the place of Load for an object without
    // stored data; one object gets one or the other.
    HRESULT InitNew() override { return m_dtm._InitNew(); }

    // IDtmChannel
    HRESULT GetChannels(IFdtChannelCollection** channels) override { return m_dtm._GetChannels(channels); }

    // IFdtCommunicationEvents: the DTM has a receiver of its own for each connection
    HRESULT OnAbort(BSTR) override { return S_OK; }
    // The arguments are left unnamed because nothing here reads them. S_OK tells the sender that
    // the event was received, so it has no failure to deal with.
    HRESULT OnConnectResponse(BSTR, BSTR) override { return S_OK; }
    HRESULT OnDisconnectResponse(BSTR, BSTR) override { return S_OK; }
    HRESULT OnTransactionResponse(BSTR, BSTR) override { return S_OK; }

    // The device behind the DTM cannot be reached yet: IDtmOnlineParameter, IDtmDocumentation, IUserInteraction,
    // IParameterAccess, IMethodInteraction, IBasicDTMProfibusDPV0Access and IObserveUIAccess
    HRESULT CancelAction(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    // The methods of this group leave their output parameters unwritten, so a caller has to test
    // the HRESULT before it reads a result.
    HRESULT DownloadRequest(BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT UploadRequest(BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetDocumentation(BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT ShowMessage(LONG, BSTR, BSTR) override { return E_NOTIMPL; }
    HRESULT ShowDialog(LONG, BSTR, BSTR, LONG, LONG, LONG*) override { return E_NOTIMPL; }
    HRESULT GetLayoutDescription(BSTR, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT GetViewDataForUser(BSTR, LONG, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT GetViewData(LONG, BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT GetControlData(LONG, LONG, LONG*, BSTR*) override { return E_NOTIMPL; }
    HRESULT SetEngineeringValue(LONG, LONG, BSTR, VARIANT*) override { return E_NOTIMPL; }
    HRESULT RequestParameterRead(LONG, BSTR, LONG, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT RequestParameterWrite(LONG, BSTR, LONG, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT CancelParameterReads(BSTR, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT CancelParameterWrites(BSTR, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT ManageEditSession(LONG, LONG, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetDataSourceOfFunction(BSTR, LONG*) override { return E_NOTIMPL; }
    HRESULT GetLayoutDescriptionById(BSTR, LONG, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT StartMethod(BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT CancelMethod(LONG, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SetMethodResponse(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetDPV0Configuration(BSTR*) override { return E_NOTIMPL; }
    HRESULT SetDPV0Configuration(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetModuleSelectionLayout(BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT GetObserveUIParams(BSTR*) override { return E_NOTIMPL; }

private:
    // The object itself, as the outer object holds it.
    class COwnIdentity final : public IUnknown {
    public:
        // Only binds the reference. It runs while the enclosing object is still under
        // construction, so it must not call into the core.
        explicit COwnIdentity(CDTMCore& core)
            : m_core(core)
        {
        }
        // Answers for this object and not for the outer one; sending it on to m_outer would leave
        // the outer object no way to reach the interfaces in here.
        HRESULT QueryInterface(REFIID iid, void** object) override;
        // The qualified name bypasses the override in CDTMCore. A plain m_core.AddRef() would
        // count on the outer object, which would then hold itself through its own inner part.
        ULONG AddRef() override { return m_core.ComObject::AddRef(); }
        // Mirrors AddRef on the same own count, so the outer object letting go of this identity is
        // what can end an aggregated object.
        ULONG Release() override { return m_core.ComObject::Release(); }

    private:
        // A plain reference is enough: the identity is a member of the core and cannot outlive it.
        CDTMCore& m_core;
    };

    // Private, so code outside the class cannot place one on the stack, where reference counting
    // would not govern its life; it has to go through Create.
    explicit CDTMCore(IUnknown* outer)
        : m_outer(outer)
    {
    }
    // Terminates the DTM while the whole object still exists. In a base class destructor m_dtm
    // would already be gone and this override could no longer be reached.
    void FinalRelease() override { m_dtm.Terminate(); }
    void* Find(REFIID iid) override;

    // Null when the object stands alone, and that test alone decides who counts the references.
    // Counting this pointer would close a circle in which neither object could ever be released.
    IUnknown* m_outer; // not counted: it holds this object
    // Lives inside the object, so handing out the identity needs no allocation and its address
    // stays the same for the object's whole life.
    COwnIdentity m_ownIdentity { *this };
    CDTMCoreImpl m_dtm;
};
