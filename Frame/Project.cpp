#include "Frame/Project.h"

#include "Frame/Bytes.h"
#include "Platform/Files/Files.h"

#include <filesystem>
#include <fstream>
#include <stdexcept>

CProject::CProject(const _bstr_t& path)
    : m_path(path)
    , m_document(CreateDomDocument())
{
    if (!Platform::PathExists(path))
        m_document->loadXML(u"<Project/>");
    else if (!m_document->load(path) || m_document->documentElement()->nodeName() != u"Project")
        throw std::runtime_error("Not a project: " + path.ToUtf8());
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
    return device ? device->getAttribute(u"dtm").ToText() : _bstr_t();
}

ComPtr<IStream> CProject::GetDataSet(const _bstr_t& systemTag) const
{
    const IXMLDOMElementPtr device = Find(systemTag);
    if (!device)
        return nullptr;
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
    IXMLDOMElementPtr device = Find(systemTag);
    if (!device)
        device = m_document->documentElement()->appendChild(m_document->createElement(u"Device"));
    device->setAttribute(u"systemTag", systemTag);
    device->setAttribute(u"dtm", progId);
    device->put_text(ToHexText(ReadAll(dataSet)));

    const std::filesystem::path path = Platform::ToFileSystemPath(m_path);
    std::filesystem::path fresh = path;
    fresh += ".new";
    std::ofstream file(fresh, std::ios::binary);
    file << m_document->xml().ToUtf8();
    file.close();
    std::error_code error;
    if (file)
        std::filesystem::rename(fresh, path, error);
    if (!file || error)
        throw std::runtime_error("The project cannot be written: " + path.string());
}
