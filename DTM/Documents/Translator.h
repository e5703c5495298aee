#pragma once

#include "Platform/Xml/Dom.h"

class CTranslator {
public:
    // Replaces every attribute value of the form "{key}" by the key's text in the current language. For documents of
    // our own making only: others may hold such values as data.
    static void TranslateAttributeValues(const IXMLDOMDocument2Ptr& document);
};
