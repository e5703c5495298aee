#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

// The prefixes that the queries of a document use.
class INamespaceManager {
public:
    virtual ~INamespaceManager() = default;

    virtual void ApplyToDocument(const IXMLDOMDocument2Ptr& document) const = 0;
    virtual void AddNamespace(const _bstr_t& prefix, const _bstr_t& namespaceURI) = 0;
};

// Starts empty and collects what is added.
class CNamespaceManager : public INamespaceManager {
public:
    void ApplyToDocument(const IXMLDOMDocument2Ptr& document) const override;
    void AddNamespace(const _bstr_t& prefix, const _bstr_t& namespaceURI) override;

private:
    _bstr_t m_declarations;
};

// Declares nothing: queries match prefixes as written in the document.
class CNullNamespaceManager final : public INamespaceManager {
public:
    void ApplyToDocument(const IXMLDOMDocument2Ptr&) const override { }
    void AddNamespace(const _bstr_t&, const _bstr_t&) override { }
};

// Declares fdt, dtmInfo, appId, func and ops, the common FDT schemas; nothing can be added.
class CFdtCommonNamespaceManager final : public INamespaceManager {
public:
    CFdtCommonNamespaceManager();
    void ApplyToDocument(const IXMLDOMDocument2Ptr& document) const override;
    void AddNamespace(const _bstr_t&, const _bstr_t&) override { }

private:
    CNamespaceManager m_namespaces;
};

// The process has one of each.
const INamespaceManager& GetNullNamespaceManager();
const INamespaceManager& GetFdtNamespaceManager();
