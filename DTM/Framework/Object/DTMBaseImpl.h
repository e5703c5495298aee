/*
 * Keeps the state and the parts of one DTM object and connects them with each other and with the
 * frame. InitializeFramework gives the parts pointers to this object and to one another, and from
 * then on they reach the frame through the interfaces implemented here. The flag m_isInitialized
 * gates access to most parts and decides whether the real state or Zombie is reported. The frame's
 * interfaces are kept as cookies of the global interface table, simple values as atomics, and
 * texts behind a lock, since calls may come from several threads. TerminateFramework has to run
 * before the object is destroyed.
 */
#pragma once

#include "DTM/Documents/DeviceType.h"
#include "DTM/Documents/UserInfo.h"
#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Functions/FunctionManagerImpl.h"
#include "DTM/Framework/Links/LinkedDTMListImpl.h"
#include "DTM/Framework/Object/DTMParameterDocumentImpl.h"
#include "DTM/Framework/State/DTMStateMachine.h"
#include "DTM/Framework/State/OnlineStateObserver.h"
#include "DTM/Interfaces/DtmInterfaces.h"

#include <atomic>
#include <cstdint>
#include <memory>

// A forward declaration is enough for the unique_ptr member below only because the constructor and
// destructor are defined in the .cpp, which includes the full type. Defaulting either of them here
// would not compile.
class CFdtVersionExtenderBase;
class CMessageDecoupler;

