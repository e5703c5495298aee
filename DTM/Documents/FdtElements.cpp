#include "DTM/Documents/FdtElements.h"

#include "DTM/Foundation/XMLUtilities.h"

#include <algorithm>
#include <string>

namespace {

bool IsIllegal(char16_t character)
{
    return character < u' ' && character != u'\t' && character != u'\n' && character != u'\r';
}

}

_bstr_t ToXmlText(const _bstr_t& text)
{
    const std::u16string_view view = text.View();
    if (std::none_of(view.begin(), view.end(), IsIllegal))
        return text;
    std::u16string legal(view.substr(0, view.find(u'\0')));
    std::replace_if(legal.begin(), legal.end(), IsIllegal, u'?');
    return legal;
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
