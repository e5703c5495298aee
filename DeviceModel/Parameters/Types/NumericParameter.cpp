#include "DeviceModel/Parameters/Types/NumericParameter.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "Platform/Text/Format.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <stdexcept>

namespace {

constexpr double Lowest = std::numeric_limits<double>::lowest();
constexpr double Highest = std::numeric_limits<double>::max();

bool IsReal(EValueType type) { return type == EFloat || type == EDouble; }

// The whole part as far as the integer reaches; what is no number is 0.
template <class Integer> Integer Truncate(double value)
{
    if (std::isnan(value))
        return 0;
    constexpr Integer minimum = std::numeric_limits<Integer>::min();
    constexpr Integer maximum = std::numeric_limits<Integer>::max();
    if (value <= static_cast<double>(minimum))
        return minimum;
    return value >= static_cast<double>(maximum) ? maximum : static_cast<Integer>(value);
}

// Negative numbers wrap, as "%u" prints them.
std::uint32_t TruncateUnsigned(double value) { return static_cast<std::uint32_t>(Truncate<std::int64_t>(value)); }

// The number as a parameter of the type holds it: a float has 99.9 a little above the 99.9 of a double.
double ToStored(EValueType type, double value)
{
    const bool isFloat = type == EFloat && std::abs(value) <= std::numeric_limits<float>::max();
    return isFloat ? static_cast<float>(value) : value;
}

_bstr_t FormatPlainReal(double value)
{
    if (std::abs(value) > 1000000000.0)
        return FormatText(u"%G", value);
    const _bstr_t text = FormatText(u"%01.2f", value);
    return text == u"-0.00" ? u"0.00" : text;
}

}

CNumericParameter::CNumericParameter(
    IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, EValueType type)
    : CPrimitiveParameter(store, identifier, name, type)
{
}

void CNumericParameter::AddRange(double minimum, double maximum)
{
    m_options.Change().ranges.push_back({ minimum, maximum });
}

void CNumericParameter::SetRange(std::vector<CNumericRange> ranges)
{
    m_options.Change().ranges = std::move(ranges);
    NotifyAttributeChanged();
}

CNumericRange& CNumericParameter::ChangeRange(std::size_t position) { return m_options.Change().ranges.at(position); }

void CNumericParameter::SetRangeMin(double value, std::size_t position)
{
    if (GetRanges().empty())
        AddRange(value, Highest);
    else
        ChangeRange(position).minimum = value;
    NotifyAttributeChanged();
}

void CNumericParameter::SetRangeMax(double value, std::size_t position)
{
    ChangeRange(position).maximum = value;
    NotifyAttributeChanged();
}

void CNumericParameter::SetDisplayFormat(const _bstr_t& format)
{
    SetOption(&CNumericOptions::displayFormat, CStringUtilities::ToLower(format));
}

bool CNumericParameter::IsInRange(double rawValue) const
{
    const auto ranges = GetRanges();
    const EValueType type = GetDataType();
    const double value = ToStored(type, rawValue);
    return ranges.empty() || std::ranges::any_of(ranges, [&](const CNumericRange& range) {
        return ToStored(type, range.minimum) <= value && value <= ToStored(type, range.maximum);
    });
}

bool CNumericParameter::IsFullTypeRange() const
{
    const CNumericRange typeRange { GetValueWrapper().GetMinimum(), GetValueWrapper().GetMaximum() };
    return GetRanges().size() == 1 && GetRanges().front() == typeRange;
}

_bstr_t CNumericParameter::GetRangeMinText() const
{
    if (GetRanges().empty() || GetRanges().front().minimum == Lowest)
        return CConversions::ToString(GetValueWrapper().GetMinimum());
    return FormatNumber(GetRanges().front().minimum * GetScalingFactor());
}

_bstr_t CNumericParameter::GetRangeMaxText() const
{
    if (GetRanges().empty() || GetRanges().front().maximum == Highest)
        return CConversions::ToString(GetValueWrapper().GetMaximum());
    return FormatNumber(GetRanges().front().maximum * GetScalingFactor());
}

_bstr_t CNumericParameter::GetOutOfRangeText() const
{
    const CNumericRange range = GetRanges().empty()
        ? CNumericRange { GetValueWrapper().GetMinimum(), GetValueWrapper().GetMaximum() }
        : GetRanges().front();
    return FormatText(GetLanguageText(u"EDMERROR_ENGINEERING_VALUE_OUT_OF_RANGE"), range.minimum, range.maximum);
}

