/*
 * Turns XML text or files into DOM documents and keeps the schemas they are validated against.
 * Each load makes a new document, sets it up from the shared schema cache and flag, parses it and
 * then applies the caller's prefixes; a parse failure is kept as the last error and thrown.
 * IsValid and Validate run the same load and drop the document. The cache is made on demand by
 * AddSchemas or LoadSchemaFolder, or supplied by SetSchemaCache, and has to be there before a load
 * can validate.
 */
#include "DTM/Foundation/Xml/XMLLoader.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "Platform/Files/Files.h"
#include "Platform/Text/Format.h"

namespace {

_bstr_t DescribeInvalid(const _bstr_t& name, const CBaseException& failure)
{
    return u"XML validation at -->" + name + u"<-- failed!\n" + failure.GetDescription();
}

// Links to folders are left out: one that points upwards would never end.
void CollectSchemaFiles(const _bstr_t& folder, bool recurse, std::vector<_bstr_t>& paths)
{
    for (const Platform::FoundFile& file : Platform::ListFolder(folder)) {
        if (CStringUtilities::StartsWith(file.name, u"."))
            continue;
        const _bstr_t path = CombinePath(folder, file.name);
        // Lower case lets A.XML count as well. The order in which paths are collected matters,
        // since the first of two files with one name serves the namespace.
        if (!file.isFolder && CStringUtilities::EndsWith(CStringUtilities::ToLower(file.name), u".xml"))
            paths.push_back(path);
        else if (file.isFolder && recurse && !file.isLink)
            CollectSchemaFiles(path, recurse, paths);
    }
}

// False when the namespace has its schema already, or the file is none.
bool AddSchema(IXMLDOMSchemaCollection& schemas, const _bstr_t& path)
{
    // D:\schemas\FDTDataTypesSchema.xml gives x-schema:FDTDataTypesSchema.xml: the folder plays no
    // part, so equal file names in two folders compete for one namespace.
    const _bstr_t namespaceURI = u"x-schema:" + CStringUtilities::AfterLastOf(path, u"\\");
    // Asked before adding, because add would replace a schema already held under that namespace.
    if (schemas.get(namespaceURI))
        return false;
    // Captured here so that one unusable file does not keep the rest of the list from being added.
    const CBaseException failure = CaptureFailure({}, [&] { schemas.add(namespaceURI, path); });
    if (!failure.HasError())
        return true;
    GetLogger().Log(LOG_LEVEL_ERROR, {}, failure.GetSource(), failure.GetErrorText(), failure.GetDescription());
    GetLogger().LogText(path);
    return false;
}

}

bool CXMLLoaderImpl::IsValid(const _bstr_t& name, const _bstr_t& xml, bool validate)
{
    const CBaseException failure
        = CaptureFailure({}, [&] { LoadFromString(xml, validate, GetNullNamespaceManager()); });
    if (failure.HasError())
        GetLogger().Log(LOG_LEVEL_WARNING, {}, HERE, failure.GetErrorText(), DescribeInvalid(name, failure));
    return !failure.HasError();
}

void CXMLLoaderImpl::Validate(const _bstr_t& name, const _bstr_t& xml, bool validate)
{
    const CBaseException failure
        = CaptureFailure({}, [&] { LoadFromString(xml, validate, GetNullNamespaceManager()); });
    if (failure.HasError())
        throw CBaseException(HERE, ErrorCode::InvalidXmlFormat, DescribeInvalid(name, failure));
}

IXMLDOMDocument2Ptr CXMLLoaderImpl::LoadFromFile(
    const _bstr_t& path, bool validate, const INamespaceManager& namespaces)
{
    const IXMLDOMDocument2Ptr document = CreateDOMDocument(validate);
    if (!document->load(path))
        throw CBaseException(HERE, ErrorCode::InvalidXmlFormat, FormatParseError(document));
    namespaces.ApplyToDocument(document);
    return document;
}

IXMLDOMDocument2Ptr CXMLLoaderImpl::LoadFromString(
    const _bstr_t& xml, bool validate, const INamespaceManager& namespaces)
{
    const IXMLDOMDocument2Ptr document = CreateDOMDocument(validate);
    if (!document->loadXML(xml))
        throw CBaseException(HERE, ErrorCode::InvalidXmlFormat, FormatParseError(document));
    namespaces.ApplyToDocument(document);
    return document;
}

// A successful parse leaves the report standing; ResetSchemaCache and AddSchemaFiles clear it, and
// a failed IsValid or Validate replaces it too.
_bstr_t CXMLLoaderImpl::GetLastError() const
{
    const CAutoLock lock(m_lock);
    return m_lastError;
}

