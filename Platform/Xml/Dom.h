#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Com/Unknown.h"
#include "Platform/Text/Variant.h"
#include "Platform/Xml/Node.h"

class IXMLDOMNode;
class IXMLDOMElement;
class IXMLDOMNodeList;
class IXMLDOMNamedNodeMap;
class IXMLDOMDocument2;
class IXMLDOMParseError;
class IXMLDOMSchemaCollection;
using IXMLDOMNodePtr = ComPtr<IXMLDOMNode>;
using IXMLDOMElementPtr = ComPtr<IXMLDOMElement>;
using IXMLDOMNodeListPtr = ComPtr<IXMLDOMNodeList>;
using IXMLDOMNamedNodeMapPtr = ComPtr<IXMLDOMNamedNodeMap>;
using IXMLDOMDocument2Ptr = ComPtr<IXMLDOMDocument2>;
using IXMLDOMParseErrorPtr = ComPtr<IXMLDOMParseError>;
using IXMLDOMSchemaCollectionPtr = ComPtr<IXMLDOMSchemaCollection>;

namespace Platform::Xml {
Node& GetNode(const IXMLDOMNode& node);
IXMLDOMNode& GetInterface(Node& node);
}

// The document tree. Operations throw _com_error; a missing node is a null pointer. A node keeps the tree around it and
// its document alive and may be moved into another document. Several threads may read a document as long as none
// changes it; references may be dropped on any.
class Y6_EXPORT IXMLDOMNode : public IUnknown, protected Platform::Xml::Node {
public:
    static constexpr GUID Iid = "2933bf80-7b36-11d2-b20e-00c04f983e60"_guid;

    HRESULT QueryInterface(REFIID iid, void** object) final;
    ULONG AddRef() final { return Hold(); }
    ULONG Release() final { return Drop(); }

    EXmlNodeType nodeType() const;
    _bstr_t nodeName() const; // as written, with its prefix; "#text", "#document", ...
    _bstr_t baseName() const;
    _bstr_t namespaceURI() const; // from the declarations in scope now
    // VT_NULL for elements and documents.
    _variant_t nodeValue() const;
    void put_nodeValue(const _variant_t& value);
    _variant_t nodeTypedValue() const { return nodeValue(); }
    // All text below, joined; setting it replaces the children.
    _bstr_t text() const;
    void put_text(const _bstr_t& text);
    // Parses again on its own: an inner element carries the namespace declarations it needs. A character that XML
    // cannot hold is written as '?'.
    _bstr_t xml() const;

    IXMLDOMDocument2Ptr ownerDocument() const; // null for a document
    IXMLDOMNodePtr parentNode() const; // null for an attribute
    IXMLDOMNodeListPtr childNodes() const;
    IXMLDOMNodePtr firstChild() const;
    IXMLDOMNodePtr nextSibling() const;
    IXMLDOMNamedNodeMapPtr attributes() const; // null unless an element
    bool hasChildNodes() const;

    // A node that stands elsewhere, also in another document, leaves its place. Answers the node.
    IXMLDOMNodePtr appendChild(const IXMLDOMNodePtr& child);
    // Before null: appends.
    IXMLDOMNodePtr insertBefore(const IXMLDOMNodePtr& child, const IXMLDOMNodePtr& before);
    IXMLDOMNodePtr removeChild(const IXMLDOMNodePtr& child);
    // Answers the old node.
    IXMLDOMNodePtr replaceChild(const IXMLDOMNodePtr& newChild, const IXMLDOMNodePtr& oldChild);
    IXMLDOMNodePtr cloneNode(bool deep) const;

    // The query dialect: positions from 0, a group as a step, prefixes from SelectionNamespaces or else as written.
    // Nodes come in document order, once each. The list is a snapshot. A malformed query throws. A text from outside
    // goes into a query through Platform::QuoteForQuery.
    IXMLDOMNodePtr selectSingleNode(const _bstr_t& query) const;
    IXMLDOMNodeListPtr selectNodes(const _bstr_t& query) const;

protected:
    using Platform::Xml::Node::Node;
    ~IXMLDOMNode() = default;

private:
    friend Platform::Xml::Node& Platform::Xml::GetNode(const IXMLDOMNode& node);
    friend IXMLDOMNode& Platform::Xml::GetInterface(Platform::Xml::Node& node);
};

class Y6_EXPORT IXMLDOMElement : public IXMLDOMNode {
public:
    static constexpr GUID Iid = "2933bf86-7b36-11d2-b20e-00c04f983e60"_guid;

    _variant_t getAttribute(const _bstr_t& name) const; // VT_NULL when missing
    void setAttribute(const _bstr_t& name, const _variant_t& value);
    void removeAttribute(const _bstr_t& name); // a missing one is no error

protected:
    using IXMLDOMNode::IXMLDOMNode;
    ~IXMLDOMElement() = default;
};

