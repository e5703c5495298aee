#pragma once

#include "Platform/Xml/Dom.h"

class CXMLComparer {
public:
    // Whether both trees hold the same elements with the same attributes, in any order. Text, namespace declarations
    // and elements without attributes do not count.
    static bool IsEqual(const IXMLDOMNodePtr& first, const IXMLDOMNodePtr& second);
};
