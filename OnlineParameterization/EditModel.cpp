/*
 * Runs the online user interface for the DTM of a device. Start creates the parts that do the
 * work, and UpdateUI hands them the notifications of the DTM: first to the consistency check and
 * to the methods, which may take one for themselves, then to the data of the shown page. Changes
 * of state go through SetState, which keeps apart whether the device can be reached and whether it
 * is online. The model also makes pages when they are asked for, removes those not used lately,
 * stores units and options that pages share, and decides whether the window may close. The parts
 * exist only after Start.
 */
#include "OnlineParameterization/EditModel.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "DTMSpecific/Controls.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/ConsistencyView.h"
#include "Platform/Com/ComError.h"
#include "Platform/Text/Variant.h"
#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Control/GlobalUtilities.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"
#include "UIFramework/Pages/PageFields.h"

#include <QTimer>
#include <QWidget>

#include <algorithm>
#include <chrono>
#include <set>

using namespace ParameterId;

namespace {

// What the pages need to know of the device before they open.
constexpr std::uint32_t Options[]
    = { PressureBoard, PositionerPressureUnitsIndex, TemperatureUnitsIndex, Trans1ValveType, ActuatorFunction,
          StrokeLengthValue, StrokeLengthUnitIndex, DeviationUnitsIndex, Trans1TravelLimitUpperValue };

// Of a DTM that has been lent its way to the device. Whatever is asked of it then opens a lost connection again.
constexpr const OLECHAR* ReachableStates[]
    = { u"Online", u"CommunicationSet", u"GoingOnline", u"GoingOffline", u"Aborted" };

// The list of activations may grow to this length before it is cut to the newest few, so that
// pages are not removed at each change of page.
constexpr std::size_t LongestActivations = 19;
constexpr std::size_t KeptActivations = 5;

}

CEditModel::SParts::SParts(CEditModel& model, const ComPtr<IParameterAccess>& access)
    : session(access, model.GetController())
    , face(model.GetController(), model.GetDtm())
    , methods(model.GetController(), face, access)
    , consistency(
          model.GetController(), face, session.device, [&model](bool isReady) { model.SetDeviceReady(isReady); })
    , viewData(model.GetController(), session.device, methods)
{
    // Holds the address of the parts, which therefore have to stay where they were built; Start
    // builds them in place.
    methods.onChange = [this, &model](bool isRunning) {
        // The page itself knows which of the others it can offer.
        if (!isRunning)
            model.GetController().GetActionArea()->EnableButton(CControlFace::Close, true);
        consistency.OnMethodChanged(isRunning);
    };
    // The model decides whether a question can be put to the device now. The other two callbacks
    // only show what has become of the answers.
    session.answers.ask = [&model] { return model.AskForAnswer(); };
    session.answers.onChange = [&model] { model.ShowSilence(); };
    session.answers.onAge = [&model] { model.ShowAges(); };
}

void CEditModel::Start()
{
    IUIController& controller = GetController();
    const ComPtr<IParameterAccess> access = GetDtm();
    // Thrown before m_parts is filled, so Stop, UpdateUI and CanClose find nothing to do.
    if (!access)
        throw _com_error(E_NOINTERFACE); // no DTM of a device
    m_parts.emplace(*this, access);
    controller.GetNavigationArea()->SetMode(INavigationArea::EMode::OfPages);
    controller.SetSplitterProportion(0.25);
    // Registered before the check begins, so that its page is there when it has to be shown.
    controller.RegisterView(std::make_unique<CConsistencyView>(controller));

    _bstr_t information;
    CheckResult(GetDtm()->GetDTMInfo(information.GetAddress()));
    // Sets the state that the answers and the check start from. It uses m_parts, so it can't come
    // before they are made.
    ReadInformation(information);
    m_parts->face.BuildNavigationLayout();
    m_parts->session.answers.Start();
    m_parts->consistency.Begin();
}