class Y6_EXPORT IXMLDOMNodeList : public IUnknown {
public:
    static constexpr GUID Iid = "2933bf82-7b36-11d2-b20e-00c04f983e60"_guid;

    virtual LONG length() const = 0;
    virtual IXMLDOMNodePtr item(LONG index) const = 0; // null outside
    virtual IXMLDOMNodePtr nextNode() = 0; // null at the end
    virtual void reset() = 0;

protected:
    ~IXMLDOMNodeList() = default;
};

// An element's attributes, live, with its namespace declarations, in the order of writing.
class Y6_EXPORT IXMLDOMNamedNodeMap : public IUnknown {
public:
    static constexpr GUID Iid = "2933bf83-7b36-11d2-b20e-00c04f983e60"_guid;

    virtual LONG length() const = 0;
    virtual IXMLDOMNodePtr item(LONG index) const = 0;
    virtual IXMLDOMNodePtr getNamedItem(const _bstr_t& name) const = 0;
    // Replaces an attribute of the same name.
    virtual IXMLDOMNodePtr setNamedItem(const IXMLDOMNodePtr& attribute) = 0;

protected:
    ~IXMLDOMNamedNodeMap() = default;
};

class Y6_EXPORT IXMLDOMParseError : public IUnknown {
public:
    static constexpr GUID Iid = "3efaa426-272f-11d2-836f-0000f87a7782"_guid;

    virtual HRESULT errorCode() const = 0; // 0 after a successful load
    virtual _bstr_t reason() const = 0;
    virtual _bstr_t srcText() const = 0;
    virtual _bstr_t url() const = 0;
    virtual LONG line() const = 0;
    virtual LONG linepos() const = 0;
    virtual LONG filepos() const = 0;

protected:
    ~IXMLDOMParseError() = default;
};

class Y6_EXPORT IXMLDOMDocument2 : public IXMLDOMNode {
public:
    static constexpr GUID Iid = "2933bf95-7b36-11d2-b20e-00c04f983e60"_guid;

    // Both drop the present tree first and answer false on a parse error. White space between elements is dropped; a
    // document type declaration and more than a thousand levels are refused.
    bool load(const _variant_t& path);
    bool loadXML(const _bstr_t& xml);
    IXMLDOMParseErrorPtr parseError() const;

    void put_async(bool isAsync);
    // On from creation: a load checks against the schemas, if any are set, and adds their default attributes.
    void put_validateOnParse(bool validate);
    // Accepted and without effect: nothing outside the document is ever read but the schemas set here.
    void put_resolveExternals(bool resolve);
    void put_schemas(const IXMLDOMSchemaCollectionPtr& schemas);
    // The namespaces that the document uses; null when it uses none.
    IXMLDOMSchemaCollectionPtr namespaces() const;
    // "SelectionNamespaces": the prefixes that queries use, as xmlns declarations.
    void setProperty(const _bstr_t& name, const _variant_t& value);

    IXMLDOMElementPtr documentElement() const;
    IXMLDOMElementPtr createElement(const _bstr_t& name);
    IXMLDOMNodePtr createAttribute(const _bstr_t& name);
    // For elements alone; the namespace stays with the element wherever it is put.
    IXMLDOMNodePtr createNode(EXmlNodeType type, const _bstr_t& name, const _bstr_t& namespaceURI);

protected:
    using IXMLDOMNode::IXMLDOMNode;
    ~IXMLDOMDocument2() = default;
};

// Schemas by namespace; safe on any thread. Also the form in which a document lists its namespaces.
class Y6_EXPORT IXMLDOMSchemaCollection : public IUnknown {
public:
    static constexpr GUID Iid = "373984c8-b845-449b-91e7-45ac83036ade"_guid;

    // Reads the schema file; throws when it is none.
    virtual void add(const _bstr_t& namespaceURI, const _variant_t& path) = 0;
    virtual IXMLDOMNodePtr get(const _bstr_t& namespaceURI) const = 0; // null when unknown
    virtual LONG length() const = 0;
    virtual _bstr_t namespaceURI(LONG index) const = 0;

protected:
    ~IXMLDOMSchemaCollection() = default;
};

// Null when memory runs out.
Y6_EXPORT IXMLDOMDocument2Ptr CreateDomDocument();
Y6_EXPORT IXMLDOMSchemaCollectionPtr CreateSchemaCache();

namespace Platform {

// A text in quotes, as a value to compare with in a query; whatever it holds, it stays one value.
Y6_EXPORT _bstr_t QuoteForQuery(const _bstr_t& text);

}
