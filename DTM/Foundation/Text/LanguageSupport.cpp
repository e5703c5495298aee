/*
 * Keeps a map from keys to texts and fills it from an XML file, an XML string or a binary file.
 * The loaders build a complete new map in a local variable without holding the lock, then hand it
 * to Take, which installs the map, its path and its language in one locked step. A failure while
 * reading therefore never reaches the members, and other threads can go on looking up texts
 * meanwhile. The remembered path and language let a repeated load of the same file end early.
 */
#include "DTM/Foundation/Text/LanguageSupport.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Streams/StreamBytes.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "Platform/Files/Files.h"

#include <algorithm>
#include <cerrno>
#include <limits>
#include <memory>
#include <optional>
#include <vector>

namespace {

using LanguageTexts = std::map<_bstr_t, _bstr_t>;

// Gives no value for a null element and for any attribute value that is not a string, so callers
// need not check the element first.
std::optional<_bstr_t> GetAttribute(const IXMLDOMElementPtr& element, const _bstr_t& name)
{
    const _variant_t value = element ? element->getAttribute(name) : _variant_t();
    return value.vt == VT_BSTR ? std::optional(value.ToText()) : std::nullopt;
}

// Translates an LCID into the code that the locale elements use. An entry with the right LCID but
// without a code is passed over and the search goes on.
std::optional<_bstr_t> FindLanguageCode(const IXMLDOMDocument2Ptr& document, const _bstr_t& language)
{
    const IXMLDOMNodeListPtr languages = document->selectNodes(u"//languages/language");
    while (const IXMLDOMNodePtr node = languages->nextNode())
        if (GetAttribute(node, u"lcid") == language)
            if (const auto code = GetAttribute(node, u"code"))
                return code;
    return std::nullopt;
}

// Works in two steps, for example from "1031" to a code such as "de", then to the locale elements
// with that code. The key is an attribute of the parent of the locale element. If a key occurs
// twice, the later text in the document wins.
LanguageTexts ReadTexts(const IXMLDOMDocument2Ptr& document, const _bstr_t& language, const SourceLocation& here)
{
    const std::optional<_bstr_t> code = FindLanguageCode(document, language);
    if (!code)
        throw CBaseException(here, ErrorCode::LanguageNotSupported, language);

    LanguageTexts texts;
    const IXMLDOMNodeListPtr locales = document->selectNodes(u"//locale");
    // The code is known to have a value here, so a locale without a code attribute cannot compare
    // equal to it.
    while (const IXMLDOMNodePtr locale = locales->nextNode())
        if (GetAttribute(locale, u"code") == code)
            if (const auto key = GetAttribute(locale->parentNode(), u"key"))
                texts[*key] = locale->text();
    return texts;
}

std::vector<char> ReadFile(const _bstr_t& path, const SourceLocation& here)
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(Platform::OpenFile(path, "rb"), std::fclose);
    if (!file)
        throw CBaseException(here, static_cast<std::uint16_t>(errno), {});
    std::vector<char> bytes;
    char block[65536];
    // A count of 0 means the end or an error; only ferror below tells them apart.
    while (const std::size_t count = std::fread(block, 1, sizeof block, file.get())) {
        if (bytes.size() + count > std::numeric_limits<std::uint32_t>::max())
            throw CBaseException(here, ErrorCode::OutOfMemory, {});
        bytes.insert(bytes.end(), block, block + count);
    }
    if (std::ferror(file.get()) != 0)
        throw CBaseException(here, ErrorCode::StreamError, path);
    return bytes;
}

// A 32-bit count, the characters and a zero. False when they do not lie within the stream.
bool ReadText(IStream& stream, _bstr_t& text)
{
    std::int32_t count = 0;
    // A negative count has to go before the cast to size_t, which would make it huge.
    if (StreamBytes::ReadNumber(stream, &count, sizeof count) != S_OK || count < 0)
        return false;
    std::u16string characters;
    if (StreamBytes::ReadCharacters(stream, static_cast<std::size_t>(count) + 1, characters) != S_OK)
        return false;
    // Cuts at the first zero, at the latest after count characters, which also drops the
    // terminator that was read along. A count of 5 with "ab", a zero and "cd" gives "ab".
    characters.resize(std::min(characters.find(u'\0'), static_cast<std::size_t>(count)));
    text = characters;
    return true;
}

}

bool CLanguageSupportImpl::HasText(const _bstr_t& key) const
{
    const CAutoLock lock(m_lock);
    return m_texts.contains(key);
}

