/*
 * Works out what the three axes of a data log show for the present settings of the device, and how
 * points already drawn move when those settings change. GetDataLogScales builds travel from the
 * shared state, and temperature and pressure also from the limits of the parameters. Conversions
 * are reduced to a factor and an offset, found through the names that belong to the unit numbers;
 * the captions play no part in them, as they may be translated.
 */
#include "OnlineParameterization/Diagnostics/DataLogScales.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/UIServices.h"
#include "OnlineParameterization/DeviceAccess.h"
#include "OnlineParameterization/DeviceUIState.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"

#include <algorithm>
#include <cmath>
#include <span>

using namespace ParameterId;

namespace {

constexpr std::int32_t Kilopascal = 1;

constexpr const char* TravelUnits[] = { "%", "mm", "in", "cm", "degree" };
constexpr const char* TemperatureUnits[] = { "°C", "°F", "K" };
constexpr const char* PressureUnits[] = { "psi", "kPa", "bar" };
// By EDataLogAxis, so the order has to follow that enum.
constexpr std::span<const char* const> Units[] = { TravelUnits, TemperatureUnits, PressureUnits };

// Empty, and thus never converted, for a number that no unit has.
QString GetName(std::span<const char* const> units, std::int32_t unit)
{
    return std::size_t(unit) < units.size() ? QString::fromUtf8(units[std::size_t(unit)]) : QString();
}

SDataLogConversion Convert(const QString& from, const QString& to)
{
    // Two probes are enough for a linear conversion: °C to °F gives 32 for 0 and 33.8 for 1, hence
    // offset 32 and factor 1.8.
    const double offset = CY6FFUIServices::ConvertUnitValue(from, to, 0);
    return { CY6FFUIServices::ConvertUnitValue(from, to, 1) - offset, offset };
}

bool IsLength(std::int32_t unit) { return unit > CDeviceUIState::Percent && unit < CDeviceUIState::Degree; }

SDataLogScale GetTravelScale(const CDeviceUIState& state)
{
    SDataLogScale scale { .unit = state.m_travelUnitCode, .caption = state.m_travelUnit, .minimum = -10, .span = 120 };
    scale.travel = std::max(state.GetFullTravel(), 0.0);
    if (scale.unit == CDeviceUIState::Degree) {
        scale.span = 110;
    } else if (scale.travel > 0) {
        // Leaves a tenth of the travel free at both ends: 50 mm gives -5 to 55.
        scale.minimum = -scale.travel / 10;
        scale.span = scale.travel * 1.2;
    }
    return scale;
}

// The DTM gives the lower limit in Fahrenheit and the upper one in Kelvin. The axis ends at full tens.
SDataLogScale GetTemperatureScale(const CDeviceAccess& device, const CDeviceUIState& state)
{
    const auto& temperature = device.Describe<CNumericParameterDescriptor>(TemperatureValue);
    const QString unit = GetName(TemperatureUnits, state.m_temperatureUnitCode);
    const auto convert = [&](const char* from, const QString& limit) {
        return std::trunc(CY6FFUIServices::ConvertUnitValue(QString::fromUtf8(from), unit, limit.toDouble()));
    };
    const double minimum = 10 * std::trunc(convert("°F", temperature.GetMin()) / 10);
    // An upper limit of 84 °C ends the axis at 90.
    const double maximum = 10 * std::ceil(convert("K", temperature.GetMax()) / 10);
    return { state.m_temperatureUnitCode, state.m_temperatureUnitText, minimum, maximum - minimum };
}

// Without sensors only the friction is left, in its own unit.
SDataLogScale GetPressureScale(const CDeviceAccess& device, const CDeviceUIState& state)
{
    SDataLogScale scale { .unit = Kilopascal, .caption = GetName(PressureUnits, Kilopascal) };
    if (state.m_pressureSensorsFitted) {
        scale.unit = state.m_pressureUnitCode;
        scale.caption = state.m_pressureUnitText;
    }
    const auto& pressure = device.Describe<CNumericParameterDescriptor>(SupplyPressureValue);
    const SDataLogConversion convert = ConvertFriction(scale);
    // The limits are converted from kPa like the friction and cut to whole numbers; 0 to 1000
    // stays as it is.
    const int lower = int(convert(pressure.GetMin().toDouble()));
    const int upper = int(convert(pressure.GetMax().toDouble()));
    const int rest = lower % 10;
    scale.minimum = lower - rest;
    scale.span = rest == 0 && upper % 10 == 0 ? upper - lower : upper - lower + 10 - 2 * rest;
    return scale;
}

}

DataLogScales GetDataLogScales(const CDeviceAccess& device, const CDeviceUIState& state)
{
    return { GetTravelScale(state), GetTemperatureScale(device, state), GetPressureScale(device, state) };
}

SDataLogConversion ConvertDataLog(EDataLogAxis axis, const SDataLogScale& from, const SDataLogScale& to)
{
    // Percent and degree have no fixed length, so such points go by their share of the full
    // travel: from percent to a travel of 50 mm the factor is 0.5, and 80 becomes 40. Between two
    // lengths just the unit counts, so that a new stroke length does not distort what was
    // recorded.
    const bool isRelative = axis == EDataLogAxis::Travel && !(IsLength(from.unit) && IsLength(to.unit));
    if (isRelative)
        return { from.travel > 0 && to.travel > 0 ? to.travel / from.travel : 1 };
    const auto& units = Units[std::size_t(axis)];
    return Convert(GetName(units, from.unit), GetName(units, to.unit));
}

SDataLogConversion ConvertFriction(const SDataLogScale& pressure)
{
    return Convert(GetName(PressureUnits, Kilopascal), GetName(PressureUnits, pressure.unit));
}
