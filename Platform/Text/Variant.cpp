#include "Platform/Text/Variant.h"

#include "Platform/Com/ComError.h"
#include "Platform/Com/Unknown.h"
#include "Platform/Text/Case.h"
#include "Platform/Text/Format.h"
#include "Platform/Text/Numbers.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <limits>
#include <optional>
#include <type_traits>
#include <utility>

namespace {

// Holds every value of the 64-bit types and of double exactly.
using Number = long double;
static_assert(std::numeric_limits<Number>::digits >= 64);

bool IsKnownType(VARTYPE type) { return type <= VT_UINT && type != 12 && type != 14 && type != 15; }

bool IsObject(const VARIANT& value)
{
    return (value.vt == VT_UNKNOWN || value.vt == VT_DISPATCH) && value.punkVal != nullptr;
}

std::u16string_view GetText(const VARIANT& value)
{
    return { value.bstrVal != nullptr ? value.bstrVal : u"", SysStringLen(value.bstrVal) };
}

std::u16string_view Trim(std::u16string_view text)
{
    constexpr std::u16string_view WhiteSpace = u" \t\r\n";
    const std::size_t first = text.find_first_not_of(WhiteSpace);
    return first != text.npos ? text.substr(first, text.find_last_not_of(WhiteSpace) + 1 - first)
                              : std::u16string_view();
}

template <class Integer> std::optional<Number> ReadInteger(const std::string& text)
{
    Integer value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    return error == std::errc() && end == text.data() + text.size() ? std::optional<Number>(value) : std::nullopt;
}

HRESULT ReadNumber(std::u16string_view text, Number& number)
{
    text = Trim(text);
    const std::string characters = _bstr_t(text).ToAnsi();
    std::optional<Number> integer = ReadInteger<std::int64_t>(characters);
    if (!integer)
        integer = ReadInteger<std::uint64_t>(characters);
    if (integer) {
        number = *integer;
        return S_OK;
    }
    const ParsedNumber<double> parsed = ParseDouble(text);
    if (parsed.length == 0 || parsed.length != text.size())
        return DISP_E_TYPEMISMATCH;
    number = parsed.value;
    return parsed.isOutOfRange && parsed.value != 0 ? DISP_E_OVERFLOW : S_OK;
}

// Calls the function with the member that holds the value's number.
template <class Value, class Function> HRESULT VisitNumber(Value& value, const Function& function)
{
    switch (value.vt) {
    case VT_I1:
        return function(value.cVal);
    case VT_UI1:
        return function(value.bVal);
    case VT_I2:
    case VT_BOOL:
        return function(value.iVal);
    case VT_UI2:
        return function(value.uiVal);
    case VT_I4:
    case VT_INT:
        return function(value.lVal);
    case VT_UI4:
    case VT_UINT:
        return function(value.ulVal);
    case VT_I8:
        return function(value.llVal);
    case VT_UI8:
        return function(value.ullVal);
    case VT_R4:
        return function(value.fltVal);
    case VT_R8:
    case VT_DATE:
        return function(value.dblVal);
    default:
        return DISP_E_TYPEMISMATCH;
    }
}

HRESULT GetNumber(const VARIANT& value, Number& number)
{
    number = 0;
    if (value.vt == VT_EMPTY)
        return S_OK;
    if (value.vt == VT_BSTR)
        return ReadNumber(GetText(value), number);
    return VisitNumber(value, [&](auto member) {
        number = member;
        return S_OK;
    });
}

template <class Member> HRESULT Store(Number number, Member& target)
{
    using Limits = std::numeric_limits<Member>;
    if constexpr (std::is_integral_v<Member>)
        number = std::nearbyint(number);
    const bool isFinite = std::isfinite(number);
    if (isFinite ? number < Limits::lowest() || number > Limits::max() : !Limits::has_infinity)
        return DISP_E_OVERFLOW;
    target = static_cast<Member>(number);
    return S_OK;
}

HRESULT StoreNumber(Number number, VARIANT& target)
{
    if (target.vt == VT_BOOL) {
        target.boolVal = number != 0 ? VARIANT_TRUE : VARIANT_FALSE;
        return S_OK;
    }
    return VisitNumber(target, [&](auto& member) { return Store(number, member); });
}

HRESULT GetNumberAsText(const VARIANT& value, _bstr_t& text)
{
    switch (value.vt) {
    case VT_EMPTY:
        text = u"";
        return S_OK;
    case VT_UI8:
        text = FormatText(u"%I64u", value.ullVal);
        return S_OK;
    case VT_R4:
        text = FormatText(u"%.7G", value.fltVal);
        return S_OK;
    case VT_R8:
        text = FormatText(u"%.15G", value.dblVal);
        return S_OK;
    case VT_DATE:
        return DISP_E_TYPEMISMATCH;
    default:
        break;
    }
    Number number = 0;
    const HRESULT result = GetNumber(value, number);
    if (SUCCEEDED(result))
        text = FormatText(u"%I64d", static_cast<std::int64_t>(number));
    return result;
}

// Texts that name a flag; every other one must be a number.
std::optional<VARIANT_BOOL> ReadFlag(std::u16string_view text)
{
    text = Trim(text);
    if (Platform::CompareIgnoringCase(text, u"true") == 0)
        return VARIANT_TRUE;
    if (Platform::CompareIgnoringCase(text, u"false") == 0)
        return VARIANT_FALSE;
    return std::nullopt;
}

// A calendar date "yyyy-mm-dd", as documents write it, to days since the end of 1899.
std::optional<double> ReadDate(std::u16string_view text)
{
    constexpr std::u16string_view Pattern = u"0000-00-00";
    const auto fits = [](OLECHAR character, OLECHAR sign) {
        return sign == u'0' ? character >= u'0' && character <= u'9' : character == sign;
    };
    text = Trim(text);
    if (!std::ranges::equal(text, Pattern, fits))
        return std::nullopt;
    using namespace std::chrono;
    const auto number
        = [&](std::size_t from, std::size_t count) { return ParseUInt32(text.substr(from, count), 10).value; };
    const year_month_day date(year(static_cast<int>(number(0, 4))), month(number(5, 2)), day(number(8, 2)));
    if (!date.ok())
        return std::nullopt;
    return (sys_days(date) - sys_days(1899y / December / 30)).count();
}

// Fills a fresh value of the type that it bears.
HRESULT Convert(const VARIANT& source, VARIANT& target)
{
    if (target.vt == VT_BSTR) {
        _bstr_t text;
        const HRESULT result = GetNumberAsText(source, text);
        if (SUCCEEDED(result))
            target.bstrVal = text.Copy();
        return result;
    }
    if (target.vt == VT_EMPTY)
        return source.vt == VT_BSTR && GetText(source).empty() ? S_OK : DISP_E_TYPEMISMATCH;
    if (target.vt == VT_BOOL && source.vt == VT_BSTR) {
        if (const auto flag = ReadFlag(GetText(source))) {
            target.boolVal = *flag;
            return S_OK;
        }
    }
    if (target.vt == VT_DATE && source.vt == VT_BSTR) {
        if (const auto date = ReadDate(GetText(source))) {
            target.date = *date;
            return S_OK;
        }
    }
    Number number = 0;
    const HRESULT result = GetNumber(source, number);
    return SUCCEEDED(result) ? StoreNumber(number, target) : result;
}

}

