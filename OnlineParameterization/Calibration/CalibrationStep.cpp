/*
 * Drives one calibration step and turns its state into the buttons, the bar and the result text. A
 * press on Calibrate only calls onStart, where the page picks the command and calls Start; from
 * then on the procedure reports through OnChange, which refreshes the group before it tells the
 * page. The result stays, and IsIdle remains false, until OK resets the procedure.
 */
#include "OnlineParameterization/Calibration/CalibrationStep.h"

#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Tips.h"

#include <QProgressBar>

using enum CDeviceProcedure::EState;

CCalibrationStep::CCalibrationStep(CDeviceView& page, const SSettings& settings)
    : CPagePart(page)
    , m_settings(settings)
    , m_procedure(page, { .commands = settings.commands, .longest = settings.longest })
{
    GetFields().Get<CButton>(CalibrateButton).SetMain(true);
    GetFields().Get<CButton>(CalibrateButton).onClick = [this] {
        if (onStart)
            onStart();
    };
    GetFields().Get<CButton>(CancelButton).onClick = [this] { Cancel(); };
    GetFields().Get<CButton>(OkButton).onClick = [this] { m_procedure.Reset(); };
    m_procedure.onChange = [this] { OnChange(); };
    m_procedure.onProgress = [this](int percent) { GetFields().Get<QProgressBar>(Progress).setValue(percent); };
}

void CCalibrationStep::OnChange()
{
    // The mark is set before Cancel runs, so a time-out stops the device once, even if the abort
    // reports a change and leads back into this method.
    if (m_procedure.GetState() == TimedOut && !std::exchange(m_isLate, true))
        Cancel();
    // A new step must not inherit the mark, or GetText would blame a later abort by the user on
    // the communication.
    if (m_procedure.GetState() == Starting || m_procedure.GetState() == Running)
        m_isLate = false;
    // GetText puts this message before all else, so it has to go for the news of the procedure to
    // be seen.
    m_message.clear();
    Refresh();
    if (onChange)
        onChange();
}

void CCalibrationStep::AllowStart(bool isAllowed)
{
    m_isStartAllowed = isAllowed;
    Refresh();
}

void CCalibrationStep::ShowMessage(const QString& caption)
{
    m_message = caption;
    Refresh();
}

void CCalibrationStep::Refresh()
{
    const bool mayEdit = GetContext().device.IsEditAllowed();
    const auto show = [&](int number, const char* tip, bool isEnabled) {
        auto& button = GetFields().Get<CButton>(number);
        // Enter, pressed twice, would give up what it has begun, or leave the page.
        SetEnabled(button, isEnabled && mayEdit, GetPage());
        SetTip(button,
            GetPage().GetController().GetTextResource().GetText(
                QString::fromLatin1(m_settings.tips) + QString::fromLatin1(tip)));
    };
    show(CalibrateButton, "_BN_CALIBRATE", m_isStartAllowed && !m_procedure.CanAbort());
    show(CancelButton, "_BN_CANCEL", m_procedure.CanAbort());
    // Only a result that stands can be confirmed: neither an idle group nor a running step has
    // one.
    show(OkButton, "_BN_OK", !IsIdle() && !m_procedure.IsRunning());
    GetFields().Get<CLabel>(Result).setText(GetText());
}

QString CCalibrationStep::GetText() const
{
    const auto translate = [this](const QString& caption) {
        return TranslateCaption(GetPage().GetController().GetTextResource(), caption);
    };
    if (!m_message.isEmpty())
        return translate(m_message);
    if (IsIdle())
        return {};
    // Asked before the page's own words, since a page such as the one for pressure would call this
    // an ordinary abort.
    if (m_isLate && m_procedure.GetState() == Aborted)
        return translate(QStringLiteral("Communication timed out"));
    if (const QString text = describe ? describe(m_procedure) : QString(); !text.isEmpty())
        return text;
    const QString name = translate(CDeviceUIState::GetCalibrationText(m_procedure.GetCommand()));
    const auto tell = [&](CDeviceCommand::EStatus status) {
        const QString state = translate(CDeviceUIState::GetCommandStateText(std::size_t(status)));
        const QString reason = translate(CDeviceUIState::GetCommandResultText(m_procedure.GetResult()));
        constexpr std::uint32_t NoError = 1;
        // The reason needs a status numbered after Finished and a result above 1: for such a
        // status, result 1 gives the one-line text, while result 3 adds its reason on a second
        // line.
        const bool hasReason = status > CDeviceCommand::EStatus::Finished && m_procedure.GetResult() > NoError;
        return hasReason ? translate(QStringLiteral("%1 Calibration is %2 \n%3")).arg(name, state, reason)
                         : translate(QStringLiteral("%1 Calibration is %2")).arg(name, state);
    };
    switch (m_procedure.GetState()) {
    case Starting:
        return translate(QStringLiteral("%1 Calibration is Launched...")).arg(name);
    case Running:
        return tell(CDeviceCommand::EStatus::InProgress);
    case Finished:
        return tell(CDeviceCommand::EStatus::Finished);
    case Aborted:
        return tell(CDeviceCommand::EStatus::Aborted);
    case Failed:
        return tell(CDeviceCommand::EStatus::Failed);
    case Refused:
        return translate(QStringLiteral("Calibration was not started: the device has not taken the command."));
    default:
        return m_procedure.GetText();
    }
}
