#include "DTM/Communication/Profibus/BusInformation.h"

#include "DTM/Communication/HART/SlaveAddressInfo.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

#include <string>
#include <typeinfo>

namespace {

constexpr SBusInformationForm::SAttribute MasterSlaveAttributes[] = {
    { u"busAddress", true },
    { u"busMasterConfigurationPart", true },
    { u"fdt:readAccess", false },
    { u"fdt:writeAccess", false },
};
constexpr SBusInformationForm MasterSlaveForm { u"MasterSlaveBus", u"//BusInformation", MasterSlaveAttributes };
constexpr std::size_t Address = 0;
constexpr std::size_t ModuleConfiguration = 1;

void AppendAttribute(std::u16string& text, const OLECHAR* name, const _bstr_t& value)
{
    text.append(name).append(u"='");
    for (const char16_t character : value.View()) {
        switch (character) {
        case u'\'':
            text += u"&apos;";
            break;
        case u'&':
            text += u"&amp;";
            break;
        case u'<':
            text += u"&lt;";
            break;
        default:
            text += character;
        }
    }
    text += u"' ";
}

}

void CBusInformation::ReadFromXML(const _bstr_t& text)
{
    RethrowFrom(HERE, [&] {
        Parse(text);
        m_isModified = false;
    });
}

void CBusInformation::Parse(const _bstr_t& text)
{
    RethrowFrom(HERE, [&] {
        const CAutoLock lock(m_lock);
        m_values = {};
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(text, false, GetNullNamespaceManager());
        if (document->selectSingleNode(m_form.presence)) {
            const _bstr_t element = _bstr_t(u"//BusInformation/") + m_form.element + u"/@";
            for (std::size_t i = 0; i < m_form.attributes.size(); ++i) {
                const auto& attribute = m_form.attributes[i];
                m_values[i] = CXMLUtilities::GetNodeValue(document, element + attribute.name, attribute.isRequired);
                if (i == Address)
                    CConversions::ToUInt32(m_values[i]);
            }
        }
        m_isModified = true;
    });
}

CBusInformation::Values CBusInformation::GetValues() const
{
    const CAutoLock lock(m_lock);
    return m_values;
}

_bstr_t CBusInformation::GetXML() const
{
    const Values values = GetValues();
    std::u16string text = u"<BusInformation xmlns='x-schema:DTMParameterSchema.xml' "
                          u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml' >\n<";
    text.append(m_form.element).append(u" ");
    for (std::size_t i = 0; i < m_form.attributes.size(); ++i) {
        if (m_form.attributes[i].isRequired || !values[i].empty())
            AppendAttribute(text, m_form.attributes[i].name, values[i]);
    }
    return text + u"/>\n</BusInformation>";
}

bool CBusInformation::IsEqual(const CBusInformation& other) const noexcept
{
    bool isEqual = true;
    const bool isComparable = LogFailureOf({}, HERE, [&] {
        if (typeid(*this) != typeid(other))
            throw std::bad_cast();
        const Values values = GetValues();
        const Values otherValues = other.GetValues();
        for (std::size_t i = 0; i < m_form.attributes.size(); ++i)
            isEqual = isEqual && (!m_form.attributes[i].isRequired || values[i] == otherValues[i]);
    });
    return isComparable && isEqual;
}

IXMLDOMNodePtr CBusInformation::GetNode() const
{
    return RethrowFrom(HERE, [&] {
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(GetXML(), false, GetNullNamespaceManager());
        return document->selectSingleNode(u"//BusInformation")->cloneNode(true);
    });
}

bool CBusInformation::Update(const IXMLDOMDocument2Ptr& document) const
{
    const IXMLDOMElementPtr element = document->selectSingleNode(_bstr_t(u"//BusInformation/") + m_form.element);
    if (!element)
        return false;
    const Values values = GetValues();
    for (std::size_t i = 0; i < m_form.attributes.size(); ++i) {
        const auto& attribute = m_form.attributes[i];
        const bool isMissing = attribute.isRequired && element->getAttribute(attribute.name).vt == VT_NULL;
        if (isMissing || !values[i].empty())
            element->setAttribute(attribute.name, values[i]);
    }
    return true;
}

void CBusInformation::SetValue(std::size_t index, const _bstr_t& value)
{
    const CAutoLock lock(m_lock);
    if (m_values[index] == value)
        return;
    m_values[index] = value;
    m_isModified = true;
}

CMasterSlaveBusInfo::CMasterSlaveBusInfo()
    : CBusInformation(MasterSlaveForm)
{
}

std::uint8_t CMasterSlaveBusInfo::GetBusAddress() const
{
    return RethrowFrom(HERE, [&] { return CConversions::ToByte(GetValue(Address)); });
}

void CMasterSlaveBusInfo::SetBusAddress(std::uint8_t address)
{
    SetValue(Address, CConversions::ToString(std::uint32_t { address }));
}

_bstr_t CMasterSlaveBusInfo::GetModuleConfiguration() const { return GetValue(ModuleConfiguration); }

void CMasterSlaveBusInfo::SetModuleConfiguration(const _bstr_t& configuration)
{
    SetValue(ModuleConfiguration, configuration);
}

std::unique_ptr<CBusInformation> CreateBusInformation(const _bstr_t& protocolId)
{
    if (CStringUtilities::IsEqual(protocolId, u"036D1499-387B-11D4-86E1-00E0987270B9", true))
        return std::make_unique<CMasterSlaveBusInfo>();
    if (CStringUtilities::IsEqual(protocolId, u"036D1498-387B-11D4-86E1-00E0987270B9", true))
        return std::make_unique<CSlaveAddressInfo>();
    return nullptr;
}