HRESULT VariantClear(VARIANT* value)
{
    if (!IsKnownType(value->vt))
        return DISP_E_BADVARTYPE;
    const VARIANT old = std::exchange(*value, VARIANT());
    if (old.vt == VT_BSTR)
        SysFreeString(old.bstrVal);
    else if (IsObject(old))
        old.punkVal->Release();
    return S_OK;
}

HRESULT VariantCopy(VARIANT* target, const VARIANT* source)
{
    if (!IsKnownType(source->vt))
        return DISP_E_BADVARTYPE;
    if (target == source)
        return S_OK;
    VARIANT copy = *source;
    if (source->vt == VT_BSTR && source->bstrVal != nullptr) {
        copy.bstrVal = SysAllocStringLen(source->bstrVal, SysStringLen(source->bstrVal));
        if (copy.bstrVal == nullptr)
            return E_OUTOFMEMORY;
    } else if (IsObject(copy)) {
        copy.punkVal->AddRef();
    }
    VariantClear(target);
    *target = copy;
    return S_OK;
}

HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, VARTYPE type)
{
    if (!IsKnownType(type) || !IsKnownType(source->vt))
        return DISP_E_BADVARTYPE;
    if (source->vt == type)
        return VariantCopy(target, source);
    VARIANT converted;
    converted.vt = type;
    const HRESULT result = Convert(*source, converted);
    if (FAILED(result))
        return result;
    VariantClear(target);
    *target = converted;
    return S_OK;
}

_variant_t::_variant_t(const VARIANT& value) { CheckResult(VariantCopy(this, &value)); }

_variant_t::_variant_t(const _variant_t& other)
    : _variant_t(static_cast<const VARIANT&>(other))
{
}

_variant_t::_variant_t(_variant_t&& other) noexcept
    : VARIANT(other.Detach())
{
}

_variant_t::_variant_t(const _bstr_t& text)
{
    bstrVal = text.Copy();
    vt = VT_BSTR;
}

_variant_t::_variant_t(const OLECHAR* text)
    : _variant_t(_bstr_t(text))
{
}

_variant_t::_variant_t(std::int32_t value, VARTYPE type)
{
    vt = VT_I4;
    lVal = value;
    if (type != VT_I4)
        CheckResult(VariantChangeType(this, this, type));
}

_variant_t::_variant_t(std::uint32_t value, VARTYPE type)
{
    vt = VT_UI4;
    ulVal = value;
    if (type != VT_UI4)
        CheckResult(VariantChangeType(this, this, type));
}

_variant_t::_variant_t(double value)
{
    vt = VT_R8;
    dblVal = value;
}

_variant_t::_variant_t(bool value)
{
    vt = VT_BOOL;
    boolVal = value ? VARIANT_TRUE : VARIANT_FALSE;
}

_variant_t::_variant_t(IUnknown* object)
{
    vt = VT_UNKNOWN;
    punkVal = object;
    if (object != nullptr)
        object->AddRef();
}

_variant_t::~_variant_t() { VariantClear(this); }

_variant_t& _variant_t::operator=(const _variant_t& other) { return *this = _variant_t(other); }

_variant_t& _variant_t::operator=(_variant_t&& other) noexcept
{
    const VARIANT value = other.Detach();
    VariantClear(this);
    static_cast<VARIANT&>(*this) = value;
    return *this;
}

_variant_t _variant_t::Attach(VARIANT& value)
{
    _variant_t holder;
    static_cast<VARIANT&>(holder) = std::exchange(value, VARIANT());
    return holder;
}

VARIANT _variant_t::Detach() noexcept { return std::exchange(static_cast<VARIANT&>(*this), VARIANT()); }

_variant_t _variant_t::ChangeType(VARTYPE type) const
{
    _variant_t converted;
    CheckResult(VariantChangeType(&converted, this, type));
    return converted;
}

_bstr_t _variant_t::ToText() const { return _bstr_t::Attach(ChangeType(VT_BSTR).Detach().bstrVal); }

std::int32_t _variant_t::ToInt32() const { return ChangeType(VT_I4).lVal; }
