#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>

namespace Platform {

// Opens a compiled help file at a topic in the user's viewer; 0 is its start. False when there is no file or viewer.
Y6_EXPORT bool ShowHelp(const _bstr_t& file, std::int32_t contextId);

}
