/*
 * Keeps one parameter document as XML and, where it has an owner, brings it up to date with the
 * owner's state before giving it out. Initialize chooses between the built-in template and a given
 * text; afterwards the getters and setters work on single nodes by XPath. GetParameters runs
 * FillTemplate, which writes the simple values, replaces the device type and the channel list, and
 * lets the owner add its own data last. GetXML gives out the document as it stands, without that
 * refresh.
 */
#include "DTM/Framework/Object/DTMParameterDocumentImpl.h"

#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Documents/DeviceType.h"
#include "DTM/Documents/FdtElements.h"
#include "DTM/Documents/Translator.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Object/DTMBaseImpl.h"

#include <set>

namespace {

// The attributes with empty or default values are there to be overwritten by SetTag,
// SetDataSetState and FillTemplate, which address them by path.
constexpr const OLECHAR* Template
    = u"<?xml version='1.0' ?><FDT xmlns='x-schema:DTMParameterSchema.xml' "
      u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml' fdt:storageState='persistent' fdt:dataSetState='default'>"
      u"<fdt:DtmDeviceType/><DtmDevice fdt:tag=''/></FDT>";

// What a channel offers, by the bits of its modes.
constexpr const OLECHAR* ChannelModes[] = { u"communication", u"moduleSlot", u"processValue" };

}

void CDTMParameterDocumentImpl::Initialize(CDTMBaseImpl* owner, const _bstr_t& text)
{
    m_owner = owner;
    if (text.empty())
        LoadTemplate(Template);
    else
        LoadXML(text);
}

void CDTMParameterDocumentImpl::LoadXML(const _bstr_t& text)
{
    RethrowFrom(HERE, [&] {
        // Dropped before loading, so that a text that cannot be loaded leaves no document instead
        // of the previous one. GetXML is then empty, and FillTemplate throws NotInitialized if
        // there is an owner.
        m_document.Reset();
        m_document = GetXMLLoader().LoadFromString(text, false, GetNullNamespaceManager());
    });
}

void CDTMParameterDocumentImpl::LoadTemplate(const _bstr_t& text)
{
    RethrowFrom(HERE, [&] {
        LoadXML(text);
        CTranslator::TranslateAttributeValues(m_document);
    });
}

void CDTMParameterDocumentImpl::LoadTemplateFromFile(const _bstr_t& path)
{
    RethrowFrom(HERE, [&] {
        m_document.Reset();
        m_document = GetXMLLoader().LoadFromFile(path, false, GetNullNamespaceManager());
        CTranslator::TranslateAttributeValues(m_document);
    });
}

_bstr_t CDTMParameterDocumentImpl::GetXML() const { return m_document ? m_document->xml() : _bstr_t(); }

std::int32_t CDTMParameterDocumentImpl::GetDataSetState() const
{
    return StringToFdtDataSetState(CXMLUtilities::GetNodeValue(m_document, u"//FDT/@fdt:dataSetState"));
}

void CDTMParameterDocumentImpl::SetDataSetState(std::int32_t state)
{
    CXMLUtilities::SetNodeValue(m_document, u"//FDT/@fdt:dataSetState", FdtDataSetStateToString(state));
}

_bstr_t CDTMParameterDocumentImpl::GetTag() const
{
    return CXMLUtilities::GetNodeValue(m_document, u"//FDT/DtmDevice/@fdt:tag");
}

void CDTMParameterDocumentImpl::SetTag(const _bstr_t& tag)
{
    CXMLUtilities::SetNodeValue(m_document, u"//FDT/DtmDevice/@fdt:tag", ToXmlText(tag));
}

bool CDTMParameterDocumentImpl::GetModifiedInDevice() const
{
    return CConversions::ToBool(CXMLUtilities::GetNodeValue(m_document, u"//FDT/@fdt:modifiedInDevice"));
}

