#pragma once

#include "DeviceModel/Parameters/Types/ListedValueParameter.h"

// One of a list of values, of 8 to 32 bits. A display kind of 2 asks for option buttons.
class CEnumParameter final : public CListedValueParameter {
public:
    CEnumParameter(IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, EValueType type)
        : CListedValueParameter(store, identifier, name, type)
    {
    }

    bool IsPossibleValue(std::uint32_t value) const { return FindPossibleValue(value) != nullptr; }
    _bstr_t GetCurrentValueLabel() const { return GetValueLabel(GetStoredValue()); }
    _bstr_t GetCurrentValueHelp() const { return GetValueHelp(GetStoredValue()); }
    // Also 0 when the value is not listed.
    std::size_t GetCurrentValueIndex() const;

    // The default, else the first listed value.
    void ApplyDefault() override;

private:
    bool IsAccepted(std::uint32_t value) const override;
};
