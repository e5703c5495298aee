/*
 * Leads the calibration of the setpoint current input. The end point chosen in m_end sets both the
 * command and the current given to m_step. Changes in either come back to Show, which locks the
 * choice while a step is under way.
 */
#include "OnlineParameterization/Calibration/SignalCalibrationView.h"

CSignalCalibrationView::CSignalCalibrationView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, { CCurrentEndPoints::Table, CCalibrationStep::Table })
    , m_step(*this,
          { .tips = "TT_SCAV",
              .commands = { DeviceCommand::CalibrateSetpointUpper, DeviceCommand::CalibrateSetpointLower } })
{
    m_step.onStart = [this] { Start(); };
    m_step.onChange = [this] {
        // The old value is tested before the &&, the new one after it, so this holds only when a
        // step goes from busy to idle.
        if (!std::exchange(m_wasIdle, m_step.IsIdle()) && m_wasIdle)
            m_end.Reset(); // for the next one
        Show();
    };
    m_end.onChange = [this] { Show(); };
}

void CSignalCalibrationView::Activate()
{
    CDeviceView::Activate();
    Show();
}

void CSignalCalibrationView::Start()
{
    if (m_end.IsValid())
        m_step.Start(m_end.IsUpper() ? DeviceCommand::CalibrateSetpointUpper : DeviceCommand::CalibrateSetpointLower,
            m_end.GetCurrent());
}

void CSignalCalibrationView::Show()
{
    m_end.Enable(m_step.IsIdle());
    m_step.AllowStart(m_step.IsIdle() && m_end.IsValid());
}

void CSignalCalibrationView::RefreshControls()
{
    CDeviceView::RefreshControls();
    Show();
}