void CDTMParameterDocumentImpl::SetModifiedInDevice(bool isModified)
{
    // Set by name on the FDT element, unlike the other values, because the template has no such
    // attribute that a path could find.
    CXMLUtilities::SetAttributeValue(m_document, u"//FDT", u"fdt:modifiedInDevice", CConversions::ToString(isModified));
}

bool CDTMParameterDocumentImpl::HasExportedVariables() const
{
    // Needs a loaded document, since m_document is used here directly.
    return m_document->selectSingleNode(u"/FDT/DtmDevice/ExportedVariables") != nullptr;
}

void CDTMParameterDocumentImpl::SetBusInformation(const CBusInformation& busInformation)
{
    const IXMLDOMNodePtr element = busInformation.GetNode();
    // The old element goes before the new one is put in, so repeated calls do not pile up bus
    // information. ChannelReferences is named to the insert for the order among the children of
    // DtmDevice.
    RemoveFirst(m_document, u"//BusInformation");
    CXMLUtilities::InsertChildInOrder(m_document->selectSingleNode(u"//DtmDevice"), element, { u"ChannelReferences" });
}

// Works on the document as it is; the owner is not asked for newer values.
void CDTMParameterDocumentImpl::WriteToTarget(CBusInformation& busInformation) const { busInformation.Parse(GetXML()); }

// --- filling from the owner

_bstr_t CDTMParameterDocumentImpl::GetParameters()
{
    return RethrowFrom(HERE, [&] {
        FillTemplate();
        return GetXML();
    });
}

void CDTMParameterDocumentImpl::FillTemplate()
{
    // A document without an owner has nothing to be filled from, so GetParameters returns it
    // unchanged.
    if (m_owner == nullptr)
        return;
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, HERE, {}, {});
    if (!m_document)
        throw CBaseException(HERE, ErrorCode::NotInitialized, {});

    SetTag(m_owner->Callback_GetTag());
    // Unsaved changes in the data set make the document transient; otherwise it is persistent.
    CXMLUtilities::SetNodeValue(m_document, u"//FDT/@fdt:storageState",
        m_owner->GetPersistenceManager().IsDirty() ? u"transient" : u"persistent");
    SetDataSetState(m_owner->GetDataSetState());
    FillDeviceType();
    FillChannels();
    // Frames below FDT 1.2.1 get a document without this value from here.
    if (m_owner->GetFdtVersion() >= EFdtVersion::Fdt_1_2_1)
        SetModifiedInDevice(m_owner->GetIsModifiedInDevice());
    // Has to stay last: the owner's callback then finds the standard parts in place and can extend
    // or change them.
    m_owner->Callback_FillParameters(*this);
}

void CDTMParameterDocumentImpl::FillDeviceType()
{
    RethrowFrom(HERE, [&] {
        const IXMLDOMNodePtr deviceType = m_owner->GetDeviceType().GetNode();
        // FillTemplate runs at each GetParameters, so the previous device type, or the template's
        // empty one, has to go before the current one is inserted.
        RemoveFirst(m_document, u"//fdt:DtmDeviceType");
        CXMLUtilities::InsertChildByXPath(m_document, u"//FDT", deviceType, false, true);
    });
}

