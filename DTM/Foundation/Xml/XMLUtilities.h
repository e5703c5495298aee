#pragma once

#include "DTM/Foundation/Xml/NamespaceManager.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Text/Variant.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>
#include <vector>

// Reads and edits the nodes that a query selects from a given node. A missing node given throws 551. With mustExist, a
// query without a match throws 558 and a missing attribute 545; otherwise they read as the empty text.
class CXMLUtilities {
public:
    // The value of an attribute or text node; an element has none and throws _com_error.
    static _bstr_t GetNodeValue(const IXMLDOMNodePtr& node, const _bstr_t& query, bool mustExist = false);
    static _variant_t GetNodeValueVariant(const IXMLDOMNodePtr& node, const _bstr_t& query, bool mustExist = false);
    // Does nothing when there is no node or no match.
    static void SetNodeValue(const IXMLDOMNodePtr& node, const _bstr_t& query, const _bstr_t& value);
    static _bstr_t GetNodeName(const IXMLDOMNodePtr& node);

    // For both the empty query means the node itself. The name matches with its prefix or, in reading, without.
    static _bstr_t GetAttributeValue(
        const IXMLDOMNodePtr& node, const _bstr_t& query, const _bstr_t& name, bool mustExist = false);
    // Creates the attribute when it is missing; does nothing without a match of the query.
    static void SetAttributeValue(
        const IXMLDOMNodePtr& node, const _bstr_t& query, const _bstr_t& name, const _bstr_t& value);

    // With clone, a deep copy is added and the child stays where it is.
    static void AddChildNode(const IXMLDOMNodePtr& parent, const IXMLDOMNodePtr& child, bool clone, bool insertFirst);
    static void InsertChildByXPath(
        const IXMLDOMNodePtr& node, const _bstr_t& query, const IXMLDOMNodePtr& child, bool clone, bool insertFirst);
    // After the leading children of the given names.
    static void InsertChildInOrder(
        const IXMLDOMNodePtr& parent, const IXMLDOMNodePtr& child, const std::vector<_bstr_t>& precedingNames);

    static void RemoveXMLAttribute(const IXMLDOMNodePtr& element, const _bstr_t& name);
    static void RemoveXMLElement(const IXMLDOMNodePtr& node);
    static void ReplaceXMLElement(const IXMLDOMNodePtr& oldNode, const IXMLDOMNodePtr& newNode);
    // Copies a tree of elements and attributes, detached, in the same document. An empty name keeps the source's.
    static IXMLDOMNodePtr CloneNode(const IXMLDOMNodePtr& source, const _bstr_t& name);
};

// Walks the nodes of a text that a query selects.
class CXMLNodeSelection {
public:
    void Load(const _bstr_t& xml, const _bstr_t& query, bool validate, const INamespaceManager& namespaces);
    // Starts anew.
    void Select();
    bool NextNode();
    // Null before the first and after the last one.
    const IXMLDOMNodePtr& GetNode() const { return m_node; }
    const IXMLDOMDocument2Ptr& GetDocument() const { return m_document; }

private:
    IXMLDOMDocument2Ptr m_document;
    IXMLDOMNodeListPtr m_nodes;
    IXMLDOMNodePtr m_node;
    _bstr_t m_query;
};

// Writes a document from its root downwards.
class CXMLDocumentBuilder {
public:
    CXMLDocumentBuilder();
    // Goes on below an element of a document.
    CXMLDocumentBuilder(const IXMLDOMDocument2Ptr& document, const IXMLDOMNodePtr& element);

    // Both add below the current element and make the new one current.
    void AddElement(const _bstr_t& name);
    void CreateElement(const _bstr_t& name, const _bstr_t& namespaceURI);
    void SetAttribute(const _bstr_t& name, const _variant_t& value);
    void MoveToParent();
    _bstr_t GetXML() const;
    const IXMLDOMDocument2Ptr& GetDocument() const { return m_document; }

private:
    void Append(const IXMLDOMNodePtr& element);

    IXMLDOMDocument2Ptr m_document;
    IXMLDOMNodePtr m_current;
};

// The FDT document that tells of a communication error; the error is one of FdtCommunicationError. An empty error code
// or descriptor is left out; an empty root namespace leaves the root without one.
_bstr_t BuildCommunicationErrorDocument(std::int32_t error, const _bstr_t& tag, const _bstr_t& errorCode,
    const _bstr_t& descriptor, const _bstr_t& rootNamespace);
