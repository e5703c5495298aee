/*
 * Shows setpoint, position and deviation as travel, and lets the user send a new setpoint by
 * dragging the bar or typing in the box. The device data holds percent: ReadTravel turns it into
 * travel for display, and WriteSetpoint turns entries back. Both rest on the full scale in the
 * shared state, which ApplyUnit sets, so nothing is shown or entered while that is 0. A write ends
 * in OnWriteEnd, which starts a timer and reads the value back, and CheckSetpoint compares what
 * comes.
 */
#include "OnlineParameterization/Dashboard/TravelPanel.h"

#include "DTM/Foundation/TimeLimits.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/Dashboard/DashboardFields.h"
#include "UIFramework/Display/Scale.h"
#include "UIFramework/Display/TravelBar.h"
#include "UIFramework/Display/ValueBox.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/OptionButton.h"

#include <cmath>
#include <limits>

using namespace ParameterId;

namespace {

}

CTravelPanel::CTravelPanel(CDeviceView& page, CPageMessage& message, CTimelyWrite& order)
    : CPagePart(page)
    , m_message(message)
    , m_scale(page, { DeviationUnitsIndex, StrokeLengthValue, StrokeLengthUnitIndex })
    , m_order(order)
    , m_check(page)
{
    // Runs AllowEntry again with the caller's last wish, since entry may have been refused just
    // because the scale was not known yet.
    m_scale.onChange = [this] { AllowEntry(m_isEntryAllowed); };
    auto& bar = GetFields().Get<CTravelBar>(SetpointBar);
    auto& box = GetFields().Get<CValueBox>(SetpointBox);
    GetFields().Get<CValueBox>(DeviationBox).SetFontSize(16);
    GetFields().SetSource({ DeviationBox }, DeviationUnitsIndex); // with which it comes
    // Not a number stands for no value on the bars, here and wherever ReadTravel has nothing to
    // give.
    bar.Set({ .value = std::numeric_limits<double>::quiet_NaN(), .isSetpoint = true });
    GetFields().Get<CTravelBar>(PositionBar).SetValue(std::numeric_limits<double>::quiet_NaN());
    bar.onDrag = [&box](double travel) { box.SetValue(travel); };
    bar.onRelease = [this](double travel) { WriteSetpoint(travel); };
    box.onEnter = [this](double travel) {
        auto& option = GetFields().Get<COptionButton>(ModeOptions);
        const CProgramFocus scope(option);
        option.setFocus();
        WriteSetpoint(travel);
    };
}

void CTravelPanel::OnActivate()
{
    // While the full scale is still 0 the unit is not applied here. The arrival of
    // DeviationUnitsIndex applies it without this condition.
    if (GetContext().state.m_travelFullScale > 0)
        ApplyUnit();
    // Others may have read them while the page was away.
    ShowSetpoint();
    ShowPosition();
    ShowDeviation();
}

void CTravelPanel::OnParameter(std::uint32_t parameter)
{
    switch (parameter) {
    case StrokeLengthValue:
    case StrokeLengthUnitIndex:
        if (GetContext().state.m_travelFullScale > 0)
            ApplyUnit();
        break;
    case DeviationUnitsIndex: // comes with the deviation
        ApplyUnit();
        ShowDeviation();
        break;
    case Func1ReadbackValue:
    case Trans1FeedbackValue:
        ShowPosition();
        break;
    case Func1OutValue:
        CheckSetpoint();
        [[fallthrough]];
    case Func1SetpointValue:
        ShowSetpoint();
        break;
    default:
        break;
    }
}

void CTravelPanel::SetAutomatic(bool isAutomatic)
{
    if (std::exchange(m_isAutomatic, isAutomatic) != isAutomatic)
        ShowSetpoint();
}

void CTravelPanel::AllowEntry(bool isAllowed)
{
    // Kept apart from m_isEntryOpen: this is what the caller wants, the other is what the unit
    // permits as well. ApplyUnit and m_scale come back to it later.
    m_isEntryAllowed = isAllowed;
    OpenEntry(isAllowed && m_scale.IsKnown() && GetContext().state.m_travelFullScale > 0);
}

