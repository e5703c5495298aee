/*
 * Joins the edit model, the window with its areas and pages, and the notifications of the DTM.
 * Events and page changes run under a hold, so notifications that come meanwhile wait in the queue
 * and reach Deliver later, which passes them to the model, the status area and the pages. Pages
 * are found by number through guarded pointers, while the window owns the widgets.
 */
#include "UIFramework/Window/UIController.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "Platform/Fdt/Controls.h"
#include "UIFramework/Areas/ActionArea.h"
#include "UIFramework/Areas/IdentificationArea.h"
#include "UIFramework/Areas/NavigationArea.h"
#include "UIFramework/Areas/StatusArea.h"
#include "UIFramework/Areas/ToolbarArea.h"
#include "UIFramework/Control/GlobalUtilities.h"
#include "UIFramework/Layouts/LayoutDescriptionReader.h"
#include "UIFramework/Pages/ApplicationViewBase.h"
#include "UIFramework/Widgets/Label.h"

#include <QSplitter>
#include <QStackedWidget>

// The window and the model are declared behind the queue and so are built after it; the two
// callbacks may run only once construction is over.
CUIController::CUIController(const _bstr_t& progId)
    : m_progId(progId)
    , m_notifications([this](std::int32_t kind, const _bstr_t& data) { return Deliver(kind, data); },
          [this] { return IsHandling(); })
{
}

void CUIController::SetWindow(CControlWindow* window)
{
    m_window = window;
    // The window must not be null here. The splitter is placed from the window's width, so it
    // waits for the first showing.
    m_window->onFirstShow = [this] { PlaceSplitter(); };
}

bool CUIController::FireEvent(CUIEventBase& event)
{
    // Lives until the model has answered, so what the DTM reports during the event is delivered
    // after it.
    const auto hold = HoldNotifications();
    return m_model != nullptr && m_model->HandleEvent(event);
}

bool CUIController::RegisterView(std::unique_ptr<CApplicationViewBase>&& view)
{
    // On false the page still belongs to the caller. A number whose page has been destroyed is
    // free again, as GetView answers null for it.
    if (m_window == nullptr || GetView(view->GetViewId()) != nullptr)
        return false;
    m_views[view->GetViewId()] = view.get();
    m_window->pages->addWidget(view.release());
    return true;
}

CApplicationViewBase* CUIController::GetView(std::int32_t viewId) const
{
    const auto found = m_views.find(viewId);
    return found != m_views.end() ? found->second.data() : nullptr;
}

std::vector<CApplicationViewBase*> CUIController::GetViews() const
{
    // A list of its own lets a page add or remove others during RefreshAllViews without upsetting
    // the loop.
    std::vector<CApplicationViewBase*> views;
    for (const auto& [id, view] : m_views) {
        if (view != nullptr)
            views.push_back(view);
    }
    return views;
}

void CUIController::ActivateView(std::int32_t viewId)
{
    if (m_window == nullptr)
        return;
    const auto hold = HoldNotifications();
    // The model may register the missing page while it handles the request, hence the second
    // lookup. If there is still none, the shown page stays as it is.
    if (GetView(viewId) == nullptr && m_model != nullptr) {
        CViewRequestEvent request(viewId);
        m_model->HandleEvent(request);
    }
    CApplicationViewBase* view = GetView(viewId);
    if (view == nullptr)
        return;
    // Must come before the switch, because it takes the stack's current widget for the page to
    // end.
    DeactivateShownView();
    m_window->pages->setCurrentWidget(view);
    // The toolkit has handed the focus of a button on the page before to one here, which a second key would press.
    if (view->isAncestorOf(m_window->window()->focusWidget()))
        view->setFocus();
    // Set before Activate, so that the page already finds itself the active one while it starts.
    m_activeViewId = viewId;
    view->Activate();
    CViewActivatedEvent activated(m_activeViewId);
    FireEvent(activated);
}

void CUIController::DeactivateShownView()
{
    // The cast gives null for an empty stack as well as for a widget that is no page.
    auto* view = dynamic_cast<CApplicationViewBase*>(m_window->pages->currentWidget());
    if (view != nullptr && view->IsActive())
        LogFailureOf(u"A page failed to end its work.", HERE, [&] { view->Deactivate(); });
}

void CUIController::RemoveView(std::int32_t viewId)
{
    CApplicationViewBase* view = GetView(viewId);
    // The entry goes first, even when its page is already destroyed: RemoveAllViews relies on this
    // to come to an end, and nothing called below finds the page by its number any more.
    m_views.erase(viewId);
    if (view == nullptr)
        return;
    if (m_window->pages->currentWidget() == view) {
        DeactivateShownView();
        m_window->ShowNoPage();
    }
    m_window->pages->removeWidget(view);
    // Deleted from the event loop, since the page may itself be the one whose handler asked for
    // the removal.
    view->deleteLater();
}

void CUIController::RemoveAllViews()
{
    while (!m_views.empty())
        RemoveView(m_views.begin()->first);
}