void CDTMParameterDocumentImpl::FillChannels()
{
    RethrowFrom(HERE, [&] {
        // Removed before the channels are counted, so a DTM that has lost its channels keeps no
        // stale list. It also has to precede the search for known references below, which would
        // otherwise find the old list and skip its channels.
        RemoveFirst(m_document, u"//DtmDevice/fdt:ChannelReferences");
        const ComPtr<IFdtChannelCollection> channels = m_owner->GetChannels();
        LONG count = 0;
        // A count that cannot be read is treated like an empty collection.
        if (FAILED(channels->get_Count(&count)) || count <= 0)
            return;

        // The device's own topology may describe channels already; each is referred to once.
        const bool hasTopology = m_document->selectSingleNode(u"//InternalTopology") != nullptr;
        // Identifiers that are already referred to elsewhere in the document; stays empty without
        // a topology.
        std::set<_bstr_t> known;
        if (hasTopology) {
            for (const IXMLDOMNodePtr& reference : SelectNodes(m_document, u"//fdt:ChannelReference/@idref"))
                known.insert(reference->nodeValue().ToText());
        }

        IXMLDOMNodePtr references;
        // The collection counts from 1, so the last index is count itself.
        for (LONG i = 1; i <= count; ++i) {
            ComPtr<IDispatch> item;
            channels->get_Item(_variant_t(i), item.GetAddress());
            const ComPtr<IFdtChannel> channel(item);
            // An item that does not offer IFdtChannel is left out, and the others are still
            // listed.
            if (!channel)
                continue;
            _bstr_t path;
            channel->GetChannelPath(path.GetAddress());
            // Only the last part of the path serves as the reference: "Net/Device/Ch1" gives
            // "Ch1".
            const _bstr_t identifier = CStringUtilities::AfterLastOf(path, u"/");
            // The insert tests and remembers in one step: its second value is false for an
            // identifier that is already known. Without a topology the first operand ends the
            // test, and nothing is filtered.
            if (hasTopology && !known.insert(identifier).second)
                continue;

            // Created with the first channel that is really listed, so a document whose channels
            // were all skipped gets no empty ChannelReferences.
            if (!references) {
                references = CreateFdtElement(m_document, u"ChannelReferences");
                CXMLUtilities::InsertChildByXPath(m_document, u"//DtmDevice", references, false, true);
            }
            const IXMLDOMNodePtr reference
                = CreateFdtElement(m_document, u"ChannelReference", { { u"idref", identifier } });
            FillChannelInformation(reference, channel);
            references->appendChild(reference);
        }
    });
}

void CDTMParameterDocumentImpl::FillChannelInformation(
    const IXMLDOMNodePtr& reference, const ComPtr<IFdtChannel>& channel)
{
    const ComPtr<IChannelConfiguration> configuration(channel);
    // The interface is optional; without it the reference stands alone, with its idref and no
    // further information.
    if (!configuration)
        return;
    LONG modes = 0;
    configuration->GetChannelFlags(&modes);
    _bstr_t protocolsText;
    configuration->GetSupportedProtocolsXML(protocolsText.GetAddress());
    // Checked before anything is appended: a channel that names no protocols gets no
    // ChannelInformation, even if it has modes.
    if (protocolsText.empty())
        return;

    const IXMLDOMNodePtr information = reference->appendChild(CreateFdtElement(m_document, u"ChannelInformation"));
    const IXMLDOMDocument2Ptr protocols = GetXMLLoader().LoadFromString(protocolsText, true, GetNullNamespaceManager());
    IXMLDOMNodePtr busCategories;
    // Only the busCategory attribute is taken over, into new elements that belong to m_document.
    // The group element is created with the first category, so it is missing when there is none.
    for (const IXMLDOMNodePtr& protocol : SelectNodes(protocols, u"//fdt:BusCategory")) {
        if (!busCategories)
            busCategories = information->appendChild(CreateFdtElement(m_document, u"BusCategories"));
        busCategories->appendChild(CreateFdtElement(m_document, u"BusCategory",
            { { u"busCategory", CXMLUtilities::GetAttributeValue(protocol, {}, u"busCategory") } }));
    }
    const IXMLDOMNodePtr channelModes = information->appendChild(CreateFdtElement(m_document, u"ChannelModes"));
    for (std::size_t bit = 0; bit < std::size(ChannelModes); ++bit) {
        // Bit 0 stands for the first entry of ChannelModes. With modes 5, binary 101, bits 0 and 2
        // are set and give "communication" and "processValue"; bits beyond the table are ignored.
        if ((modes >> bit & 1) != 0)
            channelModes->appendChild(
                CreateFdtElement(m_document, u"ChannelMode", { { u"channelMode", ChannelModes[bit] } }));
    }
}
