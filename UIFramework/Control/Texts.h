#pragma once

#include "Platform/Text/Bstr.h"

#include <QString>

#include <cstdint>

// Inside a control texts are the toolkit's; they change their form where they come from the DTM or go there.
inline QString ToQString(std::u16string_view text) { return QString::fromUtf16(text.data(), qsizetype(text.size())); }
inline _bstr_t ToBstr(const QString& text)
{
    return std::u16string_view(reinterpret_cast<const char16_t*>(text.utf16()), std::size_t(text.size()));
}

// The texts of the DTM's language.
class ITextResource {
public:
    virtual ~ITextResource() = default;

    // An unknown key answers "##" and the key.
    virtual QString GetText(const QString& key) const = 0;
    // The control knows an English text for each of these itself.
    virtual QString GetTextById(std::uint32_t id) const = 0;
};
