/*
 * Leads the user through the identity check and the upload that come before the online pages.
 * Begin asks the DTM what is needed, OnUpdateUI brings its progress, and m_state goes from Idle
 * over PageShown, InProgress and Completing back to Idle, with Canceling and Failed as side ways.
 * Finish and Fail report the result through m_onReady. Transfers, running methods and lost
 * connections can hold this up or start it again. A single timer, m_timeout, guards whatever is
 * being waited for.
 */
#include "OnlineParameterization/ConsistencyUploaderProxy.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/TimeLimits.h"
#include "OnlineParameterization/ConsistencyView.h"
#include "Platform/Com/ComError.h"
#include "Platform/Text/Variant.h"
#include "UIFramework/Control/AreaInterfaces.h"

#include <algorithm>

namespace {

constexpr auto LongestDtmSilence = 3 * TimeLimit::Silence; // while it connects and asks who the device is

}

void CConsistencyUploaderProxy::Begin()
{
    // Asked only on the first call; from then on OnTransfer keeps the flag up to date.
    if (!std::exchange(m_hasBegun, true))
        m_isTransferring = IsTrue(u"IsTransferring"); // of which nobody has told this user interface
    // Nothing is asked while a method runs. OnMethodChanged calls Begin again when it ends.
    if (m_isMethodRunning) {
        m_waitsForMethod = true;
        return;
    }
    // Both are asked: the question forgets that another device was refused.
    const bool needsCheck = IsTrue(u"IsIdentityCheckNeeded");
    const bool needsUpload = IsTrue(u"IsConsistencyUploadNeeded");
    if (!needsCheck && !needsUpload) {
        const std::int32_t shownView = m_controller.GetActiveViewId();
        if (shownView >= 0 && shownView != CConsistencyView::Id)
            return m_onReady(true); // the user's page stays
        return Finish("ONLINE_CONSISTENCY_LOADING"); // it was read before, and may have gone since
    }
    // Comes before the new state, because ShowPage sets up the button and hides the navigation
    // only when it finds Idle or Failed.
    ShowPage();
    m_state = EState::PageShown;
    if (!m_hasCommunication)
        return FailWithoutConnection();
    WaitForDtm();
    m_device.Manage(EEditRequest::ForgetReads, {});
}

void CConsistencyUploaderProxy::Stop()
{
    StopWaiting();
    // Only in these two states can an upload be pending that nobody has cancelled. In Canceling
    // the request has already gone out.
    if (m_state == EState::PageShown || m_state == EState::InProgress)
        m_device.Manage(EEditRequest::CancelConsistencyUpload, u"CancelConsistencyUpload");
    m_state = EState::Idle;
}

void CConsistencyUploaderProxy::OnStateChanged(const _bstr_t& state)
{
    const bool hadCommunication = m_hasCommunication;
    m_isOnline = state == u"Online";
    m_hasCommunication = m_isOnline || state == u"CommunicationSet" || state == u"GoingOnline"
        || state == u"GoingOffline" || state == u"Aborted";
    // Set by "Aborted" and kept when "Online" follows, until OnAnswer sees a parameter arrive. It
    // is dropped when the communication is gone altogether.
    m_isLost = m_hasCommunication && (m_isLost || state == u"Aborted");
    // The user need not ask for what he has just seen to.
    if (m_hasCommunication && !hadCommunication)
        BeginAgain();
    const bool isWaiting = m_state != EState::Idle && m_state != EState::Failed;
    if (isWaiting && !m_hasCommunication)
        FailWithoutConnection();
}

// A bus may take up a connection only to end it again.
void CConsistencyUploaderProxy::OnAnswer()
{
    // "Online" alone does not prove that the device answers, so a received parameter is needed
    // too. The exchange lets this happen once for each loss.
    if (m_isOnline && std::exchange(m_isLost, false))
        BeginAgain();
}

void CConsistencyUploaderProxy::BeginAgain()
{
    // Does nothing before the first Begin, nor while a run is under way, so several events in a
    // row cannot start it twice.
    if (m_hasBegun && (m_state == EState::Failed || m_state == EState::Idle))
        Begin();
}

