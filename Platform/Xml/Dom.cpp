/*
 * Puts the DOM interfaces on top of the node tree. A node is its own interface object, while
 * lists, attribute maps and parse errors are small separate objects that hold counted pointers or
 * copies. Calls that insert, replace or remove children check their arguments through Require and
 * CheckPlace before they touch the tree, so a refused argument leaves it as it was. Both ways of
 * loading go through Load, which empties the document, runs the parser and stores the outcome for
 * parseError.
 */
#include "Platform/Xml/Dom.h"

#include "Platform/Com/ComError.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Xml/Loader.h"
#include "Platform/Xml/Query.h"
#include "Platform/Xml/Tree.h"
#include "Platform/Xml/Writer.h"

#include <algorithm>
#include <new>
#include <unordered_set>

using namespace Platform::Xml;

namespace {

// Its members are fixed when it is made, so a caller may move or remove nodes of the tree while
// going through it. The position of nextNode belongs to the list, not to the caller: two users of
// one list advance each other.
class NodeList final : public ComObject<IXMLDOMNodeList> {
public:
    explicit NodeList(std::vector<IXMLDOMNodePtr> nodes)
        : m_nodes(std::move(nodes))
    {
    }

    LONG length() const override { return static_cast<LONG>(m_nodes.size()); }
    IXMLDOMNodePtr item(LONG index) const override
    {
        // Both bounds are tested before the cast, which would turn a negative index into a huge
        // one.
        return index >= 0 && index < length() ? m_nodes[static_cast<std::size_t>(index)] : nullptr;
    }
    // The position stops at the length, so further calls at the end keep answering null until
    // reset. Calls of item do not move it.
    IXMLDOMNodePtr nextNode() override { return m_next < length() ? item(m_next++) : nullptr; }
    void reset() override { m_next = 0; }

private:
    const std::vector<IXMLDOMNodePtr> m_nodes;
    LONG m_next = 0;
};

// Holds the element and walks its chain of attributes on each call, with nothing cached. An index
// is therefore good only until the next change: once item 0 is removed, the former item 1 answers
// to 0.
class AttributeMap final : public ComObject<IXMLDOMNamedNodeMap> {
public:
    explicit AttributeMap(IXMLDOMNodePtr element)
        : m_element(std::move(element))
    {
    }

    LONG length() const override
    {
        LONG count = 0;
        for (const Node* attribute = GetFirst(); attribute != nullptr; attribute = attribute->next)
            ++count;
        return count;
    }
    IXMLDOMNodePtr item(LONG index) const override
    {
        // A negative index starts at null and skips the loop. Index 2 takes two steps, and running
        // off the chain also ends in null.
        Node* attribute = index >= 0 ? GetFirst() : nullptr;
        for (; attribute != nullptr && index > 0; --index)
            attribute = attribute->next;
        return ToPointer(attribute);
    }
    IXMLDOMNodePtr getNamedItem(const _bstr_t& name) const override
    {
        // The document is asked for anew each time, since the element may have been moved into
        // another one after the map was made.
        const Node& element = GetNode(*m_element);
        return ToPointer(FindAttribute(element, GetDocument(element).FindName(name)));
    }
    IXMLDOMNodePtr setNamedItem(const IXMLDOMNodePtr& attribute) override;

private:
    Node* GetFirst() const { return GetNode(*m_element).firstAttribute; }

    const IXMLDOMNodePtr m_element;
};

// Keeps a copy of the failure, so an object that a caller holds does not change when the document
// is loaded again.
class ParseErrorObject final : public ComObject<IXMLDOMParseError> {
public:
    explicit ParseErrorObject(const ParseFailure& failure)
        : m_failure(failure)
    {
    }

    HRESULT errorCode() const override { return m_failure.code; }
    _bstr_t reason() const override { return m_failure.reason; }
    _bstr_t srcText() const override { return m_failure.sourceText; }
    _bstr_t url() const override { return m_failure.url; }
    LONG line() const override { return m_failure.line; }
    LONG linepos() const override { return m_failure.position; }
    LONG filepos() const override { return m_failure.filePosition; }

private:
    const ParseFailure m_failure;
};

// The namespaces that a document declares; only to be listed.
class NamespaceList final : public ComObject<IXMLDOMSchemaCollection> {
public:
    explicit NamespaceList(std::vector<_bstr_t> uris)
        : m_uris(std::move(uris))
    {
    }

