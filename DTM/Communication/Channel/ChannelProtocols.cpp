#include "DTM/Communication/Channel/ChannelProtocols.h"

#include "DTM/Communication/Channel/ChannelFrames.h"
#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Xml/XMLLoader.h"

#include <algorithm>

constexpr const OLECHAR* ProtocolsTemplate
    = u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMProtocolsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
      u"<fdt:BusCategories></fdt:BusCategories></FDT>";

CChannelProtocols::CChannelProtocols()
    : m_document(GetXMLLoader().LoadFromString(ProtocolsTemplate, false, GetNullNamespaceManager()))
{
}

void CChannelProtocols::Add(const _bstr_t& protocolId, const _bstr_t& name)
{
    const IXMLDOMElementPtr protocol = CreateFdtElement(
        m_document, u"BusCategory", { { u"busCategory", protocolId }, { u"busCategoryName", name } });
    protocol->appendChild(
        CreateFdtElement(m_document, u"CommunicationTypeEntry", { { u"communicationType", u"supported" } }));
    m_document->selectSingleNode(u"//fdt:BusCategories")->appendChild(protocol);
}

bool CChannelProtocols::Contains(const _bstr_t& protocolId) const
{
    return std::ranges::any_of(SelectNodes(m_document, u"//@busCategory"),
        [&](const IXMLDOMNodePtr& protocol) { return CStringUtilities::IsEqual(protocol->text(), protocolId, true); });
}

HRESULT CChannelProtocols::Answer(const CDTMBase& dtm, const SourceLocation& here, BSTR* protocols) const
{
    if (protocols == nullptr)
        return E_POINTER;
    *protocols = nullptr;
    if (!m_document->selectSingleNode(u"//fdt:BusCategory"))
        return ToChannelResult(ErrorCode::NotInitialized);
    return AnswerChannelCall(dtm, here, {}, protocols, [&] {
        const _bstr_t text = m_document->xml();
        LogFailureOf(dtm.GetTag(), here.NamedInLog(), [&] { GetXMLLoader().Validate(here, text, true); });
        return text;
    });
}
