#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"
#include "UIFramework/Control/Texts.h"

#include <cstdint>

// What user interfaces need to read documents of the DTM.
class CGlobalUtilities {
public:
    // The whole number that the text begins with, or 0.
    static std::uint32_t ToULong(const _bstr_t& text);
    // Both are null when the document does not parse.
    static IXMLDOMDocument2Ptr CreateDocumentFromText(const _bstr_t& xml);
    static IXMLDOMDocument2Ptr LoadDocumentFromFile(const _bstr_t& path);
    // The value of the attribute or text that the query selects first; the default only when there is none. A missing
    // node throws _com_error.
    static _bstr_t GetNodeText(const IXMLDOMNodePtr& node, const _bstr_t& query, const _bstr_t& defaultText = {});
    static QString GetNodeQString(const IXMLDOMNodePtr& node, const _bstr_t& query)
    {
        return ToQString(GetNodeText(node, query));
    }
};