void CConsistencyUploaderProxy::OnMethodChanged(bool isRunning)
{
    m_isMethodRunning = isRunning;
    // The run is given up, not paused: the timer stops, and Begin asks the DTM afresh once the
    // method has ended.
    if (isRunning && m_state != EState::Idle) {
        StopWaiting();
        m_state = EState::Idle;
        m_waitsForMethod = true;
    }
    // Without a connection the next one begins it; an aborted one is opened again by what is asked.
    if (!isRunning && std::exchange(m_waitsForMethod, false) && m_hasCommunication)
        Begin();
}

void CConsistencyUploaderProxy::OnTransfer(bool isRunning)
{
    m_isTransferring = isRunning;
    // In PageShown the time limit is dropped when a transfer starts and begins anew when it ends.
    if (m_state == EState::PageShown)
        WaitForDtm();
    else if (m_state == EState::Completing) {
        // If a transfer is running, WaitForAnswers replaces this text at once, so it stays only
        // after the end of one.
        Show("ONLINE_CONSISTENCY_LOADING", 100);
        WaitForAnswers();
    }
}

bool CConsistencyUploaderProxy::OnUpdateUI(std::int32_t kind, const _bstr_t& data)
{
    // Relies on the kinds for consistency and identity being numbered without a gap from
    // ConsistencyProgress to IdentityCheckEnded. During a method they are swallowed and only
    // remembered as a reason to begin later.
    const bool isOwn = kind >= ControlUpdate::ConsistencyProgress && kind <= ControlUpdate::IdentityCheckEnded;
    if (m_isMethodRunning && isOwn) {
        m_waitsForMethod = true;
        return true;
    }
    switch (kind) {
    case ControlUpdate::IdentityCheckStarted:
        OnStarted("ONLINE_CHECKING_IDENTITY_START");
        return true;
    case ControlUpdate::IdentityCheckEnded:
        OnIdentityChecked(data);
        return true;
    case ControlUpdate::ConsistencyStarted:
        OnStarted("ONLINE_CONSISTENCY_START");
        return true;
    case ControlUpdate::ConsistencyProgress:
        // Late progress is ignored in any other state, for example after a cancel. More than 100
        // is cut, so "130" shows as 100.
        if (m_state == EState::InProgress)
            Show("ONLINE_CONSISTENCY_INPROGRESS", std::min(int(CConversions::ToUInt(data, 10)), 100));
        return true;
    case ControlUpdate::ConsistencyEnded:
        OnUploadEnded(data);
        return true;
    case ControlUpdate::LayoutChanged:
        // Claimed as handled during a run, so that a new layout does not disturb the page.
        return m_state != EState::Idle;
    case ControlUpdate::DownloadStarted:
    case ControlUpdate::UploadStarted:
        // Only noted here; false leaves the message to others as well. The same goes for the end
        // of a transfer and for received parameters.
        OnTransfer(true);
        return false;
    case ControlUpdate::DownloadEnded:
    case ControlUpdate::UploadEnded:
        OnTransfer(false);
        return false;
    case ControlUpdate::ParameterReceived:
        OnAnswer();
        return false;
    default:
        return false;
    }
}

void CConsistencyUploaderProxy::OnStarted(const char* textKey)
{
    if (m_state == EState::Canceling)
        return; // its end is still waited for
    // The DTM may start without having been asked from here, so the page may not be up yet.
    ShowPage();
    m_state = EState::InProgress;
    Show(textKey, 0);
}

void CConsistencyUploaderProxy::OnIdentityChecked(const _bstr_t& outcome)
{
    // "2" stands for another device and "3" for no answer. Any other outcome passes, and if an
    // upload is still needed the page waits for its start.
    if (outcome == u"2")
        return Fail("ONLINE_WRONG_DEVICE", "ONLINE_WRONG_DEVICE_ADVICE");
    if (outcome == u"3")
        return Fail("ONLINE_NO_ANSWER", "ONLINE_NO_ANSWER_ADVICE");
    Show("ONLINE_CHECKING_IDENTITY_END", 100);
    if (!IsTrue(u"IsConsistencyUploadNeeded"))
        Finish("ONLINE_CONSISTENCY_SUCCESS");
}

