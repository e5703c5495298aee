#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>

class CIdGenerator {
public:
    virtual ~CIdGenerator() = default;

    // Never 0; the first one of a process is 2. Any thread.
    static std::uint32_t GetId();
    // A new GUID, in lower case without braces.
    static _bstr_t CreateGuidString();
};