void CEditModel::Stop()
{
    if (!m_parts)
        return;
    // What asks the device by itself is stopped first, so that no new read follows the cancelling
    // below.
    m_parts->viewData.StopTimer();
    m_parts->session.answers.Stop();
    m_parts->session.command.Stop();
    if (m_parts->methods.IsMethodRunning())
        m_parts->methods.CancelMethod();
    VARIANT_BOOL unused = VARIANT_FALSE;
    // The result is not checked here, unlike on a change of page: the rest still has to be stopped
    // if this fails.
    m_parts->session.device.GetInterface()->CancelParameterReads(GetProgId().GetBSTR(), VARIANT_FALSE, &unused);
    m_parts->consistency.Stop();
    CEditModelBase::Stop();
}

CApplicationViewBase* CEditModel::GetShownView() const
{
    // Can be null, which the callers have to check.
    return GetController().GetView(GetController().GetActiveViewId());
}

// Notifications

void CEditModel::UpdateUI(std::int32_t kind, const _bstr_t& data)
{
    if (!m_parts)
        return;
    if (kind == ControlUpdate::ParameterReceived && m_isOnline) // else it comes from before the loss
        m_parts->session.answers.OnAnswer(CConversions::ToUInt(data, 10));
    m_parts->session.command.OnUpdateUI(kind, data);
    // What one of them takes goes no further, and the methods do not see what the check has taken.
    if (m_parts->consistency.OnUpdateUI(kind, data) || m_parts->methods.OnUpdateUI(kind, data))
        return;
    switch (kind) {
    case ControlUpdate::StatusChanged:
        ReadInformation(data);
        break;
    case ControlUpdate::ParameterReceived:
        // Stored before the check is told that it is complete, so that pages which open then find
        // the value.
        StoreOption(CConversions::ToUInt(data, 10));
        // The arrival of the last of Options stands for all of them, as SetDeviceReady asks for
        // them in this order. An option that is added at the end becomes the new sign.
        if (data == CConversions::ToString(std::uint32_t { Options[std::size(Options) - 1] }))
            m_parts->consistency.Complete();
        [[fallthrough]];
    case ControlUpdate::ParameterAttributeChanged:
        m_parts->viewData.OnParameterChanged(data);
        break;
    case ControlUpdate::LayoutChanged:
        RebuildShownView();
        break;
    case ControlUpdate::DownloadEnded:
    case ControlUpdate::UploadEnded:
        RefreshViewData();
        break;
    default:
        break;
    }
}

void CEditModel::ReadInformation(const _bstr_t& information)
{
    // Text that gives no document changes nothing.
    const IXMLDOMDocument2Ptr document = CGlobalUtilities::CreateDocumentFromText(information);
    if (!document)
        return;
    // Information without a state leaves the present one as it is.
    if (const _bstr_t state = CGlobalUtilities::GetNodeText(document, u"//@state"); !state.empty())
        SetState(state);
    if (CGlobalUtilities::GetNodeText(document, u"/DTMInfo/@languageChanged") == u"1")
        ChangeLanguage();
    ShowAges();
}

void CEditModel::SetState(const _bstr_t& state)
{
    // Wider than being online: with "GoingOffline" the device still counts as reachable, but
    // m_isOnline is false and the answers are told of the loss.
    m_isReachable = std::ranges::find(ReachableStates, state) != std::end(ReachableStates);
    m_parts->session.device.SetReachable(m_isReachable);
    m_isOnline = state == u"Online";
    if (!m_isOnline)
        m_parts->session.answers.OnLoss();
    if (auto* view = GetShownView())
        view->RefreshControls();
    m_parts->consistency.OnStateChanged(state);
}

