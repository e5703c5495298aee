/*
 * Provides stateless helpers for UTF-16 texts and for one record format in a stream. The text
 * functions leave their arguments alone and build new texts from views, and several rely on how
 * npos behaves in substr when nothing is found. WriteToStream and ReadFromStream are counterparts
 * and must agree on the byte count in front of the characters; both send stream results through
 * CheckStream, which turns them into exceptions.
 */
#include "DTM/Foundation/Text/StringUtilities.h"

#include "DTM/Foundation/Streams/StreamBytes.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "Platform/Text/Case.h"

#include <algorithm>
#include <clocale>
#include <cwctype>
#include <new>
#include <stdexcept>
#include <string>

namespace {

constexpr const OLECHAR* Spaces = u"\t\n\r ";

// Letters of every script, whatever locale the program runs in.
template <class Mapping> _bstr_t MapLetters(const _bstr_t& text, Mapping map)
{
    // Created once, on the first call, and kept for the life of the process. If it cannot be
    // created, texts come back unchanged.
    static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    std::u16string result(text.View());
    if (locale != nullptr)
        for (char16_t& character : result)
            character = static_cast<char16_t>(map(character, locale));
    return result;
}

// Anything but S_OK counts as a failure, even success codes such as S_FALSE, which gives
// "HRESULT=1" in the message.
void CheckStream(const char* message, HRESULT result)
{
    if (result != S_OK)
        throw std::runtime_error(CStringUtilities::Replace(message, u"{0}", CConversions::ToString(result)).ToAnsi());
}

}

bool CStringUtilities::IsSpace(char16_t character)
{
    return std::u16string_view(Spaces).find(character) != std::u16string_view::npos;
}

bool CStringUtilities::IsEqual(const _bstr_t& left, const _bstr_t& right, bool ignoreCase)
{
    return ignoreCase ? Platform::CompareIgnoringCase(left, right) == 0 : left == right;
}

_bstr_t CStringUtilities::ToLower(const _bstr_t& text) { return MapLetters(text, towlower_l); }

_bstr_t CStringUtilities::ToUpper(const _bstr_t& text) { return MapLetters(text, towupper_l); }

_bstr_t CStringUtilities::TrimLeft(const _bstr_t& text)
{
    // In a text of blanks only, the search gives npos, and substr would throw for that start. The
    // minimum turns it into the length and so into an empty result.
    return text.View().substr(std::min(text.View().find_first_not_of(Spaces), text.length()));
}

_bstr_t CStringUtilities::TrimRight(const _bstr_t& text)
{
    // If nothing but blanks is found, npos + 1 wraps to 0 and the result is empty.
    return text.View().substr(0, text.View().find_last_not_of(Spaces) + 1);
}

_bstr_t CStringUtilities::Trim(const _bstr_t& text) { return TrimLeft(TrimRight(text)); }

_bstr_t CStringUtilities::AfterLastOf(const _bstr_t& text, const _bstr_t& characters)
{
    // The same wrap to 0 keeps the whole text when no character is found. "a/b/c" with "/" gives
    // "c", and "a/" gives the empty text.
    return text.View().substr(text.View().find_last_of(characters) + 1);
}

_bstr_t CStringUtilities::BeforeFirstOf(const _bstr_t& text, const _bstr_t& characters)
{
    // Here npos serves as the count and means up to the end.
    return text.View().substr(0, text.View().find_first_of(characters));
}

_bstr_t CStringUtilities::Mid(const _bstr_t& text, std::size_t start, std::size_t count)
{
    // Compares by subtraction, since start + count could overflow; the first test keeps the
    // subtraction from wrapping. With 5 characters, start 3 and count 2 fit, while count 3 gives
    // the empty text instead of a shortened one.
    if (start > text.length() || count > text.length() - start)
        return {};
    return text.View().substr(start, count);
}

