#pragma once

#include <clocale>
#include <locale.h>

namespace Platform {

// The C library's own locale, whatever the host program has chosen: a point as decimal sign, no grouping.
inline locale_t GetClassicLocale()
{
    static const locale_t Classic = newlocale(LC_ALL_MASK, "C", nullptr);
    return Classic;
}

}