// What the framework keeps and does for one DTM object; CDTMBase adds the frame's calls. Outside of Initialize and
// Terminate the state is Zombie and the frame hears nothing.
class CDTMBaseImpl : public IDTMNotification,
                     public IContainerServices,
                     public IFdtInterfaceAccess,
                     public IDTMStatus,
                     public IDTMBaseCallback {
public:
    CDTMBaseImpl();
    // Only writes a trace and does not end the framework. By then a virtual call no longer reaches
    // the derived class, so TerminateFramework has to be called earlier.
    ~CDTMBaseImpl() override;
    // The parts hold pointers to this object and its members, and a copy's parts would still point
    // into the original.
    CDTMBaseImpl(const CDTMBaseImpl&) = delete;
    CDTMBaseImpl& operator=(const CDTMBaseImpl&) = delete;

    // What the frame hands over; null takes it back.
    void SetContainer(const ComPtr<IFdtContainer>& container);
    // The old entry in the interface table is revoked before the new one is registered, so null
    // simply leaves the cookie at 0.
    void SetCommunicationInterface(const ComPtr<IFdtCommunication>& communication);
    void SetSystemTag(const _bstr_t& systemTag);
    void SetUserInfo(const _bstr_t& userInformation);
    // Copies into m_deviceType instead of replacing the object, because the persistence manager
    // was given its address.
    void SetDeviceType(const CDeviceType& deviceType);
    void SetLanguage(const _bstr_t& language);
    virtual void SetFdtVersion(EFdtVersion version); // an unknown one counts as FDT 1.2
    _bstr_t GetSchemaPath() const;

    // Throws 582 for an unknown channel.
    ComPtr<IFdtChannel> FindChannelByName(const _bstr_t& channelId);
    // Not checked like the parts below: the pointer is null before InitializeFramework and after
    // TerminateFramework.
    const ComPtr<IFdtChannelCollection>& GetChannels() const { return m_channels; }
    // Throws NotInitialized until InitializeFramework has created the extender. It tests the
    // pointer and not the flag, so the extender can still be reached after TerminateFramework.
    CFdtVersionExtenderBase& GetVersionExtender() const;

    // Parts of the framework; throw 528 outside of Initialize and Terminate.
    CUIManager& GetUIManager() { return CheckInitialized(m_uiManager); }
    CFunctionManagerImpl& GetFunctionManager() { return CheckInitialized(m_functionManager); }
    CPersistenceManager& GetPersistenceManager() { return CheckInitialized(m_persistenceManager); }
    CDTMStateMachine& GetStateMachine() { return CheckInitialized(m_stateMachine); }
    CDeviceType& GetDeviceType() { return CheckInitialized(m_deviceType); }
    CDTMParameterDocumentImpl& GetParameterDocument() { return CheckInitialized(m_parameterDocument); }
    CUserInfo& GetUserInfo() { return CheckInitialized(m_userInfo); }

    // IDTMNotification, in DTMBaseImplNotifications.cpp
    void SignalParameterChanged() override;
    bool SignalSaveRequest() override;
    void SignalFunctionChanged() override;
    void SignalFunctionFinished(const _bstr_t& invokeId, bool success) override;
    void SingalApplicationClosed(const _bstr_t& invokeId) override;
    void SignalPreparedToRelease() override;
    void SignalScanResponse(const _bstr_t& invokeId, const _bstr_t& response) override;
    void SignalError(const _bstr_t& message) override;
    void SignalOnlineStateChanged(bool isOnline) override;
    void SignalPreparedToReleaseCommunication() override;
    void SignalProgress(const _bstr_t& title, std::int16_t percent, bool show) override;
    void SignalUploadFinished(const _bstr_t& invokeId, bool success) override;
    void SignalDownloadFinished(const _bstr_t& invokeId, bool success) override;
    void SignalPrint(std::int32_t functionId, bool check) override;
    bool SignalAuditTrailTransaction(bool start) override;
    void SignalAuditTrailEvent(const _bstr_t& event) override;
    void SignalExplorerCall1(const _bstr_t& first, const _bstr_t& second) override;
    void SignalExplorerCall4(const _bstr_t& first, const _bstr_t& second) override;
    void SignalExplorerCall3(const _bstr_t& first, const _bstr_t& second) override;

    // IContainerServices, in DTMBaseImplContainerServices.cpp and, for the neighbours, DTMBaseImplTopology.cpp
    bool OpenActiveXRequest(const _bstr_t& functionCall) override;
    bool CloseActiveXRequest(const _bstr_t& invokeId, bool asynchronous) override;
    bool LockDataSet() override;
    bool UnlockDataSet() override;
    ComPtr<IUnknown> GetDTMForSystemTag(const _bstr_t& systemTag) override;
    bool ReleaseDTMForSystemTag(const _bstr_t& systemTag) override;
    bool IsProtocolRequired(const _bstr_t& systemTag, const _bstr_t& protocolId) override;
    void GetLinkedDTMs(const _bstr_t& systemTag, const _bstr_t& channelPath, std::vector<_bstr_t>& systemTags) override;
    _bstr_t UserDialog(const _bstr_t& userMessage) override;
    void GetChildren(const _bstr_t& channelName, std::vector<_bstr_t>& systemTags) override;
    void DeleteChild(const _bstr_t& channelName, const _bstr_t& child) override;
    _bstr_t CreateChild(const _bstr_t& channelName, const _bstr_t& childDescription) override;

    // IFdtInterfaceAccess
    ComPtr<IFdtCommunication> GetCommunication() override;
    // Fetches the container from the global interface table at each call, which gives a pointer
    // that is valid in the calling thread's apartment. Null when no container is set.
    ComPtr<IFdtContainer> GetFrameInterface() override;
    // The frame offers its event interfaces on the container object, so this and the next three
    // convert the container to the interface wanted.
    ComPtr<IDtmEvents> GetDtmEvents() override { return GetFrameInterface(); }
    ComPtr<IDtmEvents2> GetDtmEvents2() override { return GetFrameInterface(); }
    ComPtr<IFdtScanEvents> GetScanEvents() override { return GetFrameInterface(); }
    ComPtr<IDtmAuditTrailEvents> GetAuditTrailEvents() override { return GetFrameInterface(); }

    // IDTMStatus, in DTMBaseImplStatus.cpp
    void SetState(EDtmState state, bool force, const _bstr_t& accompanyingText) override;
    CStateNotification ChangeState(EDtmState state, const _bstr_t& accompanyingText) override;
    void SetDataSetState(std::int32_t dataSetState) override;
    void SetIsCommunicating(bool isCommunicating) override;
    // While the framework is not initialised, the state machine's own state is ignored.
    // TerminateFramework clears the flag late, so parts that are being shut down still see the
    // real state.
    EDtmState GetState() const override { return m_isInitialized ? m_stateMachine.GetState() : EDtmState::Zombie; }
    std::int32_t GetDataSetState() const override { return m_dataSetState; }
    void VerifyCondition(EFrameCall call) const override;
    void VerifyCondition(ECondition condition) const override;
    bool IsBusy() const override { return m_isBusy; }
    void SetBusy(bool isBusy) override { m_isBusy = isBusy; }
    // The tag comes from the derived class and may fail. TerminateFramework therefore reads it
    // once at the start, ignoring a failure, and goes on with an empty tag.
    _bstr_t GetTag() const override { return Callback_GetTag(); }
    _bstr_t GetSystemTag() const override;
    _bstr_t GetVersionInfo() const override { return Callback_GetVersionInfo(); }
    bool IsPrivateDialogEnabled() const override { return m_isPrivateDialogEnabled; }
    void CanOpenPrivateDialog(bool isEnabled) override;
    EFdtVersion GetFdtVersion() const override;
    _bstr_t GetSystemGuiLabel() const override;
    void SetSystemGuiLabel(const _bstr_t& label) override;
    void SetIsModifiedInDevice(bool isModified) override;
    bool GetIsModifiedInDevice() const override { return m_isModifiedInDevice; }
    _bstr_t GetLanguage() const override;

protected:
    // The module is any address inside the server's library. Throws 534 when the outside server that supplies the
    // channel dictionary is missing.
    void InitializeFramework(const void* module);
    // Also ends what a failed initialisation has begun; harmless without one.
    void TerminateFramework();

    std::shared_ptr<CMessageDecoupler> m_decoupler; // set once, since any thread may post

private:
    // Returns the part it was given, so the accessors can check and hand out a member in one
    // expression. The check holds for the moment of the call only: a reference kept beyond
    // TerminateFramework is not checked again.
    template <class Part> Part& CheckInitialized(Part& part) const
    {
        if (!m_isInitialized)
            throw CBaseException(HERE, ErrorCode::NotInitialized, {});
        return part;
    }
    // Makes sure that the outside server with the channel dictionary is registered; throws 534 when it cannot be.
    void SelfRegistration(const void* module);
    // Tells the controls of one attribute of the DTM's information document.
    void BroadcastStatus(const _bstr_t& attribute, const _bstr_t& value);

    // Returns the text by value, so the caller holds no reference to a member that SetText may
    // replace meanwhile.
    _bstr_t GetText(const _bstr_t& text) const;
    void SetText(_bstr_t& text, const _bstr_t& value);

    // DTMs borrowed from frames and not given back, of the whole process.
    inline static std::atomic<std::int32_t> s_borrowedDtms = 0;

    // Replacing an entry first swaps the cookie for 0 and revokes the value it got. If two threads
    // do so at once with cookie 7, one gets 7 and the other 0, so the entry is not revoked twice.
    std::atomic<DWORD> m_containerCookie = 0; // in the global interface table; 0: none
    std::atomic<DWORD> m_communicationCookie = 0;
    CPersistenceManager m_persistenceManager;
    CDeviceType m_deviceType;
    CDTMParameterDocumentImpl m_parameterDocument;
    CFunctionManagerImpl m_functionManager;
    CDTMStateMachine m_stateMachine;
    // The atomic flags are each consistent on their own, but nothing keeps two of them in step
    // with each other.
    std::atomic<bool> m_isPrivateDialogEnabled = false;
    CUIManager m_uiManager;
    CUserInfo m_userInfo;
    // FindChannelByName uses this without a test and so needs an initialised framework.
    ComPtr<IFdtChannelCollection> m_channels;
    std::atomic<bool> m_isBusy = false;
    CLinkedDTMListImpl m_linkedDtms;
    std::atomic<std::int32_t> m_dataSetState = 0;
    std::atomic<bool> m_isCommunicating = false;
    // Created for FDT 1.2 during InitializeFramework, so an extender exists even before the frame
    // has named its version.
    std::unique_ptr<CFdtVersionExtenderBase> m_versionExtender;
    std::atomic<bool> m_isModifiedInDevice = false;
    // Declared after the state machine and the UI manager, whose addresses it receives, so it is
    // destroyed before them.
    COnlineStateObserver m_onlineStateObserver;
    // Set early in InitializeFramework, so the parts can already be reached while they are being
    // set up. TerminateFramework clears it with an exchange, and only the call that finds it true
    // counts the object down. With two DTMs alive, counting one of them down twice would take the
    // count from 2 to 0 and clear the schemas and texts that the other still uses.
    std::atomic<bool> m_isInitialized = false;

    // Mutable so that const members such as GetText can take the lock.
    mutable Platform::CriticalSection m_textLock; // guards the texts below
    _bstr_t m_systemTag;
    _bstr_t m_schemaPath;
    _bstr_t m_systemGuiLabel;
    _bstr_t m_language;
};
