#pragma once

#include "DTM/Foundation/Xml/NamespaceManager.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"
#include "Platform/Xml/Dom.h"

#include <vector>

// Parses every XML document of the server, if wanted against the frame's schemas. Any thread. The documents belong to
// the caller.
class CXMLLoader {
public:
    virtual ~CXMLLoader() = default;

    // As Validate, but a failure is logged and answered with false.
    virtual bool IsValid(const _bstr_t& name, const _bstr_t& xml, bool validate) = 0;
    // Throws 526 when the text does not parse; the name tells the reader of the failure whose text it was.
    virtual void Validate(const _bstr_t& name, const _bstr_t& xml, bool validate) = 0;
    // Both throw 526 with the parser's report as description.
    virtual IXMLDOMDocument2Ptr LoadFromFile(const _bstr_t& path, bool validate, const INamespaceManager& namespaces)
        = 0;
    virtual IXMLDOMDocument2Ptr LoadFromString(const _bstr_t& xml, bool validate, const INamespaceManager& namespaces)
        = 0;
    // The report of the last text or file that did not parse.
    virtual _bstr_t GetLastError() const = 0;
    virtual void ResetSchemaCache() = 0;
    virtual IXMLDOMSchemaCollectionPtr GetSchemaCache() const = 0;
    virtual void SetSchemaCache(const IXMLDOMSchemaCollectionPtr& schemas) = 0;
    // Both answer whether any schema was added. A schema serves the namespace "x-schema:" and its file's name; the
    // first file of a name wins.
    virtual bool AddSchemas(const _bstr_t& folder, const std::vector<_bstr_t>& fileNames) = 0;
    virtual bool LoadSchemaFolder(const _bstr_t& folder, bool recurse) = 0;
    // Throws 526 unless the document uses the namespace.
    virtual void CheckNamespace(const IXMLDOMDocument2Ptr& document, const _bstr_t& namespaceURI) const = 0;
    virtual void SetResolveExternals(bool resolve) = 0;
};

class CXMLLoaderImpl final : public CXMLLoader {
public:
    bool IsValid(const _bstr_t& name, const _bstr_t& xml, bool validate) override;
    void Validate(const _bstr_t& name, const _bstr_t& xml, bool validate) override;
    IXMLDOMDocument2Ptr LoadFromFile(const _bstr_t& path, bool validate, const INamespaceManager& namespaces) override;
    IXMLDOMDocument2Ptr LoadFromString(const _bstr_t& xml, bool validate, const INamespaceManager& namespaces) override;
    _bstr_t GetLastError() const override;
    void ResetSchemaCache() override;
    IXMLDOMSchemaCollectionPtr GetSchemaCache() const override;
    void SetSchemaCache(const IXMLDOMSchemaCollectionPtr& schemas) override;
    bool AddSchemas(const _bstr_t& folder, const std::vector<_bstr_t>& fileNames) override;
    bool LoadSchemaFolder(const _bstr_t& folder, bool recurse) override;
    void CheckNamespace(const IXMLDOMDocument2Ptr& document, const _bstr_t& namespaceURI) const override;
    void SetResolveExternals(bool resolve) override;

private:
    IXMLDOMDocument2Ptr CreateDOMDocument(bool validate) const;
    // Keeps and answers the report on what did not parse.
    _bstr_t FormatParseError(const IXMLDOMDocument2Ptr& document);
    bool AddSchemaFiles(const std::vector<_bstr_t>& paths);

    _bstr_t m_lastError;
    IXMLDOMSchemaCollectionPtr m_schemas;
    mutable Platform::CriticalSection m_lock; // guards all members; not held while parsing
    bool m_resolveExternals = false;
};

// The process has one.
CXMLLoader& GetXMLLoader();
