#include "DTM/Framework/Functions/Function.h"

#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/State/DTMStateMachine.h"

void CFunctionBase::SetLabel(const _bstr_t& label)
{
    m_label = label;
    m_hasLabel = true;
}

bool CFunctionBase::IsEnabled(std::int32_t) const
{
    if (m_availability != AvailableWithCommunication && m_availability != AvailableWithoutCommunication)
        return true;
    return IsCommunicationSetState(m_status->GetState()) == (m_availability == AvailableWithCommunication);
}

_bstr_t CFunctionBase::GetLabel() const
{
    return GetLanguageSupport().HasText(m_label) ? GetLanguageText(m_label) : m_label;
}

bool CFunctionActiveX::IsEnabled(std::int32_t operationPhase) const
{
    return CFunctionBase::IsEnabled(operationPhase) && !m_uiManager->IsControlRegistered(m_progId, GetFunctionId());
}

void CFunctionActiveX::Execute(const _bstr_t& invokeId, IDTMNotification* notification)
{
    const bool isOpened = m_uiManager->OpenControl(GetFunctionId());
    if (notification != nullptr)
        notification->SignalFunctionFinished(invokeId, isOpened);
}
