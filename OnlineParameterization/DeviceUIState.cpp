#include "OnlineParameterization/DeviceUIState.h"

namespace {

template <std::size_t Count> QString Find(const char* const (&texts)[Count], std::size_t index)
{
    return index < Count ? QString::fromLatin1(texts[index]) : QString();
}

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
