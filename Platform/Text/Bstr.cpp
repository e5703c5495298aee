/*
 * Implements the length-prefixed 16-bit text and its shared holder, with conversions to and from
 * Windows-1252 and UTF-8. One allocation carries the header, the characters and a terminator, and
 * a BSTR points at the characters, so the raw functions and _bstr_t work on the same block.
 * Copying a holder raises the count in the header; SysFreeString lowers it and frees the block
 * with the last one. The code here writes characters only into a block it has just allocated, and
 * appending builds a new one.
 */
#include "Platform/Text/Bstr.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <new>
#include <ostream>
#include <utility>

namespace {

// Lies directly in front of the characters.
struct Header {
    std::atomic<std::uint32_t> holders;
    std::uint32_t byteLength;
};
// SysStringLen reads the length from the four bytes right in front of the characters, so
// byteLength has to come last with no padding behind it.
static_assert(sizeof(Header) == 8 && offsetof(Header, byteLength) == 4);

// This is 1073741815 units; with header and terminator the block then takes 2147483640 bytes,
// which still fits a signed 32-bit number.
constexpr std::size_t MaximumLength = std::numeric_limits<std::int32_t>::max() / sizeof(OLECHAR) - sizeof(Header);

Header* GetHeader(BSTR text) { return reinterpret_cast<Header*>(text) - 1; }

// A null text with a length gives zeroed room, which the string_view constructor and Join then
// fill.
BSTR AllocateOrThrow(const OLECHAR* text, std::size_t length)
{
    BSTR copy = SysAllocStringLen(text, length);
    if (copy == nullptr)
        throw std::bad_alloc();
    return copy;
}

// Windows-1252, 0x80 to 0x9F; the rest has the same codes in both.
constexpr std::array<OLECHAR, 32> AnsiMiddle = { 0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6,
    0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013,
    0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178 };

// The unsigned code keeps bytes from 0x80 up from turning negative: 0x80 takes entry 0 and becomes
// 0x20AC.
OLECHAR FromAnsi(char character)
{
    const auto code = static_cast<std::uint8_t>(character);
    return code >= 0x80 && code < 0xA0 ? AnsiMiddle[code - 0x80] : code;
}

// Codes 0x80 to 0x9F have to be looked up too: 0x0081 stands in the table and gives byte 0x81, but
// 0x0080 does not and gives '?'.
char ToAnsiCharacter(OLECHAR character)
{
    if (character < 0x80 || (character >= 0xA0 && character <= 0xFF))
        return static_cast<char>(character);
    const auto found = std::find(AnsiMiddle.begin(), AnsiMiddle.end(), character);
    return found != AnsiMiddle.end() ? static_cast<char>(0x80 + (found - AnsiMiddle.begin())) : '?';
}

constexpr char32_t Replacement = 0xFFFD;

bool IsSurrogate(char32_t code) { return code >= 0xD800 && code <= 0xDFFF; }

// The first byte holds the length mark and the topmost bits, each further byte six more: 0x20AC
// becomes E2 82 AC.
void AppendUtf8(std::string& text, char32_t code)
{
    const auto append = [&](char32_t byte) { text.push_back(static_cast<char>(byte)); };
    const auto appendRest = [&](int shift) { append(0x80 | ((code >> shift) & 0x3F)); };
    if (code < 0x80) {
        append(code);
    } else if (code < 0x800) {
        append(0xC0 | (code >> 6));
        appendRest(0);
    } else if (code < 0x10000) {
        append(0xE0 | (code >> 12));
        appendRest(6);
        appendRest(0);
    } else {
        append(0xF0 | (code >> 18));
        appendRest(12);
        appendRest(6);
        appendRest(0);
    }
}

// Takes one character off the front; a wrong byte counts as one replacement character.
char32_t TakeUtf8(std::string_view& text)
{
    const auto first = static_cast<std::uint8_t>(text.front());
    text.remove_prefix(1);
    if (first < 0x80)
        return first;
    const std::size_t rest = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    // 0x80 to 0xBF cannot begin a character, 0xC0 and 0xC1 could only begin overlong forms, and
    // bytes above 0xF4 lead past 0x10FFFF. Only the first byte is gone by now, so after any
    // failure the bytes behind it are read again on their own.
    if (first < 0xC2 || first > 0xF4 || text.size() < rest)
        return Replacement;
    // Leaves the payload bits of the first byte: 0x1F, 0x0F or 0x07 for one, two or three bytes to
    // follow.
    char32_t code = first & (0x3Fu >> rest);
    for (std::size_t i = 0; i < rest; ++i) {
        const auto byte = static_cast<std::uint8_t>(text[i]);
        if ((byte & 0xC0) != 0x80)
            return Replacement;
        code = (code << 6) | (byte & 0x3Fu);
    }
    // The smallest code that needs each length. E0 82 80 decodes to 0x80, below the 0x800 where
    // three bytes begin, and is refused.
    constexpr std::array<char32_t, 4> Smallest = { 0, 0x80, 0x800, 0x10000 };
    if (code < Smallest[rest] || code > 0x10FFFF || IsSurrogate(code))
        return Replacement;
    text.remove_prefix(rest);
    return code;
}

}

