#include "DTM/Documents/BrandingManager.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

#include <algorithm>

namespace {

// The nodes of a list whose attribute has the value; compared here, since a value may hold a quote.
std::vector<IXMLDOMNodePtr> FindByAttribute(
    const IXMLDOMNodeListPtr& nodes, const OLECHAR* attribute, const _bstr_t& value)
{
    std::vector<IXMLDOMNodePtr> matches;
    while (const IXMLDOMNodePtr node = nodes->nextNode()) {
        const IXMLDOMNodePtr found = node->attributes()->getNamedItem(attribute);
        if (found && found->nodeValue().ToText() == value)
            matches.push_back(node);
    }
    return matches;
}

}

bool CBrandingManager::Initialize(const _bstr_t& path)
{
    LogFailureOf({}, HERE, [&] {
        const IXMLDOMDocument2Ptr document
            = GetXMLLoader().LoadFromFile(MakeAbsolutePath(path), false, GetNullNamespaceManager());
        if (document->selectSingleNode(u"/DTMBrandingData"))
            m_document = document;
    });
    return m_document != nullptr;
}

IXMLDOMNodePtr CBrandingManager::GetDTMInformation() const
{
    IXMLDOMNodePtr information;
    if (!m_document)
        return information;
    LogFailureOf({}, HERE, [&] {
        information = m_document->selectSingleNode(u"/DTMBrandingData/DTMInformationXML/FDT")->cloneNode(true);
        IXMLDOMNodePtr deviceTypes = information->selectSingleNode(u"./DtmInfo/DtmDeviceTypes");
        if (!deviceTypes)
            deviceTypes = information->selectSingleNode(u"./DtmInfo")
                              ->appendChild(m_document->createNode(
                                  EXmlNodeType::Element, u"DtmDeviceTypes", u"x-schema:DTMInformationSchema.xml"));
        const IXMLDOMNodeListPtr served = m_document->selectNodes(u"//SupportedDeviceTypes/DeviceType");
        while (const IXMLDOMNodePtr deviceType = served->nextNode())
            deviceTypes->appendChild(
                deviceType->selectSingleNode(u"./DeviceTypeInfoXML/fdt:DtmDeviceType")->cloneNode(true));
    });
    return information;
}

IXMLDOMNodePtr CBrandingManager::GetDeviceIdentInformation(const _bstr_t& deviceType, const _bstr_t& protocolId) const
{
    IXMLDOMNodePtr information;
    LogFailureOf({}, HERE, [&] {
        for (const IXMLDOMNodePtr& type : FindDeviceTypes(deviceType)) {
            const auto holders
                = FindByAttribute(type->selectNodes(u"./DTMDeviceIdentInfoXML"), u"protocolId", protocolId);
            if (!information && !holders.empty())
                information = holders.front()->selectSingleNode(u"./FDT");
        }
    });
    return information;
}

std::vector<IXMLDOMNodePtr> CBrandingManager::FindDeviceTypes(const _bstr_t& deviceType) const
{
    if (!m_document)
        return {};
    return FindByAttribute(
        m_document->selectNodes(u"/DTMBrandingData/SupportedDeviceTypes/DeviceType"), u"name", deviceType);
}

IXMLDOMNodePtr CBrandingManager::GetDeviceType(const _bstr_t& deviceType, const OLECHAR* element) const
{
    const std::vector<IXMLDOMNodePtr> types = FindDeviceTypes(deviceType);
    if (types.empty())
        throw CBaseException(HERE, ErrorCode::InvalidXPath, deviceType);
    const auto hasElement = [&](const IXMLDOMNodePtr& type) { return type->selectSingleNode(element) != nullptr; };
    const auto found = std::ranges::find_if(types, hasElement);
    return found != types.end() ? *found : types.front();
}

template <class Body> _bstr_t CBrandingManager::Read(const SourceLocation& here, const Body& body) const
{
    _bstr_t text;
    if (m_document)
        LogFailureOf({}, here, [&] { text = body(); });
    return text;
}

_bstr_t CBrandingManager::ReadPath(const SourceLocation& here, const OLECHAR* query) const
{
    return Read(
        here, [&] { return MakeAbsolutePath(CXMLUtilities::GetAttributeValue(m_document, query, u"path", true)); });
}

_bstr_t CBrandingManager::ReadPath(const SourceLocation& here, const _bstr_t& deviceType, const OLECHAR* element) const
{
    return Read(here, [&] {
        return MakeAbsolutePath(
            CXMLUtilities::GetAttributeValue(GetDeviceType(deviceType, element), element, u"path", true));
    });
}

_bstr_t CBrandingManager::GetCompanyAddress() const
{
    return Read(HERE,
        [&] { return CXMLUtilities::GetAttributeValue(m_document, u"/DTMBrandingData/CompanyLogo", u"address"); });
}

_bstr_t CBrandingManager::GetCompanyLogoPath() const { return ReadPath(HERE, u"/DTMBrandingData/CompanyLogo"); }
_bstr_t CBrandingManager::GetAboutFilePath() const { return ReadPath(HERE, u"/DTMBrandingData/AboutFile"); }

_bstr_t CBrandingManager::GetDevicePicturePath(const _bstr_t& deviceType) const
{
    return ReadPath(HERE, deviceType, u"DevicePicture");
}

_bstr_t CBrandingManager::GetLargeDevicePicturePath(const _bstr_t& deviceType) const
{
    return deviceType.empty() ? ReadPath(HERE, u"//LargeDevicePicture")
                              : ReadPath(HERE, deviceType, u"LargeDevicePicture");
}

_bstr_t CBrandingManager::GetDeviceIconPath(const _bstr_t& deviceType) const
{
    return ReadPath(HERE, deviceType, u"DeviceIcon");
}

_bstr_t CBrandingManager::GetGSDFilePath(const _bstr_t& deviceType) const
{
    return Read(HERE, [&] {
        const IXMLDOMNodePtr type = GetDeviceType(deviceType, u"GSDFile");
        _bstr_t path = CXMLUtilities::GetAttributeValue(type, u"GSDFile", u"path");
        if (path.empty())
            path = GetLanguageText(CXMLUtilities::GetAttributeValue(type, u"GSDFile", u"pathInNLS", true));
        return MakeAbsolutePath(path);
    });
}

_bstr_t CBrandingManager::GetOverwriteFromGSDFlag(const _bstr_t& deviceType) const
{
    return Read(HERE, [&] {
        return CXMLUtilities::GetAttributeValue(
            GetDeviceType(deviceType, u"GSDFile"), u"GSDFile", u"overwriteFromGSD", true);
    });
}
