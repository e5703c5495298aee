#pragma once

#include "Platform/Com/Stream.h"
#include "Platform/Text/Bstr.h"

#include <cstddef>
#include <vector>

class CStringUtilities {
public:
    // Tab, line feed, carriage return and blank.
    static bool IsSpace(char16_t character);
    static bool IsEqual(const _bstr_t& left, const _bstr_t& right, bool ignoreCase = false);
    static _bstr_t ToLower(const _bstr_t& text);
    static _bstr_t ToUpper(const _bstr_t& text);
    static _bstr_t TrimLeft(const _bstr_t& text);
    static _bstr_t TrimRight(const _bstr_t& text);
    static _bstr_t Trim(const _bstr_t& text);
    // The whole text when none of the characters occurs.
    static _bstr_t AfterLastOf(const _bstr_t& text, const _bstr_t& characters);
    static _bstr_t BeforeFirstOf(const _bstr_t& text, const _bstr_t& characters);
    // Empty when the text is shorter than start + count.
    static _bstr_t Mid(const _bstr_t& text, std::size_t start, std::size_t count);
    // The first occurrence only.
    static _bstr_t Replace(const _bstr_t& text, const _bstr_t& part, const _bstr_t& replacement);
    static bool Contains(const _bstr_t& text, const _bstr_t& part);
    static bool StartsWith(const _bstr_t& text, const _bstr_t& part);
    static bool EndsWith(const _bstr_t& text, const _bstr_t& part);
    static std::size_t GetByteLength(const _bstr_t& text) { return text.length() * sizeof(char16_t); }
    // Exactly one separator stands at the joint.
    static _bstr_t Join(const _bstr_t& first, const _bstr_t& second, const _bstr_t& separator);
    // Appends the parts, empty ones too.
    static void Split(const _bstr_t& text, std::vector<_bstr_t>& parts, const _bstr_t& delimiters);

    // The text record of the data set: 32-bit byte count, then the characters. Failures are std exceptions.
    static void WriteToStream(const _bstr_t& text, IStream* stream);
    static _bstr_t ReadFromStream(IStream* stream);
};
