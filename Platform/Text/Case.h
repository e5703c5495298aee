#pragma once

#include "Platform/Text/Types.h"

#include <algorithm>
#include <compare>
#include <string_view>

namespace Platform {

// Only ASCII letters have a case here, as in class ids, key names and the names of shipped files.
constexpr OLECHAR ToLowerAscii(OLECHAR character)
{
    return character >= u'A' && character <= u'Z' ? static_cast<OLECHAR>(character + (u'a' - u'A')) : character;
}

constexpr std::strong_ordering CompareIgnoringCase(std::u16string_view left, std::u16string_view right)
{
    return std::lexicographical_compare_three_way(left.begin(), left.end(), right.begin(), right.end(),
        [](OLECHAR a, OLECHAR b) { return ToLowerAscii(a) <=> ToLowerAscii(b); });
}

}
