/*
 * Shows supply pressure, both actuator pressures and their difference on four dials, or a notice
 * in their place when no sensors are fitted. Show rebuilds everything from the device data and the
 * shared state, so it can run at any time and needs no earlier call. Values are read first, in the
 * unit of the device, and MakeDial then picks a scale to suit that unit.
 */
#include "OnlineParameterization/Dashboard/PressurePanel.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/Dashboard/DashboardFields.h"
#include "UIFramework/Display/Dial.h"
#include "UIFramework/Display/Scale.h"

#include <cmath>

using namespace ParameterId;

namespace {

enum EPressureUnit { Psi = 0, Kilopascal = 1 };
constexpr int DialCount = 4;

SDial MakeDial(const CDeviceUIState& state, std::optional<double> value, bool isDifference)
{
    const bool isWhole = state.m_pressureUnitCode == Kilopascal;
    // The scale is ten times this: 0 to 1000 for kilopascal, 0 to 150 for psi, 0 to 10 for any
    // other unit. In kilopascal the boundaries are 100, 200, 700 and 800, and the difference runs
    // from -1000 to 1000.
    const double bar = isWhole ? 100 : state.m_pressureUnitCode == Psi ? 15 : 1; // about
    return { .minimum = isDifference ? -10 * bar : 0,
        .maximum = 10 * bar,
        .boundaries = isDifference ? std::array { -8 * bar, -7 * bar, 7 * bar, 8 * bar }
                                   : std::array { bar, 2 * bar, 7 * bar, 8 * bar },
        .value = value,
        .valueText = value ? FormatFixed(*value, isWhole ? 0 : 2) : QString(),
        .unit = state.m_pressureUnitText };
}

}

CPressurePanel::CPressurePanel(CDeviceView& page)
    : CPagePart(page)
{
    for (int index = 0; index < DialCount; ++index)
        GetFields().SetSource({ PressureDials + index }, SupplyPressureValue); // all come with it
}

void CPressurePanel::OnParameter(std::uint32_t parameter)
{
    // The unit is the last one of the record that has the pressures.
    if (parameter == PositionerPressureUnitsIndex || parameter == PressureBoard || parameter == ActuatorFunction)
        Show();
}

void CPressurePanel::Show()
{
    const CDeviceUIState& state = GetContext().state;
    for (int index = 0; index < DialCount; ++index) {
        GetFields().Find(PressureLabels + index)->setVisible(state.m_pressureSensorsFitted);
        GetFields().Find(PressureDials + index)->setVisible(state.m_pressureSensorsFitted);
    }
    GetFields().Find(NoPressures)->setVisible(!state.m_pressureSensorsFitted);
    if (!state.m_pressureSensorsFitted)
        return;

    const auto read = [&](std::uint32_t parameter) {
        const auto value = ReadNumber(GetContext().device, parameter);
        // Cut here and not just in the text, so that the difference fits the two dials beside it:
        // 612.2 and 300.9 show as 612 and 300, and the difference as 312, not 311.
        return value && state.m_pressureUnitCode == Kilopascal ? std::optional(std::trunc(*value)) : value;
    };
    const auto show = [&](int index, std::optional<double> value, bool isDifference = false) {
        GetFields().Get<CDial>(PressureDials + index).Set(MakeDial(state, value, isDifference));
    };
    const auto first = read(CplusPressureValue);
    // Without a second pressure there is no difference either, so with spring return the last two
    // dials are set without a value.
    const auto second = state.m_springReturn ? std::nullopt : read(CminusPressureValue);
    show(0, read(SupplyPressureValue));
    show(1, first);
    show(2, second);
    show(3, first && second ? std::optional(*first - *second) : std::nullopt, true);
}
