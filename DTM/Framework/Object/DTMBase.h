#pragma once

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/Decouplers.h"
#include "DTM/Framework/DtmInterfaces.h"
#include "Platform/Com/Stream.h"
#include "Platform/Threads/Waitable.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <type_traits>

class CDTMBaseImpl;
class CDTMStateMachine;
class CFunctionManagerImpl;
class CPersistenceManager;
class CUIManager;
class CUserInfo;

// The DTM without its device: the bodies of every frame and control call, named with a leading underscore, and the
// framework's interfaces for the code of the device. Bodies run on the frame's thread, everything else on any.
// Between Terminate and destruction the DTM refuses every call and stays silent.
class CDTMBase : public IDTMNotification,
                 public IContainerServices,
                 public IDTMStatus,
                 public IDTMBaseCallback,
                 public IFdtInterfaceAccess,
                 public IChannelAdministration,
                 public IDecoupledMessages {
public:
    CDTMBase();
    ~CDTMBase() override;
    CDTMBase(const CDTMBase&) = delete;
    CDTMBase& operator=(const CDTMBase&) = delete;

    // The module is any address inside the server's library. The DTM holds the outer object until the frame has
    // released it in order. After a failure, which is logged, nothing is held any more.
    virtual bool Initialize(const void* module, const ComPtr<IUnknown>& outerObject);
    virtual void Terminate();
    virtual void SetFdtVersion(EFdtVersion version);
    virtual void LoadFrameSchemas();

    // Parts of the framework; throw 528 outside of Initialize and Terminate.
    CUIManager& GetUIManager() const;
    CFunctionManagerImpl& GetFunctionManager() const;
    CPersistenceManager& GetPersistenceManager() const;
    CDTMStateMachine& GetStateMachine() const;
    CDeviceType& GetDeviceType() const;
    CUserInfo& GetUserInfo() const;

    // Whoever may call the DTM after its release keeps this. Null without one, and after the release.
    const ComPtr<IUnknown>& GetOuterObject() const { return m_outerObject; }

    // The life of the DTM: DTMBaseLifecycle.cpp
    HRESULT _Environment(const _bstr_t& systemTag, const ComPtr<IFdtContainer>& container, VARIANT_BOOL* result);
    HRESULT _Environment2(const _bstr_t& systemTag, const ComPtr<IFdtContainer>& container, const _bstr_t& frameVersion,
        VARIANT_BOOL* result);
    HRESULT _InitNew(const _bstr_t& deviceType, VARIANT_BOOL* result);
    HRESULT _Config(const _bstr_t& userInformation, VARIANT_BOOL* result);
    HRESULT _SetLanguage(std::int32_t languageId, VARIANT_BOOL* result);
    HRESULT _SetSystemGuiLabel(const _bstr_t& label, VARIANT_BOOL* result);
    HRESULT _SetCommunication(const ComPtr<IFdtCommunication>& communication, VARIANT_BOOL* result);
    HRESULT _PrepareToReleaseCommunication(VARIANT_BOOL* result);
    HRESULT _ReleaseCommunication(VARIANT_BOOL* result);
    HRESULT _PrepareToDelete(VARIANT_BOOL* result);
    HRESULT _PrepareToRelease(VARIANT_BOOL* result);

    // Its documents: DTMBaseDocuments.cpp
    HRESULT _GetInformation(BSTR* document);
    HRESULT _GetDeviceIdentificationInformation(const _bstr_t& deviceType, const _bstr_t& protocolId, BSTR* document);
    HRESULT _GetParameters(const _bstr_t& parameterPath, BSTR* document);
    HRESULT _SetParameters(const _bstr_t& parameterPath, const _bstr_t& document, VARIANT_BOOL* result);
    HRESULT _GetChannels(IFdtChannelCollection** channels);
    HRESULT _GetActiveXGuid(const _bstr_t& functionCall, BSTR* classId);
    HRESULT _GetActiveXProgId(const _bstr_t& functionCall, BSTR* progId);
    HRESULT _GetFunctions(const _bstr_t& operationState, BSTR* functions);
    HRESULT _InvokeFunctionRequest(const _bstr_t& invokeId, const _bstr_t& functionCall, VARIANT_BOOL* result);
    HRESULT _PrivateDialogEnabled(VARIANT_BOOL enabled, VARIANT_BOOL* result);

    // Its data set and the frame's events: DTMBasePersistence.cpp
    HRESULT _GetClassID(CLSID* classId);
    HRESULT _IsDirty();
    HRESULT _Load(const ComPtr<IStream>& stream);
    HRESULT _Save(const ComPtr<IStream>& stream, bool clearDirty);
    HRESULT _GetSizeMax(std::uint64_t* size);
    HRESULT _InitNew();
    HRESULT _OnLockDataSet(const _bstr_t& systemTag, const _bstr_t& userName);
    HRESULT _OnUnlockDataSet(const _bstr_t& systemTag, const _bstr_t& userName, VARIANT_BOOL* result);
    HRESULT _OnChildParameterChanged(const _bstr_t& systemTag);
    HRESULT _OnParameterChanged(const _bstr_t& systemTag, const _bstr_t& parameter);

    // For its controls: DTMBaseServices.cpp
    HRESULT _CloseRequest(const _bstr_t& invokeId);
    HRESULT _GetText(const _bstr_t& key, BSTR* text);
    HRESULT _LockDataSet(VARIANT_BOOL* isLocked);
    HRESULT _UnlockDataSet(VARIANT_BOOL* isUnlocked);
    HRESULT _GetVersionInfo(BSTR* version);
    HRESULT _GetDTMInfo(BSTR* document);
    HRESULT _GetItem(const _bstr_t& name, VARIANT* value);
    HRESULT _SetItem(const _bstr_t& name, const VARIANT& value, VARIANT_BOOL* isAccepted);
    HRESULT _RegisterActiveXControl(const _bstr_t& progId, const _bstr_t& invokeId, const ComPtr<IUnknown>& control,
        VARIANT_BOOL lockDataSet, VARIANT_BOOL* result);
    HRESULT _UnregisterActiveXControl(const _bstr_t& invokeId, VARIANT_BOOL unlockDataSet, VARIANT_BOOL* result);

    // The framework's interfaces: DTMBaseForwarders.cpp. Without a framework their answers are false, empty or Zombie.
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

    bool OpenActiveXRequest(const _bstr_t& functionCall) override;
    bool CloseActiveXRequest(const _bstr_t& invokeId, bool asynchronous) override;
    bool LockDataSet() override;
    bool UnlockDataSet() override;
    ComPtr<IUnknown> GetDTMForSystemTag(const _bstr_t& systemTag) override;
    bool ReleaseDTMForSystemTag(const _bstr_t& systemTag) override;
    bool IsProtocolRequired(const _bstr_t& systemTag, const _bstr_t& protocolId) override;
    void GetLinkedDTMs(const _bstr_t& systemTag, const _bstr_t& channelPath, std::vector<_bstr_t>& systemTags) override;
    _bstr_t UserDialog(const _bstr_t& userMessage) override;
    ComPtr<IFdtContainer> GetFrameInterface() override;
    void GetChildren(const _bstr_t& channelName, std::vector<_bstr_t>& systemTags) override;
    void DeleteChild(const _bstr_t& channelName, const _bstr_t& child) override;
    _bstr_t CreateChild(const _bstr_t& channelName, const _bstr_t& childDescription) override;

    void SetState(EDtmState state, bool force, const _bstr_t& accompanyingText) override;
    CStateNotification ChangeState(EDtmState state, const _bstr_t& accompanyingText) override;
    void SetDataSetState(std::int32_t dataSetState) override;
    void SetIsCommunicating(bool isCommunicating) override;
    EDtmState GetState() const override;
    std::int32_t GetDataSetState() const override;
    void VerifyCondition(EFrameCall call) const override;
    void VerifyCondition(ECondition condition) const override;
    bool IsBusy() const override;
    void SetBusy(bool isBusy) override;
    _bstr_t GetTag() const override { return Callback_GetTag(); }
    _bstr_t GetSystemTag() const override;
    _bstr_t GetVersionInfo() const override { return Callback_GetVersionInfo(); }
    bool IsPrivateDialogEnabled() const override;
    void CanOpenPrivateDialog(bool isEnabled) override;
    EFdtVersion GetFdtVersion() const override;
    _bstr_t GetSystemGuiLabel() const override;
    void SetSystemGuiLabel(const _bstr_t& label) override;
    void SetIsModifiedInDevice(bool isModified) override;
    bool GetIsModifiedInDevice() const override;
    _bstr_t GetLanguage() const override;

    ComPtr<IFdtCommunication> GetCommunication() override;
    ComPtr<IDtmEvents> GetDtmEvents() override;
    ComPtr<IDtmEvents2> GetDtmEvents2() override;
    ComPtr<IFdtScanEvents> GetScanEvents() override;
    ComPtr<IDtmAuditTrailEvents> GetAuditTrailEvents() override;

    // IChannelAdministration: DTMBase.cpp
    void AddChannel(const _bstr_t& channelId, const ComPtr<IUnknown>& channel) override;
    ComPtr<IFdtChannel> CreateChannel(std::uint32_t flags, CDTMBase* dtm, IChannelCommunicationHandler* handler,
        CChannelCallbackBase* callback, std::int32_t context) override;
    ComPtr<IFdtChannelCollection> GetChannelCollection() override;
    void RemoveAllChannels() override;

    // What a DTM without a device answers.
    void Callback_SetLanguage(const _bstr_t&) override { }
    bool Callback_IsDeviceTypeSupported(const CDeviceType&) override { return false; }
    _bstr_t Callback_GetVersionInfo() const override { return {}; }
    void Callback_FillInformation(CDTMInformationDocument&) override { }
    _bstr_t Callback_GetInformation() override { return {}; }
    CLSID Callback_GetClassID() const override { return GUID_NULL; }
    void Callback_ConfigureLogging() override { }
    void Callback_InitNew(const CDeviceType&) override { }
    _bstr_t Callback_GetTag() const override { return u"_tag_not_available"; }
    bool Callback_SetCommunication() override { return true; }
    bool Callback_PrepareToReleaseCommunication(bool&) override { return true; }
    bool Callback_ReleaseCommunication() override { return true; }
    bool Callback_PrepareToRelease() override { return true; }
    bool Callback_PrepareToDelete() override { return true; }
    bool Callback_InvokeFunctionRequest(
        std::int32_t functionId, const _bstr_t& invokeId, const _bstr_t& unused, bool& isHandled) override;
    void Callback_FillParameters(CDTMParameterDocumentImpl&) override { }
    bool Callback_SetParameters(CDTMParameterDocumentImpl&) override { return false; }
    void Callback_OnStatusChanged(std::int32_t) override { }
    void Callback_GetFunctions(const IXMLDOMDocument2Ptr&) override { }
    void Callback_GetItem(const _bstr_t&, _variant_t&) override { }
    bool Callback_SetItem(const _bstr_t&, const _variant_t&) override { return true; }
    void Callback_OnChildParameterChanged(const _bstr_t&) override { }
    _bstr_t Callback_GetDeviceIdentificationInformation(const CDeviceType&, const _bstr_t&) override { return {}; }

protected:
    // The frames around every body. They trace the call, refuse a null out pointer with E_POINTER and a call that the
    // present state does not allow, log any failure and answer S_OK all the same. A body takes the framework as its
    // first argument, or does without.

    // The answer is what the body returns, or true when it just ends.
    template <class Body>
    HRESULT AnswerFrame(
        const SourceLocation& here, std::optional<ECondition> condition, VARIANT_BOOL* result, const Body& body);
    // The body builds the answer in its last argument; after a failure the frame gets as much of it as there is.
    // A remark has the answer logged.
    template <class Body>
    HRESULT AnswerFrame(const SourceLocation& here, std::optional<ECondition> condition, BSTR* result, const Body& body,
        const OLECHAR* remark = nullptr);
    // Without trace and answer; false when the body has failed.
    template <class Body>
    bool RunBody(const SourceLocation& here, std::optional<ECondition> condition, const Body& body);

    // For the few bodies that tell their caller of a failure: logs it, leaves error information, gives the result.
    HRESULT AnswerFailure(const CBaseException& failure) const;
    void LogFailure(const CBaseException& failure) const;
    void Trace(const SourceLocation& here, const _bstr_t& remark = {}, const _bstr_t& details = {}) const;
    // The tag for log entries.
    _bstr_t GetLogTag() const noexcept;
    // The error's text in the user's language.
    void SignalErrorCode(const SourceLocation& here, std::uint16_t errorCode);

private:
    void OnDecoupledMessage(const _bstr_t& invokeId) override;
    void AsynchronousReleaseDTM() override;

    // It tells this object nothing more.
    void CloseDecoupler();
    void EnterEnvironment(CDTMBaseImpl& dtm, const _bstr_t& systemTag, const ComPtr<IFdtContainer>& container);

    // Calls an operation of the framework, or answers an empty value when there is none.
    template <class Operation, class... Arguments> auto Forward(Operation operation, Arguments&&... arguments) const;

    std::shared_ptr<CDTMBaseImpl> FindImplementation() const;
    std::shared_ptr<CDTMBaseImpl> GetImplementation() const; // throws 528 when there is none
    std::shared_ptr<CDTMBaseImpl> ExchangeImplementation(std::shared_ptr<CDTMBaseImpl> implementation);
    template <class Body, class... Answers> decltype(auto) CallBody(const Body& body, Answers&... answers);

    mutable Platform::CriticalSection m_lock; // guards the pointer only; a thread may hold the object a little longer
    std::shared_ptr<CDTMBaseImpl> m_implementation;
    ComPtr<IUnknown> m_outerObject;
    std::shared_ptr<CMessageDecoupler> m_decoupler;
};

