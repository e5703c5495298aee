#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <string_view>
#include <utility>

// Numbers as GSD files write them.

// Whoever meets one outside of these limits refuses the file.
constexpr std::int32_t LowestGsdNumber = -1;
constexpr std::int32_t HighestGsdNumber = 65535;
void CheckGsdNumber(std::int32_t number);

std::u16string_view TrimSpaces(std::u16string_view text);
// In front of the first separator, and behind it; all in front when there is none. Both without spaces around them.
std::pair<std::u16string_view, std::u16string_view> SplitAt(std::u16string_view text, char16_t separator);

// 0 unless the whole text is a decimal number. Throws beyond the limits.
std::int32_t ParseInteger(std::u16string_view text);

// "0x94, 19" as "9413": the bytes of a list, two digits each. An item that is no number counts as 0. Throws as above,
// and for more bytes than a telegram takes.
_bstr_t ConfigToHex(std::u16string_view list);
