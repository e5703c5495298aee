#pragma once

#include "Platform/Com/Stream.h"
#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <vector>

using Bytes = std::vector<std::uint8_t>;

// Two hexadecimal digits a byte, in upper case.
_bstr_t ToHexText(const Bytes& bytes);
// Throws std::runtime_error for any other text; either letter case.
Bytes FromHexText(const _bstr_t& text);
// Everything in the stream, from its start.
Bytes ReadAll(const ComPtr<IStream>& stream);
