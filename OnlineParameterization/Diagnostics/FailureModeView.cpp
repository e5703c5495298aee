#include "OnlineParameterization/Diagnostics/FailureModeView.h"

#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Label.h"

using namespace std::chrono_literals;

namespace {

enum EField { Status = 785, Start = 783, Stop = 784 };
enum ECommand : std::uint32_t { StartCommand = 33, StopCommand = 34 };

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
    GetFields().Get<CButton>(Start).onClick = [this] { Order(StartCommand); };
    GetFields().Get<CButton>(Stop).onClick = [this] { Order(StopCommand); };
}

void CFailureModeView::Activate()
{
    CDeviceView::Activate();
    m_isWaiting = m_hasNoAnswer = false;
    ShowKnownState();
    m_query.CallEach(1s, [this] { Query(); });
    m_watch.CallEach(30s, [this] { Query(); });
}

void CFailureModeView::Deactivate()
{
    CDeviceView::Deactivate();
    m_caller.Drop();
}

void CFailureModeView::Order(std::uint32_t command)
{
    m_caller.Drop(); // an answer from before the order would pass for its result
    if (!m_caller.Send(command))
        return;
    m_isWaiting = true;
    m_hasNoAnswer = false;
    Show(command == StartCommand ? "Failure mode is being activated" : "Failure mode is being deactivated");
    m_query.CallEach(1s, [this] { Query(); });
    m_silence.CallOnce(20s, [this] { OnSilence(); });
}

void CFailureModeView::Query() { m_caller.Send(CDeviceCommand::AskFailureModeCommand); }

void CFailureModeView::OnReply(const CDeviceCommand::SReply& reply)
{
    if (reply.command != CDeviceCommand::AskFailureModeCommand || !reply.IsFinished())
        return; // what has become of an order, the device tells by its state
    m_query.Stop();
    m_silence.Stop();
    m_isWaiting = m_hasNoAnswer = false;
    ShowKnownState();
}

void CFailureModeView::OnSilence()
{
    m_query.Stop();
    m_isWaiting = false;
    m_hasNoAnswer = true;
    Show("There is no response from the device");
}

void CFailureModeView::ShowKnownState()
{
    Show(GetContext().state.m_headerIndicatorShown ? "Failure mode activated." : "Failure mode deactivated.");
}

void CFailureModeView::Show(const char* status)
{
    m_status = status;
    GetFields().Get<CLabel>(Status).setText(TranslateCaption(GetTexts(), QString::fromLatin1(status)));
    EnableButtons();
}

void CFailureModeView::EnableButtons()
{
    const bool canOrder = GetController().IsEditAllowed() && !m_isWaiting;
    const bool isActive = GetContext().state.m_headerIndicatorShown;
    GetFields().Get<CButton>(Start).setEnabled(canOrder && (m_hasNoAnswer || !isActive));
    GetFields().Get<CButton>(Stop).setEnabled(canOrder && (m_hasNoAnswer || isActive));
}

void CFailureModeView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    Show(m_status);
}

void CFailureModeView::RefreshControls()
{
    CDeviceView::RefreshControls();
    EnableButtons();
}
