#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"

#include <initializer_list>
#include <optional>
#include <span>

// A value that an enumeration offers, or a bit of a bit enumeration. The texts are language keys; without a label it is
// "<name of the parameter>_<value>_EnumDescr".
struct SPossibleValue {
    constexpr SPossibleValue(std::uint32_t aValue, const OLECHAR* aLabel = nullptr, const OLECHAR* aHelp = u"")
        : value(aValue)
        , label(aLabel)
        , help(aHelp)
    {
    }

    std::uint32_t value;
    const OLECHAR* label;
    const OLECHAR* help;
};

using PossibleValues = std::initializer_list<SPossibleValue>;

// Whether a value also travels in the cyclic data, and which way.
enum ESignal : std::int32_t { NoSignal = 0, InputSignal = 1, OutputSignal = 2 };

// What a parameter has besides the usual.
struct SParameterDetails {
    std::uint32_t length = 0; // of a text, in bytes
    std::uint32_t count = 0; // of a series: so many parameters, whose names end in 0, 1, 2...
    EParameterHandling access = HandlingReadWrite;
    bool isHidden = false;
    bool isDynamic = false; // changes by itself, so that views refresh it
    ESignal signal = NoSignal;
    std::optional<double> minimum = {}; // none: what the type can hold
    std::optional<double> maximum = {};
    std::optional<double> initial = {}; // none: 0, or the first of the values
    bool hasDefaultText = false; // the text of "<name>_Default"
    PossibleValues values = {};
    const OLECHAR* format = nullptr; // none: that of the type
    const OLECHAR* unit = nullptr;
    const OLECHAR* label = nullptr; // none: "<name>_Label"
    const OLECHAR* help = nullptr; // none: "<label>_help", or "<name>_Help" when there is no label either
};

struct SParameterRow {
    std::uint32_t id;
    const OLECHAR* name;
    EValueType type;
    SParameterDetails details = {};
};

// The parameters of the device, one table for each part of it, each by number.
namespace ParameterTables {

std::span<const SParameterRow> GetPhysicalBlock();
std::span<const SParameterRow> GetPositionerBlock();
std::span<const SParameterRow> GetCharacteristic();
std::span<const SParameterRow> GetAlarms();
std::span<const SParameterRow> GetDiagnosticTests();
std::span<const SParameterRow> GetValveData();
std::span<const SParameterRow> GetTemperatureTransducer();
std::span<const SParameterRow> GetCurrentTransducer();
std::span<const SParameterRow> GetAnalogOutput();
std::span<const SParameterRow> GetTemperatureInput();
std::span<const SParameterRow> GetCurrentInput();

}