void CTravelPanel::OpenEntry(bool isOpen)
{
    // Callers may repeat the same wish at will. Without this, each repeat would run ShowSetpoint
    // and overwrite what is being typed.
    if (std::exchange(m_isEntryOpen, isOpen) == isOpen)
        return;
    GetFields().Get<CTravelBar>(SetpointBar).AllowEntry(isOpen);
    auto& box = GetFields().Get<CValueBox>(SetpointBox);
    if (!isOpen && box.isAncestorOf(box.window()->focusWidget()))
        GetPage().setFocus(); // the next key would change something else
    box.AllowEntry(isOpen);
    ShowSetpoint(); // in place of what was dragged halfway
}

// Units

void CTravelPanel::ApplyUnit()
{
    CDeviceUIState& state = GetContext().state;
    const double fullScale = state.GetFullTravel();
    // The unit comes again with every deviation, and going on each time would close the entry
    // under the user's hands.
    const bool isSame = state.m_travelFullScale == fullScale && m_unit == state.m_travelUnit;
    state.m_travelFullScale = fullScale;
    if (isSame)
        return;
    OpenEntry(false); // what is being entered was meant in the unit before
    m_unit = state.m_travelUnit;
    // A full scale of 50 gives one decimal, and one of 15 gives two.
    m_decimals = fullScale >= 20 ? 1 : 2;
    const bool isAngle = state.m_travelUnitCode == CDeviceUIState::Degree;
    for (const int field : { SetpointBar, PositionBar }) {
        auto& bar = GetFields().Get<CTravelBar>(field);
        STravel travel = bar.Get();
        // Leaves a tenth of room at either end: a stroke of 50 runs from -5 to 55. Angles have a
        // fixed range, whatever their full scale.
        travel.minimum = isAngle ? -10 : -fullScale / 10;
        travel.maximum = isAngle ? 100 : fullScale * 1.1;
        bar.Set(travel);
    }
    for (const int field : { SetpointBox, PositionBox, DeviationBox }) {
        auto& box = GetFields().Get<CValueBox>(field);
        box.SetUnit(m_unit);
        box.SetDecimals(m_decimals);
    }
    const STravel& travel = GetFields().Get<CTravelBar>(SetpointBar).Get();
    GetFields().Get<CValueBox>(SetpointBox).SetRange(travel.minimum, travel.maximum);
    ShowSetpoint();
    ShowPosition();
    ShowDeviation();
    // Opens the entry again if it is still wanted, now that range, unit and decimals belong
    // together.
    AllowEntry(m_isEntryAllowed);
}

std::optional<double> CTravelPanel::ReadTravel(std::uint32_t parameter) const
{
    const double fullScale = GetContext().state.m_travelFullScale;
    const auto percent = ReadNumber(GetContext().device, parameter);
    // With a full scale of 80, 25 percent becomes 20. Without a full scale the result is empty
    // rather than 0, which would look like a real travel.
    return percent && fullScale > 0 ? std::optional(*percent / 100 * fullScale) : std::nullopt;
}

QString CTravelPanel::Format(double travel) const { return FormatFixed(travel, m_decimals) + u' ' + m_unit; }

// Values

void CTravelPanel::ShowSetpoint()
{
    auto& bar = GetFields().Get<CTravelBar>(SetpointBar);
    // A value from the device must not move the bar while the user drags it. The box is left alone
    // too, as it follows the drag.
    if (bar.IsDragged())
        return;
    // In automatic the setpoint comes from another parameter than the one WriteSetpoint writes, so
    // SetAutomatic has to show it anew.
    const std::uint32_t source = m_isAutomatic ? Func1SetpointValue : Func1OutValue;
    GetFields().SetSource({ SetpointBar, SetpointBox }, source);
    const auto travel = ReadTravel(source);
    bar.SetValue(travel.value_or(std::numeric_limits<double>::quiet_NaN()));
    GetFields().Get<CValueBox>(SetpointBox).SetValue(travel);
}

