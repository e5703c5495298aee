#pragma once

#include "Platform/Text/Types.h"

#include <compare>
#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

// The raw length-prefixed text that crosses interfaces. Lengths count 16-bit units, without the terminator.
Y6_EXPORT BSTR SysAllocString(const OLECHAR* text);
Y6_EXPORT BSTR SysAllocStringLen(const OLECHAR* text, std::size_t length);
Y6_EXPORT void SysFreeString(BSTR text);
Y6_EXPORT std::size_t SysStringLen(BSTR text);

// The system's text: a shared holder of a BSTR. Copies are cheap, the text never changes once shared.
class Y6_EXPORT _bstr_t
{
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

    std::size_t length() const noexcept;
    bool empty() const noexcept { return length() == 0; }
    // Never null, always terminated.
    const OLECHAR* c_str() const noexcept;
    std::u16string_view View() const noexcept { return { c_str(), length() }; }
    operator std::u16string_view() const noexcept { return View(); }

    // To hand the text in as an argument: stays owned by this holder, null for a text never set.
    BSTR GetBSTR() const noexcept;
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

private:
    struct Shared;
    Shared* m_shared = nullptr;
};

Y6_EXPORT _bstr_t operator+(const _bstr_t& left, const _bstr_t& right);
Y6_EXPORT _bstr_t operator+(const _bstr_t& left, const OLECHAR* right);
Y6_EXPORT _bstr_t operator+(const OLECHAR* left, const _bstr_t& right);

// Compared by 16-bit units, exactly; a shorter text comes first.
inline bool operator==(const _bstr_t& left, const _bstr_t& right) noexcept { return left.View() == right.View(); }
inline bool operator==(const _bstr_t& left, const OLECHAR* right) noexcept
{
    return left.View() == (right != nullptr ? std::u16string_view(right) : std::u16string_view());
}
inline std::strong_ordering operator<=>(const _bstr_t& left, const _bstr_t& right) noexcept
{
    return left.View() <=> right.View();
}

template <>
struct std::hash<_bstr_t>
{
    std::size_t operator()(const _bstr_t& text) const noexcept { return std::hash<std::u16string_view>()(text.View()); }
};
