#include "DevicePages/MethodProxy.h"

#include "Platform/Com/ComError.h"
#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Control/GlobalUtilities.h"
#include "UIFramework/Pages/ApplicationViewBase.h"

void CMethodProxy::BeginMethod(EKind kind)
{
    if (IsMethodRunning())
        return;
    m_running = kind;
    m_previousUserLevel = m_controller.GetUserLevel();
    m_face.ShowNavigation(false);
    m_controller.GetActionArea()->EnableAllButtons(false);
    onChange(true);
}

bool CMethodProxy::StartMethod(const QString& name)
{
    if (!m_methods || IsMethodRunning() || !m_controller.IsEditAllowed())
        return false;
    VARIANT_BOOL isQueued = VARIANT_FALSE;
    CheckResult(m_methods->StartMethod(ToBstr(m_controller.GetProgId()).GetBSTR(), ToBstr(name).GetBSTR(), &isQueued));
    if (isQueued == VARIANT_TRUE)
        BeginMethod(EKind::Method);
    return isQueued == VARIANT_TRUE;
}

void CMethodProxy::CancelMethod()
{
    m_running = EKind::None;
    VARIANT_BOOL unused = VARIANT_FALSE;
    if (m_methods)
        CheckResult(m_methods->CancelMethod(0, &unused));
}

void CMethodProxy::EnableOk(bool isEnabled)
{
    if (IsMethodRunning())
        m_controller.UpdateView(
            PageId, isEnabled ? u"<ControlData tag='ok' enabled='1'/>" : u"<ControlData tag='ok' enabled='0'/>");
}

bool CMethodProxy::OnUpdateUI(std::int32_t kind, const _bstr_t& data)
{
    switch (kind) {
    case ControlUpdate::EditActionStarted:
    case ControlUpdate::MethodPage:
        if (IsMethodRunning())
            ShowPage(data);
        return true;
    case ControlUpdate::EditActionEnded:
        if (m_running == EKind::EditAction)
            EndMethod();
        return true;
    case ControlUpdate::MethodFinished:
        if (m_running == EKind::Method)
            EndMethod();
        return true;
    case ControlUpdate::LayoutChanged:
        return IsMethodRunning();
    default:
        return false;
    }
}

void CMethodProxy::ShowPage(const _bstr_t& text)
{
    const IXMLDOMDocument2Ptr page = CGlobalUtilities::CreateDocumentFromText(text);
    if (!page)
        throw _com_error(E_INVALIDARG); // the page before stays
    m_page = page;
    // Whoever could start the method may answer it.
    SetUserLevel(QStringLiteral("PlanningEngineer"));
    if (const IXMLDOMNodePtr viewId = m_page->selectSingleNode(u"//@viewId"))
        viewId->put_text(u"999999");
    const _bstr_t document = m_page->xml();
    m_controller.ParseLayoutDescription(document);
    m_controller.UpdateView(PageId, document);
    m_controller.ActivateView(PageId);
    if (auto* view = m_controller.GetView(PageId))
        view->setFocus();
}

void CMethodProxy::EndMethod()
{
    m_running = EKind::None;
    m_page = nullptr;
    SetUserLevel(m_previousUserLevel);
    m_face.ShowNavigation(true);
    const std::int32_t shownView = m_controller.GetActiveViewId();
    m_face.ShowUserView();
    if (m_controller.GetActiveViewId() == shownView)
        m_controller.ActivateView(shownView); // the method had no page; the values may be other ones now
    m_controller.RemoveView(PageId);
    if (auto* view = m_controller.GetView(m_controller.GetActiveViewId()))
        view->setFocus();
    onChange(false);
}

void CMethodProxy::SetUserLevel(const QString& userLevel)
{
    m_controller.SetUserLevel(userLevel);
    m_controller.RefreshAllViews();
}

bool CMethodProxy::HandleEvent(CUIEventBase& event)
{
    return m_controller.GetActiveViewId() == PageId && m_page && event.Accept(*this);
}

bool CMethodProxy::OnActionEvent(CActionEvent& event)
{
    if (event.tag.isEmpty())
        return false; // no button of the page
    if (const IXMLDOMNodePtr clicked = m_page->selectSingleNode(u"//@clicked"))
        clicked->put_text(ToBstr(event.tag));
    VARIANT_BOOL unused = VARIANT_FALSE;
    CheckResult(m_methods->SetMethodResponse(m_page->xml().GetBSTR(), &unused));
    SetUserLevel({}); // nobody may edit until the next page
    return true;
}

bool CMethodProxy::OnComboBoxSetEvent(CComboBoxSetEvent& event)
{
    if (!event.choice.isPlaceholder)
        SetPageValue(event.source.tag, event.choice.tag);
    return true;
}

bool CMethodProxy::OnOptionSetEvent(COptionSetEvent& event)
{
    SetPageValue(event.source.tag, event.choice.tag);
    return true;
}

bool CMethodProxy::OnTextDataSetEvent(CTextDataSetEvent& event)
{
    if (event.isValid)
        SetPageValue(event.source.tag, event.text);
    return true;
}

bool CMethodProxy::OnBitEnumSetEvent(CBitEnumSetEvent& event)
{
    SetPageValue(event.source.tag, QString::number(event.value));
    return true;
}

void CMethodProxy::SetPageValue(const QString& tag, const QString& value)
{
    const _bstr_t query = u"//Value[@tag=" + Platform::QuoteForQuery(ToBstr(tag)) + u"]/@value";
    if (const IXMLDOMNodePtr node = m_page->selectSingleNode(query))
        node->put_text(ToBstr(value));
}
