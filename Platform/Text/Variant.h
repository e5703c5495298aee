#pragma once

#include "Platform/Text/Bstr.h"

struct IUnknown;

enum VARTYPE : std::uint16_t {
    VT_EMPTY = 0,
    VT_NULL = 1,
    VT_I2 = 2,
    VT_I4 = 3,
    VT_R4 = 4,
    VT_R8 = 5,
    VT_CY = 6,
    VT_DATE = 7,
    VT_BSTR = 8,
    VT_DISPATCH = 9,
    VT_ERROR = 10,
    VT_BOOL = 11,
    VT_UNKNOWN = 13,
    VT_I1 = 16,
    VT_UI1 = 17,
    VT_UI2 = 18,
    VT_UI4 = 19,
    VT_I8 = 20,
    VT_UI8 = 21,
    VT_INT = 22,
    VT_UINT = 23
};

// The plain value that crosses interfaces. By value as an argument: the callee borrows it. Out: the caller clears it.
struct VARIANT {
    VARTYPE vt = VT_EMPTY;
    union {
        std::int64_t llVal = 0;
        std::uint64_t ullVal;
        std::int32_t lVal;
        std::int32_t intVal;
        std::uint32_t ulVal;
        std::uint32_t uintVal;
        std::int16_t iVal;
        std::uint16_t uiVal;
        std::int8_t cVal;
        std::uint8_t bVal;
        float fltVal;
        double dblVal;
        double date;
        VARIANT_BOOL boolVal;
        BSTR bstrVal;
        IUnknown* punkVal;
    };
};

Y6_EXPORT HRESULT VariantClear(VARIANT* value);
Y6_EXPORT HRESULT VariantCopy(VARIANT* target, const VARIANT* source);
// Converts between the number, flag and text types, rounding half to even; the target may be the source and stays as it
// is after a failure. VT_EMPTY becomes 0 or the empty text, which becomes VT_EMPTY again; VT_NULL is a type mismatch. A
// text "yyyy-mm-dd" becomes a date.
Y6_EXPORT HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, VARTYPE type);

// Owns a VARIANT; failures of copying and converting are thrown as _com_error.
class Y6_EXPORT _variant_t : public VARIANT {
public:
    _variant_t() noexcept = default;
    _variant_t(const VARIANT& value);
    _variant_t(const _variant_t& other);
    _variant_t(_variant_t&& other) noexcept;
    _variant_t(const _bstr_t& text);
    _variant_t(const OLECHAR* text);
    _variant_t(std::int32_t value, VARTYPE type = VT_I4);
    _variant_t(std::uint32_t value, VARTYPE type = VT_UI4);
    _variant_t(double value);
    explicit _variant_t(bool value);
    explicit _variant_t(IUnknown* object);
    ~_variant_t();
    _variant_t& operator=(const _variant_t& other);
    _variant_t& operator=(_variant_t&& other) noexcept;

    // Takes over a value that the caller owned.
    static _variant_t Attach(VARIANT& value);
    // Hands the value over to an out argument.
    VARIANT Detach() noexcept;

    _variant_t ChangeType(VARTYPE type) const;
    _bstr_t ToText() const;
    std::int32_t ToInt32() const;
};
