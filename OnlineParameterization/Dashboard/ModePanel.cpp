/*
 * Lets the user pick one of three modes and keeps that pick apart from the mode the device
 * reports. A click runs through Pick into the shared timed write, which ends in OnWriteEnd, while
 * reports run through OnParameter into OnReported. Both ways meet in m_hasChoice, which decides
 * whether a report may still move the buttons. onChange is called without a check, so it must be
 * set before the first click or report.
 */
#include "OnlineParameterization/Dashboard/ModePanel.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/Dashboard/DashboardFields.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/OptionButton.h"

#include <algorithm>

using namespace ParameterId;

namespace {

// The position in this table is added to ModeOptions and to ModeMarks, so its order must stay that
// of the fields.
constexpr BlockMode::EBlockMode Modes[] = { BlockMode::Manual, BlockMode::LocalOverride, BlockMode::Automatic };

}

CModePanel::CModePanel(CDeviceView& page, CPageMessage& message, CTimelyWrite& order)
    : CPagePart(page)
    , m_message(message)
    , m_order(order)
{
    for (int index = 0; const BlockMode::EBlockMode mode : Modes) {
        auto& option = GetFields().Get<COptionButton>(ModeOptions + index++);
        option.PickBySpaceOnly();
        option.onClick = [this, mode] { Pick(mode); };
    }
}

std::uint32_t CModePanel::GetPicked() const
{
    for (int index = 0; const BlockMode::EBlockMode mode : Modes) {
        if (GetFields().Get<COptionButton>(ModeOptions + index++).isChecked())
            return mode;
    }
    return BlockMode::Automatic;
}

void CModePanel::Check(std::uint32_t mode)
{
    for (int index = 0; const BlockMode::EBlockMode each : Modes)
        GetFields().Get<COptionButton>(ModeOptions + index++).setChecked(each == mode);
}

void CModePanel::Pick(std::uint32_t mode)
{
    // Set before the write, so that a report coming in meanwhile does not move the buttons off the
    // user's pick.
    m_hasChoice = true;
    // Out of service the choice waits for the way back.
    if (GetContext().state.m_inService && GetContext().device.IsEditAllowed()) {
        const QString refusal = m_order.Write(
            { { Func1TargetMode, QString::number(mode) } }, [this](CTimelyWrite::EEnd end) { OnWriteEnd(end); });
        if (refusal.isEmpty()) {
            m_message.Show(CPageMessage::EKind::Note, QStringLiteral("The mode is being written."));
            GetContext().device.RequestRead(Func1ActualMode); // after the write
        } else {
            m_message.Show(CPageMessage::EKind::Failure, QStringLiteral("The mode was not written: %1"), { refusal });
        }
    }
    onChange();
}

void CModePanel::OnWriteEnd(CTimelyWrite::EEnd end)
{
    if (end == CTimelyWrite::EEnd::Written)
        return m_message.Clear(); // the device reports it next
    m_message.Show(CPageMessage::EKind::Failure,
        end == CTimelyWrite::EEnd::Withdrawn ? QStringLiteral("The mode was withdrawn: not sent in time.")
                                             : QStringLiteral("The device has not confirmed the mode."));
    // Puts the buttons back on the last mode shown as current. 0 means there has been none, and
    // then the pick stays.
    if (m_current != 0)
        Check(m_current);
    m_hasChoice = false; // it may have changed all the same, and only its answer was lost
    ShowTexts();
    onChange();
}

void CModePanel::OnActivate()
{
    // With 0 here, the next report gets past the comparison in OnReported even if the mode is the
    // same, and IsKnown stays false until then.
    m_reported = 0; // may have changed meanwhile
    if (!GetContext().answers.IsOld(Func1ActualMode)) // others have read it
        ShowCurrent(GetContext().device.GetValue(Func1ActualMode).toUInt());
}

void CModePanel::OnParameter(std::uint32_t parameter)
{
    if (parameter != Func1TargetMode && parameter != Func1ActualMode)
        return;
    ShowTexts();
    if (parameter == Func1ActualMode)
        OnReported(GetContext().device.GetValue(Func1ActualMode).toUInt());
}

void CModePanel::OnReported(std::uint32_t mode)
{
    if (mode == m_reported)
        return;
    m_reported = mode;
    // The order matters: a mode outside the table ends the condition early and does not use up the
    // one report that may set the buttons. Once m_hasChoice is true, reports move the marks but
    // not the pick.
    if (ShowCurrent(mode) && !std::exchange(m_hasChoice, true))
        Check(mode);
    onChange();
}

bool CModePanel::ShowCurrent(std::uint32_t mode)
{
    // Any other mode leaves m_current and the marks as they were, so the last mode in service is
    // still there to come back to.
    if (std::ranges::find(Modes, mode) == std::end(Modes))
        return false;
    m_current = mode;
    for (int index = 0; const BlockMode::EBlockMode each : Modes)
        GetFields().Find(ModeMarks + index++)->setVisible(each == mode);
    return true;
}

void CModePanel::Refresh()
{
    if (GetPage().IsOld())
        m_reported = 0; // somebody may change it on the device
    ShowTexts();
}

void CModePanel::AllowChoice(bool isAllowed)
{
    for (int index = 0; index < int(std::size(Modes)); ++index)
        SetEnabled(*GetFields().Find(ModeOptions + index), isAllowed, GetPage());
}

void CModePanel::ShowTexts()
{
    for (const auto& [field, parameter] :
        { std::pair(TargetModeText, Func1TargetMode), { ActualModeText, Func1ActualMode } }) {
        const auto& mode = GetContext().device.Describe<CEnumParameterDescriptor>(parameter);
        GetFields().Get<CLabel>(field).setText(mode.GetCaption(mode.GetValue().toUInt()));
    }
}
