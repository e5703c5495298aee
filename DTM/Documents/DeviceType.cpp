#include "DTM/Documents/DeviceType.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Documents/XMLComparer.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "Platform/Files/Files.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <iterator>
#include <locale.h>
#include <memory>
#include <string>

namespace {

// The children of a device type as its schema orders them.
constexpr const OLECHAR* SchemaOrder[] = { u"VersionInformation", u"SupportedLanguages", u"BusCategories",
    u"DeviceIcon", u"DtmDocuments", u"DeviceBitmap", u"ClassificationIds", u"DataSetFormats" };

// How a document is referred to, by EDtmDocumentKind.
struct SDocumentReference {
    const OLECHAR* element;
    const OLECHAR* attribute;
};
constexpr SDocumentReference DocumentReferences[]
    = { { u"DocumentFile", u"file" }, { u"DocumentUrl", u"url" }, { u"DocumentExe", u"file" } };

_bstr_t ToText(EFdtDeviceGraphicState state) { return FdtDeviceGraphicStateToString(static_cast<std::int32_t>(state)); }

_bstr_t ToText(EFdtDocumentClassification classification)
{
    return FdtDocumentClassificationToString(static_cast<std::int32_t>(classification));
}

// The user's short form of a date such as "2007-08-14".
_bstr_t FormatDate(const _bstr_t& date)
{
    std::tm time {};
    const std::string text = date.ToAnsi();
    const char* end = strptime(text.c_str(), "%Y-%m-%d", &time);
    if (end == nullptr || (*end != '\0' && *end != 'T' && *end != ' '))
        ThrowComError(DISP_E_TYPEMISMATCH);

    using Locale = std::unique_ptr<std::remove_pointer_t<locale_t>, decltype(&freelocale)>;
    const Locale locale(newlocale(LC_ALL_MASK, "", nullptr), freelocale);
    char formatted[256];
    const std::size_t length = locale != nullptr ? strftime_l(formatted, sizeof(formatted), "%x", &time, locale.get())
                                                 : std::strftime(formatted, sizeof(formatted), "%x", &time);
    return _bstr_t::FromUtf8({ formatted, length });
}

// In the ANSI code page, up to the first zero byte; empty when the file cannot be read to its end.
_bstr_t ReadTextFile(const _bstr_t& path)
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(Platform::OpenFile(path, "rb"), std::fclose);
    if (file == nullptr)
        throw CBaseException(HERE, ErrorCode::MissingFile, {});

    std::string content;
    char part[4096];
    while (const std::size_t length = std::fread(part, 1, sizeof(part), file.get()))
        content.append(part, length);
    return std::ferror(file.get()) != 0 ? _bstr_t() : _bstr_t(content.c_str());
}

_bstr_t BuildProtocolsDocument(const std::vector<IXMLDOMNodePtr>& busCategories)
{
    std::u16string text = u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMProtocolsSchema.xml' "
                          u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:BusCategories>";
    for (const IXMLDOMNodePtr& busCategory : busCategories)
        text += busCategory->xml().View();
    return text + u"</fdt:BusCategories></FDT>";
}

}

CDeviceType::CDeviceType(const _bstr_t& text, IDTMStatus* owner)
    : m_owner(owner)
{
    ReadFromXML(text);
    m_isModified = true;
}

void CDeviceType::ReadFromXML(const _bstr_t& text)
{
    RethrowFrom(HERE, [&] {
        GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, HERE, {}, {});
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(text, false, GetFdtNamespaceManager());
        const IXMLDOMNodePtr element = document->selectSingleNode(u"//fdt:DtmDeviceType");
        if (!element)
            throw CBaseException(HERE, ErrorCode::InvalidXmlFormat, text);
        Attach(document, element, m_owner);
    });
}

_bstr_t CDeviceType::WriteToXML()
{
    VerifyInitialized(HERE);
    return m_element->xml();
}