void CConsistencyUploaderProxy::OnUploadEnded(const _bstr_t& outcome)
{
    if (outcome == u"success")
        return Finish("ONLINE_CONSISTENCY_SUCCESS");
    m_device.Manage(EEditRequest::CancelReads, {}); // each of them would begin anew
    // The user interface before this one may have cancelled it when it closed, or the device has another address now.
    if (outcome == u"canceled")
        return m_state == EState::Canceling || m_state == EState::Failed ? OnCanceled() : Begin();
    // The page is set to its failed state before the message appears. The event is logged even if
    // there is no interface to show the message.
    Fail("ONLINE_CONSISTENCY_FAILURE", "ONLINE_CONSISTENCY_FAILURE_ADVICE");
    const _bstr_t title = ToBstr(GetText("ONLINEUI_MSGBOX_TITLE"));
    const _bstr_t message = ToBstr(GetText("ERROR_CREATING_ONLINE_CONSISTENCY"));
    if (const ComPtr<IUserInteraction> user = m_device.GetInterface())
        CheckResult(user->ShowMessage(0, title.GetBSTR(), message.GetBSTR()));
    m_device.Manage(EEditRequest::LogEvent, message);
}

void CConsistencyUploaderProxy::ShowPage()
{
    StopWaiting();
    // From any other state the page is already set up. The new button key becomes visible only
    // with the next ApplyTexts.
    if (m_state == EState::Idle || m_state == EState::Failed) {
        m_face.ShowNavigation(false);
        m_buttonKey = "ONLINE_CANCEL";
        GetPage().onButton = [this] { OnButton(); };
    }
    if (m_controller.GetActiveViewId() != CConsistencyView::Id)
        m_controller.ActivateView(CConsistencyView::Id);
}

void CConsistencyUploaderProxy::RestoreNavigation()
{
    StopWaiting();
    m_face.BuildNavigationLayout();
    m_face.ShowNavigation(true);
}

void CConsistencyUploaderProxy::Finish(const char* textKey)
{
    // Begin can come here straight from Idle, when nothing had to be checked or uploaded.
    if (m_state == EState::Idle)
        ShowPage();
    m_state = EState::Completing;
    Show(textKey, 100);
    WaitForAnswers();
    // Told at once, though the page stays until Complete runs, by the timer or the button.
    // Transfers that start meanwhile prolong that through OnTransfer.
    m_onReady(true);
}

void CConsistencyUploaderProxy::Complete()
{
    // Both the timer and the button lead here, and only Completing may be left this way.
    if (m_state != EState::Completing)
        return;
    RestoreNavigation();
    m_state = EState::Idle;
    m_face.ShowUserView();
}

void CConsistencyUploaderProxy::Fail(const char* textKey, const char* adviceKey)
{
    m_onReady(false);
    // May hide the navigation and set the button to cancel, so RestoreNavigation, the state and
    // the button key all have to come after it.
    ShowPage();
    m_controller.GetNavigationArea()->DeleteAllItems(); // none is selected then, and each can be
    RestoreNavigation();
    m_state = EState::Failed;
    m_textKey = textKey;
    m_adviceKey = adviceKey;
    m_buttonKey = "ONLINE_TRY_AGAIN";
    ApplyTexts();
    GetPage().FocusButton();
}

void CConsistencyUploaderProxy::ApplyTexts()
{
    // In Idle the page has no text of this class to renew.
    if (m_state == EState::Idle)
        return;
    CConsistencyView& page = GetPage();
    page.SetText(GetText(m_textKey));
    if (m_adviceKey != nullptr)
        page.ShowAdvice(GetText(m_adviceKey));
    page.SetButton(GetText(m_buttonKey));
}

