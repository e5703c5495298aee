#pragma once

#include "DTM/Interfaces/DtmStates.h"
#include "Platform/Fdt/Channel.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Fdt/Dtm.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>
#include <memory>
#include <vector>

// How the parts of the DTM server see one DTM object. CDTMBase implements all of these.

namespace Platform {
class Waitable;
}

class CDeviceType;
class CDTMInformationDocument;
class CDTMParameterDocumentImpl;
class CChannelCallbackBase;
class CDTMBase;
class IChannelCommunicationHandler;

// A change of state that the observers have not heard of yet: they are told when it is dropped, if not sooner.
using CStateNotification = std::shared_ptr<void>;

// The DTM's state, flags and identity. Any thread.
class IDTMStatus {
public:
    virtual ~IDTMStatus() = default;

    virtual void SetState(EDtmState state, bool force, const _bstr_t& accompanyingText) = 0;
    // The same for callers that hold a lock: observers call the frame, so the answer must be dropped outside of it.
    [[nodiscard]] virtual CStateNotification ChangeState(EDtmState state, const _bstr_t& accompanyingText)
    {
        SetState(state, false, accompanyingText);
        return nullptr;
    }
    virtual void SetDataSetState(std::int32_t dataSetState) = 0; // FdtDataSetState, FdtEnumerations.h
    virtual void SetIsCommunicating(bool isCommunicating) = 0;
    virtual EDtmState GetState() const = 0;
    virtual std::int32_t GetDataSetState() const = 0;
    // Both throw 525 when the present state refuses the call.
    virtual void VerifyCondition(EFrameCall call) const = 0;
    virtual void VerifyCondition(ECondition condition) const = 0;
    virtual bool IsBusy() const = 0;
    virtual void SetBusy(bool isBusy) = 0; // while busy, release and deletion are refused
    virtual _bstr_t GetTag() const = 0;
    virtual _bstr_t GetSystemTag() const = 0;
    virtual _bstr_t GetVersionInfo() const = 0;
    virtual bool IsPrivateDialogEnabled() const = 0;
    virtual void CanOpenPrivateDialog(bool isEnabled) = 0;
    virtual EFdtVersion GetFdtVersion() const = 0;
    virtual _bstr_t GetSystemGuiLabel() const = 0;
    virtual void SetSystemGuiLabel(const _bstr_t& label) = 0;
    virtual void SetIsModifiedInDevice(bool isModified) = 0;
    virtual bool GetIsModifiedInDevice() const = 0;
    virtual _bstr_t GetLanguage() const = 0;
};

// Tells the frame. Any thread; a frame without the interface concerned hears nothing.
class IDTMNotification {
public:
    virtual ~IDTMNotification() = default;

    virtual void SignalParameterChanged() = 0;
    virtual bool SignalSaveRequest() = 0;
    virtual void SignalFunctionChanged() = 0;
    virtual void SignalFunctionFinished(const _bstr_t& invokeId, bool success) = 0;
    virtual void SingalApplicationClosed(const _bstr_t& invokeId) = 0;
    virtual void SignalPreparedToRelease() = 0;
    virtual void SignalScanResponse(const _bstr_t& invokeId, const _bstr_t& response) = 0;
    virtual void SignalError(const _bstr_t& message) = 0;
    virtual void SignalOnlineStateChanged(bool isOnline) = 0;
    virtual void SignalPreparedToReleaseCommunication() = 0;
    virtual void SignalProgress(const _bstr_t& title, std::int16_t percent, bool show) = 0;
    virtual void SignalUploadFinished(const _bstr_t& invokeId, bool success) = 0;
    virtual void SignalDownloadFinished(const _bstr_t& invokeId, bool success) = 0;
    virtual void SignalPrint(std::int32_t functionId, bool check) = 0;
    virtual bool SignalAuditTrailTransaction(bool start) = 0;
    virtual void SignalAuditTrailEvent(const _bstr_t& event) = 0;
    virtual void SignalExplorerCall1(const _bstr_t& first, const _bstr_t& second) = 0;
    virtual void SignalExplorerCall4(const _bstr_t& first, const _bstr_t& second) = 0;
    virtual void SignalExplorerCall3(const _bstr_t& first, const _bstr_t& second) = 0;
};

// Tells the DTM's open user-interface controls. Any thread; delivered later, in order, on a thread of its own.
class IUINotification {
public:
    virtual ~IUINotification() = default;

    // A kind of ControlUpdate. Only the first control of a ProgID is notified.
    virtual void NotifyControl(const _bstr_t& progId, std::int32_t kind, const _bstr_t& data) = 0;
    virtual void BroadcastNotification(std::int32_t kind, const _bstr_t& data) = 0;
    // Whether a control hears what is said to this ProgID, or to all for an empty one.
    virtual bool IsControlOpen(const _bstr_t&) const { return true; }
    // Signalled whenever a control has closed; for one waiting thread. Null when none ever closes.
    virtual Platform::Waitable* GetControlClosed() { return nullptr; }
};

// Asks the frame. Any thread.
class IContainerServices {
public:
    virtual ~IContainerServices() = default;

