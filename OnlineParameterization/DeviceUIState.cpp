/*
 * Turns numbers that the device reports into what the pages show: the full travel in the unit of
 * the travel, and the names of calibration steps, command results and command states. The name
 * functions share one lookup that checks the index, while the travel is worked out from the
 * members of the state.
 */
#include "OnlineParameterization/DeviceUIState.h"

namespace {

template <std::size_t Count> QString Find(const char* const (&texts)[Count], std::size_t index)
{
    return index < Count ? QString::fromLatin1(texts[index]) : QString();
}

}

double CDeviceUIState::GetFullTravel() const
{
    static constexpr double travelUnits[] = { 0, 1, 25.4, 10 }; // in millimetres
    static constexpr double strokeUnits[] = { 10, 1, 25.4 };
    if (m_travelUnitCode == Percent)
        return 100;
    if (m_travelUnitCode == Degree)
        return 90;
    // A negative code becomes a huge index here and fails the range check below; index 0 of
    // travelUnits, a zero divisor, has already returned as Percent.
    const auto travelUnit = std::size_t(m_travelUnitCode);
    const auto strokeUnit = std::size_t(m_travelSpanUnitCode);
    if (travelUnit >= std::size(travelUnits) || strokeUnit >= std::size(strokeUnits))
        return 0;
    // Goes through millimetres: a span of 2 with stroke unit 2 (25.4) is 50.8 mm, and in travel
    // unit 3 (10) that gives 5.08.
    return m_travelSpan * strokeUnits[strokeUnit] / travelUnits[travelUnit];
}

QString CDeviceUIState::GetCalibrationText(std::size_t step)
{
    static constexpr const char* texts[]
        = { "In Valid Selection", "Supply Pressure High", "Supply Pressure Low", "C+ Pressure High", "C+ Pressure Low",
              "C- Pressure High", "C- Pressure Low", "Signal Current High", "Signal Current Low", "Auto Stroke",
              "Auto Travel", "Auto Leak", "Auto Tune", "Transmitter Online", "Transmitter High", "Transmitter Low",
              "Transmitter High UP", "Transmitter High DOWN", "Transmitter Low UP", "Transmitter Low DOWN" };
    return Find(texts, step);
}

QString CDeviceUIState::GetCommandResultText(std::size_t result)
{
    static constexpr const char* texts[] = { "", "NO_ERROR", "INVALID_SELECTION", "PARAM_TOO_LARGE", "PARAM_TOO_SMALL",
        "WRITE_PROTECTION", "SPAN_TOO_SMALL", "DEVICE_IS_BUSY", "USER_ACTION" };
    return Find(texts, result);
}

QString CDeviceUIState::GetCommandStateText(std::size_t state)
{
    static constexpr const char* texts[] = { "CLEAR", "IN PROGRESS", "FINISHED", "ABORTED", "FAILED" };
    return Find(texts, state);
}

QString CDeviceUIState::GetPrivateDialogsMessage()
{
    return QStringLiteral("This action needs private dialogs enabled.\n"
                          "Please contact frame application administrator to enable this property");
}