_bstr_t CNumericParameter::GetInvalidNumberFormatText() const
{
    return GetLanguageText(u"EDMERROR_INVALID_NUMBER_FORMAT");
}

bool CNumericParameter::ValidateValue(_bstr_t& message) const
{
    const double value = GetValueWrapper().GetAsDouble();
    if (std::isnan(value) || (GetDataType() == EFloat && std::isinf(value)) || !IsInRange(value)) {
        message = GetOutOfRangeText();
        return false;
    }
    return CheckValue(message);
}

_bstr_t CNumericParameter::GetDisplayValue() const
{
    const double value = GetEngineeringValue();
    if (IsReal(GetDataType()) && !std::isfinite(value))
        return std::isnan(value) ? u"-/-" : value > 0 ? u">>>" : u"<<<";
    return FormatNumber(value);
}

_bstr_t CNumericParameter::GetHiddenDigits() const
{
    const double value = GetEngineeringValue();
    if (!IsReal(GetDataType()) || !std::isfinite(value))
        return {};
    std::array<char, 32> digits {};
    // The fewest that name this number, in the precision that it is stored with.
    const auto end = GetDataType() == EFloat
        ? std::to_chars(digits.begin(), digits.end(), static_cast<float>(value)).ptr
        : std::to_chars(digits.begin(), digits.end(), value).ptr;
    const _bstr_t exact(std::string(digits.begin(), end).c_str());
    double shown = 0;
    IgnoreFailureOf([&] { shown = CConversions::ToDouble(FormatNumber(value)); });
    return shown == CConversions::ToDouble(exact) ? _bstr_t() : exact;
}

_bstr_t CNumericParameter::FormatNumber(double value) const
{
    const _bstr_t& format = GetOptions().displayFormat;
    const auto uses = [&](char16_t letter) {
        const std::size_t position = format.View().find(letter);
        return position != 0 && position != std::u16string_view::npos;
    };
    const bool isReal = IsReal(GetDataType());
    const bool isSigned = isReal || GetValueWrapper().GetMinimum() < 0;
    if (isReal && (format.empty() || uses(u'g')))
        return FormatPlainReal(value);
    if (format.empty())
        return isSigned ? FormatText(u"%d", Truncate<std::int32_t>(value)) : FormatText(u"%u", TruncateUnsigned(value));

    const bool isDecimal = uses(u'd');
    const bool isUnsigned = uses(u'u') && !isDecimal;
    const bool isHexadecimal = uses(u'x');
    if (uses(u'f') || (isReal && !isDecimal && !isUnsigned && !isHexadecimal)) {
        const _bstr_t text = FormatText(format, value);
        const bool isZero = text.View().find_first_not_of(u"-0.") == std::u16string_view::npos;
        return isZero ? FormatText(format, 0.0) : text; // without a sign
    }
    // "%d" alone would show the upper half of 32 bits as negative numbers.
    if (!isSigned && value > std::numeric_limits<std::int32_t>::max())
        return FormatText(CStringUtilities::Replace(format, u"%d", u"%u"), TruncateUnsigned(value));
    if (isUnsigned || !isSigned)
        return FormatText(format, TruncateUnsigned(value));
    return FormatText(format, Truncate<std::int32_t>(value));
}

bool CNumericParameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& errorText)
{
    double value = 0.0;
    try {
        value = CConversions::ToDouble(text);
    } catch (const std::exception&) {
        errorText = GetInvalidNumberFormatText();
        return false;
    }
    return StoreEngineeringValue(value, errorText);
}

void CNumericParameter::ApplyDefault()
{
    _bstr_t ignored;
    StoreEngineeringValue(GetOptions().defaultValue, ignored);
}

bool CNumericParameter::StoreEngineeringValue(double value, _bstr_t& errorText)
{
    double rawValue = value / GetScalingFactor() - GetOffset();
    if (!std::isfinite(rawValue)) {
        errorText = GetInvalidNumberFormatText();
        return false;
    }
    const bool isInRange = IsInRange(rawValue);
    if (!IsReal(GetDataType()))
        rawValue = std::trunc(rawValue < 0 ? rawValue - 0.5 : rawValue + 0.5);
    if (!isInRange || rawValue < GetValueWrapper().GetMinimum() || rawValue > GetValueWrapper().GetMaximum()) {
        errorText = GetOutOfRangeText();
        return false;
    }
    GetValueWrapper().SetAsDouble(rawValue);
    return true;
}
