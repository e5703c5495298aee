#include "DTM/Documents/Translator.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Text/LanguageSupport.h"

void CTranslator::TranslateAttributeValues(const IXMLDOMDocument2Ptr& document)
{
    if (!document)
        throw CBaseException(HERE, ErrorCode::InvalidArgument, {});
    for (const IXMLDOMNodePtr& attribute : SelectNodes(document, u"//@*")) {
        const _bstr_t value = attribute->nodeValue().ToText();
        const std::u16string_view view = value.View();
        if (view.size() >= 2 && view.front() == u'{' && view.back() == u'}')
            attribute->put_nodeValue(GetLanguageSupport().GetText(view.substr(1, view.size() - 2)));
    }
}
