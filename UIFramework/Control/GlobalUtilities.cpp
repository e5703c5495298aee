/*
 * Creates XML documents and reads values from them, answering null or a default text where
 * something is absent.
 */
#include "UIFramework/Control/GlobalUtilities.h"

#include "Platform/Text/Numbers.h"

namespace {

IXMLDOMDocument2Ptr CreatePlainDocument()
{
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    if (document) {
        // Loading must be synchronous, or load could return before the document is parsed and its
        // answer would mean little.
        document->put_async(false);
        // Well-formed text is enough; it is not checked against a DTD or schema.
        document->put_validateOnParse(false);
    }
    return document;
}

}

std::uint32_t CGlobalUtilities::ToULong(const _bstr_t& text) { return ParseUInt32(text, 10).value; }

IXMLDOMDocument2Ptr CGlobalUtilities::CreateDocumentFromText(const _bstr_t& xml)
{
    const IXMLDOMDocument2Ptr document = CreatePlainDocument();
    return document && document->loadXML(xml) ? document : nullptr;
}

IXMLDOMDocument2Ptr CGlobalUtilities::LoadDocumentFromFile(const _bstr_t& path)
{
    const IXMLDOMDocument2Ptr document = CreatePlainDocument();
    return document && document->load(path) ? document : nullptr;
}

_bstr_t CGlobalUtilities::GetNodeText(const IXMLDOMNodePtr& node, const _bstr_t& query, const _bstr_t& defaultText)
{
    const IXMLDOMNodePtr selected = node->selectSingleNode(query);
    return selected ? selected->text() : defaultText;
}