void CDeviceType::Attach(const IXMLDOMDocument2Ptr& document, const IXMLDOMNodePtr& element, IDTMStatus* owner)
{
    m_document = document;
    m_element = element;
    m_owner = owner;
    m_isModified = false;
}

IXMLDOMNodePtr CDeviceType::GetNode() const
{
    VerifyInitialized(HERE);
    return m_element->cloneNode(true);
}

bool CDeviceType::IsEqual(const CDeviceType& other) const { return CXMLComparer::IsEqual(m_element, other.m_element); }

void CDeviceType::VerifyInitialized(const SourceLocation& here) const
{
    if (!m_element)
        throw CBaseException(here, ErrorCode::NotInitialized, {});
}

// --- version, identifiers and information text

_bstr_t CDeviceType::GetValue(const SourceLocation& here, const OLECHAR* query, bool mustExist) const
{
    VerifyInitialized(here);
    return CXMLUtilities::GetNodeValue(m_element, query, mustExist);
}

_bstr_t CDeviceType::GetVerInfo_Date(bool formatted) const
{
    const _bstr_t date = GetValue(HERE, u"fdt:VersionInformation/@date");
    return formatted && !date.empty() ? FormatDate(date) : date;
}

_bstr_t CDeviceType::GetVerInfo_Version() const { return GetValue(HERE, u"fdt:VersionInformation/@version"); }
_bstr_t CDeviceType::GetVerInfo_Name() const { return GetValue(HERE, u"fdt:VersionInformation/@name", true); }
_bstr_t CDeviceType::GetVerInfo_Vendor() const { return GetValue(HERE, u"fdt:VersionInformation/@vendor"); }
_bstr_t CDeviceType::GetDeviceTypeInformation() const { return GetValue(HERE, u"@deviceTypeInformation"); }
_bstr_t CDeviceType::GetDeviceTypeInformationPath() const { return GetValue(HERE, u"@deviceTypeInformationPath"); }
_bstr_t CDeviceType::GetSubDeviceType() const { return GetValue(HERE, u"@subDeviceType"); }
_bstr_t CDeviceType::GetDtmDevTypeID() const { return GetValue(HERE, u"@dtmDevTypeID"); }

std::uint32_t CDeviceType::GetManufacturerId() const
{
    return CConversions::ToUInt32(GetValue(HERE, u"@manufacturerId"));
}
std::uint32_t CDeviceType::GetDeviceTypeId() const { return CConversions::ToUInt32(GetValue(HERE, u"@deviceTypeId")); }
std::uint32_t CDeviceType::GetDtmDevTypeIDVersion() const
{
    return CConversions::ToUInt32(GetValue(HERE, u"@dtmDevTypeIDVersion"));
}

void CDeviceType::SetValue(const SourceLocation& here, const OLECHAR* attribute, const _bstr_t& value)
{
    VerifyInitialized(here);
    SetAttributes(m_element, { { attribute, value } });
    m_isModified = true;
}

void CDeviceType::TrySetValue(const SourceLocation& here, const OLECHAR* attribute, const _bstr_t& value)
{
    VerifyInitialized(here);
    LogFailureOf({}, here, [&] { SetValue(here, attribute, value); });
}

void CDeviceType::SetSubDeviceType(const _bstr_t& subDeviceType) { SetValue(HERE, u"subDeviceType", subDeviceType); }
void CDeviceType::SetDeviceTypeId(std::uint32_t id) { SetValue(HERE, u"deviceTypeId", CConversions::ToString(id)); }
void CDeviceType::SetDtmDevTypeID(const _bstr_t& id) { TrySetValue(HERE, u"dtmDevTypeID", id); }
void CDeviceType::SetDtmDevTypeIDVersion(std::int32_t version)
{
    TrySetValue(HERE, u"dtmDevTypeIDVersion", CConversions::ToString(version));
}
void CDeviceType::SetDeviceTypeInformationFromString(const _bstr_t& text)
{
    TrySetValue(HERE, u"deviceTypeInformation", text);
}

