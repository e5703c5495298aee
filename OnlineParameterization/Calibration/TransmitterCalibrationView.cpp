/*
 * Lets the user tune the transmitter current with UP and DOWN, confirm it with a calibration, and
 * choose what the transmitter tells. Work that takes time runs through m_step, while choosing an
 * end and going online or offline are orders through m_orders. The variable and the direction are
 * plain parameters, written and then read back. Whatever changes ends in Show, which decides from
 * the status, the step and the edit right what can be used.
 */
#include "OnlineParameterization/Calibration/TransmitterCalibrationView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/OptionButton.h"

using namespace std::chrono_literals;
using namespace ParameterId;

namespace {

enum EField { Up = 787, Down = 786 };

constexpr char Table[] = R"(
page 447 276
group     -   6 158 216  32 "Tuning"
button  787  16 170  60  15 "UP" TT_TCAV_BN_UP
button  786  82 170  60  15 "DOWN" TT_TCAV_BN_DOWN
group     -   6 192 216  82 "Set Transmitter Parameters"
option  305  80 206  66  12 "Online" first
option  306 150 206  66  12 "Offline"
label     -  16 227  60   9 "Variable" soft
option  308  80 226  66  12 "Position" first
option  307 150 226  66  12 "Setpoint"
label     -  16 247  60   9 "Direction" soft
option  791  80 246  66  12 "Normal" first
option  796 150 246  66  12 "Reverse"
group     - 224 158 222 116 "Help"
label   311 232 170 206 100 "Calibration Procedure:\n1. Select to calibrate the lower transmitter value\n2. Press the UP or DOWN button to tune the current \n    source compared to the transmitter \n    (if the transmitter is offline).\n3. Press the Calibrate button to confirm the tuning.\n4. Repeat the procedure for upper transmitter value.\n5. Put the transmitter Online if taken Offline for \n    calibration." wrapped
)";

// What the transmitter does, as two options each.
constexpr struct {
    // The fields zero and one are the option buttons for the parameter values 0 and 1. For
    // TransmitterStatus, 0 checks 306 (Offline) and 1 checks 305 (Online).
    std::uint32_t parameter;
    int zero;
    int one;
} Choices[]
    = { { TransmitterParameter, 308, 307 }, { TransmitterDirection, 791, 796 }, { TransmitterStatus, 306, 305 } };

}

CTransmitterCalibrationView::CTransmitterCalibrationView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, { CCurrentEndPoints::Table, CCalibrationStep::Table, Table })
    , m_step(*this,
          { .tips = "TT_TCAV",
              .commands = { DeviceCommand::CalibrateTransmitterUpper, DeviceCommand::CalibrateTransmitterLower,
                  DeviceCommand::RaiseTransmitterUpper, DeviceCommand::ReduceTransmitterUpper,
                  DeviceCommand::RaiseTransmitterLower, DeviceCommand::ReduceTransmitterLower } })
    , m_orders(context.command, [this](const auto& reply) { OnReply(reply); })
    , m_refresh(*this)
{
    m_step.onStart
        = [this] { Start(DeviceCommand::CalibrateTransmitterUpper, DeviceCommand::CalibrateTransmitterLower); };
    m_step.onChange = [this] { Show(); };
    m_end.onChange = [this] { Show(); };
    // Choosing an end is an order of its own: the device is told the end and its current before
    // any tuning.
    m_end.onChoose = [this] {
        Order(m_end.IsUpper() ? DeviceCommand::SelectTransmitterUpper : DeviceCommand::SelectTransmitterLower,
            m_end.GetCurrent());
    };
    GetFields().Get<CButton>(Up).onClick
        = [this] { Start(DeviceCommand::RaiseTransmitterUpper, DeviceCommand::RaiseTransmitterLower); };
    GetFields().Get<CButton>(Down).onClick
        = [this] { Start(DeviceCommand::ReduceTransmitterUpper, DeviceCommand::ReduceTransmitterLower); };
    for (const auto& choice : Choices) {
        for (const int value : { 0, 1 }) {
            GetFields().Get<COptionButton>(value == 0 ? choice.zero : choice.one).onClick = [=, this] {
                // The status is not written like the other two: a command changes it, and the
                // buttons follow once it has been read again.
                if (choice.parameter == TransmitterStatus)
                    return Switch(
                        value == 0 ? DeviceCommand::TakeTransmitterOffline : DeviceCommand::PutTransmitterOnline);
                GetContext().device.Write(choice.parameter, QString::number(value));
                GetContext().device.RequestRead(choice.parameter); // after the write
            };
        }
    }
}

void CTransmitterCalibrationView::Activate()
{
    m_lastFocus = nullptr;
    // With the status unknown, Show keeps the options and the tuning buttons locked until the
    // device has told it.
    m_isSwitching = m_isStatusKnown = false; // it is read after what was ordered before
    CDeviceView::Activate();
    for (const auto& choice : Choices)
        GetContext().device.RequestRead(choice.parameter);
    m_refresh.CallEach(2s, [this] { AskStatus(); });
    Show();
}

void CTransmitterCalibrationView::AskStatus()
{
    // While a switch is open the timer asks for its reply, otherwise it requests the status until
    // that is known. After that the timer has nothing to do until the next switch.
    if (m_isSwitching)
        m_orders.Ask();
    else if (!m_isStatusKnown)
        GetContext().device.RequestRead(TransmitterStatus);
}