void CLanguageSupportImpl::SetLanguageFromFile(const _bstr_t& path, const _bstr_t& language, bool keep)
{
    RethrowFrom(HERE, [&] {
        {
            // The lock covers the comparison only, not the slow loading. Texts added by AddText
            // leave the path unchanged, so loading the same file again neither removes nor resets
            // them.
            const CAutoLock lock(m_lock);
            if (path == m_loadedFile && language == m_language)
                return;
        }
        CXMLLoaderImpl loader;
        loader.SetResolveExternals(true);
        const auto document = loader.LoadFromFile(path, false, GetNullNamespaceManager());
        Take(ReadTexts(document, language, HERE_AS("CLanguageSupportImpl::SetLanguage")), path, language, keep);
    });
}

void CLanguageSupportImpl::SetLanguageFromBinaryFile(const _bstr_t& path, bool keep)
{
    RethrowFrom(HERE, [&] {
        _bstr_t language;
        {
            const CAutoLock lock(m_lock);
            // Only the path is compared, because the language is stored in the file itself.
            if (path == m_loadedFile)
                return;
            // Stands in for the language when the file is too short to bring its own.
            if (keep)
                language = m_language;
        }
        const std::vector<char> bytes = ReadFile(path, HERE_AS("CLanguageSupportImpl::SetLanguage"));
        const ComPtr<IStream> stream = Platform::CreateMemoryStream(bytes.data(), bytes.size());
        LanguageTexts texts;
        // The file is an LCID followed by pairs of key and text. The number 1031 becomes "1031",
        // the form in which the XML loaders are given the language.
        if (bytes.size() > sizeof(std::uint32_t)) {
            std::uint32_t lcid = 0;
            StreamBytes::ReadNumber(*stream, &lcid, sizeof lcid);
            language = CConversions::ToString(lcid);
            // Ends at the first record that cannot be read; a key without a complete text is not
            // added.
            for (_bstr_t key, text; ReadText(*stream, key) && ReadText(*stream, text);)
                texts[key] = text;
        }
        Take(std::move(texts), path, language, keep);
    });
}

void CLanguageSupportImpl::SetLanguageFromString(const _bstr_t& xml, const _bstr_t& language, bool keep)
{
    RethrowFrom(HERE, [&] {
        const auto document = CXMLLoaderImpl().LoadFromString(xml, false, GetNullNamespaceManager());
        // The empty path makes a later SetLanguageFromFile load its file again, even if it was the
        // last one loaded before this string.
        Take(ReadTexts(document, language, HERE), {}, language, keep);
    });
}

void CLanguageSupportImpl::Take(LanguageTexts texts, const _bstr_t& path, const _bstr_t& language, bool keep)
{
    const CAutoLock lock(m_lock);
    // Moves over only the old entries whose key is not among the new ones. Old A=1, B=2 and new
    // B=3 give A=1, B=3.
    if (keep)
        texts.merge(m_texts); // those of the same key are replaced
    m_texts = std::move(texts);
    m_loadedFile = path;
    m_language = language;
}

_bstr_t CLanguageSupportImpl::GetText(const _bstr_t& key) const
{
    const CAutoLock lock(m_lock);
    const auto found = m_texts.find(key);
    // With the prefix "##", the missing key "Title" gives "##Title".
    return found != m_texts.end() ? found->second : m_missingTextPrefix + key;
}

_bstr_t CLanguageSupportImpl::GetErrorTextKey(std::uint16_t errorCode) const
{
    // Builds the key only, "ERROR_TEXT_5" for 5, without looking whether a text exists.
    return u"ERROR_TEXT_" + CConversions::ToString(std::uint32_t { errorCode });
}

_bstr_t CLanguageSupportImpl::GetLanguage() const
{
    const CAutoLock lock(m_lock);
    return m_language;
}

// Also forgets the path, so that the same file can be loaded again. The missing-text prefix stays.
void CLanguageSupportImpl::Clear() { Take({}, {}, {}, false); }

void CLanguageSupportImpl::SetMissingTextPrefix(const _bstr_t& prefix)
{
    const CAutoLock lock(m_lock);
    m_missingTextPrefix = prefix;
}

void CLanguageSupportImpl::AddText(const _bstr_t& key, const _bstr_t& text)
{
    const CAutoLock lock(m_lock);
    m_texts[key] = text;
}

_bstr_t GetLanguageText(const _bstr_t& key) { return GetLanguageSupport().GetText(key); }
