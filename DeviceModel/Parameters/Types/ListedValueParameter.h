#pragma once

#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/Parameters/Types/SharedUntilChanged.h"

#include <cstddef>
#include <optional>
#include <vector>

// How a set bit is to be judged.
enum EBitState : std::int32_t { BitOk = 0, BitWarning = 1, BitError = 2 };

struct CPossibleEnumValue {
    std::uint32_t value = 0; // the mask of a bit enumeration
    _bstr_t label;
    _bstr_t help;
    std::int32_t state = BitOk; // of bit enumerations
};

using CPossibleEnumValues = std::vector<CPossibleEnumValue>;

// What enumerations and bit enumerations have in common: an unsigned number with a list of values that have names.
class CListedValueParameter : public CPrimitiveParameter {
public:
    // In the order of adding; a value may occur more than once, the first one counts.
    void AddPossibleValue(std::uint32_t value, const _bstr_t& label, const _bstr_t& help);
    // Shares the list with other parameters until one of them is changed.
    void SetPossibleValues(const CSharedUntilChanged<CPossibleEnumValues>& values) { m_values = values; }
    void ClearPossibleValues() { m_values = {}; }
    const CPossibleEnumValues& GetPossibleValues() const { return *m_values; }
    std::size_t GetPossibleValueCount() const { return GetPossibleValues().size(); }
    // False past the end.
    bool GetPossibleValueAt(std::size_t position, std::uint32_t& value) const;
    // Language keys; "UNKNOWN_VALUE" for a value that is not listed.
    _bstr_t GetValueLabel(std::uint32_t value) const;
    _bstr_t GetValueHelp(std::uint32_t value) const;

    void SetDefaultValue(std::uint32_t value) { m_default = value; }
    std::int32_t GetDisplayKind() const { return m_displayKind; }
    void SetDisplayKind(std::int32_t kind) { m_displayKind = static_cast<std::uint8_t>(kind); }

    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& errorText) override;

protected:
    CListedValueParameter(IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, EValueType type);

    // Whether a value that users enter may be stored.
    virtual bool IsAccepted(std::uint32_t value) const = 0;
    const CPossibleEnumValue* FindPossibleValue(std::uint32_t value) const;
    CPossibleEnumValues& ChangePossibleValues() { return m_values.Change(); }
    std::uint32_t GetStoredValue() const { return static_cast<std::uint32_t>(GetValueWrapper().GetAsDouble()); }
    void StoreValue(std::uint32_t value) { GetValueWrapper().SetAsDouble(value); }
    std::optional<std::uint32_t> GetDefaultValue() const { return m_default; }

private:
    std::uint8_t m_displayKind = 0;
    CSharedUntilChanged<CPossibleEnumValues> m_values;
    std::optional<std::uint32_t> m_default;
};
