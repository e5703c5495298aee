#include "DTM/Documents/FdtElements.h"

#include "DTM/Foundation/Xml/XMLUtilities.h"

#include <string_view>
#include <utility>

_bstr_t ToXmlText(const _bstr_t& text)
{
    const std::u16string_view view = text.View();
    const std::size_t length = view.find(u'\0');
    return length == view.npos ? text : _bstr_t(view.substr(0, length));
}

void SetAttributes(const IXMLDOMElementPtr& element, std::initializer_list<SAttributeValue> attributes)
{
    for (const SAttributeValue& attribute : attributes)
        element->setAttribute(attribute.name, ToXmlText(attribute.value));
}

IXMLDOMElementPtr CreateFdtElement(
    const IXMLDOMDocument2Ptr& document, const OLECHAR* name, std::initializer_list<SAttributeValue> attributes)
{
    const IXMLDOMElementPtr element
        = document->createNode(EXmlNodeType::Element, _bstr_t(u"fdt:") + name, u"x-schema:FDTDataTypesSchema.xml");
    SetAttributes(element, attributes);
    return element;
}

std::vector<IXMLDOMNodePtr> SelectNodes(const IXMLDOMNodePtr& from, const _bstr_t& query)
{
    const IXMLDOMNodeListPtr list = from->selectNodes(query);
    std::vector<IXMLDOMNodePtr> nodes;
    while (IXMLDOMNodePtr node = list->nextNode())
        nodes.push_back(std::move(node));
    return nodes;
}

void RemoveFirst(const IXMLDOMNodePtr& from, const _bstr_t& query)
{
    if (const IXMLDOMNodePtr node = from->selectSingleNode(query))
        CXMLUtilities::RemoveXMLElement(node);
}
