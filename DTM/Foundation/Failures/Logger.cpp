/*
 * Writes log entries to a file or, when the configuration names none, to the standard error
 * stream. Nothing is written until Configure has succeeded, nor after Close. Log filters by level,
 * while LogText does not; both pass their parts to WriteEntry, which writes under the same lock
 * that Configure and Close take.
 */
#include "DTM/Foundation/Failures/Logger.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "Platform/Files/Files.h"
#include "Platform/Text/Format.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <string>

namespace {

_bstr_t MakePrefix()
{
    const auto now = std::chrono::system_clock::now();
    const std::time_t seconds = std::chrono::system_clock::to_time_t(now);
    const auto sinceEpoch = std::chrono::duration_cast<std::chrono::milliseconds>(now.time_since_epoch());
    std::tm local {};
    localtime_r(&seconds, &local);
    // The hour is padded with a blank, the other parts with zeros, as in "[2000-01-02
    // 3:04:05.006] [TID=7] ". The tm structure counts years from 1900 and months from zero.
    return FormatText(u"[%04d-%02d-%02d %2d:%02d:%02d.%03d] [TID=%u] ", local.tm_year + 1900, local.tm_mon + 1,
        local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec, static_cast<int>(sinceEpoch.count() % 1000),
        Platform::GetCurrentThreadId());
}

// As the readers of the log file expect it.
std::string WithCarriageReturns(const std::string& text)
{
    // The log file is opened in binary mode, so the line ends must be made here: "a\nb" becomes
    // "a\r\nb".
    std::string result;
    result.reserve(text.length() + 8);
    for (const char character : text) {
        if (character == '\n')
            result += '\r';
        result += character;
    }
    return result;
}

}

bool CDefaultLogger::LogText(const _bstr_t& text) { return m_isConfigured && WriteEntry({ text, u"\n" }); }

bool CDefaultLogger::Log(
    std::int32_t level, const _bstr_t& message, const _bstr_t& source, const _bstr_t& errorText, const _bstr_t& details)
{
    if (!IsLogged(level))
        return false;
    const _bstr_t number = CConversions::ToString(level);
    // With an empty message the first line is just "Level: 1", without the comma.
    return WriteEntry({ u"Level: ", number, message.empty() ? u"" : u", ", message, u"\n", source, u"\n", errorText,
        u"\n", details, u"\n" });
}

bool CDefaultLogger::Configure(const _bstr_t& configuration)
{
    const CAutoLock lock(m_lock);
    // The first successful configuration holds until Close; later calls change nothing and answer
    // true.
    if (m_isConfigured)
        return true;
    IgnoreFailureOf([&] {
        const IXMLDOMDocument2Ptr document
            = CXMLLoaderImpl().LoadFromString(configuration, false, GetNullNamespaceManager());
        if (const IXMLDOMNodePtr outFile = document->selectSingleNode(u"//Configuration/@outFile")) {
            const bool truncate = CXMLUtilities::GetNodeValue(document, u"//@truncate") == u"1";
            m_file.reset(Platform::OpenFile(outFile->nodeValue().ToText(), truncate ? "wb" : "ab"));
            // If the file cannot be opened, the logger stays unconfigured and a later call may try
            // again.
            m_isConfigured = m_file != nullptr;
        } else {
            m_isConfigured = true;
        }
        // Comes last: if it fails, the output chosen above stays in use with the previous level.
        SetLogLevel(document);
    });
    return m_isConfigured;
}

void CDefaultLogger::SetLogLevel(const IXMLDOMDocument2Ptr& configuration)
{
    const IXMLDOMNodePtr attribute = configuration->selectSingleNode(u"//Configuration/@logLevel");
    if (!attribute)
        return;
    const _bstr_t text = attribute->nodeValue().ToText();
    // Names are tried first, then numbers. For "3" the name lookup gives LOG_LEVEL_ERROR, which
    // the number then replaces; text that is neither leaves LOG_LEVEL_ERROR.
    std::int32_t level = StringToLogLevel(text);
    IgnoreFailureOf([&] {
        const std::uint8_t number = CConversions::ToUInt8(text);
        if (number >= LOG_LEVEL_ERROR && number <= LOG_LEVEL_LIBRARY_TRACE)
            level = number;
    });
    m_level = level;
}

bool CDefaultLogger::WriteEntry(std::initializer_list<std::u16string_view> parts) noexcept
try {
    const CAutoLock lock(m_lock);
    // The time is taken under the lock, so entries are stamped in the order in which they are
    // written.
    std::u16string entry(MakePrefix().View());
    for (const std::u16string_view part : parts)
        entry += part;
    if (!m_isConfigured)
        return false; // closed meanwhile
    if (!m_file)
        return std::fputs(_bstr_t(entry).ToUtf8().c_str(), stderr) >= 0;
    const std::string bytes = WithCarriageReturns(_bstr_t(entry).ToAnsi());
    // Flushed after each entry, so that it does not wait in the buffer if the process dies.
    return std::fwrite(bytes.data(), 1, bytes.size(), m_file.get()) == bytes.size() && std::fflush(m_file.get()) == 0;
} catch (...) {
    return false;
}

void CDefaultLogger::Close() noexcept
{
    const CAutoLock lock(m_lock);
    // Without this, WriteEntry would take the missing file for a choice of the standard error
    // stream.
    m_isConfigured = false;
    m_file.reset();
}

std::int32_t StringToLogLevel(const _bstr_t& text)
{
    constexpr const OLECHAR* Names[] = { u"LOG_LEVEL_ERROR", u"LOG_LEVEL_WARNING", u"LOG_LEVEL_INFO",
        u"LOG_LEVEL_TRACE", u"LOG_LEVEL_LIBRARY_TRACE" };
    const auto found = std::ranges::find(Names, text);
    // The index counts from zero and the levels from LOG_LEVEL_ERROR, so the names must stay in
    // the order of the levels. An unknown name gives LOG_LEVEL_ERROR.
    return found != std::end(Names) ? static_cast<std::int32_t>(found - Names) + LOG_LEVEL_ERROR : LOG_LEVEL_ERROR;
}