BSTR SysAllocStringLen(const OLECHAR* text, std::size_t length)
{
    if (length > MaximumLength)
        return nullptr;
    const std::size_t byteLength = length * sizeof(OLECHAR);
    void* memory = std::malloc(sizeof(Header) + byteLength + sizeof(OLECHAR));
    if (memory == nullptr)
        return nullptr;
    auto* header = new (memory) Header { 1, static_cast<std::uint32_t>(byteLength) };
    BSTR copy = reinterpret_cast<BSTR>(header + 1);
    if (text == nullptr)
        std::memset(copy, 0, byteLength);
    else
        std::memcpy(copy, text, byteLength);
    copy[length] = 0;
    return copy;
}

// The acquire-release order makes every other holder's use of the block end before the last one
// frees it.
void SysFreeString(BSTR text)
{
    if (text != nullptr && GetHeader(text)->holders.fetch_sub(1, std::memory_order_acq_rel) == 1)
        std::free(GetHeader(text));
}

// Null gives a holder without a block, while an empty text gets a block of its own.
_bstr_t::_bstr_t(const OLECHAR* text)
    : m_text(text != nullptr ? AllocateOrThrow(text, std::char_traits<OLECHAR>::length(text)) : nullptr)
{
}

_bstr_t::_bstr_t(std::u16string_view text)
    : m_text(AllocateOrThrow(text.data(), text.size()))
{
}

_bstr_t::_bstr_t(const std::u16string& text)
    : _bstr_t(std::u16string_view(text))
{
}

_bstr_t::_bstr_t(const char* text)
{
    if (text != nullptr)
        *this = _bstr_t(std::string_view(text));
}

_bstr_t::_bstr_t(std::string_view text)
    : m_text(AllocateOrThrow(nullptr, text.size()))
{
    std::transform(text.begin(), text.end(), m_text, FromAnsi);
}

_bstr_t::_bstr_t(const _bstr_t& other) noexcept
    : m_text(other.m_text)
{
    // Relaxed is enough, since the other holder keeps the block alive while the count rises.
    if (m_text != nullptr)
        GetHeader(m_text)->holders.fetch_add(1, std::memory_order_relaxed);
}

_bstr_t::_bstr_t(_bstr_t&& other) noexcept
    : m_text(std::exchange(other.m_text, nullptr))
{
}

_bstr_t::~_bstr_t() { SysFreeString(m_text); }

// The temporary takes its share before the old text is given up, so assigning a holder to itself
// keeps the text.
_bstr_t& _bstr_t::operator=(const _bstr_t& other) noexcept { return *this = _bstr_t(other); }

_bstr_t& _bstr_t::operator=(_bstr_t&& other) noexcept
{
    SysFreeString(std::exchange(m_text, std::exchange(other.m_text, nullptr)));
    return *this;
}

_bstr_t _bstr_t::FromBstr(BSTR text)
{
    return text != nullptr ? _bstr_t(std::u16string_view(text, SysStringLen(text))) : _bstr_t();
}

_bstr_t _bstr_t::Attach(BSTR text)
{
    _bstr_t holder;
    holder.m_text = text;
    return holder;
}

BSTR _bstr_t::Copy() const { return AllocateOrThrow(c_str(), length()); }

BSTR* _bstr_t::GetAddress()
{
    // The receiver overwrites the pointer, so a text still held here would never be freed.
    SysFreeString(std::exchange(m_text, nullptr));
    return &m_text;
}

std::string _bstr_t::ToAnsi() const
{
    std::string text(length(), '\0');
    std::transform(c_str(), c_str() + length(), text.begin(), ToAnsiCharacter);
    return text;
}

std::string _bstr_t::ToUtf8() const
{
    const std::u16string_view units = View();
    std::string text;
    text.reserve(units.size());
    for (std::size_t i = 0; i < units.size(); ++i) {
        char32_t code = units[i];
        if (IsSurrogate(code)) {
            const char32_t next = i + 1 < units.size() ? units[i + 1] : 0;
            const bool isPair = code < 0xDC00 && next >= 0xDC00 && next <= 0xDFFF;
            // The pair D83D DE00 gives 0x10000 + (0x3D << 10) + 0x200 = 0x1F600. A surrogate
            // without its partner is replaced alone, and the unit after it is read normally.
            code = isPair ? 0x10000 + ((code - 0xD800) << 10) + (next - 0xDC00) : Replacement;
            i += isPair ? 1 : 0;
        }
        AppendUtf8(text, code);
    }
    return text;
}

_bstr_t _bstr_t::FromUtf8(std::string_view text)
{
    std::u16string units;
    units.reserve(text.size());
    while (!text.empty()) {
        const char32_t code = TakeUtf8(text);
        if (code < 0x10000) {
            units.push_back(static_cast<OLECHAR>(code));
        } else {
            units.push_back(static_cast<OLECHAR>(0xD800 + ((code - 0x10000) >> 10)));
            units.push_back(static_cast<OLECHAR>(0xDC00 + ((code - 0x10000) & 0x3FF)));
        }
    }
    return units;
}

// The sum is complete before the old block is let go, so the argument may be a view into this same
// text, and other holders keep theirs.
_bstr_t& _bstr_t::operator+=(std::u16string_view text) { return *this = Join(View(), text); }

_bstr_t _bstr_t::Join(std::u16string_view left, std::u16string_view right)
{
    _bstr_t sum = Attach(AllocateOrThrow(nullptr, left.size() + right.size()));
    std::copy(right.begin(), right.end(), std::copy(left.begin(), left.end(), sum.m_text));
    return sum;
}

std::ostream& operator<<(std::ostream& stream, const _bstr_t& text) { return stream << text.ToUtf8(); }