void CTravelPanel::ShowPosition()
{
    const std::uint32_t source = GetContext().state.m_inService ? Func1ReadbackValue : Trans1FeedbackValue;
    GetFields().SetSource({ PositionBar, PositionBox }, source);
    const auto travel = ReadTravel(source);
    GetFields().Get<CTravelBar>(PositionBar).SetValue(travel.value_or(std::numeric_limits<double>::quiet_NaN()));
    GetFields().Get<CValueBox>(PositionBox).SetValue(travel);
}

void CTravelPanel::ShowDeviation() { GetFields().Get<CValueBox>(DeviationBox).SetValue(ReadTravel(DeviationValue)); }

// Entry

void CTravelPanel::WriteSetpoint(double travel)
{
    // An open entry also means that the full scale is above 0, on which the division below relies.
    // If entry has closed meanwhile, the device's value replaces what was entered.
    if (!m_isEntryOpen || !GetContext().device.IsEditAllowed())
        return ShowSetpoint();
    constexpr auto Good = "32";
    // With a full scale of 60, a travel of 20 is sent as 33.3333333. The text for the messages is
    // made now, in the unit of the entry, because the unit may have changed by the time the write
    // ends.
    const double percent = travel / GetContext().state.m_travelFullScale * 100;
    const QString setpoint = Format(travel);
    const QString refusal = m_order.Write(
        { { Func1OutValue, QString::number(percent, 'g', 9) }, { Func1OutStatusQuality, QString::fromLatin1(Good) } },
        [this, percent, setpoint](CTimelyWrite::EEnd end) { OnWriteEnd(end, percent, setpoint); });
    if (!refusal.isEmpty()) {
        m_message.Show(CPageMessage::EKind::Failure, QStringLiteral("The setpoint was not written: %1"), { refusal });
        return ShowSetpoint();
    }
    m_message.Show(CPageMessage::EKind::Note, QStringLiteral("The setpoint %1 is being written."), { setpoint });
    // Bar and box both take the new value, whichever of them it was entered in, without waiting
    // for the device.
    GetFields().Get<CTravelBar>(SetpointBar).SetValue(travel);
    GetFields().Get<CValueBox>(SetpointBox).SetValue(travel);
}

// Another value may be older than the write, or of somebody else who leads the valve by now.
void CTravelPanel::CheckSetpoint()
{
    constexpr double Rounding = 0.01;
    const auto percent = ReadNumber(GetContext().device, Func1OutValue);
    // The device may round: 33.33 read back for 33.3333333 counts as taken, 33.35 does not. Once
    // the timer has stopped, a matching value brings no message.
    if (m_check.IsRunning() && percent && std::abs(*percent - m_writtenPercent) <= Rounding)
        m_message.Show(CPageMessage::EKind::Success, QStringLiteral("The device has taken the setpoint %1."),
            { m_writtenSetpoint });
}

void CTravelPanel::OnWriteEnd(CTimelyWrite::EEnd end, double percent, const QString& setpoint)
{
    using enum CPageMessage::EKind;
    if (end == CTimelyWrite::EEnd::Written) {
        // Value and text are kept before the read is requested, because CheckSetpoint needs them
        // when the answer comes.
        m_writtenPercent = percent;
        m_writtenSetpoint = setpoint;
        m_check.CallOnce(TimeLimit::Silence,
            [this] { m_message.Show(Failure, QStringLiteral("The device has not confirmed the setpoint.")); });
        GetContext().device.RequestRead(Func1OutValue);
        return;
    }
    if (end == CTimelyWrite::EEnd::Withdrawn)
        m_message.Show(Failure, QStringLiteral("The setpoint %1 was withdrawn: not sent in time."), { setpoint });
    else
        m_message.Show(Failure, QStringLiteral("The device has not confirmed the setpoint."));
    // Takes back the value that WriteSetpoint put on bar and box ahead of the device.
    ShowSetpoint();
    GetContext().device.RequestRead(Func1OutValue); // it may have taken it all the same, and only its answer was lost
}
