#pragma once

#include <cstdint>

// The basic types of the component interfaces, at the widths that their callers rely on.
using OLECHAR = char16_t;
using BSTR = OLECHAR*; // length-prefixed; null and empty both mean the empty text
using WORD = std::uint16_t;
using LONG = std::int32_t;
using ULONG = std::uint32_t;
using DWORD = std::uint32_t;
using HRESULT = std::int32_t;
using VARIANT_BOOL = std::int16_t;

constexpr VARIANT_BOOL VARIANT_TRUE = -1;
constexpr VARIANT_BOOL VARIANT_FALSE = 0;

// What a library offers to the outside; everything else stays hidden.
#define Y6_EXPORT __attribute__((visibility("default")))
