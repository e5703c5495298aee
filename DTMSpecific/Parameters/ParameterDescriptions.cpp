#include "DTMSpecific/Parameters/ParameterDescriptions.h"

#include "DTM/Foundation/Text/Conversions.h"

#include <algorithm>

namespace {

_bstr_t MakeFormat(const SParameterRow& row)
{
    if (row.details.format != nullptr)
        return row.details.format;
    return row.type == EFloat ? u"" : row.type <= EUInt32 ? u"%u" : u"%d";
}

CSharedUntilChanged<CNumericOptions> MakeOptions(const SParameterRow& row)
{
    CNumericOptions options;
    const SValueLimits limits = GetValueLimits(row.type);
    options.displayFormat = MakeFormat(row);
    options.ranges = { { row.details.minimum.value_or(limits.minimum), row.details.maximum.value_or(limits.maximum) } };
    options.defaultValue = row.details.initial.value_or(0);
    return CSharedUntilChanged(options);
}

SParameterTexts MakeTexts(const SParameterDetails& details, const _bstr_t& name)
{
    SParameterTexts texts { name, name + u"_Label", name + u"_Help", {} };
    if (details.label != nullptr) {
        texts.label = details.label;
        texts.help = texts.label + u"_help";
    }
    if (details.help != nullptr)
        texts.help = details.help;
    if (details.unit != nullptr)
        texts.unit = details.unit;
    return texts;
}

SParameterDescription Describe(const SParameterRow& row, std::uint32_t id, const _bstr_t& name)
{
    SParameterDescription description { id, row.type, &row.details, CSharedUntilChanged(MakeTexts(row.details, name)),
        {}, {} };
    if (IsNumberType(row.type))
        description.options = MakeOptions(row);
    else if (row.details.values.size() != 0)
        description.values = MakePossibleValues(row.details.values, name);
    return description;
}

void Describe(const SParameterRow& row, std::vector<SParameterDescription>& descriptions)
{
    if (row.details.count == 0)
        descriptions.push_back(Describe(row, row.id, row.name));
    for (std::uint32_t i = 0; i < row.details.count; ++i)
        descriptions.push_back(Describe(row, row.id + i, row.name + CConversions::ToString(i)));
}

std::vector<SParameterDescription> DescribeAll()
{
    std::vector<SParameterDescription> descriptions;
    for (const std::span<const SParameterRow> table :
        { ParameterTables::GetPhysicalBlock(), ParameterTables::GetPositionerBlock(),
            ParameterTables::GetCharacteristic(), ParameterTables::GetAlarms(), ParameterTables::GetDiagnosticTests(),
            ParameterTables::GetValveData(), ParameterTables::GetTemperatureTransducer(),
            ParameterTables::GetCurrentTransducer(), ParameterTables::GetAnalogOutput(),
            ParameterTables::GetTemperatureInput(), ParameterTables::GetCurrentInput() }) {
        for (const SParameterRow& row : table)
            Describe(row, descriptions);
    }
    std::ranges::sort(descriptions, {}, &SParameterDescription::id);
    return descriptions;
}

}

const std::vector<SParameterDescription>& GetParameterDescriptions()
{
    static const std::vector<SParameterDescription> descriptions = DescribeAll();
    return descriptions;
}

CSharedUntilChanged<CPossibleEnumValues> MakePossibleValues(PossibleValues values, const _bstr_t& parameterName)
{
    CPossibleEnumValues list;
    for (const SPossibleValue& value : values) {
        const _bstr_t label = value.label != nullptr
            ? _bstr_t(value.label)
            : parameterName + u"_" + CConversions::ToString(value.value) + u"_EnumDescr";
        list.push_back({ value.value, label, value.help });
    }
    return CSharedUntilChanged(list);
}