    virtual bool OpenActiveXRequest(const _bstr_t& functionCall) = 0;
    virtual bool CloseActiveXRequest(const _bstr_t& invokeId, bool asynchronous) = 0;
    virtual bool LockDataSet() = 0;
    virtual bool UnlockDataSet() = 0;
    virtual ComPtr<IUnknown> GetDTMForSystemTag(const _bstr_t& systemTag) = 0;
    virtual bool ReleaseDTMForSystemTag(const _bstr_t& systemTag) = 0;
    virtual bool IsProtocolRequired(const _bstr_t& systemTag, const _bstr_t& protocolId) = 0;
    virtual void GetLinkedDTMs(const _bstr_t& systemTag, const _bstr_t& channelPath, std::vector<_bstr_t>& systemTags)
        = 0;
    virtual _bstr_t UserDialog(const _bstr_t& userMessage) = 0;
    virtual ComPtr<IFdtContainer> GetFrameInterface() = 0;
    virtual void GetChildren(const _bstr_t& channelName, std::vector<_bstr_t>& systemTags) = 0;
    virtual void DeleteChild(const _bstr_t& channelName, const _bstr_t& child) = 0;
    virtual _bstr_t CreateChild(const _bstr_t& channelName, const _bstr_t& childDescription) = 0;
};

// The frame's interfaces, fetched anew for the calling thread; null when the frame lacks one.
class IFdtInterfaceAccess {
public:
    virtual ~IFdtInterfaceAccess() = default;

    virtual ComPtr<IFdtCommunication> GetCommunication() = 0;
    virtual ComPtr<IFdtContainer> GetFrameInterface() = 0;
    virtual ComPtr<IDtmEvents> GetDtmEvents() = 0;
    virtual ComPtr<IDtmEvents2> GetDtmEvents2() = 0;
    virtual ComPtr<IFdtScanEvents> GetScanEvents() = 0;
    virtual ComPtr<IDtmAuditTrailEvents> GetAuditTrailEvents() = 0;
};

// The DTM's channels, by their identifiers. The frame's thread.
class IChannelAdministration {
public:
    virtual ~IChannelAdministration() = default;

    virtual void AddChannel(const _bstr_t& channelId, const ComPtr<IUnknown>& channel) = 0;
    // The arguments are those of CChannel. Null without a DTM.
    virtual ComPtr<IFdtChannel> CreateChannel(std::uint32_t flags, CDTMBase* dtm, IChannelCommunicationHandler* handler,
        CChannelCallbackBase* callback, std::int32_t context)
        = 0;
    virtual ComPtr<IFdtChannelCollection> GetChannelCollection() = 0;
    virtual void RemoveAllChannels() = 0;
};

// What the framework asks of the device's own core. The defaults are those of a DTM without a device.
class IDTMBaseCallback {
public:
    virtual ~IDTMBaseCallback() = default;

    virtual void Callback_SetLanguage(const _bstr_t& language) = 0;
    virtual bool Callback_IsDeviceTypeSupported(const CDeviceType& deviceType) = 0;
    virtual _bstr_t Callback_GetVersionInfo() const = 0;
    virtual void Callback_FillInformation(CDTMInformationDocument& document) = 0;
    virtual _bstr_t Callback_GetInformation() = 0;
    virtual CLSID Callback_GetClassID() const = 0;
    virtual void Callback_ConfigureLogging() = 0;
    virtual void Callback_InitNew(const CDeviceType& deviceType) = 0;
    virtual _bstr_t Callback_GetTag() const = 0;
    virtual bool Callback_SetCommunication() = 0;
    virtual bool Callback_PrepareToReleaseCommunication(bool& completesAsynchronously) = 0;
    virtual bool Callback_ReleaseCommunication() = 0;
    virtual bool Callback_PrepareToRelease() = 0;
    virtual bool Callback_PrepareToDelete() = 0;
    virtual bool Callback_InvokeFunctionRequest(
        std::int32_t functionId, const _bstr_t& invokeId, const _bstr_t& unused, bool& isHandled)
        = 0;
    virtual void Callback_FillParameters(CDTMParameterDocumentImpl& document) = 0;
    virtual bool Callback_SetParameters(CDTMParameterDocumentImpl& document) = 0;
    virtual void Callback_OnStatusChanged(std::int32_t event) = 0;
    virtual void Callback_GetFunctions(const IXMLDOMDocument2Ptr& functions) = 0;
    virtual void Callback_GetItem(const _bstr_t& name, _variant_t& value) = 0;
    virtual bool Callback_SetItem(const _bstr_t& name, const _variant_t& value) = 0;
    virtual void Callback_OnChildParameterChanged(const _bstr_t& text) = 0;
    virtual _bstr_t Callback_GetDeviceIdentificationInformation(
        const CDeviceType& deviceType, const _bstr_t& protocolId)
        = 0;
};

// Hears of state changes, on the thread that made them. Must not register or unregister observers meanwhile.
class IStateObserver {
public:
    virtual ~IStateObserver() = default;

    virtual void OnStateChanged(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText) = 0;
};

// An object that is stored in the data set.
class IPersistence {
public:
    virtual ~IPersistence() = default;

    virtual void ReadFromXML(const _bstr_t& text) = 0;
    virtual _bstr_t WriteToXML() = 0;
    virtual bool IsDirty() const = 0;
    virtual void ResetDirty() = 0;
};
