#include "DeviceModel/Parameters/Types/StringParameter.h"

#include "DTM/Foundation/Text/LanguageSupport.h"
#include "Platform/Text/Format.h"

#include <algorithm>
#include <stdexcept>
#include <string>

namespace {

std::uint32_t GetByteCount(EValueType type, std::uint32_t length)
{
    if (type == EBitString)
        return length / 8;
    if (type != EPackedAscii)
        return length;
    if (length % 4 != 0)
        throw std::range_error(GetLanguageText(u"EDMERROR_INVALID_PACKED_ASCII_STRING_LENGTH").ToAnsi());
    return length / 4 * 3;
}

bool IsHexadecimalDigit(char16_t c) { return (c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'F'); }

// What a string type takes, and what it says to anything else.
struct STextRule {
    bool (*accepts)(char16_t character);
    const OLECHAR* errorKey;
    const char* invalidDefault;
};

const STextRule& GetRule(EValueType type)
{
    static constexpr STextRule packedAscii { [](char16_t c) { return c >= 0x20 && c <= 0x5F; },
        u"EDMERROR_INVALID_PACKED_ASCII_STRING", "Not a valid packed ascii string" };
    static constexpr STextRule ascii { [](char16_t c) { return c < 0xFF; }, u"EDMERROR_INVALID_CHARACTER", "" };
    static constexpr STextRule bitString { [](char16_t c) { return c == u'0' || c == u'1'; },
        u"EDMERROR_INVALID_BIT_STRING_FORMAT", "not a valid string for ff bit string" };
    static constexpr STextRule octetString { IsHexadecimalDigit, u"FF_OCTET_PARAMETER_INVALID_FORMAT",
        "not a valid ff octet string" };
    switch (type) {
    case EPackedAscii:
        return packedAscii;
    case EAscii:
        return ascii;
    case EBitString:
        return bitString;
    default:
        return octetString;
    }
}

}

CStringParameter::CStringParameter(
    IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, EValueType type, std::uint32_t length)
    : CPrimitiveParameter(store, identifier, name, type, GetByteCount(type, length))
    , m_length(length)
{
    if (type == EBitString)
        m_default = std::u16string(length, u'0');
    if (type == EOctetString) {
        m_default = std::u16string(std::size_t(length) * 2, u'0');
        SetUnit(u"hex");
    }
}

bool CStringParameter::CheckText(std::u16string_view text, _bstr_t& errorText) const
{
    const EValueType type = GetDataType();
    const bool hasFixedLength = type == EBitString || type == EOctetString;
    const std::size_t characters = type == EOctetString ? std::size_t(m_length) * 2 : m_length;
    if (hasFixedLength ? text.size() != characters : text.size() > characters) {
        errorText = FormatText(GetLanguageText(u"EDMERROR_ENGINEERING_VALUE_STRING_LENGTH_EXCEEDED"), m_length);
        return false;
    }
    const STextRule& rule = GetRule(type);
    const auto refused = std::ranges::find_if_not(text, rule.accepts);
    if (refused == text.end())
        return true;
    const bool isPair = *refused >= 0xD800 && *refused < 0xDC00;
    const _bstr_t character = text.substr(static_cast<std::size_t>(refused - text.begin()), isPair ? 2 : 1);
    errorText = FormatText(GetLanguageText(rule.errorKey), character);
    return false;
}

void CStringParameter::SetDefaultValue(const _bstr_t& text)
{
    _bstr_t ignored;
    if (GetDataType() != EAscii && !CheckText(text, ignored))
        throw std::invalid_argument(GetRule(GetDataType()).invalidDefault);
    m_default = text;
}

bool CStringParameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& errorText)
{
    std::u16string value(text.View());
    if (GetDataType() == EPackedAscii)
        value.resize((value.size() + 3) / 4 * 4, u' ');
    if (GetDataType() == EPackedAscii || GetDataType() == EOctetString)
        std::ranges::transform(value, value.begin(), [](char16_t c) { return c >= u'a' && c <= u'z' ? c - 0x20 : c; });
    if (!CheckText(value, errorText))
        return false;
    GetValueWrapper().SetText(value);
    return true;
}

void CStringParameter::ApplyDefault()
{
    _bstr_t ignored;
    if (!m_default.empty())
        SetFromEngineeringValue(m_default, ignored);
}
