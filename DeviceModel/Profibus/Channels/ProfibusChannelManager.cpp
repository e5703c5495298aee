/*
 * Turns the process values of the modules in the slots into channels of the DTM, and describes
 * them in its parameter document. RebuildChannels walks the slots and has CreateProcessChannel
 * make one channel per value; that reads the properties, builds a document for the supported
 * protocols and adds the finished channel to the DTM's collection. FillChannelReferences and
 * IsAnyChannelProtected later search that collection, so they reflect the last rebuild. The
 * modules must be in their slots before a rebuild, because nothing here follows later changes.
 */
#include "DeviceModel/Profibus/Channels/ProfibusChannelManager.h"

#include "DTM/Documents/DeviceType.h"
#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Channel/ChannelCallback.h"
#include "DTM/Framework/Channel/ChannelDocument.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DeviceModel/Commands/CommandAssembler.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/Profibus/Channels/ChannelProperties.h"
#include "DeviceModel/Profibus/Channels/ProfibusProcessChannel.h"
#include "DeviceModel/Profibus/Modules/ProfibusModuleManager.h"
#include "DeviceModel/Profibus/ProfibusCommandBlock.h"
#include "Platform/Com/Channels.h"

#include <algorithm>

namespace {

// The ids must stay in upper case. The channel stores its properties under the upper-case id,
// while ReadProperties looks them up with the text given here.
constexpr struct {
    const OLECHAR* id;
    const OLECHAR* name;
} Protocols[] = {
    { u"036D1497-387B-11D4-86E1-00E0987270B9", u"Profibus DP/V0" },
    { u"036D1499-387B-11D4-86E1-00E0987270B9", u"Profibus DP/V1" },
};

// The range tests rely on the order of the enumerators: a type inserted between the first and last
// of a range gets that range's name. Types without a name of their own end as "dtmSpecific".
const OLECHAR* GetFdtDataType(EValueType type)
{
    if (type >= EUInt8 && type <= EUInt32)
        return u"unsigned";
    if (type >= EInt8 && type <= EInt32)
        return u"int";
    if (IsEnumType(type))
        return u"enumerator";
    if (IsBitEnumType(type))
        return u"bitEnumerator";
    switch (type) {
    case EFloat:
        return u"float";
    case EDouble:
        return u"double";
    case EPackedAscii:
        return u"packedAscii";
    case EAscii:
        return u"ascii";
    case EDate:
        return u"date";
    case ETime:
        return u"time";
    default:
        return u"dtmSpecific";
    }
}

// Calls for each channel of the DTM until the body answers true.
template <class Body> bool FindChannel(CDTMBase& dtm, const Body& body)
{
    // Without a collection the count stays 0 and the answer is false.
    const ComPtr<IFdtChannelCollection> channels = dtm.GetChannelCollection();
    LONG count = 0;
    if (channels)
        CheckResult(channels->get_Count(&count));
    // The collection counts from 1, so the last position equals the count.
    for (LONG position = 1; position <= count; ++position) {
        ComPtr<IDispatch> channel;
        CheckResult(channels->get_Item(_variant_t(position), channel.GetAddress()));
        // A channel that does not offer IChannelConfiguration is passed over and never reaches the
        // body.
        if (const ComPtr<IChannelConfiguration> configuration = channel; configuration && body(*configuration))
            return true;
    }
    return false;
}

_bstr_t GetId(IChannelConfiguration& channel)
{
    _bstr_t id;
    CheckResult(channel.GetChannelId(id.GetAddress()));
    return id;
}

bool HasChannel(CDTMBase& dtm, const _bstr_t& channelId)
{
    return FindChannel(dtm, [&](IChannelConfiguration& channel) { return GetId(channel) == channelId; });
}

}

bool CProfibusChannelManager::RebuildChannels(bool restore)
{
    IRepository& repository = m_dtm.GetPersistenceManager().GetRepository();
    // Must be read before the channels are made, since they write properties into the repository.
    // Changes that were already waiting to be saved must keep their mark.
    const bool wasDirty = repository.IsDirty();
    m_channelCount = 0;
    m_dtm.RemoveAllChannels();
    bool isComplete = true;
    const CProfibusModuleSlots& slots = m_modules.GetSlots();
    // Slot numbers are expected to run from 1 without a gap. With slots 1 and 3 the loop looks at
    // 1 and 2, and the missing 2 makes the answer false.
    for (std::int32_t number = 1; number <= static_cast<std::int32_t>(slots.size()); ++number) {
        // A slot that is deliberately empty is skipped and does not count as incomplete, unlike a
        // missing slot or an unknown module.
        const auto slot = slots.find(number);
        if (slot != slots.end() && slot->second.selectedModule == NoModule)
            continue;
        const CProfibusModule* module = slot != slots.end() ? m_modules.FindSelectedModule(slot->second) : nullptr;
        // The right side is evaluated even when isComplete is already false, so a failure in one
        // slot does not keep later slots from getting their channels.
        isComplete &= module != nullptr && std::ranges::all_of(module->processData, [&](std::uint32_t parameterId) {
            return CreateProcessChannel(parameterId, restore);
        });
    }
    // What the channels write while they are restored is what the data set holds.
    if (restore && !wasDirty)
        repository.ClearDirty();
    return isComplete;
}

