#pragma once

#include "Platform/Xml/Dom.h"
#include "Platform/Xml/NodeMemory.h"

#include <string_view>
#include <unordered_map>

// Operations on trees of nodes. None of them recurses, so a tree may be of any depth.
namespace Platform::Xml {

class Document;

// A name as written; each document has one of a kind, so that nodes are compared by its address.
struct Name {
    _bstr_t text;
    const Name* prefix = nullptr; // null without one; a name with several colons has none
    const Name* local = nullptr; // itself without a prefix
    Document* document = nullptr;
    bool isDeclaration = false; // "xmlns" or "xmlns:..."

    // Of a declaration: the prefix that it declares, null for the default namespace.
    const Name* DeclaredPrefix() const { return prefix != nullptr ? local : nullptr; }
};

struct ParseFailure {
    HRESULT code = S_OK;
    _bstr_t reason;
    _bstr_t sourceText;
    _bstr_t url;
    LONG line = 0;
    LONG position = 0;
    LONG filePosition = 0;
};

struct SelectionPrefix {
    _bstr_t prefix;
    _bstr_t uri;
};

class Element final : public IXMLDOMElement {
public:
    using IXMLDOMElement::IXMLDOMElement;
};

class Leaf final : public IXMLDOMNode {
public:
    using IXMLDOMNode::IXMLDOMNode;
};

class Document final : public IXMLDOMDocument2 {
public:
    Document();

    const Name* GetName(std::u16string_view text);
    const Name* FindName(std::u16string_view text) const; // null when no node ever bore it

    NodeMemory memory; // for its nodes; one that moves away stays where it lies
    Node looseNodes;
    const Name* textName;
    _bstr_t declaration; // what stands in <?xml ...?>; empty without one
    ParseFailure failure;
    bool isValidating = true;
    IXMLDOMSchemaCollectionPtr schemaCache;
    std::vector<SelectionPrefix> selectionPrefixes;

private:
    std::unordered_map<std::u16string_view, std::unique_ptr<Name>> m_names;
};

inline Node& GetNode(const IXMLDOMNode& node) { return const_cast<IXMLDOMNode&>(node); }
inline IXMLDOMNode& GetInterface(Node& node) { return static_cast<IXMLDOMNode&>(node); }
inline IXMLDOMNodePtr ToPointer(Node* node) { return node != nullptr ? &GetInterface(*node) : nullptr; }

inline Document& GetDocument(const Node& node) { return *node.name->document; }
inline bool IsElement(const Node& node) { return node.type == EXmlNodeType::Element; }
inline bool IsText(const Node& node) { return node.type == EXmlNodeType::Text; }
inline bool HasChildren(const Node& node) { return IsElement(node) || node.type == EXmlNodeType::Document; }
// The parent or an attribute's element; null for a node that stands nowhere.
Node* GetOwner(const Node& node);
// The same, but null for an attribute.
Node* GetParent(const Node& node);
// In document order below a top, without attributes; null at the end.
Node* GetNextInTree(const Node& node, const Node& top);
// Null when there is none; a null name is none's.
Node* FindAttribute(const Node& element, const Name* name);

// A new one stands nowhere and must be linked or held at once.
Node* CreateNode(Document& document, EXmlNodeType type, const Name* name);
Node* CreateNode(Document& document, NodeMemory& memory, EXmlNodeType type, const Name* name);
IXMLDOMNodePtr CloneNode(const Node& source, bool isDeep);

// Plain linking of a node that nobody holds yet, before null at the end; attributes go to the attributes.
void Link(Node& owner, Node& node, Node* before = nullptr);
// Puts a held node to another place, also from another document.
void Move(Node& owner, Node& node, Node* before = nullptr);
// Takes a node out; it is freed when nobody holds it.
void Remove(Node& node);
void RemoveChildren(Node& node);

// The URI of a prefix in force at an element; null when none is declared.
const _bstr_t* FindNamespace(const Node* element, const Name* prefix);
// The URI of a node's own name; null when it has none.
const _bstr_t* FindNamespace(const Node& node);
// What is in force at an element beside its own xmlns attributes.
std::vector<Declaration> GetInheritedDeclarations(const Node& element);

_bstr_t GetText(const Node& node);

}
