#include "DTM/Documents/FdtVersionExtender.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Framework/Object/DTMBaseImpl.h"

void CDTMBaseImpl::SetState(EDtmState state, bool force, const _bstr_t& accompanyingText)
{
    if (m_isInitialized && state != GetState())
        RethrowFrom(HERE, [&] { m_stateMachine.SetState(state, force, accompanyingText); });
}

CStateNotification CDTMBaseImpl::ChangeState(EDtmState state, const _bstr_t& accompanyingText)
{
    if (!m_isInitialized || state == GetState())
        return nullptr;
    m_stateMachine.ChangeState(state, false, accompanyingText);
    return { this, [](CDTMBaseImpl* dtm) { dtm->m_stateMachine.DeliverChanges(); } };
}

void CDTMBaseImpl::VerifyCondition(ECondition condition) const
{
    if (!m_isInitialized || !m_stateMachine.IsConditionAllowed(condition))
        throw MakeRefusal(HERE, ConditionName(condition), GetState());
}

void CDTMBaseImpl::VerifyCondition(EFrameCall call) const
{
    if (!GetVersionExtender().IsFrameCallAllowed(call))
        throw MakeRefusal(HERE_AS("CDTMBaseImpl::VerifyCondition (outgoing)"),
            GetVersionExtender().GetConditionName(call), GetState());
}

void CDTMBaseImpl::SetDataSetState(std::int32_t dataSetState)
{
    if (m_dataSetState.exchange(dataSetState) == dataSetState)
        return;
    RethrowFrom(HERE, [&] {
        m_persistenceManager.SetDirty();
        BroadcastStatus(u"dataSetState", FdtDataSetStateToString(dataSetState));
    });
}

void CDTMBaseImpl::SetIsCommunicating(bool isCommunicating)
{
    if (m_isCommunicating.exchange(isCommunicating) != isCommunicating)
        RethrowFrom(HERE, [&] { BroadcastStatus(u"isCommunicating", CConversions::ToString(isCommunicating)); });
}

void CDTMBaseImpl::CanOpenPrivateDialog(bool isEnabled)
{
    if (m_isPrivateDialogEnabled.exchange(isEnabled) == isEnabled)
        return;
    RethrowFrom(HERE, [&] {
        BroadcastStatus(u"isPrivateDialogEnabled", CConversions::ToString(isEnabled));
        SignalFunctionChanged();
    });
}

void CDTMBaseImpl::SetIsModifiedInDevice(bool isModified)
{
    if (m_isModifiedInDevice.exchange(isModified) == isModified)
        return;
    RethrowFrom(HERE, [&] {
        m_persistenceManager.SetDirty();
        BroadcastStatus(u"modifiedInDevice", CConversions::ToString(isModified));
    });
}

void CDTMBaseImpl::BroadcastStatus(const _bstr_t& attribute, const _bstr_t& value)
{
    m_uiManager.BroadcastNotification(ControlUpdate::StatusChanged, u"<DTMInfo " + attribute + u"='" + value + u"' />");
}

EFdtVersion CDTMBaseImpl::GetFdtVersion() const
{
    return m_versionExtender ? m_versionExtender->GetFdtVersion() : EFdtVersion::Fdt_1_2;
}

_bstr_t CDTMBaseImpl::GetText(const _bstr_t& text) const
{
    const std::lock_guard lock(m_textLock);
    return text;
}

void CDTMBaseImpl::SetText(_bstr_t& text, const _bstr_t& value)
{
    const std::lock_guard lock(m_textLock);
    text = value;
}

_bstr_t CDTMBaseImpl::GetSystemTag() const { return GetText(m_systemTag); }
_bstr_t CDTMBaseImpl::GetSchemaPath() const { return GetText(m_schemaPath); }
_bstr_t CDTMBaseImpl::GetSystemGuiLabel() const { return GetText(m_systemGuiLabel); }
_bstr_t CDTMBaseImpl::GetLanguage() const { return GetText(m_language); }
void CDTMBaseImpl::SetSystemTag(const _bstr_t& systemTag) { SetText(m_systemTag, systemTag); }
void CDTMBaseImpl::SetSystemGuiLabel(const _bstr_t& label) { SetText(m_systemGuiLabel, label); }
void CDTMBaseImpl::SetLanguage(const _bstr_t& language) { SetText(m_language, language); }
