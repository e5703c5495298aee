/*
 * Keeps the protocols of a channel in the order in which they were added, compares ids with them
 * and writes them as the XML document that the frame asks for.
 */
#include "DTM/Framework/Channel/ChannelProtocols.h"

#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Channel/ChannelFrames.h"

#include <algorithm>

bool CChannelProtocols::Contains(const _bstr_t& protocolId) const
{
    // Without any protocol this is false, so such a channel accepts neither a connection nor a
    // child.
    return std::ranges::any_of(m_protocols,
        [&](const SProtocol& protocol) { return CStringUtilities::IsEqual(protocol.id, protocolId, true); });
}

HRESULT CChannelProtocols::Answer(const CDTMBase& dtm, const SourceLocation& here, BSTR* protocols) const
{
    if (protocols == nullptr)
        return E_POINTER;
    *protocols = nullptr;
    // This has to come before AnswerChannelCall, which turns failures into S_OK. It is the way the
    // frame gets a real failure code: ToChannelResult puts the error code into the low 16 bits, so
    // 528 would become 0x80040210.
    if (m_protocols.empty())
        return ToChannelResult(ErrorCode::NotInitialized);
    return AnswerChannelCall(dtm, here, {}, protocols, [&] {
        CXMLDocumentBuilder document;
        document.AddElement(u"FDT");
        document.SetAttribute(u"xmlns", u"x-schema:DTMProtocolsSchema.xml");
        document.SetAttribute(u"xmlns:fdt", u"x-schema:FDTDataTypesSchema.xml");
        document.AddElement(u"fdt:BusCategories");
        for (const SProtocol& protocol : m_protocols) {
            document.AddElement(u"fdt:BusCategory");
            document.SetAttribute(u"busCategory", protocol.id);
            document.SetAttribute(u"busCategoryName", protocol.name);
            // The new element lies inside the current one, and attributes go to the element added
            // last. So the attributes of fdt:BusCategory must be set before this line.
            document.AddElement(u"fdt:CommunicationTypeEntry");
            document.SetAttribute(u"communicationType", u"supported");
            // Two steps up, from the entry to fdt:BusCategory and from there to fdt:BusCategories,
            // make the next protocol a sibling and not a child of this one.
            document.MoveToParent();
            document.MoveToParent();
        }
        const _bstr_t text = u"<?xml version=\"1.0\"?>" + document.GetXML();
        // This inner frame catches a validation failure and logs it, so the frame still gets the
        // text. Without it the outer call would answer with an empty one.
        LogFailureOf(dtm.GetTag(), here.NamedInLog(), [&] { GetXMLLoader().Validate(here, text, true); });
        return text;
    });
}
