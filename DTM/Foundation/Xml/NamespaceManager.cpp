/*
 * Gathers namespace declarations as one text and hands them to a document, whose later queries can
 * then use the prefixes; the common FDT manager fills such a collection once, in its constructor.
 */
#include "DTM/Foundation/Xml/NamespaceManager.h"

void CNamespaceManager::ApplyToDocument(const IXMLDOMDocument2Ptr& document) const
{
    if (document && !m_declarations.empty())
        document->setProperty(u"SelectionNamespaces", m_declarations);
}

void CNamespaceManager::AddNamespace(const _bstr_t& prefix, const _bstr_t& namespaceURI)
{
    // The closing blank separates the entries: prefix a with URI b appends xmlns:a='b' and a
    // blank.
    m_declarations = m_declarations + u"xmlns:" + prefix + u"='" + namespaceURI + u"' ";
}

CFdtCommonNamespaceManager::CFdtCommonNamespaceManager()
{
    m_namespaces.AddNamespace(u"fdt", u"x-schema:FDTDataTypesSchema.xml");
    m_namespaces.AddNamespace(u"dtmInfo", u"x-schema:DTMInformationSchema.xml");
    m_namespaces.AddNamespace(u"appId", u"x-schema:FDTApplicationIdSchema.xml");
    m_namespaces.AddNamespace(u"func", u"x-schema:DTMFunctionsSchema.xml");
    m_namespaces.AddNamespace(u"ops", u"x-schema:FDTOperationPhaseSchema.xml");
}

void CFdtCommonNamespaceManager::ApplyToDocument(const IXMLDOMDocument2Ptr& document) const
{
    m_namespaces.ApplyToDocument(document);
}
