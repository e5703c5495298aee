/*
 * Registers a control with a DTM, collects the notifications it gets, and signs it off again. Init
 * must come first, because PrepareToRelease needs the pointer, the id and the lock answer that it
 * stored.
 */
#include "Frame/HostedControl.h"

#include "Platform/Xml/Dom.h"

#include <utility>

// The page must already hold a clicked attribute and, if a value is given, Response/Value with its
// attribute. An empty value leaves the page's own.
_bstr_t AnswerPage(const _bstr_t& page, const _bstr_t& button, const _bstr_t& value)
{
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    document->loadXML(page);
    document->selectSingleNode(u"//@clicked")->put_text(button);
    if (!value.empty())
        document->selectSingleNode(u"//Response/Value/@value")->put_text(value);
    return document->xml();
}

HRESULT CHostedControl::Init(BSTR invokeId, IDispatch* dtm, BSTR, VARIANT_BOOL* result)
{
    m_dtm = QueryAs<IDTMBaseServices>(dtm);
    m_invokeId = _bstr_t::FromBstr(invokeId);
    const HRESULT answer = m_dtm->RegisterActiveXControl(
        progId.GetBSTR(), invokeId, static_cast<IUpdateUI*>(this), VARIANT_TRUE, &m_hasLock);
    *result = m_hasLock;
    return answer;
}

HRESULT CHostedControl::PrepareToRelease(VARIANT_BOOL* result)
{
    // Empties m_dtm first; the temporary holds the reference until the call has returned.
    return std::exchange(m_dtm, nullptr)->UnregisterActiveXControl(m_invokeId.GetBSTR(), m_hasLock, result);
}

HRESULT CHostedControl::UpdateUI(LONG kind, VARIANT data)
{
    updates.push_back(std::to_string(kind) + " " + _bstr_t::FromBstr(data.bstrVal).ToUtf8());
    if (onUpdate)
        onUpdate();
    return S_OK;
}
