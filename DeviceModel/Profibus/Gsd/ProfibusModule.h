#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <map>
#include <vector>

constexpr std::int32_t NoModule = -1; // also the number of the empty module when the GSD file has none

// A module that the device can take part in the cyclic exchange with.
struct CProfibusModule {
    _bstr_t name;
    _bstr_t configurationText; // as it stands in the GSD file
    _bstr_t configurationHex; // the same bytes as digits, two each
    std::map<_bstr_t, _bstr_t> constants; // parameterisation bytes of the module, in the form of the GSD file
    std::int32_t parameterLength = 0; // of the constants, in bytes
    std::vector<std::uint32_t> processData; // parameters that carry its cyclic values
};

struct CProfibusModuleSlot {
    _bstr_t name;
    std::vector<std::int32_t> possibleModules;
    std::int32_t selectedModule = NoModule;
};

// By their numbers.
using CProfibusModules = std::map<std::int32_t, CProfibusModule>;
using CProfibusModuleSlots = std::map<std::int32_t, CProfibusModuleSlot>;
