#pragma once

#include "DTMSpecific/Parameters/Tables/ParameterTables.h"
#include "DeviceModel/Parameters/Types/ListedValueParameter.h"
#include "DeviceModel/Parameters/Types/NumericParameter.h"

#include <vector>

// A parameter with all that it shares with the same one of other stores and devices.
struct SParameterDescription {
    std::uint32_t id;
    EValueType type;
    const SParameterDetails* details;
    CSharedUntilChanged<SParameterTexts> texts;
    CSharedUntilChanged<CNumericOptions> options; // of numbers
    CSharedUntilChanged<CPossibleEnumValues> values; // of enumerations and bit enumerations
};

// The process has them once, by number: in this order the values lie in each store.
const std::vector<SParameterDescription>& GetParameterDescriptions();

CSharedUntilChanged<CPossibleEnumValues> MakePossibleValues(PossibleValues values, const _bstr_t& parameterName = {});