    void add(const _bstr_t&, const _variant_t&) override { ThrowComError(E_NOTIMPL); }
    IXMLDOMNodePtr get(const _bstr_t&) const override { ThrowComError(E_NOTIMPL); }
    LONG length() const override { return static_cast<LONG>(m_uris.size()); }
    _bstr_t namespaceURI(LONG index) const override
    {
        // Throws for a bad index, where the node list and the attribute map answer null.
        if (index < 0 || index >= length())
            ThrowComError(E_INVALIDARG);
        return m_uris[static_cast<std::size_t>(index)];
    }

private:
    const std::vector<_bstr_t> m_uris;
};

void Require(bool condition)
{
    if (!condition)
        ThrowComError(E_INVALIDARG);
}

// The reference is good only as long as some pointer holds the node; callers here rely on the one
// they were passed.
Node& Require(const IXMLDOMNodePtr& node)
{
    Require(static_cast<bool>(node));
    return GetNode(*node);
}

const Name* GetValidName(Document& document, const _bstr_t& text)
{
    // Checked first, so that a text which is no name is not handed to the document.
    Require(IsName(text));
    return document.GetName(text);
}

IXMLDOMNodePtr MakeNode(Document& document, EXmlNodeType type, const Name* name)
{
    return ToPointer(CreateNode(document, type, name));
}

void SetValue(Node& element, const Name* name, const _bstr_t& value)
{
    // An attribute that exists keeps its node and its place; pointers to it see the new value.
    Node* attribute = FindAttribute(element, name);
    if (attribute == nullptr) {
        attribute = CreateNode(GetDocument(element), EXmlNodeType::Attribute, name);
        Link(element, *attribute);
    }
    attribute->value = value;
}

// A document holds one element and no text; nothing may come to stand below itself.
void CheckPlace(const Node& parent, const Node& child, const Node* replaced)
{
    // HasChildren asks for a kind of node that can hold children, not for present ones, or nothing
    // could enter an empty element. Attributes are refused here because they come in through
    // setNamedItem.
    Require(HasChildren(parent) && child.type != EXmlNodeType::Attribute && child.type != EXmlNodeType::Document);
    if (parent.type == EXmlNodeType::Document) {
        Require(!IsText(child));
        // Only a new element needs the search. The element already there is accepted if it is the
        // child itself, being moved, or the one to be replaced: with <a/> in the document,
        // appending b throws, but replacing a by b passes.
        for (const Node* other = IsElement(child) ? parent.firstChild : nullptr; other != nullptr; other = other->next)
            Require(!IsElement(*other) || other == &child || other == replaced);
    }
    // Needed beside the walk below, which an element without children skips and could so be put
    // into itself.
    Require(&parent != &child);
    // Only a node with children can stand above the parent. If a holds b and b holds c, moving a
    // into c climbs c, b, a and throws; without this the branch would become a ring cut off from
    // the tree.
    if (child.firstChild != nullptr)
        for (const Node* above = &parent; above != nullptr; above = GetParent(*above))
            Require(above != &child);
}

std::vector<IXMLDOMNodePtr> ToPointers(const std::vector<Node*>& nodes)
{
    std::vector<IXMLDOMNodePtr> pointers;
    pointers.reserve(nodes.size());
    std::transform(nodes.begin(), nodes.end(), std::back_inserter(pointers), ToPointer);
    return pointers;
}

// The cast rests on Document being the class behind any IXMLDOMDocument2; another class deriving
// from the interface would break it.
Document& ToDocument(IXMLDOMDocument2& document) { return static_cast<Document&>(document); }
const Document& ToDocument(const IXMLDOMDocument2& document) { return static_cast<const Document&>(document); }

template <class LoadInto> bool Load(Document& document, LoadInto loadInto)
{
    // Drops content alone: schemas, the validation switch and the selection prefixes outlast a
    // load.
    const auto clear = [&] {
        RemoveChildren(GetNode(document));
        document.declaration = {};
    };
    clear();
    // Stored on success too, so that parseError does not report the failure of an earlier load.
    document.failure = loadInto();
    if (SUCCEEDED(document.failure.code))
        return true;
    // The parser may have built part of the tree before it failed; a failed load leaves the
    // document empty.
    clear();
    return false;
}

// The declarations as they would stand in an element.
std::vector<SelectionPrefix> ReadSelectionPrefixes(const _bstr_t& declarations)
{
    // A scratch document lets the parser do the work: xmlns:x='urn:a' becomes <a xmlns:x='urn:a'/>
    // and yields the prefix x with urn:a. Other attributes and declarations without a prefix are
    // passed over. The holder must live until the loop is done with the nodes.
    const ComPtr<Document> holder(new Document());
    Require(SUCCEEDED(LoadText(*holder, u"<a " + declarations + u"/>").code));
    std::vector<SelectionPrefix> prefixes;
    for (const Node* attribute = GetNode(*holder).firstChild->firstAttribute; attribute != nullptr;
         attribute = attribute->next)
        if (attribute->name->isDeclaration && attribute->name->DeclaredPrefix() != nullptr)
            prefixes.push_back({ attribute->name->local->text, attribute->value });
    return prefixes;
}

}