void CDeviceType::SetDeviceTypeInformationFromFile(const _bstr_t& path)
{
    VerifyInitialized(HERE);
    LogFailureOf({}, HERE, [&] {
        if (const _bstr_t text = ReadTextFile(path); !text.empty())
            SetValue(HERE, u"deviceTypeInformation", text);
        if (m_owner != nullptr && m_owner->GetFdtVersion() >= EFdtVersion::Fdt_1_2_1)
            SetValue(HERE, u"deviceTypeInformationPath", path);
    });
}

void CDeviceType::SetVersionInfo(
    const _bstr_t& name, const _bstr_t& vendor, const _bstr_t& version, const _bstr_t& date)
{
    VerifyInitialized(HERE);
    RethrowFrom(HERE, [&] {
        SetAttributes(FindOrCreateChild(u"VersionInformation"),
            { { u"name", name }, { u"vendor", vendor }, { u"version", version }, { u"date", date } });
        m_isModified = true;
    });
}

// --- children

void CDeviceType::InsertInSchemaOrder(const IXMLDOMNodePtr& child)
{
    const auto position = std::find(std::begin(SchemaOrder), std::end(SchemaOrder), child->baseName());
    CXMLUtilities::InsertChildInOrder(m_element, child, { std::begin(SchemaOrder), position });
    m_isModified = true;
}

IXMLDOMNodePtr CDeviceType::FindOrCreateChild(const OLECHAR* name)
{
    if (const IXMLDOMNodePtr child = m_element->selectSingleNode(_bstr_t(u"./fdt:") + name))
        return child;
    const IXMLDOMNodePtr child = CreateFdtElement(m_document, name);
    InsertInSchemaOrder(child);
    return child;
}

_bstr_t CDeviceType::FindGraphic(
    const SourceLocation& here, const OLECHAR* query, EFdtDeviceGraphicState state, bool oneServesAll) const
{
    VerifyInitialized(here);
    _bstr_t path;
    LogFailureOf({}, here, [&] {
        const std::vector<IXMLDOMNodePtr> graphics = SelectNodes(m_element, query);
        for (const IXMLDOMNodePtr& graphic : graphics) {
            const _bstr_t itsState = CXMLUtilities::GetAttributeValue(graphic, {}, u"deviceGraphicState");
            if (itsState == ToText(state) || (oneServesAll && graphics.size() == 1 && itsState.empty())) {
                path = CXMLUtilities::GetAttributeValue(graphic, {}, u"path");
                return;
            }
        }
    });
    return path;
}

_bstr_t CDeviceType::GetDeviceIcon(EFdtDeviceGraphicState state) const
{
    return FindGraphic(HERE, u".//fdt:DeviceIcon", state, true);
}

_bstr_t CDeviceType::GetDeviceBitmap(EFdtDeviceGraphicState state) const
{
    return FindGraphic(HERE, u".//fdt:DeviceBitmap", state, false);
}

void CDeviceType::AddDeviceIcon(EFdtDeviceGraphicState state, const _bstr_t& path)
{
    VerifyInitialized(HERE);
    if (state != EFdtDeviceGraphicState::None) {
        InsertInSchemaOrder(CreateFdtElement(
            m_document, u"DeviceIcon", { { u"deviceGraphicState", ToText(state) }, { u"path", path } }));
        return;
    }
    // There is at most one icon without a state.
    if (const IXMLDOMNodePtr icon = m_element->selectSingleNode(u".//fdt:DeviceIcon[not(@deviceGraphicState)]")) {
        SetAttributes(icon, { { u"path", path } });
        m_isModified = true;
        return;
    }
    InsertInSchemaOrder(CreateFdtElement(m_document, u"DeviceIcon", { { u"path", path } }));
}