void CConsistencyUploaderProxy::OnViewActivated(std::int32_t viewId)
{
    // After a failure the navigation is usable again, and choosing any other page there counts as
    // another try.
    if (m_state == EState::Failed && viewId != CConsistencyView::Id)
        Begin();
}

void CConsistencyUploaderProxy::OnButton()
{
    // In Canceling and Idle a press does nothing.
    if (m_state == EState::Failed)
        Begin();
    else if (m_state == EState::Completing)
        Complete(); // no upload is left whose end the DTM could tell
    else if (m_state == EState::PageShown || m_state == EState::InProgress)
        Cancel();
}

void CConsistencyUploaderProxy::Cancel()
{
    // Set before the requests, so that a "canceled" outcome is taken as the user's own cancel and
    // does not begin anew.
    m_state = EState::Canceling;
    Show("ONLINE_CANCELING", 0);
    // Ends the cancel even if the DTM never reports it.
    StartTimeout(TimeLimit::Silence, &CConsistencyUploaderProxy::OnCanceled);
    m_device.Manage(EEditRequest::CancelReads, {}); // each of them would begin anew
    m_device.Manage(EEditRequest::CancelConsistencyUpload, u"CancelConsistencyUpload");
    if (m_isTransferring)
        OnCanceled(); // it had not begun
}

// The device's thread comes to it when a transfer has ended.
void CConsistencyUploaderProxy::WaitForDtm()
{
    Show(m_isTransferring ? "ONLINE_WAITING_FOR_TRANSFER" : "ONLINE_CONSISTENCY_LOADING", 0);
    // A transfer may take as long as it needs, so no limit runs. OnTransfer comes back here when
    // it has ended, and only then does LongestDtmSilence count.
    if (m_isTransferring)
        StopWaiting();
    else
        StartTimeout(LongestDtmSilence, &CConsistencyUploaderProxy::OnSilence);
}

void CConsistencyUploaderProxy::WaitForAnswers()
{
    if (m_isTransferring) {
        StopWaiting();
        return Show("ONLINE_WAITING_FOR_TRANSFER", 0);
    }
    // The pages can do without, should the device keep it to itself.
    StartTimeout(TimeLimit::Silence, &CConsistencyUploaderProxy::Complete);
}

void CConsistencyUploaderProxy::StartTimeout(
    std::chrono::milliseconds period, void (CConsistencyUploaderProxy::*onTimeout)())
{
    // Starting a limit replaces the former one, so two can never run out side by side.
    StopWaiting();
    m_timeout = m_controller.GetClock().Start(period, [this, onTimeout] { (this->*onTimeout)(); });
}

// Zero means that no timer runs; the exchange keeps an old number from being stopped twice.
void CConsistencyUploaderProxy::StopWaiting() { m_controller.GetClock().Stop(std::exchange(m_timeout, 0)); }

// An empty answer counts as yes.
bool CConsistencyUploaderProxy::IsTrue(const _bstr_t& item) const
{
    _variant_t answer;
    CheckResult(m_dtm->GetItem(item.GetBSTR(), &answer));
    const _bstr_t text = answer.ToText();
    return text.empty() || CConversions::ToBool(text);
}

void CConsistencyUploaderProxy::Show(const char* textKey, int percent)
{
    // Compares the addresses of the keys, not their letters. Should equal keys have different
    // addresses, the texts are merely set once more.
    if (textKey != m_textKey) {
        m_textKey = textKey;
        m_adviceKey = nullptr;
        ApplyTexts();
    }
    GetPage().SetProgress(percent);
}

QString CConsistencyUploaderProxy::GetText(const char* key) const
{
    return m_controller.GetTextResource().GetText(QString::fromLatin1(key));
}

CConsistencyView& CConsistencyUploaderProxy::GetPage() const
{
    // Throws std::bad_cast if the view with this number is of another class.
    return dynamic_cast<CConsistencyView&>(*m_controller.GetView(CConsistencyView::Id));
}
