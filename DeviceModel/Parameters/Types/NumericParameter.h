#pragma once

#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/Parameters/Types/SharedUntilChanged.h"

#include <limits>
#include <span>
#include <vector>

// Raw values, both ends included.
struct CNumericRange {
    double minimum = std::numeric_limits<double>::lowest();
    double maximum = std::numeric_limits<double>::max();

    bool operator==(const CNumericRange&) const = default;
};

// How a number is shown, entered and limited. Engineering value = scalingFactor * (raw value + offset).
struct CNumericOptions {
    _bstr_t displayFormat; // of the C library, in lower case
    _bstr_t editFormat; // for the controls
    std::vector<CNumericRange> ranges; // any of them; none allows every value of the type
    double offset = 0.0;
    double scalingFactor = 1.0;
    double defaultValue = 0.0; // engineering value
};

// A number of any width and sign; the data type tells which.
class CNumericParameter final : public CPrimitiveParameter {
public:
    CNumericParameter(IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, EValueType type);

    const CNumericOptions& GetOptions() const { return *m_options; }
    // Shares the options with the same parameter of other stores until one of them is changed.
    void SetOptions(const CSharedUntilChanged<CNumericOptions>& options) { SetAttribute(m_options, options); }

    void AddRange(double minimum, double maximum);
    void SetRange(std::vector<CNumericRange> ranges);
    // Both name a range by its position. The first minimum creates the first range; a range that is not there is
    // thrown.
    void SetRangeMin(double value, std::size_t position);
    void SetRangeMax(double value, std::size_t position);
    void SetDisplayFormat(const _bstr_t& format);
    void SetEditFormat(const _bstr_t& format) { SetOption(&CNumericOptions::editFormat, format); }
    void SetScalingFactor(double factor) { SetOption(&CNumericOptions::scalingFactor, factor); }
    void SetOffset(double offset) { SetOption(&CNumericOptions::offset, offset); }
    void SetDefaultValue(double value) { SetOption(&CNumericOptions::defaultValue, value); }

    std::span<const CNumericRange> GetRanges() const { return GetOptions().ranges; }
    double GetScalingFactor() const { return GetOptions().scalingFactor; }
    double GetOffset() const { return GetOptions().offset; }
    bool IsInRange(double rawValue) const;
    bool IsValueInRange() const { return IsInRange(GetValueWrapper().GetAsDouble()); }
    // Whether its one range allows exactly what the type can hold.
    bool IsFullTypeRange() const;
    // The ends of the first range as users see them, or of the type.
    _bstr_t GetRangeMinText() const;
    _bstr_t GetRangeMaxText() const;
    _bstr_t GetOutOfRangeText() const;
    _bstr_t GetInvalidNumberFormatText() const;
    // False with a message for a value that is out of range or fails its check.
    bool ValidateValue(_bstr_t& message) const;

    _bstr_t GetDisplayValue() const override;
    // With all its digits; empty when the display value says the same.
    _bstr_t GetHiddenDigits() const;
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& errorText) override;
    void ApplyDefault() override;

private:
    template <class Value> void SetOption(Value CNumericOptions::*option, const Value& value)
    {
        SetAttribute(m_options.Change().*option, value);
    }
    CNumericRange& ChangeRange(std::size_t position);
    bool StoreEngineeringValue(double value, _bstr_t& errorText);
    double GetEngineeringValue() const { return GetScalingFactor() * (GetValueWrapper().GetAsDouble() + GetOffset()); }
    _bstr_t FormatNumber(double value) const;

    CSharedUntilChanged<CNumericOptions> m_options;
};