void CDeviceType::AddDeviceBitmap(EFdtDeviceGraphicState state, const _bstr_t& path)
{
    VerifyInitialized(HERE);
    InsertInSchemaOrder(
        CreateFdtElement(m_document, u"DeviceBitmap", { { u"deviceGraphicState", ToText(state) }, { u"path", path } }));
}

bool CDeviceType::GetDtmDocument(EFdtDocumentClassification classification, std::uint32_t languageId,
    EDtmDocumentKind& kind, _bstr_t& label, _bstr_t& reference, _bstr_t& parameters) const
{
    VerifyInitialized(HERE);
    bool isFound = false;
    LogFailureOf({}, HERE, [&] {
        _bstr_t condition = _bstr_t(u"@documentClassification='") + ToText(classification) + u"'";
        if (languageId != 0 && m_element->selectSingleNode(u".//fdt:DtmDocument[@documentLanguageId]"))
            condition += _bstr_t(u" and @documentLanguageId='") + CConversions::ToString(languageId) + u"'";
        const IXMLDOMNodePtr document = m_element->selectSingleNode(_bstr_t(u".//fdt:DtmDocument[") + condition + u"]");
        if (!document)
            return;

        label = CXMLUtilities::GetAttributeValue(document, {}, u"label");
        for (std::size_t i = 0; i < std::size(DocumentReferences) && !isFound; ++i) {
            const IXMLDOMNodePtr node = document->selectSingleNode(_bstr_t(u"fdt:") + DocumentReferences[i].element);
            if (!node)
                continue;
            kind = static_cast<EDtmDocumentKind>(i);
            reference = CXMLUtilities::GetAttributeValue(node, {}, DocumentReferences[i].attribute);
            if (kind == EDtmDocumentKind::Executable)
                parameters = CXMLUtilities::GetAttributeValue(node, {}, u"parameters");
            isFound = true;
        }
    });
    return isFound;
}

void CDeviceType::AddDtmDocument(EFdtDocumentClassification classification, std::uint32_t languageId,
    EDtmDocumentKind kind, const _bstr_t& label, const _bstr_t& reference, const _bstr_t& parameters)
{
    VerifyInitialized(HERE);
    const auto index = static_cast<std::size_t>(kind);
    if (index >= std::size(DocumentReferences))
        ThrowComError(E_POINTER);

    const IXMLDOMElementPtr document = CreateFdtElement(
        m_document, u"DtmDocument", { { u"label", label }, { u"documentClassification", ToText(classification) } });
    if (languageId != 0)
        SetAttributes(document, { { u"documentLanguageId", CConversions::ToString(languageId) } });
    const IXMLDOMElementPtr node = CreateFdtElement(
        m_document, DocumentReferences[index].element, { { DocumentReferences[index].attribute, reference } });
    if (kind == EDtmDocumentKind::Executable)
        SetAttributes(node, { { u"parameters", parameters } });
    document->appendChild(node);
    CXMLUtilities::AddChildNode(FindOrCreateChild(u"DtmDocuments"), document, false, true);
    m_isModified = true;
}

_bstr_t CDeviceType::GetCurrentDataSetFormat() const
{
    VerifyInitialized(HERE);
    _bstr_t dataSetId;
    LogFailureOf({}, HERE, [&] {
        dataSetId = CXMLUtilities::GetAttributeValue(m_element, u".//fdt:DataSetFormats/fdt:Current", u"dataSetID");
    });
    return dataSetId;
}

void CDeviceType::AddCurrentDataSetFormat(const _bstr_t& dataSetId, const _bstr_t& description)
{
    VerifyInitialized(HERE);
    const IXMLDOMNodePtr formats = FindOrCreateChild(u"DataSetFormats");
    IXMLDOMElementPtr current = formats->selectSingleNode(u"./fdt:Current");
    const bool isNew = !current;
    if (isNew) {
        current = CreateFdtElement(m_document, u"Current");
        CXMLUtilities::AddChildNode(formats, current, false, true);
    }
    SetAttributes(current, { { u"dataSetID", dataSetId } });
    if (!isNew || !description.empty())
        SetAttributes(current, { { u"description", description } });
    m_isModified = true;
}