IXMLDOMNodePtr AttributeMap::setNamedItem(const IXMLDOMNodePtr& attribute)
{
    Node& node = Require(attribute);
    Node& element = GetNode(*m_element);
    Require(node.type == EXmlNodeType::Attribute);
    // Looked up by text in the element's own document, because the attribute may come from another
    // one. This must precede the move, after which the element holds two attributes of that name.
    Node* old = FindAttribute(element, GetDocument(element).FindName(node.name->text));
    if (old == &node)
        return attribute;
    // The old attribute serves as the mark for the place and goes afterwards: with a, b, c a new b
    // gives a, new b, old b, c and then a, new b, c.
    Move(element, node, old);
    if (old != nullptr)
        Remove(*old);
    return attribute;
}

HRESULT IXMLDOMNode::QueryInterface(REFIID iid, void** object)
{
    if (object == nullptr)
        return E_POINTER;
    *object = nullptr;
    // The answer depends on the kind of node as well as on the identifier, and the type tests are
    // what makes the downcasts below valid. IUnknown gives the same pointer as IXMLDOMNode, as COM
    // demands one identity per object.
    if (iid == IXMLDOMNode::Iid || iid == IUnknown::Iid)
        *object = this;
    else if (iid == IXMLDOMElement::Iid && type == EXmlNodeType::Element)
        *object = static_cast<IXMLDOMElement*>(this);
    else if (iid == IXMLDOMDocument2::Iid && type == EXmlNodeType::Document)
        *object = static_cast<IXMLDOMDocument2*>(this);
    if (*object == nullptr)
        return E_NOINTERFACE;
    AddRef();
    return S_OK;
}

EXmlNodeType IXMLDOMNode::nodeType() const { return type; }
_bstr_t IXMLDOMNode::nodeName() const { return name->text; }
_bstr_t IXMLDOMNode::baseName() const { return name->local->text; }

_bstr_t IXMLDOMNode::namespaceURI() const
{
    const _bstr_t* uri = FindNamespace(*this);
    return uri != nullptr ? *uri : _bstr_t();
}

_variant_t IXMLDOMNode::nodeValue() const
{
    if (!HasChildren(*this))
        return value;
    _variant_t none;
    none.vt = VT_NULL;
    return none;
}

void IXMLDOMNode::put_nodeValue(const _variant_t& newValue)
{
    Require(type == EXmlNodeType::Attribute || IsText(*this));
    value = newValue.ToText();
}

_bstr_t IXMLDOMNode::text() const { return GetText(*this); }

void IXMLDOMNode::put_text(const _bstr_t& newText)
{
    if (type != EXmlNodeType::Element)
        return put_nodeValue(newText);
    // Comes before the test for an empty text, so that setting one leaves an element without
    // children instead of one with an empty text node.
    RemoveChildren(*this);
    if (newText.empty())
        return;
    Node* node = CreateNode(GetDocument(*this), EXmlNodeType::Text, GetDocument(*this).textName);
    Link(*this, *node);
    node->value = newText;
}

_bstr_t IXMLDOMNode::xml() const { return Write(*this); }

IXMLDOMDocument2Ptr IXMLDOMNode::ownerDocument() const
{
    return type != EXmlNodeType::Document ? &GetDocument(*this) : nullptr;
}

IXMLDOMNodePtr IXMLDOMNode::parentNode() const { return ToPointer(GetParent(*this)); }

IXMLDOMNodeListPtr IXMLDOMNode::childNodes() const
{
    // Filled at once, so nodes added later do not show up, unlike in the map that attributes
    // answers.
    std::vector<IXMLDOMNodePtr> children;
    for (Node* child = Node::firstChild; child != nullptr; child = child->next)
        children.push_back(ToPointer(child));
    return MakeObject<NodeList>(std::move(children));
}

