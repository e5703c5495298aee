#include "DTM/Framework/Object/DTMBase.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Object/DTMBaseImpl.h"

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

}

void CDTMBase::EnterEnvironment(CDTMBaseImpl& dtm, const _bstr_t& systemTag, const ComPtr<IFdtContainer>& container)
{
    dtm.SetSystemTag(systemTag);
    dtm.SetContainer(container);
    LoadFrameSchemas();
    dtm.SetState(dtm.GetState() == EDtmState::NewCreated ? EDtmState::NewEnabled : EDtmState::Running, false, {});
}

HRESULT CDTMBase::_Environment(const _bstr_t& systemTag, const ComPtr<IFdtContainer>& container, VARIANT_BOOL* result)
{
    return AnswerFrame(
        HERE, ECondition::Environment, result, [&](CDTMBaseImpl& dtm) { EnterEnvironment(dtm, systemTag, container); });
}

HRESULT CDTMBase::_Environment2(
    const _bstr_t& systemTag, const ComPtr<IFdtContainer>& container, const _bstr_t& frameVersion, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::Environment2, result, [&](CDTMBaseImpl& dtm) {
        SetFdtVersion(ReadFrameVersion(frameVersion, GetLogTag()));
        EnterEnvironment(dtm, systemTag, container);
    });
}

HRESULT CDTMBase::_InitNew(const _bstr_t& deviceType, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::InitNew, result, [&](CDTMBaseImpl& dtm) {
        const CDeviceType newType(deviceType, &dtm);
        if (!Callback_IsDeviceTypeSupported(newType)) {
            SignalErrorCode(HERE, ErrorCode::DeviceTypeNotSupported);
            GetLogger().Log(LOG_LEVEL_ERROR, GetLogTag(), HERE, u"Device type was not accepted!", deviceType);
            return false;
        }
        Callback_InitNew(newType);
        dtm.SetDeviceType(newType);
        dtm.SetState(EDtmState::Running, false, {});
        return true;
    });
}

HRESULT CDTMBase::_Config(const _bstr_t& userInformation, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::Config, result, [&](CDTMBaseImpl& dtm) {
        dtm.SetUserInfo(userInformation);
        dtm.SetState(EDtmState::Configured, false, {});
    });
}

HRESULT CDTMBase::_SetLanguage(std::int32_t languageId, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::SetLanguage, result, [&](CDTMBaseImpl& dtm) {
        const _bstr_t language = CConversions::ToString(languageId);
        if (language == dtm.GetLanguage())
            return;
        Callback_SetLanguage(language);
        dtm.SetLanguage(language);
        dtm.SignalFunctionChanged();
    });
}

HRESULT CDTMBase::_SetSystemGuiLabel(const _bstr_t& label, VARIANT_BOOL* result)
{
    return AnswerFrame(
        HERE, ECondition::SetSystemGuiLabel, result, [&](CDTMBaseImpl& dtm) { dtm.SetSystemGuiLabel(label); });
}

HRESULT CDTMBase::_SetCommunication(const ComPtr<IFdtCommunication>& communication, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::SetCommunication, result, [&](CDTMBaseImpl& dtm) {
        dtm.SetCommunicationInterface(communication);
        dtm.SetState(EDtmState::CommunicationSet, false, {});
        bool isAccepted = false;
        LogFailureOf(GetLogTag(), HERE, [&] { isAccepted = Callback_SetCommunication(); });
        if (!isAccepted) {
            dtm.SetCommunicationInterface(nullptr);
            dtm.SetState(EDtmState::Configured, false, {});
        }
        return isAccepted;
    });
}

HRESULT CDTMBase::_PrepareToReleaseCommunication(VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::PrepareToReleaseCommunication, result, [&](CDTMBaseImpl& dtm) {
        VerifyNotBusy(dtm, HERE);
        bool completesAsynchronously = false;
        if (!Callback_PrepareToReleaseCommunication(completesAsynchronously))
            return false;
        if (!completesAsynchronously)
            dtm.SignalPreparedToReleaseCommunication();
        return true;
    });
}

HRESULT CDTMBase::_ReleaseCommunication(VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::ReleaseCommunication, result, [&](CDTMBaseImpl& dtm) {
        if (!Callback_ReleaseCommunication())
            return false;
        dtm.SetCommunicationInterface(nullptr);
        dtm.SetState(EDtmState::Configured, false, {});
        return true;
    });
}

HRESULT CDTMBase::_PrepareToDelete(VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::PrepareToDelete, result, [&](CDTMBaseImpl& dtm) {
        VerifyNotBusy(dtm, HERE);
        if (!Callback_PrepareToDelete())
            return false;
        if (dtm.GetUIManager().HasControls())
            throw CBaseException(HERE, ErrorCode::ViewsOpen, {});
        dtm.SetState(EDtmState::Destroyed, false, {});
        return true;
    });
}

HRESULT CDTMBase::_PrepareToRelease(VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::PrepareToRelease, result, [&](CDTMBaseImpl& dtm) {
        VerifyNotBusy(dtm, HERE);
        if (!Callback_PrepareToRelease())
            return false;
        dtm.GetUIManager().Shutdown();
        if (dtm.GetState() == EDtmState::Configured)
            dtm.GetPersistenceManager().RequestSaveIfDirty();
        dtm.SetState(EDtmState::Zombie, false, {});
        Trace(HERE, u"DTM is in zombie state");
        // The frame may have released the DTM once more, and to its end, while it closed the controls or saved.
        if (m_decoupler)
            m_decoupler->PostClose();
        return true;
    });
}
