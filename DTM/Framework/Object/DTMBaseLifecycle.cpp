#include "DTM/Framework/Object/DTMBase.h"

#include "DTM/Foundation/AtScopeEnd.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

#include <array>

namespace {

// What cannot be read counts as FDT 1.2.1.
EFdtVersion ReadFrameVersion(const _bstr_t& document, const _bstr_t& logTag)
{
    std::array<std::uint8_t, 3> version = { 1, 2, 1 };
    if (!document.empty()) {
        LogFailureOf(logTag, HERE, [&] {
            const IXMLDOMNodePtr root = GetXMLLoader().LoadFromString(document, false, GetNullNamespaceManager());
            constexpr const OLECHAR* Queries[] = { u"//@major", u"//@minor", u"//@release" };
            for (std::size_t i = 0; i < version.size(); ++i)
                version[i] = CXMLUtilities::GetNodeValueVariant(root, Queries[i]).ChangeType(VT_UI1).bVal;
        });
    }
    if (version == std::array<std::uint8_t, 3> { 1, 2, 0 })
        return EFdtVersion::Fdt_1_2;
    if (version == std::array<std::uint8_t, 3> { 1, 2, 1 })
        return EFdtVersion::Fdt_1_2_1;
    throw CBaseException(HERE, ErrorCode::UnsupportedFdtVersion, document);
}

void VerifyNotBusy(const CDTMBaseImpl& dtm, const SourceLocation& here)
{
    if (dtm.IsBusy())
        throw CBaseException(here, ErrorCode::DtmBusy, {});
}

// For calls in which the frame may call the DTM again: until they return, nothing of it is released.
auto KeepBusy(CDTMBaseImpl& dtm)
{
    const auto end = [&dtm, wasBusy = dtm.IsBusy()] { dtm.SetBusy(wasBusy); };
    dtm.SetBusy(true);
    return CAtScopeEnd(end);
}

}

void CDTMBase::EnterEnvironment(const _bstr_t& systemTag, const ComPtr<IFdtContainer>& container)
{
    SetSystemTag(systemTag);
    SetContainer(container);
    LoadFrameSchemas();
    SetState(GetState() == EDtmState::NewCreated ? EDtmState::NewEnabled : EDtmState::Running, false, {});
}

HRESULT CDTMBase::_Environment(const _bstr_t& systemTag, const ComPtr<IFdtContainer>& container, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::Environment, result, [&] { EnterEnvironment(systemTag, container); });
}

HRESULT CDTMBase::_Environment2(
    const _bstr_t& systemTag, const ComPtr<IFdtContainer>& container, const _bstr_t& frameVersion, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::Environment2, result, [&] {
        SetFdtVersion(ReadFrameVersion(frameVersion, GetLogTag()));
        EnterEnvironment(systemTag, container);
    });
}

HRESULT CDTMBase::_InitNew(const _bstr_t& deviceType, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::InitNew, result, [&] {
        const CDeviceType newType(deviceType, this);
        if (!Callback_IsDeviceTypeSupported(newType)) {
            SignalErrorCode(HERE, ErrorCode::DeviceTypeNotSupported);
            GetLogger().Log(LOG_LEVEL_ERROR, GetLogTag(), HERE, u"Device type was not accepted!", deviceType);
            return false;
        }
        Callback_InitNew(newType);
        SetDeviceType(newType);
        SetState(EDtmState::Running, false, {});
        return true;
    });
}

HRESULT CDTMBase::_Config(const _bstr_t& userInformation, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::Config, result, [&] {
        SetUserInfo(userInformation);
        SetState(EDtmState::Configured, false, {});
    });
}

HRESULT CDTMBase::_SetLanguage(std::int32_t languageId, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::SetLanguage, result, [&] {
        const _bstr_t language = CConversions::ToString(languageId);
        if (language == GetLanguage())
            return;
        Callback_SetLanguage(language);
        SetLanguage(language);
        SignalFunctionChanged();
    });
}

HRESULT CDTMBase::_SetSystemGuiLabel(const _bstr_t& label, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::SetSystemGuiLabel, result, [&] { SetSystemGuiLabel(label); });
}

HRESULT CDTMBase::_SetCommunication(const ComPtr<IFdtCommunication>& communication, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::SetCommunication, result, [&] {
        const auto busy = KeepBusy(*this);
        SetCommunicationInterface(communication);
        // Everybody hears of it when the way to the device is open, and may use it at once.
        const CStateNotification notification = ChangeState(EDtmState::CommunicationSet, {});
        bool isAccepted = false;
        LogFailureOf(GetLogTag(), HERE, [&] { isAccepted = Callback_SetCommunication(); });
        if (!isAccepted) {
            SetCommunicationInterface(nullptr);
            SetState(EDtmState::Configured, false, {});
        }
        return isAccepted;
    });
}

HRESULT CDTMBase::_PrepareToReleaseCommunication(VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::PrepareToReleaseCommunication, result, [&] {
        VerifyNotBusy(*this, HERE);
        bool completesAsynchronously = false;
        if (!Callback_PrepareToReleaseCommunication(completesAsynchronously))
            return false;
        if (!completesAsynchronously)
            SignalPreparedToReleaseCommunication();
        return true;
    });
}

HRESULT CDTMBase::_ReleaseCommunication(VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::ReleaseCommunication, result, [&] {
        VerifyNotBusy(*this, HERE);
        {
            const auto busy = KeepBusy(*this);
            if (!Callback_ReleaseCommunication())
                return false;
        }
        SetCommunicationInterface(nullptr);
        SetState(EDtmState::Configured, false, {});
        return true;
    });
}

HRESULT CDTMBase::_PrepareToDelete(VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::PrepareToDelete, result, [&] {
        VerifyNotBusy(*this, HERE);
        if (!Callback_PrepareToDelete())
            return false;
        if (GetUIManager().HasControls())
            throw CBaseException(HERE, ErrorCode::ViewsOpen, {});
        SetState(EDtmState::Destroyed, false, {});
        return true;
    });
}

HRESULT CDTMBase::_PrepareToRelease(VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::PrepareToRelease, result, [&] {
        VerifyNotBusy(*this, HERE);
        if (!Callback_PrepareToRelease())
            return false;
        GetUIManager().Shutdown();
        if (GetState() == EDtmState::Configured)
            GetPersistenceManager().RequestSaveIfDirty();
        SetState(EDtmState::Zombie, false, {});
        Trace(HERE, u"DTM is in zombie state");
        // The frame may have released the DTM once more, and to its end, while it closed the controls or saved.
        if (m_decoupler)
            m_decoupler->PostClose();
        return true;
    });
}
