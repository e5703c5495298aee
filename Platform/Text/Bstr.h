#pragma once

#include "Platform/Text/Types.h"

#include <compare>
#include <concepts>
#include <cstddef>
#include <functional>
#include <iosfwd>
#include <string>
#include <string_view>

// The raw length-prefixed text that crosses interfaces. Lengths count 16-bit units, without the terminator.
Y6_EXPORT BSTR SysAllocStringLen(const OLECHAR* text, std::size_t length);
Y6_EXPORT void SysFreeString(BSTR text);
inline std::size_t SysStringLen(const OLECHAR* text) noexcept
{
    // The number of bytes stands in front of the text.
    return text != nullptr ? reinterpret_cast<const std::uint32_t*>(text)[-1] / sizeof(OLECHAR) : 0;
}

// The system's text: a shared holder of a BSTR. Copies are cheap, the text never changes once shared.
class Y6_EXPORT _bstr_t {
public:
    _bstr_t() noexcept = default;
    _bstr_t(const OLECHAR* text);
    _bstr_t(std::u16string_view text);
    _bstr_t(const std::u16string& text);
    // From the ANSI code page.
    _bstr_t(const char* text);
    explicit _bstr_t(std::string_view text);
    _bstr_t(const _bstr_t& other) noexcept;
    _bstr_t(_bstr_t&& other) noexcept;
    ~_bstr_t();
    _bstr_t& operator=(const _bstr_t& other) noexcept;
    _bstr_t& operator=(_bstr_t&& other) noexcept;

    // Copies a text that stays the caller's.
    static _bstr_t FromBstr(BSTR text);
    // Takes over a text that the caller owned.
    static _bstr_t Attach(BSTR text);

    std::size_t length() const noexcept { return SysStringLen(m_text); }
    bool empty() const noexcept { return length() == 0; }
    // Never null, always terminated.
    const OLECHAR* c_str() const noexcept { return m_text != nullptr ? m_text : u""; }
    std::u16string_view View() const noexcept { return { c_str(), length() }; }
    operator std::u16string_view() const noexcept { return View(); }

    // To hand the text in as an argument: stays owned by this holder, null for a text never set.
    BSTR GetBSTR() const noexcept { return m_text; }
    // A new BSTR for an out argument; never null, the caller frees it.
    BSTR Copy() const;
    // To receive an out argument; drops the present text first.
    BSTR* GetAddress();

    // In the ANSI code page; characters that it lacks become '?'.
    std::string ToAnsi() const;
    // For logs and tests that print.
    std::string ToUtf8() const;
    static _bstr_t FromUtf8(std::string_view text);

    _bstr_t& operator+=(std::u16string_view text);

    friend _bstr_t operator+(const _bstr_t& left, const _bstr_t& right) { return Join(left.View(), right.View()); }
    friend _bstr_t operator+(const _bstr_t& left, const OLECHAR* right) { return Join(left.View(), ToView(right)); }
    friend _bstr_t operator+(const OLECHAR* left, const _bstr_t& right) { return Join(ToView(left), right.View()); }

    // Compared by 16-bit units, exactly; a shorter text comes first. Any kind of 16-bit text on the other side.
    template <class Text>
    requires std::convertible_to<const Text&, std::u16string_view>
    friend bool operator==(const _bstr_t& left, const Text& right) noexcept { return left.View() == ToView(right); }
    template <class Text>
    requires std::convertible_to<const Text&, std::u16string_view>
    friend std::strong_ordering operator<=>(const _bstr_t& left, const Text& right) noexcept
    {
        return left.View() <=> ToView(right);
    }
    // In UTF-8, for tests that print.
    friend Y6_EXPORT std::ostream& operator<<(std::ostream& stream, const _bstr_t& text);

private:
    static _bstr_t Join(std::u16string_view left, std::u16string_view right);
    static std::u16string_view ToView(const OLECHAR* text) noexcept { return text != nullptr ? text : u""; }
    static std::u16string_view ToView(std::u16string_view text) noexcept { return text; }

    BSTR m_text = nullptr; // its count of holders lies in the same allocation
};

template <> struct std::hash<_bstr_t> {
    std::size_t operator()(const _bstr_t& text) const noexcept { return std::hash<std::u16string_view>()(text.View()); }
};
