#include "DeviceModel/Parameters/Types/EnumParameter.h"

std::size_t CEnumParameter::GetCurrentValueIndex() const
{
    const CPossibleEnumValue* found = FindPossibleValue(GetStoredValue());
    return found != nullptr ? static_cast<std::size_t>(found - GetPossibleValues().data()) : 0;
}

void CEnumParameter::ApplyDefault()
{
    if (GetDefaultValue())
        StoreValue(*GetDefaultValue());
    else if (!GetPossibleValues().empty())
        StoreValue(GetPossibleValues().front().value);
}

bool CEnumParameter::IsAccepted(std::uint32_t value) const { return GetValueLabel(value) != u"UNKNOWN_VALUE"; }
