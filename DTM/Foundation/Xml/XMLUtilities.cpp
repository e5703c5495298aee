/*
 * Reads and edits DOM nodes by query, walks the nodes that a query selects, and builds documents
 * element by element. Select settles what a missing node or match means for the getters and
 * SetAttributeValue; the caller's place is passed down to it, so a failure names the public
 * method. A selection must be loaded before it is walked. The builder keeps a current element,
 * which is replaced by the one added below it and to which attributes go.
 */
#include "DTM/Foundation/Xml/XMLUtilities.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Xml/XMLLoader.h"

#include <algorithm>

namespace {

void Require(bool isGiven, const SourceLocation& here)
{
    if (!isGiven)
        throw CBaseException(here, ErrorCode::InvalidArgument, {});
}

// Null when nothing matches and nothing must.
IXMLDOMNodePtr Select(const IXMLDOMNodePtr& node, const _bstr_t& query, bool mustExist, const SourceLocation& here)
{
    Require(node != nullptr, here);
    const IXMLDOMNodePtr selected = query.empty() ? node : node->selectSingleNode(query);
    if (!selected && mustExist)
        throw CBaseException(here, ErrorCode::InvalidXPath, query);
    return selected;
}

IXMLDOMDocument2Ptr GetOwner(const IXMLDOMNodePtr& node)
{
    // A document has no owner; the node is then the document itself and is only cast.
    const IXMLDOMDocument2Ptr owner = node->ownerDocument();
    return owner ? owner : IXMLDOMDocument2Ptr(node);
}

void AddAttribute(const IXMLDOMNodePtr& element, const _bstr_t& name, const _variant_t& value)
{
    const IXMLDOMNodePtr attribute = GetOwner(element)->createAttribute(name);
    attribute->put_nodeValue(value);
    element->attributes()->setNamedItem(attribute);
}

}

_bstr_t CXMLUtilities::GetNodeValue(const IXMLDOMNodePtr& node, const _bstr_t& query, bool mustExist)
{
    const IXMLDOMNodePtr selected = Select(node, query, mustExist, HERE);
    return selected ? selected->nodeValue().ToText() : _bstr_t();
}

_variant_t CXMLUtilities::GetNodeValueVariant(const IXMLDOMNodePtr& node, const _bstr_t& query, bool mustExist)
{
    const IXMLDOMNodePtr selected = Select(node, query, mustExist, HERE);
    // An empty text, not an empty variant, so both getters answer alike without a match.
    return selected ? selected->nodeValue() : _variant_t(u"");
}

void CXMLUtilities::SetNodeValue(const IXMLDOMNodePtr& node, const _bstr_t& query, const _bstr_t& value)
{
    if (!node)
        return;
    if (const IXMLDOMNodePtr selected = node->selectSingleNode(query))
        selected->put_nodeValue(value);
}

_bstr_t CXMLUtilities::GetNodeName(const IXMLDOMNodePtr& node) { return node->nodeName(); }

_bstr_t CXMLUtilities::GetAttributeValue(
    const IXMLDOMNodePtr& node, const _bstr_t& query, const _bstr_t& name, bool mustExist)
{
    const IXMLDOMNodePtr element = Select(node, query, mustExist, HERE);
    if (!element)
        return {};
    const IXMLDOMNamedNodeMapPtr attributes = element->attributes();
    for (LONG i = 0; attributes && i < attributes->length(); ++i) {
        const IXMLDOMNodePtr attribute = attributes->item(i);
        // Asked for tag, this finds tag as well as fdt:tag, whichever comes first in the map;
        // asked for fdt:tag, it finds only that prefix.
        if (attribute->baseName() == name || attribute->nodeName() == name)
            return attribute->nodeValue().ToText();
    }
    if (mustExist)
        throw CBaseException(HERE, ErrorCode::MissingAttribute, name);
    return {};
}

void CXMLUtilities::SetAttributeValue(
    const IXMLDOMNodePtr& node, const _bstr_t& query, const _bstr_t& name, const _bstr_t& value)
{
    const IXMLDOMNodePtr element = Select(node, query, false, HERE);
    if (!element)
        return;
    // Here tag does not stand for fdt:tag: if only the prefixed one is there, a separate tag is
    // added.
    if (const IXMLDOMNodePtr attribute = element->selectSingleNode(u"./@" + name))
        attribute->put_nodeValue(value);
    else
        AddAttribute(element, name, value);
}

void CXMLUtilities::AddChildNode(
    const IXMLDOMNodePtr& parent, const IXMLDOMNodePtr& child, bool clone, bool insertFirst)
{
    const IXMLDOMNodePtr first = parent->firstChild();
    // Without a copy the child itself is inserted, which takes it away from its old parent.
    const IXMLDOMNodePtr node = clone ? child->cloneNode(true) : child;
    // A null reference node appends, and so does insertFirst when the parent has no children yet.
    parent->insertBefore(node, insertFirst ? first : nullptr);
}

void CXMLUtilities::InsertChildByXPath(
    const IXMLDOMNodePtr& node, const _bstr_t& query, const IXMLDOMNodePtr& child, bool clone, bool insertFirst)
{
    AddChildNode(node->selectSingleNode(query), child, clone, insertFirst);
}

void CXMLUtilities::InsertChildInOrder(
    const IXMLDOMNodePtr& parent, const IXMLDOMNodePtr& child, const std::vector<_bstr_t>& precedingNames)
{
    const auto isPreceding = [&](const IXMLDOMNodePtr& node) {
        return std::ranges::any_of(
            precedingNames, [qualified = node->nodeName(), local = node->baseName()](const _bstr_t& name) {
                return name == qualified || name == local;
            });
    };
    IXMLDOMNodePtr next = parent->firstChild();
    // With A and B as preceding names and the children A, B, C, A, the loop stops at C and the
    // child goes before it; the later A is not looked at. When all children precede, next ends as
    // null and the child is appended.
    while (next && isPreceding(next))
        next = next->nextSibling();
    parent->insertBefore(child, next);
}