void CDeviceType::AddSupportedDataSetFormat(
    const _bstr_t& dataSetId, EFdtLevelOfSupport level, const _bstr_t& description)
{
    VerifyInitialized(HERE);
    const IXMLDOMNodePtr formats = m_element->selectSingleNode(u".//fdt:DataSetFormats");
    if (!formats) {
        GetLogger().Log(LOG_LEVEL_ERROR, {}, HERE, u"You should call CDeviceType::AddCurrentDataSetFormat first.", {});
        return;
    }
    formats->appendChild(CreateFdtElement(m_document, u"Supported",
        { { u"dataSetID", dataSetId },
            { u"levelOfSupport", FdtLevelOfSupportToString(static_cast<std::int32_t>(level)) },
            { u"description", description } }));
    m_isModified = true;
}

// --- protocols

void CDeviceType::AddBusCategory(const _bstr_t& protocolId, const _bstr_t& name, std::int32_t communicationType)
{
    VerifyInitialized(HERE);
    const IXMLDOMElementPtr busCategory
        = CreateFdtElement(m_document, u"BusCategory", { { u"busCategory", protocolId } });
    if (!name.empty())
        SetAttributes(busCategory, { { u"busCategoryName", name } });
    constexpr std::int32_t Both = 2;
    for (const std::int32_t type : { 0, 1 }) {
        if (communicationType == type || communicationType == Both)
            busCategory->appendChild(CreateFdtElement(m_document, u"CommunicationTypeEntry",
                { { u"communicationType", FdtCommunicationTypeToString(type) } }));
    }
    CXMLUtilities::AddChildNode(FindOrCreateChild(u"BusCategories"), busCategory, false, true);
    m_isModified = true;
}

bool CDeviceType::HasProtocol(const _bstr_t& protocolId) const
{
    VerifyInitialized(HERE);
    const std::vector<IXMLDOMNodePtr> protocols = SelectNodes(m_element, u".//fdt:BusCategory/@busCategory");
    return std::any_of(protocols.begin(), protocols.end(), [&](const IXMLDOMNodePtr& protocol) {
        return CStringUtilities::IsEqual(protocol->nodeValue().ToText(), protocolId, true);
    });
}

_bstr_t CDeviceType::ExtractSupportedProtocols() const
{
    VerifyInitialized(HERE);
    const std::vector<IXMLDOMNodePtr> busCategories
        = SelectNodes(m_element, u".//fdt:BusCategory[fdt:CommunicationTypeEntry/@communicationType='supported']");
    if (busCategories.empty())
        throw CBaseException(HERE, ErrorCode::NoProtocols, {});
    return BuildProtocolsDocument(busCategories);
}

_bstr_t CDeviceType::ExtractRequiredProtocols()
{
    VerifyInitialized(HERE);
    std::vector<IXMLDOMNodePtr> busCategories
        = SelectNodes(m_element, u".//fdt:BusCategory[fdt:CommunicationTypeEntry/@communicationType='required']");
    for (const IXMLDOMNodePtr& silent :
        SelectNodes(m_element, u".//fdt:BusCategory[not(fdt:CommunicationTypeEntry)]")) {
        const IXMLDOMNodePtr entry
            = CreateFdtElement(m_document, u"CommunicationTypeEntry", { { u"communicationType", u"required" } });
        CXMLUtilities::AddChildNode(silent, entry, false, true);
        busCategories.push_back(silent);
    }
    if (busCategories.empty())
        throw CBaseException(HERE, ErrorCode::NoProtocols, {});
    const _bstr_t document = BuildProtocolsDocument(busCategories);
    GetXMLLoader().Validate(HERE, document, true);
    return document;
}
