#include "OnlineParameterization/Diagnostics/FailureModeView.h"

#include "DTM/Foundation/TimeLimits.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Label.h"

using namespace std::chrono_literals;

namespace {

enum EField { Status = 785, Start = 783, Stop = 784 };

constexpr char Table[] = R"(
page 447 109
group    -   6  48 440  29  "Failure Mode Status"
label  785  68  59 366  14  strong
group    -   6  80 440  29  "Actions"
button 783  68  90 120  14  "Activate" TT_FMOV_BN_START
button 784 257  90 120  14  "Deactivate" TT_FMOV_BN_STOP
)";

}

CFailureModeView::CFailureModeView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, Table)
    , m_caller(context.command, [this](const auto& reply) { OnReply(reply); })
    , m_query(*this)
    , m_watch(*this)
    , m_silence(*this)
{
    GetFields().Get<CButton>(Start).onClick = [this] { Order(DeviceCommand::EnterFailureMode); };
    GetFields().Get<CButton>(Stop).onClick = [this] { Order(DeviceCommand::LeaveFailureMode); };
}

void CFailureModeView::Activate()
{
    CDeviceView::Activate();
    m_ordered.reset();
    m_hasNoAnswer = GetContext().state.m_isFailureModeOld;
    ShowState();
    QueryLater();
    m_watch.CallEach(30s, [this] { Query(); });
}

void CFailureModeView::Deactivate()
{
    CDeviceView::Deactivate();
    m_hasNoAnswer = false; // an order goes out all the same
}

void CFailureModeView::Order(std::uint32_t command)
{
    m_caller.Drop(); // an answer from before the order would pass for its result
    if (!m_caller.Send(command))
        return;
    m_ordered = command == DeviceCommand::EnterFailureMode;
    m_hasNoAnswer = true;
    m_silence.CallOnce(TimeLimit::Order + TimeLimit::Beginning, [this] { OnSilence(); });
    ShowState();
    QueryLater();
}

// The bus may have lost it.
void CFailureModeView::RepeatOrder()
{
    m_caller.Send(*m_ordered ? DeviceCommand::EnterFailureMode : DeviceCommand::LeaveFailureMode);
    QueryLater();
}

void CFailureModeView::Query()
{
    const bool isAsked = IsWaiting() && m_caller.Send(DeviceCommand::AskFailureMode);
    if (isAsked)
        return;
    m_caller.AskFailureMode(); // a test that runs in the device could not be followed any more
    QueryLater();
}

void CFailureModeView::QueryLater()
{
    m_query.CallOnce(1s, [this] { Query(); });
}

void CFailureModeView::OnReply(const CDeviceCommand::SReply& reply)
{
    if (!IsActive())
        return;
    // What has become of an order, the device tells by its state.
    const bool isAnswer = reply.command == DeviceCommand::AskFailureMode;
    const bool isState = isAnswer && reply.IsFinished();
    if (isAnswer)
        m_hasNoAnswer = !isState; // what it said before may be over
    if (isState && !IsUnmet()) {
        m_silence.Stop();
        m_ordered.reset(); // what comes now is somebody else's
    }
    if (IsWaiting() && isAnswer)
        m_query.CallOnce(1s, [this] { RepeatOrder(); });
    else if (!isState)
        QueryLater();
    else
        m_query.Stop();
    ShowState();
}

void CFailureModeView::OnSilence()
{
    m_query.Stop();
    m_caller.Drop(); // the order must not come when nobody expects it any more
    ShowState();
}

const char* CFailureModeView::GetStatus() const
{
    if (IsWaiting())
        return *m_ordered ? "Failure mode is being activated" : "Failure mode is being deactivated";
    if (m_hasNoAnswer)
        return "There is no response from the device";
    if (IsUnmet())
        return "The device has not changed its failure mode.";
    return GetContext().state.m_headerIndicatorShown ? "Failure mode activated." : "Failure mode deactivated.";
}

void CFailureModeView::ShowState()
{
    auto& status = GetFields().Get<CLabel>(Status);
    status.setText(TranslateCaption(GetTexts(), QString::fromLatin1(GetStatus())));
    SetPale(status, IsOld() && !IsWaiting() && !m_hasNoAnswer);
    const bool canOrder = GetController().IsEditAllowed() && !IsWaiting();
    const bool isActive = GetContext().state.m_headerIndicatorShown;
    const auto enable = [this](EField field, bool isEnabled) {
        SetEnabled(GetFields().Get<CButton>(field), isEnabled, GetPage()); // where a second press does nothing
    };
    enable(Start, canOrder && (m_hasNoAnswer || !isActive));
    enable(Stop, canOrder && (m_hasNoAnswer || isActive));
}

void CFailureModeView::ShowAges()
{
    CDeviceView::ShowAges();
    if (GetContext().answers.IsOverdue(ParameterId::CalibrationCommandRequest))
        m_hasNoAnswer = true;
    ShowState(); // what becomes of an order is news
}

void CFailureModeView::OnAgeChanged()
{
    CDeviceView::OnAgeChanged();
    if (IsActive() && !IsOld())
        QueryLater(); // the device answers again
    ShowState();
}

void CFailureModeView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    ShowState();
}

void CFailureModeView::RefreshControls()
{
    CDeviceView::RefreshControls();
    ShowState();
}
