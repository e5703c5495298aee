#pragma once

#include "DeviceModel/Parameters/PrimitiveParameter.h"

// A text of fixed size: packed ASCII, ASCII, a row of bits or hexadecimal digits.
class CStringParameter final : public CPrimitiveParameter {
public:
    // The length counts characters, bits or bytes. Packed ASCII needs a multiple of four characters.
    CStringParameter(
        IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, EValueType type, std::uint32_t length);

    std::uint32_t GetLength() const { return m_length; }
    const _bstr_t& GetDefaultValue() const { return m_default; }
    // Throws std::invalid_argument for a text that the type cannot hold.
    void SetDefaultValue(const _bstr_t& text);

    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& errorText) override;
    void ApplyDefault() override;

private:
    // False with the reason in the current language.
    bool CheckText(std::u16string_view text, _bstr_t& errorText) const;

    _bstr_t m_default;
    std::uint32_t m_length;
};
