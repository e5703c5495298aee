#include "DTM/Communication/Profibus/DPV1Documents.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

namespace {

_bstr_t ToText(std::uint8_t number) { return CConversions::ToString(std::uint32_t { number }); }

struct SRequest {
    IXMLDOMDocument2Ptr document;
    IXMLDOMElementPtr element;
};

SRequest CreateRequest(const _bstr_t& element, std::initializer_list<SAttributeValue> attributes)
{
    const _bstr_t text
        = u"<?xml version='1.0' ?><FDT xmlns='x-schema:FDTProfibusDPV1CommunicationSchema.xml' "
          u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml' xmlns:fdtparam='x-schema:DTMParameterSchema.xml'><"
        + element + u"/></FDT>";
    const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(text, false, GetNullNamespaceManager());
    const SRequest request { document, document->documentElement()->firstChild() };
    SetAttributes(request.element, attributes);
    return request;
}

const INamespaceManager& GetAnswerNamespaces()
{
    static const CNamespaceManager Namespaces = [] {
        CNamespaceManager namespaces;
        namespaces.AddNamespace(u"dt", u"urn:schemas-microsoft-com:datatypes");
        namespaces.AddNamespace(u"fdt", u"x-schema:FDTDataTypesSchema.xml");
        namespaces.AddNamespace(u"appId", u"x-schema:FDTApplicationIdSchema.xml");
        namespaces.AddNamespace(u"profibusident", u"x-schema:FDTProfibusIdentSchema.xml");
        namespaces.AddNamespace(u"fdtparam", u"x-schema:DTMParameterSchema.xml");
        return namespaces;
    }();
    return Namespaces;
}

}

_bstr_t CDPV1XMLBuilder::ReadRequest(std::uint8_t slot, std::uint8_t index, const _bstr_t& communicationReference) const
{
    return CreateRequest(u"ReadRequest",
        { { u"slot", ToText(slot) }, { u"index", ToText(index) },
            { u"communicationReference", communicationReference } })
        .document->xml();
}

_bstr_t CDPV1XMLBuilder::WriteRequest(
    std::uint8_t slot, std::uint8_t index, const _bstr_t& communicationReference, const _bstr_t& byteArray) const
{
    const SRequest request = CreateRequest(u"WriteRequest",
        { { u"slot", ToText(slot) }, { u"index", ToText(index) },
            { u"communicationReference", communicationReference } });
    request.element->appendChild(
        CreateFdtElement(request.document, u"CommunicationData", { { u"byteArray", byteArray } }));
    return request.document->xml();
}

_bstr_t CDPV1XMLBuilder::ConnectRequest(std::uint8_t busAddress, std::uint8_t api, const _bstr_t& systemTag) const
{
    const SRequest request
        = CreateRequest(u"ConnectRequest", { { u"api", ToText(api) }, { u"busAddress", ToText(busAddress) } });
    if (m_parentVersion.Compare({ 1, 2, 1, 0 }) >= 0 && !systemTag.empty())
        SetAttributes(request.element, { { u"fdt:systemTag", systemTag } });
    return request.document->xml();
}

_bstr_t CDPV1XMLBuilder::DisconnectRequest(
    std::uint8_t busAddress, std::uint8_t api, const _bstr_t& communicationReference) const
{
    return CreateRequest(u"DisconnectRequest",
        { { u"api", ToText(api) }, { u"busAddress", ToText(busAddress) },
            { u"communicationReference", communicationReference } })
        .document->xml();
}

_bstr_t CDPV1XMLBuilder::Abort(const _bstr_t& communicationReference) const
{
    return CreateRequest(u"Abort", { { u"communicationReference", communicationReference } }).document->xml();
}

void CDPV1XMLExtractor::LoadXML(const _bstr_t& text)
{
    RethrowFrom(HERE, [&] { m_document = GetXMLLoader().LoadFromString(text, false, GetAnswerNamespaces()); });
}

IXMLDOMNodePtr CDPV1XMLExtractor::GetNode(const _bstr_t& query, bool isRequired) const
{
    if (!m_document)
        throw CBaseException(HERE, ErrorCode::NotInitialized, {});
    const IXMLDOMNodePtr node = m_document->selectSingleNode(query);
    if (!node && isRequired)
        throw CBaseException(HERE, ErrorCode::MissingAttribute, query);
    return node;
}

bool CDPV1XMLExtractor::Contains(const _bstr_t& query) const { return GetNode(query, false) != nullptr; }

bool CDPV1XMLExtractor::HasCommunicationError() const
{
    // Also without the element's namespace: an error must never pass for the device's consent.
    return Contains(u"//fdt:CommunicationError") || !GetCommunicationError().empty();
}

_bstr_t CDPV1XMLExtractor::GetCommunicationError() const
{
    return CXMLUtilities::GetNodeValue(m_document, u"//@communicationError");
}

_bstr_t CDPV1XMLExtractor::GetByteArray() const { return GetNode(u"//@byteArray", true)->nodeTypedValue().ToText(); }
_bstr_t CDPV1XMLExtractor::GetErrorCode() const { return GetNode(u"//@errorCode", true)->nodeTypedValue().ToText(); }
