#include "UIFramework/Control/EditModelBase.h"

void CEditModelBase::Initialize(
    IUIController& controller, const ComPtr<IUnknown>& dtm, const _bstr_t& invokeId, const _bstr_t& progId)
{
    m_controller = &controller;
    m_dtm = dtm;
    m_invokeId = invokeId;
    m_progId = progId;
}

bool CEditModelBase::IsEditAllowed() const
{
    if (m_controller == nullptr || !m_controller->IsDataSetLocked())
        return false;
    const QString userLevel = m_controller->GetUserLevel();
    return !userLevel.isEmpty() && userLevel != QStringLiteral("observer");
}