void CEditModel::ChangeLanguage()
{
    m_parts->session.LoadAlarms(GetDtm());
    m_parts->face.BuildNavigationLayout();
    m_parts->consistency.ApplyTexts();
    const std::int32_t shownView = GetController().GetActiveViewId();
    // A copy without duplicates. Activating a page below adds to m_activations, which must not be
    // changed while it is walked through.
    for (const std::int32_t viewId : std::set(m_activations.begin(), m_activations.end())) {
        auto* view = GetController().GetView(viewId);
        // The list can still name a page that has been removed.
        if (view == nullptr || viewId == CMethodProxy::PageId)
            continue;
        view->ApplyTexts();
        // Pages with controls of their own are done with the new texts. The others are removed,
        // unless they hold entries, which would be lost with the page.
        if (!view->HasControls() || view->HasEntries())
            continue;
        GetController().RemoveView(viewId); // the DTM describes it anew
        // Only the shown page is opened again at once; the others are made when they are next
        // asked for.
        if (viewId == shownView)
            GetController().ActivateView(viewId);
    }
}

CDeviceAnswers::EQuestion CEditModel::AskForAnswer()
{
    using enum CDeviceAnswers::EQuestion;
    const IUIController& controller = GetController();
    const auto* view = GetShownView();
    // The device's thread has something else to do during a method, whose page tells of it.
    if (!m_isReachable || m_parts->methods.IsMethodRunning() || controller.HasWaitingNotifications() || view == nullptr
        || !view->isVisible() || view->GetViewId() == CConsistencyView::Id)
        return Impossible;
    // Every header shows it. Also when no place is left: the device has not answered others.
    m_parts->session.device.RequestRead(Func1ActualMode);
    // The read is requested during a transfer as well; the caller is only told that the answer may
    // take longer.
    return m_parts->session.device.IsTransferring() ? Delayed : Asked;
}

void CEditModel::ShowSilence()
{
    using enum IStatusArea::EConnection;
    // When the device is reachable but neither silent nor online, as while it is going online, the
    // shown connection stays as it is.
    if (m_isReachable && m_parts->session.answers.IsSilent())
        GetController().GetStatusArea()->SetConnectionState(Silent);
    else if (m_isOnline)
        GetController().GetStatusArea()->SetConnectionState(Connected);
    if (auto* view = GetShownView())
        view->SetOld(m_parts->session.answers.IsStale());
    ShowAges();
}

QString CEditModel::GetLastAnswerText() const
{
    const QDateTime time = m_parts->session.answers.GetLastAnswer();
    if (time.isNull())
        return {};
    // An answer of today is given by its time alone, one of yesterday with its date as well.
    const bool isToday = time.date() == GetController().GetClock().GetLocalTime().date();
    const QString text = time.toString(isToday ? QStringLiteral("HH:mm:ss") : QStringLiteral("yyyy-MM-dd HH:mm:ss"));
    // Begins with a space because it is put after a notice.
    return u' ' + GetDTMText(QStringLiteral("ONLINE_LAST_ANSWER")).arg(text);
}

// On the page, and why in the notice; or there why nothing can be changed.
void CEditModel::ShowAges() const
{
    auto* view = GetShownView();
    if (view != nullptr)
        view->ShowAges();
    // The page of the consistency check shows no values that could grow old.
    const bool showsValues = view != nullptr && view->GetViewId() != CConsistencyView::Id;
    const bool isStale = showsValues && m_parts->session.answers.IsStale();
    // With old values, only a device that can be reached is worth waiting for. Otherwise it is
    // enough that single values of the page are overdue.
    const bool isWaiting = isStale ? m_isReachable : showsValues && view->HasOverdueValues();
    // The first case that holds gives the notice, so the order is the priority. Old values from a
    // reachable device that is silent, with no transfer going on, give ONLINE_NOTICE_SILENT. If
    // the device can't be reached, the reasons of an observer and of a data set that is not locked
    // go before ONLINE_NOTICE_OFFLINE.
    const char* key = nullptr;
    if (showsValues && m_isReachable && !m_parts->session.device.IsReady() && !m_parts->methods.IsMethodRunning())
        key = "ONLINE_NOTICE_NOT_ASKED"; // a page that was opened for its results alone
    else if (isWaiting && m_parts->session.device.IsTransferring())
        key = "ONLINE_WAITING_FOR_TRANSFER";
    else if (isWaiting && !isStale)
        key = "ONLINE_NOTICE_OVERDUE";
    else if (isWaiting)
        key = m_parts->session.answers.IsSilent() ? "ONLINE_NOTICE_SILENT" : "ONLINE_NOTICE_OLD";
    else if (GetController().IsObserver() && !m_parts->methods.IsAnswered())
        key = "ONLINE_NOTICE_OBSERVER";
    else if (!GetController().IsDataSetLocked())
        key = "ONLINE_NOTICE_LOCKED";
    else if (isStale)
        key = "ONLINE_NOTICE_OFFLINE";
    QString text = key != nullptr ? GetDTMText(QString::fromLatin1(key)) : QString();
    // Old values have a notice in each case, so the time has a text to follow.
    if (isStale)
        text += GetLastAnswerText();
    // Put before the other notice, which stays readable behind it.
    if (m_parts->session.command.IsAbortDue(std::chrono::seconds(1)))
        text = GetDTMText(QStringLiteral("ONLINE_NOTICE_ABORT")) + u' ' + text;
    GetController().ShowNotice(text);
}

