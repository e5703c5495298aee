#pragma once

#include "Platform/Xml/Dom.h"

#include <initializer_list>
#include <span>

// What all documents of this folder share: elements of the FDT data types and attributes written as a list.

struct SAttributeValue {
    const OLECHAR* name;
    _bstr_t value;
};

// Creates missing attributes, replaces present ones.
void SetAttributes(const IXMLDOMNodePtr& element, std::initializer_list<SAttributeValue> attributes);

// A new element "fdt:" + name that stands nowhere yet.
IXMLDOMNodePtr CreateFdtElement(
    const IXMLDOMDocument2Ptr& document, const OLECHAR* name, std::initializer_list<SAttributeValue> attributes = {});

void RemoveNode(const IXMLDOMNodePtr& node);