void CTransmitterCalibrationView::Start(std::uint32_t upper, std::uint32_t lower)
{
    // Checked here as well, since the Calibrate, UP and DOWN buttons all come this way. The end
    // chosen at this moment picks one of the two commands.
    if (CanStart())
        m_step.Start(m_end.IsUpper() ? upper : lower, m_end.GetCurrent());
}

bool CTransmitterCalibrationView::Order(std::uint32_t command, double argument)
{
    // Takes away the message of an earlier order, so that a failure shown later belongs to this
    // one.
    m_step.ShowMessage({});
    return m_orders.Send(command, argument);
}

// The record that tells the variable and the direction also has the status, and would take the former one back to the
// device.
void CTransmitterCalibrationView::Switch(std::uint32_t command)
{
    // Until the new status has been read, the options and tuning stay locked. If the order cannot
    // be sent, m_isSwitching stays false and the timer goes on to read the status instead.
    m_isStatusKnown = false;
    m_isSwitching = Order(command);
    Show();
}

void CTransmitterCalibrationView::OnReply(const CDeviceCommand::SReply& reply)
{
    if (reply.IsInProgress())
        return;
    // Has to be cleared before the read below, because OnParameter drops any status that comes
    // during a switch.
    if (reply.command == DeviceCommand::PutTransmitterOnline || reply.command == DeviceCommand::TakeTransmitterOffline)
        m_isSwitching = false;
    if (reply.outcome == CDeviceCommand::EOutcome::Lost)
        m_step.ShowMessage(QStringLiteral("There is no response from the device"));
    else if (!reply.IsFinished())
        m_step.ShowMessage(QStringLiteral("The device has not taken the command."));
    // Read after a failure too, so that the buttons show what the device really does and not what
    // was asked of it.
    GetContext().device.RequestRead(TransmitterStatus);
}

void CTransmitterCalibrationView::OnWriteFailed(std::uint32_t parameter)
{
    // Only these two are written from here. Reading the value again sets the options back to what
    // the device holds.
    if (parameter != TransmitterParameter && parameter != TransmitterDirection)
        return;
    m_step.ShowMessage(QStringLiteral("The device has not confirmed this value"));
    GetContext().device.RequestRead(parameter);
}

void CTransmitterCalibrationView::OnParameter(std::uint32_t parameter)
{
    if (parameter == TransmitterStatus && m_isSwitching)
        return; // it is the former one
    // Once known it stays known, whichever parameter comes next, until a switch or a new visit to
    // the page resets it.
    m_isStatusKnown = m_isStatusKnown || parameter == TransmitterStatus;
    for (const auto& choice : Choices) {
        if (choice.parameter != parameter)
            continue;
        // Any value other than 0 counts as 1, so one button of the pair is always checked.
        const bool isZero = GetContext().device.GetValue(parameter).toInt() == 0;
        GetFields().Get<COptionButton>(choice.zero).setChecked(isZero);
        GetFields().Get<COptionButton>(choice.one).setChecked(!isZero);
        Show();
    }
}

// Tuning takes many steps, one after another; only the end of a calibration has to be seen first.
bool CTransmitterCalibrationView::CanStart() const
{
    const CDeviceProcedure& procedure = m_step.GetProcedure();
    // Relies on the numbering of the commands: the four that tune must not lie below
    // RaiseTransmitterUpper, and the two that calibrate must. After a finished
    // RaiseTransmitterLower the next step may start at once, but after a finished
    // CalibrateTransmitterUpper only when m_step is idle again.
    const bool isTuned = procedure.GetState() == CDeviceProcedure::EState::Finished
        && procedure.GetCommand() >= DeviceCommand::RaiseTransmitterUpper;
    return m_end.IsValid() && (m_step.IsIdle() || isTuned);
}

void CTransmitterCalibrationView::Show()
{
    const bool mayEdit = GetController().IsEditAllowed();
    // The button alone is not enough, as it keeps its old state while the status is unknown.
    const bool isOffline = m_isStatusKnown && GetFields().Get<COptionButton>(306).isChecked();
    m_end.Enable(m_step.IsIdle());
    m_step.AllowStart(CanStart());
    // Tuning needs the transmitter offline; the calibration itself, allowed above, does not ask
    // for that.
    for (const int button : { Up, Down })
        Enable(button, mayEdit && isOffline && CanStart());
    for (const auto& choice : Choices) {
        // The options are locked as long as the running procedure could still be aborted.
        for (const int option : { choice.zero, choice.one })
            Enable(option, mayEdit && m_isStatusKnown && !m_step.GetProcedure().CanAbort());
    }
}

// Whoever uses the keys goes on where he was.
void CTransmitterCalibrationView::Enable(int number, bool isEnabled)
{
    QWidget& field = *GetFields().Find(number);
    // Has to be noted before the field is disabled, because a disabled widget loses the focus in
    // Qt.
    if (field.isEnabled() && window()->focusWidget() == &field)
        m_lastFocus = &field;
    SetEnabled(field, isEnabled, *this);
    // The focus goes back only if it still rests on the view itself. If the user has moved to
    // another field meanwhile, it stays there.
    if (isEnabled && m_lastFocus == &field && window()->focusWidget() == this)
        field.setFocus();
}

void CTransmitterCalibrationView::RefreshControls()
{
    CDeviceView::RefreshControls();
    Show();
}
