#pragma once

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/Decouplers.h"
#include "DTM/Framework/Object/DTMBaseImpl.h"
#include "Platform/Com/Stream.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <type_traits>

// The DTM without its device: the bodies of every frame and control call, named with a leading underscore, on top of
// the framework's services. Bodies run on the frame's thread, everything else on any.
// Between Terminate and destruction the DTM refuses every call and stays silent.
class CDTMBase : public CDTMBaseImpl, public IChannelAdministration, public IDecoupledMessages {
public:
    CDTMBase();
    ~CDTMBase() override;
    CDTMBase(const CDTMBase&) = delete;
    CDTMBase& operator=(const CDTMBase&) = delete;

    // The module is any address inside the server's library. The DTM holds the outer object until the frame has
    // released it in order. After a failure, which is logged, nothing is held any more.
    virtual bool Initialize(const void* module, const ComPtr<IUnknown>& outerObject);
    virtual void Terminate();
    virtual void LoadFrameSchemas();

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

    // IChannelAdministration: DTMBase.cpp
    void AddChannel(const _bstr_t& channelId, const ComPtr<IUnknown>& channel) override;
    ComPtr<IFdtChannel> CreateChannel(std::uint32_t flags, CDTMBase* dtm, IChannelCommunicationHandler* handler,
        CChannelCallbackBase* callback, std::int32_t context) override;
    ComPtr<IFdtChannelCollection> GetChannelCollection() override { return GetChannels(); }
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
    // present state does not allow, log any failure and answer S_OK all the same.

    // The answer is what the body returns, or true when it just ends.
    template <class Body>
    HRESULT AnswerFrame(
        const SourceLocation& here, std::optional<ECondition> condition, VARIANT_BOOL* result, const Body& body);
    // The body builds the answer in its argument; after a failure the frame gets as much of it as there is.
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
    void BeginLife(EDtmState state);
    void EnterEnvironment(const _bstr_t& systemTag, const ComPtr<IFdtContainer>& container);

    ComPtr<IUnknown> m_outerObject;
};

// A new text for an out argument.
HRESULT ReturnText(const _bstr_t& text, BSTR* result) noexcept;

template <class Body>
bool CDTMBase::RunBody(const SourceLocation& here, std::optional<ECondition> condition, const Body& body)
{
    return LogFailureOf(GetLogTag(), here, [&] {
        if (condition)
            VerifyCondition(*condition);
        body();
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
        if constexpr (std::is_void_v<decltype(body())>) {
            body();
            *result = VARIANT_TRUE;
        } else {
            *result = ToVariantBool(body());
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
    RunBody(here, condition, [&] { body(answer); });
    if (remark != nullptr)
        Trace(here, remark, answer);
    return ReturnText(answer, result);
}