IXMLDOMNodePtr IXMLDOMNode::firstChild() const { return ToPointer(Node::firstChild); }

// Attributes are chained through the same field, so without the test one attribute would name the
// next as its sibling.
IXMLDOMNodePtr IXMLDOMNode::nextSibling() const { return type != EXmlNodeType::Attribute ? ToPointer(next) : nullptr; }

IXMLDOMNamedNodeMapPtr IXMLDOMNode::attributes() const
{
    return type == EXmlNodeType::Element ? MakeObject<AttributeMap>(ToPointer(&GetNode(*this))) : nullptr;
}

bool IXMLDOMNode::hasChildNodes() const { return Node::firstChild != nullptr; }

IXMLDOMNodePtr IXMLDOMNode::appendChild(const IXMLDOMNodePtr& child) { return insertBefore(child, nullptr); }

IXMLDOMNodePtr IXMLDOMNode::insertBefore(const IXMLDOMNodePtr& child, const IXMLDOMNodePtr& before)
{
    Node& node = Require(child);
    Node* following = before ? &GetNode(*before) : nullptr;
    // The mark must be a child of this very node; one from elsewhere would put the node into a
    // foreign chain.
    Require(following == nullptr || GetParent(*following) == this);
    CheckPlace(*this, node, nullptr);
    // A node to be inserted before itself already stands in its place, and Move would be given the
    // moved node as its own mark.
    if (following != &node)
        Move(*this, node, following);
    return child;
}

IXMLDOMNodePtr IXMLDOMNode::removeChild(const IXMLDOMNodePtr& child)
{
    Node& node = Require(child);
    // Keeps a caller from removing, through this node, a child that belongs to another.
    Require(GetParent(node) == this);
    Remove(node);
    return child;
}

IXMLDOMNodePtr IXMLDOMNode::replaceChild(const IXMLDOMNodePtr& newChild, const IXMLDOMNodePtr& oldChild)
{
    Node& newNode = Require(newChild);
    Node& oldNode = Require(oldChild);
    Require(GetParent(oldNode) == this);
    // The old node is named so that the single element of a document can be exchanged.
    CheckPlace(*this, newNode, &oldNode);
    // Replacing a node by itself changes nothing; the removal below would otherwise take it out.
    // In the other case the new node goes in first, because the old one marks the place.
    if (&newNode != &oldNode) {
        Move(*this, newNode, &oldNode);
        Remove(oldNode);
    }
    return oldChild;
}

IXMLDOMNodePtr IXMLDOMNode::cloneNode(bool deep) const
{
    if (type == EXmlNodeType::Document)
        ThrowComError(E_NOTIMPL);
    return CloneNode(*this, deep);
}

IXMLDOMNodePtr IXMLDOMNode::selectSingleNode(const _bstr_t& query) const
{
    const std::vector<Node*> found = Select(*this, query, ESelect::First);
    return ToPointer(!found.empty() ? found.front() : nullptr);
}

IXMLDOMNodeListPtr IXMLDOMNode::selectNodes(const _bstr_t& query) const
{
    return MakeObject<NodeList>(ToPointers(Select(*this, query, ESelect::All)));
}

_variant_t IXMLDOMElement::getAttribute(const _bstr_t& wanted) const
{
    const Node& element = GetNode(*this);
    if (const Node* attribute = FindAttribute(element, GetDocument(element).FindName(wanted)))
        return attribute->value;
    _variant_t none;
    none.vt = VT_NULL;
    return none;
}

void IXMLDOMElement::setAttribute(const _bstr_t& newName, const _variant_t& newValue)
{
    Node& element = GetNode(*this);
    // The name is checked and the value converted before SetValue runs, so a failure in either
    // leaves the element unchanged.
    SetValue(element, GetValidName(GetDocument(element), newName), newValue.ToText());
}

void IXMLDOMElement::removeAttribute(const _bstr_t& oldName)
{
    const Node& element = GetNode(*this);
    if (Node* attribute = FindAttribute(element, GetDocument(element).FindName(oldName)))
        Remove(*attribute);
}

bool IXMLDOMDocument2::load(const _variant_t& path)
{
    Document& document = ToDocument(*this);
    return Load(document, [&] { return LoadFile(document, path.ToText()); });
}

