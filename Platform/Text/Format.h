#pragma once

#include "Platform/Text/Bstr.h"

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <type_traits>
#include <variant>

// An enumeration that counts as a whole number by itself.
template <class T>
concept PlainEnum = std::is_enum_v<T> && std::is_convertible_v<T, std::int64_t>;

// One value for a placeholder of FormatText; keeps its width, so that "%d" and "%X" print 32 bits of it.
class FormatArgument {
public:
    template <std::integral T>
    FormatArgument(T value)
        : m_value(Widen(value))
    {
    }
    template <PlainEnum Enum>
    FormatArgument(Enum value)
        : m_value(Widen(static_cast<std::underlying_type_t<Enum>>(value)))
    {
    }
    FormatArgument(double value)
        : m_value(value)
    {
    }
    FormatArgument(const _bstr_t& value)
        : m_value(value)
    {
    }
    FormatArgument(const OLECHAR* value)
        : m_value(_bstr_t(value))
    {
    }

    const std::variant<std::int64_t, std::uint64_t, double, _bstr_t>& Value() const { return m_value; }

private:
    template <std::integral T> static std::variant<std::int64_t, std::uint64_t, double, _bstr_t> Widen(T value)
    {
        if constexpr (std::signed_integral<T>)
            return static_cast<std::int64_t>(value);
        else
            return static_cast<std::uint64_t>(value);
    }

    std::variant<std::int64_t, std::uint64_t, double, _bstr_t> m_value;
};

// Fills the placeholders of the C library's wide formats (%d %i %u %x %X %o %c %s %f %e %g %G with flags, width and
// precision, and the sizes h, l, ll and I64), free of the locale. "%%" gives "%".
//
// Whole numbers print 32 bits of their value, as they did where the formats were written, all of it with ll or I64 or
// when it needs more. %f, %e and %g also take whole numbers; %s takes texts only. A placeholder whose argument is
// missing or of another kind is copied as it stands, so that a format from a language file or the device's description
// can never read what is not there; so is anything else behind a "%".
Y6_EXPORT _bstr_t FormatTextWith(std::u16string_view format, std::initializer_list<FormatArgument> arguments);

template <class... Arguments> _bstr_t FormatText(std::u16string_view format, const Arguments&... arguments)
{
    return FormatTextWith(format, { FormatArgument(arguments)... });
}