// What the pages share of the device

void CEditModel::SetDeviceReady(bool isReady)
{
    // The device is marked as ready before the first reads are requested from it.
    m_parts->session.device.SetReady(isReady);
    if (!isReady)
        return;
    // The order matters, because UpdateUI takes the last of these as the end of them all.
    for (const std::uint32_t option : Options)
        m_parts->session.device.RequestUrgentRead(option);
}

void CEditModel::StoreOption(std::uint32_t parameterId)
{
    // Called for each parameter that is received; most of them are of no concern to the shared
    // state.
    if (std::ranges::find(Options, parameterId) == std::end(Options))
        return;
    const CDeviceAccess& device = m_parts->session.device;
    CDeviceUIState& state = m_parts->session.state;
    // Keeps both the code of a unit and its caption, so that pages need not look up the text
    // themselves.
    const auto store = [&](std::int32_t& code, QString& text) {
        const auto& unit = device.Describe<CEnumParameterDescriptor>(parameterId);
        code = unit.GetValue().toInt();
        text = unit.GetCaption(std::uint32_t(code));
    };
    switch (parameterId) {
    case PressureBoard:
        state.m_pressureSensorsFitted = device.GetValue(parameterId).toInt() != 0;
        break;
    case Trans1ValveType:
        state.m_valveTypeZero = device.GetValue(parameterId).toInt() == 0;
        break;
    case ActuatorFunction:
        // Exactly one of the two flags is set: code 0 means double acting, each other code spring
        // return.
        state.m_doubleActing = device.GetValue(parameterId).toInt() == 0;
        state.m_springReturn = !state.m_doubleActing;
        break;
    case StrokeLengthValue:
        state.m_travelSpan = device.GetValue(parameterId).toDouble();
        break;
    case StrokeLengthUnitIndex:
        store(state.m_travelSpanUnitCode, state.m_travelSpanUnit);
        break;
    case TemperatureUnitsIndex:
        store(state.m_temperatureUnitCode, state.m_temperatureUnitText);
        break;
    case PositionerPressureUnitsIndex:
        store(state.m_pressureUnitCode, state.m_pressureUnitText);
        break;
    case DeviationUnitsIndex:
        store(state.m_travelUnitCode, state.m_travelUnit);
        break;
    default:
        break;
    }
}

// Pages

bool CEditModel::OnViewRequestEvent(CViewRequestEvent& event)
{
    // Pages that are built in go first. For other numbers the DTM is asked for a description.
    if (auto page = MakePage(event.viewId, m_parts->session.context))
        return GetController().RegisterView(std::move(page));
    _bstr_t layout;
    CheckResult(m_parts->session.device.GetInterface()->GetLayoutDescriptionById(
        GetProgId().GetBSTR(), DataSource::Online, event.viewId, layout.GetAddress()));
    GetController().ParseLayoutDescription(layout);
    // The description may not have produced the page that was asked for, so success is judged by
    // whether it is there now.
    return GetController().GetView(event.viewId) != nullptr;
}

