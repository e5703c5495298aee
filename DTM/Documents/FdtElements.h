#pragma once

#include "Platform/Xml/Dom.h"

#include <initializer_list>
#include <vector>

// What the documents of this folder share.

struct SAttributeValue {
    const OLECHAR* name;
    _bstr_t value;
};

// Up to the first zero character: texts of the device are filled up with zeros, which no XML document can hold.
_bstr_t ToXmlText(const _bstr_t& text);

// Creates missing attributes and replaces present ones, with the values as ToXmlText gives them.
void SetAttributes(const IXMLDOMElementPtr& element, std::initializer_list<SAttributeValue> attributes);

// A new element "fdt:" + name that stands nowhere yet.
IXMLDOMElementPtr CreateFdtElement(
    const IXMLDOMDocument2Ptr& document, const OLECHAR* name, std::initializer_list<SAttributeValue> attributes = {});

// All matches, in document order.
std::vector<IXMLDOMNodePtr> SelectNodes(const IXMLDOMNodePtr& from, const _bstr_t& query);

// Removes the first match, if there is one.
void RemoveFirst(const IXMLDOMNodePtr& from, const _bstr_t& query);
