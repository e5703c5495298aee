#include "DeviceModel/Parameters/Types/ListedValueParameter.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"

#include <algorithm>

namespace {

constexpr const OLECHAR* UnknownValue = u"UNKNOWN_VALUE";

}

CListedValueParameter::CListedValueParameter(
    IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, EValueType type)
    : CPrimitiveParameter(store, identifier, name, type)
{
}

void CListedValueParameter::AddPossibleValue(std::uint32_t value, const _bstr_t& label, const _bstr_t& help)
{
    m_values.Change().push_back({ value, label, help });
}

const CPossibleEnumValue* CListedValueParameter::FindPossibleValue(std::uint32_t value) const
{
    const auto& values = GetPossibleValues();
    const auto found = std::ranges::find(values, value, &CPossibleEnumValue::value);
    return found != values.end() ? &*found : nullptr;
}

bool CListedValueParameter::GetPossibleValueAt(std::size_t position, std::uint32_t& value) const
{
    if (position >= GetPossibleValueCount())
        return false;
    value = GetPossibleValues()[position].value;
    return true;
}

_bstr_t CListedValueParameter::GetValueLabel(std::uint32_t value) const
{
    const CPossibleEnumValue* found = FindPossibleValue(value);
    return found != nullptr ? found->label : UnknownValue;
}

_bstr_t CListedValueParameter::GetValueHelp(std::uint32_t value) const
{
    const CPossibleEnumValue* found = FindPossibleValue(value);
    return found != nullptr ? found->help : UnknownValue;
}

bool CListedValueParameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& errorText)
{
    if (text.empty()) {
        errorText = GetLanguageText(u"ENUMPARAMETER_EMPTY_STRING");
        return false;
    }
    try {
        const std::uint32_t value = CConversions::ToUInt32(text);
        if (value <= GetValueWrapper().GetMaximum()) {
            if (!IsAccepted(value)) {
                errorText = GetLanguageText(u"ENUMPARAMETER_VALUE_NOT_DEFINED");
                return false;
            }
            StoreValue(value);
            return true;
        }
    } catch (...) {
        // Whatever the store's reaction throws is answered too.
    }
    errorText = GetLanguageText(u"ENUMPARAMETER_INVALID_VALUE");
    return false;
}
