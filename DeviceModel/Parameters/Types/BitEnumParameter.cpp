#include "DeviceModel/Parameters/Types/BitEnumParameter.h"

#include <algorithm>
#include <stdexcept>

std::uint32_t CBitEnumParameter::GetValueAt(std::size_t position) const
{
    std::uint32_t mask = 0;
    if (!GetPossibleValueAt(position, mask))
        throw std::runtime_error("Invalid index");
    return mask;
}

std::int32_t CBitEnumParameter::GetValueState(std::uint32_t mask) const
{
    const CPossibleEnumValue* found = FindPossibleValue(mask);
    return found != nullptr ? found->state : BitError;
}

void CBitEnumParameter::SetValueState(std::uint32_t mask, std::int32_t state)
{
    if (FindPossibleValue(mask) != nullptr)
        std::ranges::find(ChangePossibleValues(), mask, &CPossibleEnumValue::value)->state = state;
}