bool IXMLDOMDocument2::loadXML(const _bstr_t& xml)
{
    Document& document = ToDocument(*this);
    return Load(document, [&] { return LoadText(document, xml); });
}

IXMLDOMParseErrorPtr IXMLDOMDocument2::parseError() const
{
    return MakeObject<ParseErrorObject>(ToDocument(*this).failure);
}

// Without effect: load does its work before it returns, so there is nothing to wait for.
void IXMLDOMDocument2::put_async(bool) { }
void IXMLDOMDocument2::put_validateOnParse(bool validate) { ToDocument(*this).isValidating = validate; }
void IXMLDOMDocument2::put_resolveExternals(bool) { }
void IXMLDOMDocument2::put_schemas(const IXMLDOMSchemaCollectionPtr& schemas)
{
    ToDocument(*this).schemaCache = schemas;
}

IXMLDOMSchemaCollectionPtr IXMLDOMDocument2::namespaces() const
{
    const Node& top = GetNode(*this);
    std::vector<_bstr_t> uris;
    std::unordered_set<std::u16string_view> known; // lies in the nodes
    const auto add = [&](const _bstr_t& uri) {
        // Only the first insertion of a text succeeds, so the list is free of duplicates and in
        // order of first appearance: urn:x, urn:y, urn:x gives urn:x, urn:y. The set holds views,
        // so the tree must not change during the walk.
        if (known.insert(uri.View()).second)
            uris.push_back(uri);
    };
    for (const Node* node = &top; node != nullptr; node = GetNextInTree(*node, top)) {
        const Node* attribute = node->hasNamespaceAttributes ? node->firstAttribute : nullptr;
        for (; attribute != nullptr; attribute = attribute->next)
            if (attribute->name->isDeclaration)
                add(attribute->value);
        // Elements made by createNode carry their namespace here and not as an attribute, so both
        // sources have to be read.
        if (node->declarations != nullptr)
            for (const Declaration& declaration : *node->declarations)
                add(declaration.uri);
    }
    return !uris.empty() ? MakeObject<NamespaceList>(std::move(uris)) : nullptr;
}

void IXMLDOMDocument2::setProperty(const _bstr_t& property, const _variant_t& setting)
{
    Require(property == u"SelectionNamespaces");
    // The prefixes are read completely before the assignment; a malformed text throws and the
    // former ones stay in force.
    ToDocument(*this).selectionPrefixes = ReadSelectionPrefixes(setting.ToText());
}

IXMLDOMElementPtr IXMLDOMDocument2::documentElement() const
{
    Node* child = GetNode(*this).firstChild;
    // Passes over what may stand before the element, such as comments. Null when the document
    // holds no element.
    while (child != nullptr && !IsElement(*child))
        child = child->next;
    return ToPointer(child);
}

IXMLDOMElementPtr IXMLDOMDocument2::createElement(const _bstr_t& newName)
{
    return createNode(EXmlNodeType::Element, newName, {});
}

IXMLDOMNodePtr IXMLDOMDocument2::createAttribute(const _bstr_t& newName)
{
    Document& document = ToDocument(*this);
    // The attribute belongs to no element yet; setNamedItem puts it into one, as appendChild
    // refuses attributes.
    return MakeNode(document, EXmlNodeType::Attribute, GetValidName(document, newName));
}

IXMLDOMNodePtr IXMLDOMDocument2::createNode(EXmlNodeType newType, const _bstr_t& newName, const _bstr_t& uri)
{
    Require(newType == EXmlNodeType::Element);
    Document& document = ToDocument(*this);
    IXMLDOMNodePtr node = MakeNode(document, newType, GetValidName(document, newName));
    if (!uri.empty()) {
        // Binds the prefix of the name itself: "x:a" with urn:x declares x as urn:x on this
        // element, which holds wherever it is put.
        const Declaration own { GetNode(*node).name->prefix, uri };
        GetNode(*node).declarations = std::make_unique<std::vector<Declaration>>(1, own);
    }
    return node;
}

IXMLDOMDocument2Ptr CreateDomDocument()
{
    try {
        return IXMLDOMDocument2Ptr(new Document());
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

_bstr_t Platform::QuoteForQuery(const _bstr_t& text)
{
    std::u16string quoted = u"'";
    // Doubles each quote inside, so that it does not end the value: it's becomes 'it''s'.
    for (const OLECHAR character : text.View())
        quoted.append(character == u'\'' ? 2 : 1, character);
    return quoted + u"'";
}