bool CProfibusChannelManager::CreateProcessChannel(std::uint32_t parameterId, bool restore)
{
    return LogFailureOf(m_dtm.GetTag(), HERE.NamedInLog(), [&] {
        const CPrimitiveParameter& parameter = m_parameters.GetPrimitiveParameter(parameterId);
        // The parameter's name becomes the channel's id and part of its keys in the data set. A
        // renamed parameter therefore no longer finds its stored properties.
        const _bstr_t& id = parameter.GetName();
        // Has to be read first: each protocol document taken below also overwrites the tag of the
        // default document.
        const std::optional<_bstr_t> tag = ReadChannelProperty(m_dtm, id, DefaultDocument, ChannelDocument::Tag.name);
        const auto channel = MakeObject<CProfibusProcessChannel>(m_dtm, dynamic_cast<CChannelCallbackBase*>(&m_dtm));
        CheckResult(channel->SetChannelId(id.GetBSTR()));
        // Protocols must be declared before their documents are set, because SetProtocolDocument
        // throws for one it does not know.
        for (const auto& protocol : Protocols)
            CheckResult(
                channel->AddSupportedProtocol(_bstr_t(protocol.id).GetBSTR(), _bstr_t(protocol.name).GetBSTR()));
        SProperties properties;
        _bstr_t document;
        for (const auto& protocol : Protocols) {
            // Reading here, one protocol at a time, still finds the stored values of the second:
            // taking the first document writes protection and frame tag just for documents the
            // channel already has.
            const SProperties previous = std::exchange(properties, ReadProperties(id, protocol.id, restore));
            // The first pass always builds. Without restore both protocols get equal properties,
            // so the second pass reuses the first text.
            if (document.empty() || properties != previous) // else the channel keeps one text for both
                document = BuildChannelParameterDocument(parameter, properties);
            channel->SetProtocolDocument(protocol.id, document);
        }
        // The documents above have brought their own.
        if (restore && tag)
            CheckResult(channel->SetChannelTag(tag->GetBSTR()));
        m_dtm.AddChannel(id, ComPtr<IFdtChannel>(channel.Get()));
        // Counted last, so the first channel is number 0 and one that failed leaves no gap in the
        // numbers.
        ++m_channelCount;
    });
}

CProfibusChannelManager::SProperties CProfibusChannelManager::ReadProperties(
    const _bstr_t& channelId, const _bstr_t& protocolId, bool restore) const
{
    SProperties properties;
    // A new channel is tagged with its own id, is unprotected and has no frame application tag.
    if (!restore) {
        properties.tag = channelId;
        return properties;
    }
    const auto read = [&](const ChannelDocument::SProperty& property, _bstr_t& value) {
        // What is not stored keeps its default, so protection stays "0" and the tags stay empty.
        if (const auto stored = ReadChannelProperty(m_dtm, channelId, protocolId, property.name))
            value = *stored;
    };
    read(ChannelDocument::Tag, properties.tag);
    read(ChannelDocument::Protection, properties.protection);
    read(ChannelDocument::FrameApplicationTag, properties.frameApplicationTag);
    return properties;
}