bool CEditModel::OnViewActivatedEvent(CViewActivatedEvent& event)
{
    // The newest is in front, and a page that is visited again is listed again.
    m_activations.push_front(event.viewId);
    // Remembers only pages that the user has chosen, not those that the check or a method puts in
    // front.
    if (event.viewId != CConsistencyView::Id && event.viewId != CMethodProxy::PageId)
        m_parts->face.SetUserView(event.viewId);
    TrimViewCache();
    if (!m_parts->session.state.m_unsavedPages.contains(event.viewId)) // which can be saved without the device
        m_parts->consistency.OnViewActivated(event.viewId); // may show its own page instead
    VARIANT_BOOL unused = VARIANT_FALSE;
    // The reads still waiting were asked for by the former page. They are cancelled before
    // RefreshViewData below asks for those of the new one.
    CheckResult(
        m_parts->session.device.GetInterface()->CancelParameterReads(GetProgId().GetBSTR(), VARIANT_FALSE, &unused));
    // Looked up again instead of taken from the event, as the check may have put its own page in
    // front.
    if (auto* view = GetShownView()) {
        view->SetOld(m_parts->session.answers.IsStale());
        view->RefreshControls();
        if (view->HasControls()) // each writes by itself
            EnablePageButtons(GetController(), false, false, false);
    }
    RefreshViewData();
    ShowAges();
    return true;
}

// The pages of a method bring their data with them.
void CEditModel::RefreshViewData()
{
    if (m_parts->methods.IsMethodRunning())
        m_parts->viewData.StopTimer();
    else
        m_parts->viewData.RefreshView();
}

void CEditModel::TrimViewCache()
{
    if (m_activations.size() <= LongestActivations)
        return;
    // Taken before the list is cut. With 20 activations, the 15 older ones come in here, each page
    // once.
    std::set<std::int32_t> old(m_activations.begin() + KeptActivations, m_activations.end());
    m_activations.resize(KeptActivations);
    // A page that is among the newest five as well was only visited again, so it is kept.
    for (const std::int32_t viewId : m_activations)
        old.erase(viewId);
    for (const std::int32_t viewId : old) {
        // The device may have to be checked again at any time.
        const auto* view = GetController().GetView(viewId);
        // These go back to the end of the list, which can therefore be longer than five after
        // trimming.
        if (viewId == CConsistencyView::Id || (view != nullptr && view->IsNeeded()))
            m_activations.push_back(viewId); // looked at again the next time
        else
            GetController().RemoveView(viewId);
    }
}

void CEditModel::RebuildShownView()
{
    // Read before the view is removed, as it is needed to open the same page again. With the view
    // gone, activating its number has it made anew.
    const std::int32_t viewId = GetController().GetActiveViewId();
    GetController().RemoveView(viewId);
    GetController().ActivateView(viewId);
}

void CEditModel::OnViewStateChanged(std::int32_t)
{
    const auto* view = GetShownView();
    // A method can't be confirmed while its page has an entry in error.
    if (m_parts && view != nullptr)
        m_parts->methods.EnableOk(view->GetState() != std::int32_t(EDataState::Error));
}

// What the user does

bool CEditModel::HandleEvent(CUIEventBase& event)
{
    // The methods may take an event first; only what they leave goes to the base class.
    return m_parts && (m_parts->methods.HandleEvent(event) || CEditModelBase::HandleEvent(event));
}

bool CEditModel::OnActionEvent(CActionEvent& event)
{
    switch (event.actionId) {
    case CControlFace::Read:
    case CControlFace::Default:
    case CControlFace::Apply:
        return TellShownView(event.actionId);
    case CControlFace::Close:
        RequestClose();
        return true;
    case CControlFace::ToggleTree:
        m_parts->face.ToggleNavigationArea();
        return true;
    case CControlFace::Print:
        RequestPrint(OnlineFunction);
        return true;
    case CControlFace::Help:
        ShowHelp(GetController().GetActiveViewId());
        return true;
    default:
        // Other buttons name the method that they start in their tag. Without a tag, the event
        // counts as not handled.
        return !event.tag.isEmpty() && m_parts->methods.StartMethod(event.tag);
    }
}

