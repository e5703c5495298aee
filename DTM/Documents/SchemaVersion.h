#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>

// The four-part version of an XML schema.
struct SchemaVersion {
    std::int32_t major = 0;
    std::int32_t minor = 0;
    std::int32_t release = 0;
    std::int32_t build = 0;

    // 1 when this version is the newer one, -1 when it is the older one.
    std::int32_t Compare(const SchemaVersion& other) const;
    // "1.21" is 1.2.1.0: a major number, then one digit a part. Parts that the text lacks stay; failures are logged.
    void Parse(const _bstr_t& text);
};
