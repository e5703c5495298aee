/*
 * Reads the texts of the alarms from an XML file into a list and finds them by number. Load
 * empties the list first, so another call replaces the old texts, and a file that is not found or
 * lacks the element leaves no alarms.
 */
#include "OnlineParameterization/AlarmInformation.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "Platform/Text/Variant.h"
#include "UIFramework/Control/GlobalUtilities.h"

#include <algorithm>

namespace {

QString ReadText(const IXMLDOMNodePtr& alarm, const _bstr_t& attribute, const _bstr_t& language)
{
    const IXMLDOMElementPtr element = alarm;
    // For "de" this tries shortDescription_de and then shortDescription. A missing attribute does
    // not give a VT_BSTR, so the loop goes on to the next name.
    for (const _bstr_t& name : { attribute + u"_" + language, attribute })
        if (const _variant_t text = element->getAttribute(name); text.vt == VT_BSTR)
            return ToQString(text.ToText());
    return {};
}

}

void CAlarmInformation::Load(
    const ComPtr<IDTMBaseServices>& dtm, const _bstr_t& item, const _bstr_t& element, const _bstr_t& language)
{
    m_alarms.clear();
    _variant_t path;
    if (!dtm || FAILED(dtm->GetItem(item.GetBSTR(), &path)))
        return;
    const IXMLDOMDocument2Ptr document = CGlobalUtilities::LoadDocumentFromFile(path.ToText());
    const IXMLDOMNodePtr root = document ? document->selectSingleNode(u"//" + element) : nullptr;
    if (!root)
        return;
    const IXMLDOMNodeListPtr alarms = root->selectNodes(u"./Alarm");
    while (const IXMLDOMNodePtr alarm = alarms->nextNode()) {
        // Guards each alarm by itself, so that one with a bad number is left out and the rest are
        // still loaded.
        LogFailureOf(u"An alarm has no valid number.", HERE, [&] {
            m_alarms.push_back({ CConversions::ToUInt(CGlobalUtilities::GetNodeText(alarm, u"./@id"), 10),
                ReadText(alarm, u"shortDescription", language), ReadText(alarm, u"faultDescription", language),
                ReadText(alarm, u"consequences", language) });
        });
    }
}

const CAlarmTextEntry& CAlarmInformation::GetAlarm(std::uint32_t id) const
{
    // Static because a reference to it is returned. A reference to a found entry, however, is
    // valid only until the next Load.
    static const CAlarmTextEntry none;
    const auto found = std::find_if(
        m_alarms.rbegin(), m_alarms.rend(), [&](const CAlarmTextEntry& alarm) { return alarm.id == id; });
    return found != m_alarms.rend() ? *found : none;
}