_bstr_t CProfibusChannelManager::BuildChannelParameterDocument(
    const CPrimitiveParameter& parameter, const SProperties& properties) const
{
    constexpr std::int32_t BlockSlot = 1; // of the DPV1 address that the frame is told
    constexpr std::int32_t BlockIndex = 16;

    const CCommandIdentifier readCommand = m_communication.GetReadCommandIdentifier(parameter.GetIdentifier());
    const CCommandAssembler& commands = m_communication.GetCommandAssembler();
    // The position is the total size of the reply items ahead of this parameter. Behind items of 4
    // and 1 bytes it is 8 * 4 + 8 * 1 = 40.
    std::uint32_t bitPosition = 0;
    const CTransaction* transaction = commands.FindTransaction({ readCommand.commandId, 0 });
    for (const CTransactionItem& item :
        transaction != nullptr ? transaction->replyItems : std::vector<CTransactionItem>()) {
        if (item.parameterId == parameter.GetIdentifier())
            break;
        bitPosition += 8 * m_parameters.GetPrimitiveParameter(item.parameterId).GetSize();
    }
    // Null when the command is not found or is no Profibus command block; slot and index are then
    // both written as 0.
    const auto* command
        = dynamic_cast<const CProfibusCommandBlock*>(commands.GetCommandStore().FindCommand(readCommand.commandId));

    CXMLDocumentBuilder document;
    // The new element becomes the current one, so the next lands inside it until MoveToParent goes
    // back up.
    const auto add = [&](const OLECHAR* name, std::initializer_list<SAttributeValue> attributes) {
        document.AddElement(name);
        for (const auto& [attribute, value] : attributes)
            document.SetAttribute(attribute, value);
    };
    const CDeviceType& deviceType = m_dtm.GetDeviceType();
    add(u"FDT",
        { { u"xmlns", u"x-schema:FDTProfibusChannelParameterSchema.xml" },
            { u"xmlns:fdt", u"x-schema:FDTDataTypesSchema.xml" } });
    add(u"FDTChannelType", {});
    add(u"fdt:VersionInformation",
        { { u"name", parameter.GetName() }, { u"vendor", m_vendorName },
            { u"version", deviceType.GetVerInfo_Version() }, { u"date", deviceType.GetVerInfo_Date(false) } });
    // Two steps up, out of VersionInformation and FDTChannelType, so that FDTChannel becomes a
    // child of FDT.
    document.MoveToParent();
    document.MoveToParent();
    add(u"FDTChannel",
        { { u"fdt:tag", properties.tag }, { u"fdt:id", parameter.GetName() },
            { u"protectedByChannelAssignment", properties.protection },
            { u"number", CConversions::ToString(m_channelCount) },
            { u"fdt:dataType", GetFdtDataType(parameter.GetDataType()) },
            { u"fdt:signalType", parameter.GetCyclicKind() == 1 ? u"input" : u"output" },
            { u"frameApplicationTag", properties.frameApplicationTag } });
    add(u"DpAddress",
        { { u"bitPosition", CConversions::ToString(bitPosition) },
            { u"bitLength", CConversions::ToString(8 * parameter.GetSize()) } });
    document.MoveToParent();
    // A relative index of 3 is told to the frame as slot 1, index 3 + 16 = 19.
    add(u"DpV1Address",
        { { u"api", u"0" }, { u"slotNumber", CConversions::ToString(command != nullptr ? BlockSlot : 0) },
            { u"index", CConversions::ToString(command != nullptr ? command->GetRelativeIndex() + BlockIndex : 0) } });
    return document.GetXML();
}

void CProfibusChannelManager::FillChannelReferences(const IXMLDOMNodePtr& document) const
{
    constexpr const OLECHAR* ParameterNamespace = u"x-schema:DTMParameterSchema.xml";

    const IXMLDOMNodePtr device = document->selectSingleNode(u"//DtmDevice");
    if (!device)
        return;
    // Results of an earlier call are removed first, else the document would hold the topology
    // twice.
    RemoveFirst(device, u"./fdt:ChannelReferences");
    RemoveFirst(device, u"./InternalTopology");
    const IXMLDOMDocument2Ptr owner = device->ownerDocument();
    // The namespace is passed explicitly, because a node created without it would belong to none
    // and not match the rest of the document.
    const auto addTo = [&](const IXMLDOMNodePtr& parent, const OLECHAR* name) {
        return IXMLDOMElementPtr(
            parent->appendChild(owner->createNode(EXmlNodeType::Element, name, ParameterNamespace)));
    };
    const IXMLDOMElementPtr topology = addTo(device, u"InternalTopology");
    // The body accepts the first channel it is given, so this asks whether there is one at all. If
    // not, the topology gets a single empty InternalChannel.
    if (!FindChannel(m_dtm, [](IChannelConfiguration&) { return true; })) {
        addTo(topology, u"InternalChannel");
        return;
    }
    for (const auto& [number, slot] : m_modules.GetSlots()) {
        const CProfibusModule* module = m_modules.FindSelectedModule(slot);
        if (module == nullptr)
            continue;
        const IXMLDOMElementPtr element = addTo(addTo(topology, u"InternalChannel"), u"Module");
        SetAttributes(element,
            { { u"moduleId", CConversions::ToString(slot.selectedModule) }, { u"slot", CConversions::ToString(number) },
                { u"configurationData", module->configurationHex } });
        element->appendChild(CreateFdtElement(owner, u"VersionInformation", { { u"name", module->name } }));
        const IXMLDOMNodePtr references = element->appendChild(CreateFdtElement(owner, u"ChannelReferences"));
        for (const std::uint32_t parameterId : module->processData) {
            const _bstr_t id = m_parameters.GetPrimitiveParameter(parameterId).GetName();
            // A channel may be absent because its creation failed; a reference to it would lead
            // nowhere.
            if (HasChannel(m_dtm, id))
                references->appendChild(CreateFdtElement(owner, u"ChannelReference", { { u"idref", id } }));
        }
    }
}

bool CProfibusChannelManager::IsAnyChannelProtected(const _bstr_t& exceptId) const
{
    // The id is fetched just for protected channels. With the default empty exceptId, a protected
    // channel with a non-empty id counts.
    return FindChannel(m_dtm, [&](IChannelConfiguration& channel) {
        VARIANT_BOOL isProtected = VARIANT_FALSE;
        CheckResult(channel.IsChannelProtected(&isProtected));
        return FromVariantBool(isProtected) && GetId(channel) != exceptId;
    });
}