bool CEditModel::TellShownView(std::int32_t action)
{
    auto* view = GetShownView();
    if (view == nullptr)
        return false;
    if (action == CControlFace::Read)
        view->OnRead();
    else if (action == CControlFace::Default)
        view->OnDefault();
    else
        view->OnApply();
    return true;
}

void CEditModel::RequestClose()
{
    IActionArea& actions = *GetController().GetActionArea();
    // Grey at once, so that a second click does not ask again. If a method is running when the
    // timer ends, the button stays grey until the callback in SParts sees the method end.
    actions.EnableButton(CControlFace::Close, false);
    // The frame closes later, or not at all: then the user may want to ask again.
    QTimer::singleShot(std::chrono::seconds(1), GetController().GetFrameWindow(), [this, &actions] {
        if (!m_parts->methods.IsMethodRunning())
            actions.EnableButton(CControlFace::Close, true);
    });
    // If the user declines, the button is given back at once and the DTM is not asked to close.
    if (m_parts->methods.IsMethodRunning()) {
        if (!AskUser("ONLINEUI_MSGBOX_TITLE", "ONLINEUI_CANNOT_CLOSE_UI")) {
            actions.EnableButton(CControlFace::Close, true);
            return;
        }
    }
    CheckResult(GetDtm()->CloseRequest(GetInvokeId().GetBSTR()));
}

bool CEditModel::MayLoseResults() const
{
    QStringList pages;
    for (const std::int32_t viewId : m_parts->session.state.m_unsavedPages)
        pages.append(TranslateCaption(GetTextResource(), QString::fromLatin1(FindPage(GetPages(), viewId)->label)));
    // True means that closing may go on. The user is asked only when there are unsaved pages and
    // he could save them, with their names in the question.
    return pages.isEmpty() || GetController().IsObserver() // who can't save them either
        || AskUser("ONLINEUI_MSGBOX_TITLE", "ONLINEUI_RESULTS_NOT_SAVED", pages.join(QStringLiteral(", ")), true);
}

bool CEditModel::CanClose()
{
    if (!m_parts)
        return true;
    // Asked before the question about the abort, so a user who wants to keep the results sees no
    // second question.
    if (!m_parts->methods.IsMethodRunning() && !MayLoseResults())
        return false;
    // Without a running method, only an abort that is still due needs the user's consent.
    if (!m_parts->methods.IsMethodRunning())
        return !m_parts->session.command.IsAbortDue() || AskUser("ONLINEUI_MSGBOX_TITLE", "ONLINEUI_ABORT_NOT_TAKEN");
    // A running method keeps the window open, and the user is told so without being given a
    // choice.
    TellUser("ONLINEUI_MSGBOX_TITLE", "ONLINEUI_CANNOT_CLOSE_UI");
    return false;
}

// The fields of pages that the DTM describes have the number of their parameter as tag.
bool CEditModel::SetValue(CUIEventBase& event, const QString& tag, const QString& value)
{
    const std::uint32_t parameterId = CConversions::ToUInt(ToBstr(tag), 10);
    // Gives the reason for a refusal, or an empty text when the value was accepted.
    const QString refusal = m_parts->session.device.Write(parameterId, value);
    if (!refusal.isEmpty()) {
        event.SetFailed(refusal);
        // True although the value was refused: the event has been dealt with, and it carries the
        // failure itself.
        return true;
    }
    // Within a method, a value that is written belongs to it, so no edit action is begun beside
    // it.
    if (m_parts->methods.IsMethodRunning())
        return true;
    // Comes after the write, so that the DTM is told of the end of an edit whose value was
    // accepted. Only if it agrees does an edit action begin, which then counts as a method.
    if (m_parts->session.device.Manage(EEditRequest::EndEdit, ToBstr(tag)))
        m_parts->methods.BeginMethod(CMethodProxy::EKind::EditAction);
    return true;
}
