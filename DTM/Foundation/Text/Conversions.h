#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Text/Types.h"

#include <cstddef>
#include <cstdint>
#include <vector>

struct SYSTEMTIME {
    std::uint16_t year = 0;
    std::uint16_t month = 0;
    std::uint16_t day = 0;
    std::uint16_t hour = 0;
    std::uint16_t minute = 0;
    std::uint16_t second = 0;
    std::uint16_t milliseconds = 0;
};

// Values as texts and back, in the formats of the documents, the log and the data set. Number texts are free of the
// locale. Reading throws std::invalid_argument or std::runtime_error.
class CConversions {
public:
    static _bstr_t ToString(bool value); // "1", "0"
    static _bstr_t ToString(std::int32_t value);
    static _bstr_t ToString(std::uint32_t value);
    static _bstr_t ToString(std::int64_t value);
    static _bstr_t ToString(std::uint64_t value);
    static _bstr_t ToString(double value); // 18 significant digits
    static _bstr_t ToString(double value, std::uint32_t decimals);
    // "2008-03-14", with the time "2008-03-14T09:05:07.042".
    static _bstr_t ToString(const SYSTEMTIME* time, bool withTime);
    // "VARIANT_TRUE", "VARIANT_FALSE". Not an overload, so that 16-bit numbers keep their value.
    static _bstr_t VariantBoolToString(VARIANT_BOOL value);
    static _bstr_t IPAddressToString(std::uint32_t address);

    // "0AFF". No bytes at all give the empty text; a pointer and a length that contradict each other throw.
    static _bstr_t ToHexString(const std::uint8_t* bytes, std::size_t length);
    static std::vector<std::uint8_t> to_byte_array(const _bstr_t& text, bool removeBlanks = false);
    static _bstr_t RemoveBlanks(const _bstr_t& text);

    static bool ToBool(const _bstr_t& text); // "1", "true"; "0", "false" and the empty text
    static bool ToBOOL(const _bstr_t& text); // the same with "TRUE" and "FALSE"

    // The whole text must be the number. Radix 0 picks 8, 10 or 16 from the prefix.
    static std::int32_t ToInt32(const _bstr_t& text, int radix = 10);
    static std::int32_t ToInt(const _bstr_t& text, int radix = 10) { return ToInt32(text, radix); }
    static std::int16_t ToInt16(const _bstr_t& text, int radix = 10);
    static std::int8_t ToInt8(const _bstr_t& text, int radix = 10);
    static std::uint32_t ToUInt32(const _bstr_t& text, int radix = 10);
    static std::uint32_t ToUInt(const _bstr_t& text, int radix = 10) { return ToUInt32(text, radix); }
    static std::uint16_t ToUInt16(const _bstr_t& text, int radix = 10);
    static std::uint8_t ToUInt8(const _bstr_t& text, int radix = 10);
    static std::uint8_t ToByte(const _bstr_t& text, int radix = 10) { return ToUInt8(text, radix); }
    static double ToDouble(const _bstr_t& text);
    static std::int64_t ToInt64(const _bstr_t& text);
    static std::uint64_t ToUInt64(const _bstr_t& text);
    static std::uint32_t ToIPAddress(const _bstr_t& text);

    // The number at the start of the text; end is where it stops.
    static std::int32_t ToInt32Prefix(std::u16string_view text, std::size_t& end, int radix);
    static double ToDoublePrefix(std::u16string_view text, std::size_t& end);
};

constexpr VARIANT_BOOL ToVariantBool(bool value) { return value ? VARIANT_TRUE : VARIANT_FALSE; }
// Only VARIANT_TRUE itself is true.
constexpr bool FromVariantBool(VARIANT_BOOL value) { return value == VARIANT_TRUE; }