void CXMLUtilities::RemoveXMLAttribute(const IXMLDOMNodePtr& element, const _bstr_t& name)
{
    const IXMLDOMElementPtr target = element;
    // The cast gives null for a null pointer or a node that is no element, and the && then keeps
    // removeAttribute from being called. Each of these failures comes out as InvalidArgument.
    Require(target && !CaptureFailure({}, [&] { target->removeAttribute(name); }).HasError(), HERE);
}

void CXMLUtilities::RemoveXMLElement(const IXMLDOMNodePtr& node)
{
    Require(node != nullptr, HERE);
    const IXMLDOMNodePtr parent = node->parentNode();
    // A detached node has no parent and is refused just like null.
    Require(parent && parent->removeChild(node), HERE);
}

void CXMLUtilities::ReplaceXMLElement(const IXMLDOMNodePtr& oldNode, const IXMLDOMNodePtr& newNode)
{
    Require(oldNode && newNode, HERE);
    const IXMLDOMNodePtr parent = oldNode->parentNode();
    Require(parent && parent->replaceChild(newNode, oldNode), HERE);
}

IXMLDOMNodePtr CXMLUtilities::CloneNode(const IXMLDOMNodePtr& source, const _bstr_t& name)
{
    Require(source != nullptr, HERE);
    const _bstr_t newName = name.empty() ? source->nodeName() : name;
    // Built anew because cloneNode could not change the name; the namespace is taken from the
    // source.
    const IXMLDOMNodePtr copy = GetOwner(source)->createNode(EXmlNodeType::Element, newName, source->namespaceURI());
    if (!copy)
        throw CBaseException(HERE, ErrorCode::UnknownError, u"Fail to create new XML node.");

    const IXMLDOMNamedNodeMapPtr attributes = source->attributes();
    for (LONG i = 0; attributes && i < attributes->length(); ++i)
        AddAttribute(copy, attributes->item(i)->nodeName(), attributes->item(i)->nodeValue());
    // Only the top element is renamed: child elements are cloned with an empty name and keep
    // theirs. Text, comments and the like are copied whole by cloneNode.
    for (IXMLDOMNodePtr child = source->firstChild(); child; child = child->nextSibling())
        copy->appendChild(child->nodeType() == EXmlNodeType::Element ? CloneNode(child, {}) : child->cloneNode(true));
    return copy;
}

void CXMLNodeSelection::Load(
    const _bstr_t& xml, const _bstr_t& query, bool validate, const INamespaceManager& namespaces)
{
    // When this throws, nothing has been assigned yet, so a failed Load leaves the former
    // selection as it was.
    m_document = GetXMLLoader().LoadFromString(xml, validate, namespaces);
    m_query = query;
    Select();
}

void CXMLNodeSelection::Select()
{
    m_nodes = m_document->selectNodes(m_query);
    m_node.Reset();
}

bool CXMLNodeSelection::NextNode()
{
    m_node = m_nodes->nextNode();
    return m_node != nullptr;
}

CXMLDocumentBuilder::CXMLDocumentBuilder()
    : m_document(CreateDomDocument())
{
}

CXMLDocumentBuilder::CXMLDocumentBuilder(const IXMLDOMDocument2Ptr& document, const IXMLDOMNodePtr& element)
    : m_document(document)
    , m_current(element)
{
}

void CXMLDocumentBuilder::AddElement(const _bstr_t& name) { Append(m_document->createElement(name)); }

void CXMLDocumentBuilder::CreateElement(const _bstr_t& name, const _bstr_t& namespaceURI)
{
    Append(m_document->createNode(EXmlNodeType::Element, name, namespaceURI));
}

void CXMLDocumentBuilder::Append(const IXMLDOMNodePtr& element)
{
    // Without a current element the new one becomes the root, and a document takes only one.
    m_current = m_current ? m_current->appendChild(element) : m_document->appendChild(element);
}

void CXMLDocumentBuilder::SetAttribute(const _bstr_t& name, const _variant_t& value)
{
    // Needs a current element: an empty builder has none before its first AddElement or
    // CreateElement.
    IXMLDOMElementPtr(m_current)->setAttribute(name, value);
}

void CXMLDocumentBuilder::MoveToParent()
{
    // From the root this leads to the document node, where no attribute can be set, and from there
    // to null.
    if (m_current)
        m_current = m_current->parentNode();
}

_bstr_t CXMLDocumentBuilder::GetXML() const { return m_document->xml(); }

_bstr_t BuildCommunicationErrorDocument(std::int32_t error, const _bstr_t& tag, const _bstr_t& errorCode,
    const _bstr_t& descriptor, const _bstr_t& rootNamespace)
{
    CXMLDocumentBuilder builder;
    if (rootNamespace.empty())
        builder.AddElement(u"FDT");
    else
        builder.CreateElement(u"FDT", rootNamespace);
    // FDT is current here, so this goes below it and becomes current itself; the attributes that
    // follow are its own.
    builder.CreateElement(u"CommunicationError", u"x-schema:FDTDataTypesSchema.xml");
    builder.SetAttribute(u"communicationError", FdtCommunicationErrorToString(error));
    builder.SetAttribute(u"tag", tag);
    // The tag above is written even when empty; these two are not.
    if (!errorCode.empty())
        builder.SetAttribute(u"errorCode", errorCode);
    if (!descriptor.empty())
        builder.SetAttribute(u"descriptor", descriptor);
    return builder.GetXML();
}
