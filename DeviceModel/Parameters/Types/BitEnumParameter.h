#pragma once

#include "DeviceModel/Parameters/Types/ListedValueParameter.h"

// A number of 8 to 32 bits whose bits have names; bits without a name may be set too. A display kind of 1 asks for
// LEDs.
class CBitEnumParameter final : public CListedValueParameter {
public:
    CBitEnumParameter(IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, EValueType type)
        : CListedValueParameter(store, identifier, name, type)
    {
    }

    // The mask; throws past the end.
    std::uint32_t GetValueAt(std::size_t position) const;
    // An EBitState; a mask that is not listed is an error.
    std::int32_t GetValueState(std::uint32_t mask) const;
    void SetValueState(std::uint32_t mask, std::int32_t state);

    // The default, else no bit.
    void ApplyDefault() override { StoreValue(GetDefaultValue().value_or(0)); }

private:
    bool IsAccepted(std::uint32_t) const override { return true; }
};