// A new text for an out argument.
HRESULT ReturnText(const _bstr_t& text, BSTR* result) noexcept;

template <class Body, class... Answers> decltype(auto) CDTMBase::CallBody(const Body& body, Answers&... answers)
{
    if constexpr (std::is_invocable_v<const Body&, CDTMBaseImpl&, Answers&...>)
        return body(*GetImplementation(), answers...);
    else
        return body(answers...);
}

template <class Body>
bool CDTMBase::RunBody(const SourceLocation& here, std::optional<ECondition> condition, const Body& body)
{
    return LogFailureOf(GetLogTag(), here, [&] {
        if (condition)
            VerifyCondition(*condition);
        CallBody(body);
    });
}

template <class Body>
HRESULT CDTMBase::AnswerFrame(
    const SourceLocation& here, std::optional<ECondition> condition, VARIANT_BOOL* result, const Body& body)
{
    Trace(here);
    if (result == nullptr)
        return E_POINTER;
    *result = VARIANT_FALSE;
    RunBody(here, condition, [&] {
        if constexpr (std::is_void_v<decltype(CallBody(body))>) {
            CallBody(body);
            *result = VARIANT_TRUE;
        } else {
            *result = ToVariantBool(CallBody(body));
        }
    });
    return S_OK;
}

template <class Body>
HRESULT CDTMBase::AnswerFrame(const SourceLocation& here, std::optional<ECondition> condition, BSTR* result,
    const Body& body, const OLECHAR* remark)
{
    Trace(here);
    if (result == nullptr)
        return E_POINTER;
    _bstr_t answer;
    RunBody(here, condition, [&] { CallBody(body, answer); });
    if (remark != nullptr)
        Trace(here, remark, answer);
    return ReturnText(answer, result);
}