void CXMLLoaderImpl::ResetSchemaCache()
{
    const CAutoLock lock(m_lock);
    m_lastError = {};
    // Until schemas are added or set again, a load that asks for validation only parses, with a
    // warning in the log.
    m_schemas.Reset();
}

IXMLDOMSchemaCollectionPtr CXMLLoaderImpl::GetSchemaCache() const
{
    const CAutoLock lock(m_lock);
    return m_schemas;
}

void CXMLLoaderImpl::SetSchemaCache(const IXMLDOMSchemaCollectionPtr& schemas)
{
    const CAutoLock lock(m_lock);
    m_schemas = schemas;
}

bool CXMLLoaderImpl::AddSchemas(const _bstr_t& folder, const std::vector<_bstr_t>& fileNames)
{
    std::vector<_bstr_t> paths;
    for (const _bstr_t& name : fileNames)
        paths.push_back(CombinePath(folder, name));
    return AddSchemaFiles(paths);
}

bool CXMLLoaderImpl::LoadSchemaFolder(const _bstr_t& folder, bool recurse)
{
    std::vector<_bstr_t> paths;
    CollectSchemaFiles(folder, recurse, paths);
    return AddSchemaFiles(paths);
}

bool CXMLLoaderImpl::AddSchemaFiles(const std::vector<_bstr_t>& paths)
{
    // Held over the whole list, so that no second call gets between the look-up of a namespace and
    // its addition. Loads that start meanwhile wait in CreateDOMDocument.
    const CAutoLock lock(m_lock);
    m_lastError = {};
    if (!m_schemas)
        m_schemas = CreateSchemaCache();
    if (!m_schemas)
        return false;
    bool isAnyAdded = false;
    // The |= has no short circuit: each path is tried even after one was added.
    for (const _bstr_t& path : paths)
        isAnyAdded |= AddSchema(*m_schemas, path);
    return isAnyAdded;
}

void CXMLLoaderImpl::CheckNamespace(const IXMLDOMDocument2Ptr& document, const _bstr_t& namespaceURI) const
{
    const IXMLDOMSchemaCollectionPtr namespaces = document->namespaces();
    for (LONG i = 0; namespaces && i < namespaces->length(); ++i)
        if (namespaces->namespaceURI(i) == namespaceURI)
            return;
    throw CBaseException(HERE, ErrorCode::InvalidXmlFormat, namespaceURI);
}

void CXMLLoaderImpl::SetResolveExternals(bool resolve)
{
    const CAutoLock lock(m_lock);
    m_resolveExternals = resolve;
}

IXMLDOMDocument2Ptr CXMLLoaderImpl::CreateDOMDocument(bool validate) const
{
    IXMLDOMDocument2Ptr document = CreateDomDocument();
    if (!document)
        throw CBaseException(HERE, ErrorCode::ComObjectNotCreated, u"CLSID_DOMDocument30");
    // Loading has to be finished when load or loadXML returns, as their answer and parseError are
    // read right after.
    document->put_async(false);

    CAutoLock lock(m_lock);
    // This copy keeps the collection alive when another thread resets or replaces the cache after
    // the unlock.
    const IXMLDOMSchemaCollectionPtr schemas = validate ? m_schemas : nullptr;
    document->put_resolveExternals(validate || m_resolveExternals);
    lock.Unlock();

    // A wanted validation without a cache is not a failure: the text still has to be well-formed,
    // but no schema is checked.
    if (schemas)
        document->put_schemas(schemas);
    else
        document->put_validateOnParse(false);
    if (validate && !schemas)
        GetLogger().Log(LOG_LEVEL_WARNING, {}, HERE_AS("CXMLLoaderImpl::LoadFromString"),
            u"XML validation not possible. Schema cache is not available yet!", {});
    return document;
}

_bstr_t CXMLLoaderImpl::FormatParseError(const IXMLDOMDocument2Ptr& document)
{
    _bstr_t report;
    // Without an error object the report stays empty and still replaces the last one.
    if (const IXMLDOMParseErrorPtr error = document->parseError()) {
        report = FormatText(u"Error #: %x\n Line #: %d\n LinePos #: %d\n Position in File #: %d",
            static_cast<std::uint32_t>(error->errorCode()), error->line(), error->linepos(), error->filepos());
        const auto append = [&](const OLECHAR* label, const _bstr_t& text) {
            if (!text.empty())
                report = report + label + text;
        };
        append(u"\n Reason in File #: ", error->reason());
        append(u"\n Source Text #: ", error->srcText());
        append(u"\n Document URL #: ", error->url());
    }
    const CAutoLock lock(m_lock);
    m_lastError = report;
    return report;
}
