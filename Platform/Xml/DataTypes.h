#pragma once

#include "Platform/Text/Bstr.h"

#include <string_view>
#include <vector>

namespace Platform::Xml {

// What a schema says of the text of a value.
struct DataType {
    using Check = bool (*)(std::u16string_view text);

    Check check = nullptr; // null allows any text
    std::vector<_bstr_t> values; // unless empty, the only ones allowed

    bool Allows(std::u16string_view text) const;
};

// The check of a type by its name in schemas; null for plain text and for names that are not known.
DataType::Check FindCheck(std::u16string_view typeName);

}
