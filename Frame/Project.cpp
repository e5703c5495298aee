/*
 * Holds the project as an XML document in memory and writes it back as a whole. Put changes only
 * the document, WriteTo saves it, and Store does both with a check between them. That check
 * compares the file's time with the one remembered from the last reading or writing here, so
 * m_fileTime has to follow each write to the project's own file.
 */
#include "Frame/Project.h"

#include "Frame/Bytes.h"
#include "Platform/Files/Files.h"

#include <cerrno>
#include <memory>
#include <stdexcept>
#include <system_error>

namespace {

[[noreturn]] void ThrowSystemError(const char* what, const std::filesystem::path& path)
{
    throw std::system_error(errno, std::generic_category(), what + path.string());
}

// That of a file that is missing is the earliest.
std::filesystem::file_time_type GetFileTime(const std::filesystem::path& path)
{
    std::error_code error;
    const auto time = std::filesystem::last_write_time(path, error);
    return error ? std::filesystem::file_time_type::min() : time;
}

}

CProject::CProject(const _bstr_t& path)
    : m_path(path)
    , m_document(CreateDomDocument())
    , m_fileTime(GetFileTime(Platform::ToFileSystemPath(path)))
{
    // The file's time was taken before this, so a change made during the reading still counts as
    // somebody else's. Opening the file first tells a missing one, which gives an empty project,
    // from one that can't be read.
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(Platform::OpenFile(path, "r"), std::fclose);
    if (!file && errno != ENOENT)
        ThrowSystemError("Can't read ", Platform::ToFileSystemPath(path));
    if (!file)
        m_document->loadXML(u"<Project/>");
    else if (!m_document->load(path) || m_document->documentElement()->nodeName() != u"Project")
        throw std::runtime_error("Not a project: " + Platform::ToFileSystemPath(path).string());
}

IXMLDOMElementPtr CProject::Find(const _bstr_t& systemTag) const
{
    return m_document->selectSingleNode(u"/Project/Device[@systemTag=" + Platform::QuoteForQuery(systemTag) + u"]");
}

std::vector<_bstr_t> CProject::GetSystemTags() const
{
    std::vector<_bstr_t> tags;
    const IXMLDOMNodeListPtr nodes = m_document->selectNodes(u"/Project/Device/@systemTag");
    while (const IXMLDOMNodePtr tag = nodes->nextNode())
        tags.push_back(tag->nodeValue().ToText());
    return tags;
}

_bstr_t CProject::GetProgId(const _bstr_t& systemTag) const
{
    const IXMLDOMElementPtr device = Find(systemTag);
    // Null both for an unknown device and for one without the attribute.
    const IXMLDOMNodePtr progId = device ? device->selectSingleNode(u"@dtm") : nullptr;
    return progId ? progId->text() : _bstr_t();
}

ComPtr<IStream> CProject::GetDataSet(const _bstr_t& systemTag) const
{
    const IXMLDOMElementPtr device = Find(systemTag);
    if (!device)
        return nullptr;
    // Stays empty when the text is no valid hex, so a damaged data set gives an empty stream,
    // while an unknown device gives null.
    Bytes bytes;
    try {
        bytes = FromHexText(device->text());
    } catch (const std::runtime_error&) {
        // It stays in the file, and its device in the project.
    }
    return Platform::CreateMemoryStream(bytes.data(), bytes.size());
}

void CProject::Store(const _bstr_t& systemTag, const _bstr_t& progId, const ComPtr<IStream>& dataSet)
{
    // Comes before the check, so the document has the new data set even when this throws, and a
    // later WriteTo saves it.
    Put(systemTag, progId, dataSet);
    const std::filesystem::path path = Platform::ToFileSystemPath(m_path);
    if (FindOtherChange())
        throw std::runtime_error("Somebody else has changed " + path.string()
            + ". Save a copy of the project to keep both, or choose Save to write over it.");
    WriteTo(path);
}

std::optional<std::filesystem::file_time_type> CProject::FindOtherChange() const
{
    const auto time = GetFileTime(Platform::ToFileSystemPath(m_path));
    // A missing file is no change by others, so one that was deleted is simply written again.
    return time != m_fileTime && time != std::filesystem::file_time_type::min() ? std::optional(time) : std::nullopt;
}

void CProject::Put(const _bstr_t& systemTag, const _bstr_t& progId, const ComPtr<IStream>& dataSet)
{
    IXMLDOMElementPtr device = Find(systemTag);
    // An element that exists is reused, which keeps a single one for each tag stored here.
    if (!device)
        device = m_document->documentElement()->appendChild(m_document->createElement(u"Device"));
    device->setAttribute(u"systemTag", systemTag);
    device->setAttribute(u"dtm", progId);
    device->put_text(ToHexText(ReadAll(dataSet)));
}

void CProject::WriteTo(const std::filesystem::path& path)
{
    const std::string text = m_document->xml().ToUtf8();
    if (!Platform::ReplaceFiles({ { path, text } }))
        ThrowSystemError("Can't write ", path);
    std::error_code error;
    // A copy elsewhere leaves the remembered time alone, so another change to the project's file
    // is still found. Asking for the same file, not the same text, also covers a path that is
    // spelled differently.
    if (std::filesystem::equivalent(path, Platform::ToFileSystemPath(m_path), error))
        m_fileTime = GetFileTime(path);
}