void CUIController::UpdateView(std::int32_t viewId, const _bstr_t& controlData)
{
    if (CApplicationViewBase* view = GetView(viewId))
        view->UpdateControlData(controlData);
}

void CUIController::RefreshAllViews()
{
    for (CApplicationViewBase* view : GetViews())
        view->RefreshControls();
}

void CUIController::OnViewStateChanged(std::int32_t viewId)
{
    if (m_window != nullptr)
        m_window->navigationArea->OnViewStateChanged(viewId);
    if (m_model != nullptr)
        m_model->OnViewStateChanged(viewId);
}

QWidget* CUIController::GetFrameWindow() const { return m_window != nullptr ? m_window->pages : nullptr; }

void CUIController::ParseLayoutDescription(const _bstr_t& layout)
{
    if (m_window != nullptr)
        ReadLayoutDescription(layout, *this);
}

IIdentificationArea* CUIController::GetIdentificationArea() const
{
    return m_window != nullptr ? m_window->identificationArea : nullptr;
}
IActionArea* CUIController::GetActionArea() const { return m_window != nullptr ? m_window->actionArea : nullptr; }
IStatusArea* CUIController::GetStatusArea() const { return m_window != nullptr ? m_window->statusArea : nullptr; }
IToolbarArea* CUIController::GetToolbarArea() const { return m_window != nullptr ? m_window->toolbarArea : nullptr; }
INavigationArea* CUIController::GetNavigationArea() const
{
    return m_window != nullptr ? m_window->navigationArea : nullptr;
}

void CUIController::HideActionArea(bool hide)
{
    if (m_window != nullptr)
        m_window->actionArea->setVisible(!hide);
}

void CUIController::HideToolbar(bool hide)
{
    if (m_window != nullptr)
        m_window->toolbarArea->setVisible(!hide);
}

void CUIController::HideNavigationArea(bool hide)
{
    if (m_window != nullptr)
        m_window->navigationArea->setVisible(!hide);
}

bool CUIController::IsNavigationAreaHidden() const
{
    // Asks for the area's own state: a window that is not shown yet does not make it count as
    // hidden.
    return m_window == nullptr || m_window->navigationArea->isHidden();
}

void CUIController::ShowNotice(const QString& text)
{
    if (m_window == nullptr)
        return;
    m_window->notice->setText(text);
    m_window->notice->setVisible(!text.isEmpty());
}

void CUIController::PlaceSplitter()
{
    if (m_window == nullptr)
        return;
    const int width = m_window->width();
    // A proportion goes before a position. In a window 800 wide, 0.25 gives 200; without a
    // proportion, position 300 gives 300, and the initial -1 gives 400.
    m_window->SetNavigationWidth(m_splitterProportion != 0 ? int(m_splitterProportion * width)
            : m_splitterPosition >= 0                      ? m_splitterPosition
                                                           : width / 2);
}

void CUIController::SetUserLevel(const QString& userLevel)
{
    // An unchanged level ends here and spares the pages a refresh.
    if (userLevel == m_userLevel)
        return;
    m_userLevel = userLevel;
    RefreshAllViews();
}

void CUIController::ShowHelp(std::int32_t source)
{
    if (m_model != nullptr)
        m_model->ShowHelp(source);
}

void CUIController::ReadInformation(const IXMLDOMNodePtr& information)
{
    const _bstr_t mayOpenDialogs = CGlobalUtilities::GetNodeText(information, u"//@isPrivateDialogEnabled");
    // An empty answer keeps the present setting; otherwise only "1" permits dialogs.
    if (!mayOpenDialogs.empty())
        m_isPrivateDialogEnabled = mayOpenDialogs == u"1";
    const QString userLevel = CGlobalUtilities::GetNodeQString(information, u"//@userLevel");
    if (!userLevel.isEmpty())
        SetUserLevel(userLevel);
}

// Whoever fails keeps the others from nothing.
bool CUIController::Deliver(std::int32_t kind, const _bstr_t& data)
{
    bool succeeded = true;
    const auto tell = [&](auto&& receiver) {
        // The call stands before the &&, so a receiver is still told after an earlier one failed,
        // and a single failure makes the whole answer false.
        succeeded
            = LogFailureOf(u"A part of a user interface failed to take a notification.", HERE, receiver) && succeeded;
    };
    // Read first, so that the model and the pages already meet the new user level and dialog
    // setting.
    if (kind == ControlUpdate::StatusChanged)
        tell([&] { ReadInformation(CGlobalUtilities::CreateDocumentFromText(data)); });
    if (m_model != nullptr)
        tell([&] { m_model->UpdateUI(kind, data); });
    if (m_window != nullptr)
        tell([&] { m_window->statusArea->UpdateUI(kind, data); });
    for (const auto& [id, view] : std::map(m_views)) { // a page may remove others
        // The copied pointers still turn null when a page is destroyed. The active number is read
        // anew for each page, so a change made by one page counts for those after it.
        if (view != nullptr && (m_updateAllViews || id == m_activeViewId))
            tell([&] { view->OnUpdateUI(kind, data); });
    }
    return succeeded;
}
