#pragma once

#include "DeviceModel/Parameters/Types/DataTypes.h"
#include "Platform/Text/Bstr.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// The stored bytes of a string type as the text that users see.
_bstr_t DecodeText(EValueType type, std::span<const std::uint8_t> bytes);

// A text as so many bytes. Throws when bit or octet strings do not fill them exactly.
std::vector<std::uint8_t> EncodeText(EValueType type, std::u16string_view text, std::size_t size);
