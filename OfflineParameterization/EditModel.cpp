/*
 * Runs the user interface for the stored data set: it makes the pages on request, takes entries,
 * and stores or discards them through the DTM. Start builds the parts that nearly everything else
 * relies on, so the entry points that may come earlier test for them. Notifications arrive in
 * UpdateUI, user actions in OnActionEvent and SetValue. Both end in EnableButtons, which works out
 * the buttons anew from the flags for transfer, changes and storable entries.
 */
#include "OfflineParameterization/EditModel.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTMSpecific/Controls.h"
#include "OfflineParameterization/ControlFace.h"
#include "OfflineParameterization/Pages/StoredParameters.h"
#include "Platform/Com/ComError.h"
#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Control/GlobalUtilities.h"

#include <algorithm>

namespace Offline {

namespace {

constexpr const char* Title = "OFFLINEUI_MSGBOX_TITLE";

}

CEditModel::SParts::SParts(CEditModel& model, const ComPtr<IParameterAccess>& access)
    : data(access, DataSource::Offline, model.GetController())
    , context { model.GetController(), data }
    , face(model.GetController(), model.GetDtm(),
          { { GetPages().begin(), GetPages().end() }, ControlFace::Buttons, ControlFace::Ok, 3000 })
    , methods(model.GetController(), face, access)
{
    // EnableButtons does nothing while a method runs, so the buttons have to be brought up to date
    // when it ends.
    methods.onChange = [&model](bool isRunning) {
        if (!isRunning)
            model.EnableButtons();
    };
}

void CEditModel::Start()
{
    IUIController& controller = GetController();
    const ComPtr<IParameterAccess> access = GetDtm();
    if (!access)
        throw _com_error(E_NOINTERFACE); // no DTM of a device
    m_parts.emplace(*this, access);
    controller.GetNavigationArea()->SetMode(INavigationArea::EMode::OfPages);
    controller.SetSplitterProportion(0.25);
    controller.GetStatusArea()->SetLockState(
        controller.IsDataSetLocked() ? IStatusArea::ELock::DataSet : IStatusArea::ELock::DataSetLocked);
    m_parts->face.BuildNavigationLayout();
    m_parts->data.Manage(EEditRequest::ForgetReads, {});
    // A transfer may have begun before this control was opened, and its start is then not notified
    // here.
    LookForTransfer();
    m_parts->face.ShowUserView();
}

void CEditModel::Stop()
{
    // The parts are missing if Start was not run or has thrown.
    if (m_parts && m_parts->methods.IsMethodRunning())
        m_parts->methods.CancelMethod();
    CEditModelBase::Stop();
}

// Notifications

void CEditModel::UpdateUI(std::int32_t kind, const _bstr_t& data)
{
    // The running method sees each notification first, and one that it takes goes no further.
    if (!m_parts || m_parts->methods.OnUpdateUI(kind, data))
        return;
    switch (kind) {
    case ControlUpdate::StatusChanged:
        ReadInformation(data);
        break;
    // Start and end take the same way, because OnTransfer asks the data whether a transfer is
    // running instead of concluding it from the kind.
    case ControlUpdate::DownloadStarted:
    case ControlUpdate::UploadStarted:
    case ControlUpdate::DownloadEnded:
    case ControlUpdate::UploadEnded:
        OnTransfer();
        break;
    case ControlUpdate::ParameterUpdatersRan:
        // During a transfer the pages wait; OnTransfer refreshes them once it is over.
        if (!m_isTransferring)
            TakeNewData();
        break;
    case ControlUpdate::LayoutChanged:
        RebuildShownView();
        break;
    default:
        break;
    }
}

void CEditModel::ReadInformation(const _bstr_t& information)
{
    const IXMLDOMDocument2Ptr document = CGlobalUtilities::CreateDocumentFromText(information);
    if (!document)
        return;
    if (CGlobalUtilities::GetNodeText(document, u"/DTMInfo/@languageChanged") == u"1")
        ChangeLanguage();
    EnableButtons(); // the user may be another one
    ShowNotice();
}

void CEditModel::ChangeLanguage()
{
    m_parts->face.BuildNavigationLayout();
    // Pages that were not opened yet have no view. The others get new texts in place, so what the
    // user has entered stays.
    for (const SPageRow& page : GetPages()) {
        if (auto* view = GetController().GetView(page.viewId))
            view->ApplyTexts();
    }
}

// Why nothing can be changed.
void CEditModel::ShowNotice() const
{
    // Only the first reason that applies is shown: an observer reads that he is one, even if the
    // data set is not locked either. With no reason the empty text replaces an earlier notice.
    const char* key = nullptr;
    if (GetController().IsObserver())
        key = "ONLINE_NOTICE_OBSERVER";
    else if (!GetController().IsDataSetLocked())
        key = "ONLINE_NOTICE_LOCKED";
    else if (m_isTransferring)
        key = "ONLINE_WAITING_FOR_TRANSFER";
    GetController().ShowNotice(key != nullptr ? GetDTMText(QString::fromLatin1(key)) : QString());
}

void CEditModel::OnTransfer()
{
    LookForTransfer();
    if (!m_isTransferring)
        TakeNewData();
}

void CEditModel::TakeNewData()
{
    RefreshPages();
    // There is something to store if a value was changed through the DTM or if a page still holds
    // entries of its own.
    m_canStore = m_isModified || std::ranges::any_of(GetPages(), [this](const SPageRow& page) {
        const auto* view = GetController().GetView(page.viewId);
        return view != nullptr && view->HasEntries();
    });
    EnableButtons();
}

// Asks for the present state instead of relying on notifications. StoreEntries and Cancel call it
// first, since they decide by the flag.
void CEditModel::LookForTransfer()
{
    m_isTransferring = m_parts->data.IsTransferring();
    EnableButtons();
    ShowNotice();
}

void CEditModel::RefreshPages() const
{
    GetController().RefreshAllViews();
    // Only the page in front gets its fields from the DTM now. The others get theirs when they are
    // activated.
    RefreshFields(GetController().GetActiveViewId());
}

void CEditModel::RebuildShownView() const
{
    const std::int32_t viewId = GetController().GetActiveViewId();
    const auto* view = GetController().GetView(viewId);
    // Only a page with described controls is built anew. Removing its view makes the activation
    // ask for the layout again.
    if (view == nullptr || !view->HasControls())
        return;
    GetController().RemoveView(viewId);
    GetController().ActivateView(viewId);
}

// Sends the list of the page's controls to the DTM and fills them with the values that come back.
// The page of a method is left out, as its content does not come from the data set.
void CEditModel::RefreshFields(std::int32_t viewId) const
{
    const auto* view = GetController().GetView(viewId);
    if (view == nullptr || !view->HasControls() || viewId == CMethodProxy::PageId)
        return;
    _bstr_t viewData;
    CheckResult(m_parts->data.GetInterface()->GetViewData(
        DataSource::Offline, view->GetListOfControls().GetBSTR(), viewData.GetAddress()));
    GetController().UpdateView(viewId, viewData);
}

// Pages. They stay as long as the control, and with them what the user has entered.

bool CEditModel::OnViewRequestEvent(CViewRequestEvent& event)
{
    // MakePage gives nothing for an id that it does not know. Such a page is described by the DTM,
    // and its layout is parsed into a view.
    if (auto page = MakePage(event.viewId, m_parts->context))
        return GetController().RegisterView(std::move(page));
    _bstr_t layout;
    CheckResult(m_parts->data.GetInterface()->GetLayoutDescriptionById(
        GetProgId().GetBSTR(), DataSource::Offline, event.viewId, layout.GetAddress()));
    GetController().ParseLayoutDescription(layout);
    return GetController().GetView(event.viewId) != nullptr;
}

bool CEditModel::OnViewActivatedEvent(CViewActivatedEvent& event)
{
    // The page of a method is not remembered, so the one that the user had chosen before is kept.
    if (event.viewId != CMethodProxy::PageId)
        m_parts->face.SetUserView(event.viewId);
    RefreshFields(event.viewId);
    EnableButtons();
    return true;
}

void CEditModel::OnViewStateChanged(std::int32_t viewId)
{
    if (!m_parts)
        return;
    const auto* view = GetController().GetView(viewId);
    // Errors on the page of a method lock only that method's OK button. They do not make the data
    // set storable.
    if (viewId == CMethodProxy::PageId)
        return m_parts->methods.EnableOk(view != nullptr && view->GetState() != std::int32_t(EDataState::Error));
    m_canStore = true;
    EnableButtons();
}

void CEditModel::EnableButtons() const
{
    // While a method runs, the buttons are left as they are.
    if (m_parts->methods.IsMethodRunning())
        return;
    const bool isIdle = !m_isTransferring;
    // The worst state of all pages counts, so an error on a hidden page also locks OK and Apply.
    // With a valid entry but the bus information in front, both are off too, while Cancel needs
    // only that no transfer runs.
    const bool isValid = GetController().GetNavigationArea()->GetMaxState() != std::uint32_t(EDataState::Error);
    const bool canStore
        = MayStore() && m_canStore && isValid && GetController().GetActiveViewId() != ControlFace::BusInformation;
    IActionArea& actions = *GetController().GetActionArea();
    actions.EnableButton(ControlFace::Ok, canStore);
    actions.EnableButton(ControlFace::Apply, canStore);
    actions.EnableButton(ControlFace::Cancel, isIdle);
    IToolbarArea& toolbar = *GetController().GetToolbarArea();
    toolbar.EnableButton(CWindowFace::ToggleTree, isIdle);
    toolbar.EnableButton(CWindowFace::Print, isIdle);
}

// What the user does

bool CEditModel::HandleEvent(CUIEventBase& event)
{
    // The methods come first, so an event that they take does not reach the handlers below.
    return m_parts && (m_parts->methods.HandleEvent(event) || CEditModelBase::HandleEvent(event));
}

bool CEditModel::OnActionEvent(CActionEvent& event)
{
    switch (event.actionId) {
    case ControlFace::Ok:
        // The window closes only if everything was stored. A refusal on any page keeps it open.
        if (!IsMethodRunning("OFFLINEUI_CANNOT_APPLY_CLOSE_UI") && StoreEntries())
            RequestClose();
        return true;
    case ControlFace::Apply:
        if (!IsMethodRunning("OFFLINEUI_CANNOT_APPLY_DATA"))
            StoreEntries();
        return true;
    case ControlFace::Cancel:
        Cancel();
        return true;
    case CWindowFace::ToggleTree:
        m_parts->face.ToggleNavigationArea();
        return true;
    case CWindowFace::Print:
        RequestPrint(OfflineFunction);
        return true;
    case CWindowFace::Help:
        ShowHelp(GetController().GetActiveViewId());
        return true;
    default:
        // Other buttons carry the name of a method as tag. Without a tag the event counts as not
        // handled.
        return !event.tag.isEmpty() && m_parts->methods.StartMethod(event.tag);
    }
}

// Not a mere question: it also shows the given message when a method runs.
bool CEditModel::IsMethodRunning(const char* messageKey) const
{
    if (!m_parts->methods.IsMethodRunning())
        return false;
    TellUser(Title, messageKey);
    return true;
}

// Lets each page hand over its entries, then has the DTM accept them all together. True only if
// that succeeded and no page is left with a state other than 0.
bool CEditModel::StoreEntries()
{
    LookForTransfer();
    if (!MayStore())
        return false;
    const IUIController& controller = GetController();
    // Only the last step sets this, so a failure in any page before it counts as not stored.
    bool isStored = false;
    LogFailureOf(u"The data set could not be stored.", HERE, [&] {
        for (const SPageRow& page : GetPages()) {
            auto* view = controller.GetView(page.viewId);
            if (view != nullptr && view->GetState() != 0)
                view->OnApply();
        }
        isStored = m_parts->data.Manage(EEditRequest::AcceptEdits, {});
    });
    m_isModified = m_canStore = !isStored;
    if (!isStored) {
        for (const SPageRow& page : GetPages()) {
            if (auto* parameters = dynamic_cast<CStoredParameters*>(controller.GetView(page.viewId)))
                parameters->TakeBackMessage();
        }
        TellUser(Title, "OFFLINEUI_NOT_STORED");
    }
    RefreshPages(); // each takes over what the others have changed
    EnableButtons();
    // What the DTM has refused is still there, and the user sees why.
    const auto isRefused = [&](std::int32_t viewId) {
        const auto* view = controller.GetView(viewId);
        return view != nullptr && view->GetState() != 0;
    };
    const auto refused = std::ranges::find_if(GetPages(), isRefused, &SPageRow::viewId);
    // If the page in front was refused itself, the user stays there. Otherwise the first refused
    // page is brought forward.
    if (refused != GetPages().end() && !isRefused(controller.GetActiveViewId()))
        controller.GetNavigationArea()->SelectView(refused->viewId);
    return isStored && refused == GetPages().end();
}

void CEditModel::Cancel()
{
    LookForTransfer();
    // The order decides what the user sees: a transfer ends this without a word, the question
    // comes only if something was modified, and the message about a running method comes last.
    if (m_isTransferring || (m_isModified && !AskUser(Title, "OFFLINEUI_ASK_USER_CLOSE_UI"))
        || IsMethodRunning("OFFLINEUI_CANNOT_CLOSE_UI"))
        return;
    if (IsEditAllowed())
        m_parts->data.Manage(EEditRequest::DiscardEdits, {});
    RequestClose();
    m_isModified = false;
}

void CEditModel::RequestClose() const { CheckResult(GetDtm()->CloseRequest(GetInvokeId().GetBSTR())); }

bool CEditModel::CanClose() { return !m_parts || !IsMethodRunning("OFFLINEUI_CANNOT_CLOSE_UI"); }

// The fields of pages that the DTM describes have the number of their parameter as tag.
bool CEditModel::SetValue(CUIEventBase& event, const QString& tag, const QString& value)
{
    // False leaves the event unhandled, and nothing is entered.
    if (!MayStore())
        return false;
    // The tag is read as a decimal number, "42" as parameter 42. A refused value marks the event
    // as failed with the reason, and the flags stay as they were.
    const QString refusal = m_parts->data.Enter(CConversions::ToUInt(ToBstr(tag), 10), value);
    if (!refusal.isEmpty()) {
        event.SetFailed(refusal);
        return true;
    }
    m_isModified = m_canStore = true;
    EnableButtons();
    // One value may change others, so all fields of the page are read again.
    RefreshFields(GetController().GetActiveViewId());
    return true;
}

}
