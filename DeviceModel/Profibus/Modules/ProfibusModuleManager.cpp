/*
 * Holds the modules and slots by number and converts the choice of modules to an XML document and
 * back. Slots refer to modules by number alone, so each use goes through a lookup that may find
 * nothing. Writing the document falls back to an empty one on failure, while reading one changes
 * only the selected module of slots that exist. Both ask the channel manager, if there is one,
 * whether a channel is protected.
 */
#include "DeviceModel/Profibus/Modules/ProfibusModuleManager.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DeviceModel/Profibus/Channels/ProfibusChannelManager.h"

namespace {

constexpr const OLECHAR* EmptyConfiguration
    = u"<DPV0Configuration>  <SlotList listCount='0'>  </SlotList>  <ModuleList listCount='0'>  "
      u"</ModuleList></DPV0Configuration>";

_bstr_t ToText(std::int32_t number) { return CConversions::ToString(number); }

// Leaves the document at the new element, so that children can follow. The caller has to move back
// to the parent afterwards.
void AddElement(CXMLDocumentBuilder& document, const OLECHAR* name, std::initializer_list<SAttributeValue> attributes)
{
    document.AddElement(name);
    for (const SAttributeValue& attribute : attributes)
        document.SetAttribute(attribute.name, attribute.value);
}

}

// Has to come before AddModuleParameter, because the process data added to the former modules goes
// with them.
void CProfibusModuleManager::SetModules(const CProfibusModules& modules, const CProfibusModuleSlots& slots)
{
    m_modules = modules;
    m_slots = slots;
}

// A selected number that no module has gives null, just as an empty slot does. The pointer leads
// into the map and must not be kept beyond the next SetModules.
const CProfibusModule* CProfibusModuleManager::FindSelectedModule(const CProfibusModuleSlot& slot) const
{
    const auto found = slot.selectedModule != NoModule ? m_modules.find(slot.selectedModule) : m_modules.end();
    return found != m_modules.end() ? &found->second : nullptr;
}

void CProfibusModuleManager::AddModuleParameter(std::int32_t moduleNumber, std::uint32_t parameterId)
{
    if (const auto found = m_modules.find(moduleNumber); found != m_modules.end())
        found->second.processData.push_back(parameterId);
}

_bstr_t CProfibusModuleManager::GetDPV0Configuration() const
{
    _bstr_t configuration = EmptyConfiguration;
    // The assignment happens only after a complete build, so a failure midway leaves the empty
    // document in place.
    IgnoreFailureOf([&] { configuration = BuildDPV0Configuration(); });
    return configuration;
}

_bstr_t CProfibusModuleManager::BuildDPV0Configuration() const
{
    // Asked once, as the answer holds for the device and is repeated at every slot.
    const _bstr_t isProtected = CConversions::ToString(m_channels != nullptr && m_channels->IsAnyChannelProtected());
    CXMLDocumentBuilder document;
    document.AddElement(u"DPV0Configuration");
    AddElement(document, u"SlotList", { { u"listCount", ToText(static_cast<std::int32_t>(m_slots.size())) } });
    for (const auto& [number, slot] : m_slots) {
        AddElement(document, u"Slot",
            { { u"slotID", ToText(number) }, { u"slotName", slot.name },
                { u"selModuleID", ToText(slot.selectedModule) }, { u"isProtected", isProtected } });
        for (const std::int32_t module : slot.possibleModules) {
            AddElement(document, u"PossibleModule", { { u"moduleID", ToText(module) } });
            document.MoveToParent();
        }
        document.MoveToParent();
    }
    // Leaves SlotList, so that ModuleList becomes its neighbour and not its child.
    document.MoveToParent();
    AddElement(document, u"ModuleList", { { u"listCount", ToText(static_cast<std::int32_t>(m_modules.size())) } });
    for (const auto& [number, module] : m_modules) {
        AddElement(document, u"Module",
            { { u"moduleID", ToText(number) }, { u"moduleName", module.name },
                { u"moduleConfig", module.configurationText } });
        document.MoveToParent();
    }
    return document.GetXML();
}

bool CProfibusModuleManager::SetDPV0Configuration(const _bstr_t& configuration)
{
    bool isTaken = false;
    IgnoreFailureOf([&] {
        // Returning from the lambda here leaves isTaken false, and no slot has been touched yet.
        if (m_channels != nullptr && m_channels->IsAnyChannelProtected())
            return;
        const IXMLDOMDocument2Ptr document
            = GetXMLLoader().LoadFromString(configuration, false, GetNullNamespaceManager());
        for (const IXMLDOMNodePtr& element : SelectNodes(document, u"//Slot")) {
            const auto read = [&](const OLECHAR* name) {
                return CConversions::ToInt(CXMLUtilities::GetAttributeValue(element, {}, name));
            };
            const auto slot = m_slots.find(read(u"slotID"));
            const std::int32_t module = read(u"selModuleID");
            // A slot number that is not known here is skipped, and the document still counts as
            // taken. The module number is stored as it stands.
            if (slot != m_slots.end())
                slot->second.selectedModule = module;
        }
        isTaken = true;
    });
    return isTaken;
}