_bstr_t CStringUtilities::Replace(const _bstr_t& text, const _bstr_t& part, const _bstr_t& replacement)
{
    // An empty part is found at position 0, so the replacement is then put in front of the text.
    const std::size_t position = text.View().find(part);
    if (position == std::u16string_view::npos)
        return text;
    return std::u16string(text.View()).replace(position, part.length(), replacement.View());
}

bool CStringUtilities::Contains(const _bstr_t& text, const _bstr_t& part)
{
    return text.View().find(part) != std::u16string_view::npos;
}

bool CStringUtilities::StartsWith(const _bstr_t& text, const _bstr_t& part) { return text.View().starts_with(part); }

bool CStringUtilities::EndsWith(const _bstr_t& text, const _bstr_t& part) { return text.View().ends_with(part); }

_bstr_t CStringUtilities::Join(const _bstr_t& first, const _bstr_t& second, const _bstr_t& separator)
{
    const bool endsWith = EndsWith(first, separator);
    const bool startsWith = StartsWith(second, separator);
    // If just one side brings the separator, the texts already fit together.
    if (separator.empty() || endsWith != startsWith)
        return first + second;
    // With "/" as separator, "a/" and "/b" lose one of the two, "a" and "b" gain one, and both
    // give "a/b". An empty first text counts as lacking it, so "" and "b" give "/b".
    return endsWith ? first + _bstr_t(second.View().substr(separator.length())) : first + separator + second;
}

// Every single character of delimiters separates. "a;;b" with ";" gives "a", "" and "b"; an empty
// text still gives one empty part.
void CStringUtilities::Split(const _bstr_t& text, std::vector<_bstr_t>& parts, const _bstr_t& delimiters)
{
    std::u16string_view rest = text;
    for (std::size_t end; (end = rest.find_first_of(delimiters)) != std::u16string_view::npos;
         rest.remove_prefix(end + 1))
        parts.emplace_back(rest.substr(0, end));
    parts.emplace_back(rest);
}

void CStringUtilities::WriteToStream(const _bstr_t& text, IStream* stream)
{
    constexpr const char* Failed = "CStringUtilities::WriteToStream: Failed writing to stream. HRESULT={0}";
    if (stream == nullptr)
        throw std::invalid_argument("CStringUtilities::WriteToStream: Stream is null");
    // Counts bytes, not characters: "abc" is stored with 6. An empty text consists of the count
    // alone.
    const auto size = static_cast<std::int32_t>(GetByteLength(text));
    CheckStream(Failed, StreamBytes::WriteNumber(*stream, &size, sizeof size));
    if (size != 0)
        CheckStream(Failed, StreamBytes::WriteCharacters(*stream, text));
}

// Expects no terminating zero, unlike the character-counted records of the binary language file,
// so the two formats cannot be exchanged.
_bstr_t CStringUtilities::ReadFromStream(IStream* stream)
{
    constexpr const char* Failed = "CStringUtilities::ReadFromStream: Failed writing to stream. HRESULT={0}";
    if (stream == nullptr)
        throw std::invalid_argument("CStringUtilities::ReadFromStream: Stream is null");
    std::int32_t size = 0;
    CheckStream(Failed, StreamBytes::ReadNumber(*stream, &size, sizeof size));
    // Characters take two bytes, so an odd count cannot belong to a text. A negative one must not
    // reach the cast to size_t below.
    if (size < 0 || size % 2 != 0)
        throw std::runtime_error("CStringUtilities::ReadFromStream: Invalid length");
    try {
        std::u16string text;
        CheckStream(Failed, StreamBytes::ReadCharacters(*stream, static_cast<std::size_t>(size) / 2, text));
        return text;
    } catch (const std::bad_alloc&) {
        // The count comes from the stream and may ask for up to 2 GB. Failing to get the memory is
        // reported like other read failures, as a runtime_error.
        throw std::runtime_error("CStringUtilities::ReadFromStream: Out of memory");
    }
}
