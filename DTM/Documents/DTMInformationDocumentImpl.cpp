#include "DTM/Documents/DTMInformationDocumentImpl.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Documents/Translator.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

std::unique_ptr<CDTMInformationDocument> CDTMInformationDocument::Create()
{
    return std::make_unique<CDTMInformationDocumentImpl>();
}

void CDTMInformationDocumentImpl::LoadTemplate(const _bstr_t& text)
{
    RethrowFrom(HERE, [&] {
        m_document.Reset();
        m_document = GetXMLLoader().LoadFromString(text, false, GetFdtNamespaceManager());
        CTranslator::TranslateAttributeValues(m_document);
    });
}

void CDTMInformationDocumentImpl::LoadTemplateFromFile(const _bstr_t& path)
{
    RethrowFrom(HERE, [&] {
        m_document.Reset();
        m_document = GetXMLLoader().LoadFromFile(path, false, GetFdtNamespaceManager());
        CTranslator::TranslateAttributeValues(m_document);
    });
}

_bstr_t CDTMInformationDocumentImpl::GetXML() const
{
    if (!m_document)
        throw CBaseException(HERE, ErrorCode::NotInitialized, {});
    return m_document->xml();
}

bool CDTMInformationDocumentImpl::HasReleaseAndBuild() const
{
    return m_owner != nullptr && m_owner->GetFdtVersion() >= EFdtVersion::Fdt_1_2_1;
}

void CDTMInformationDocumentImpl::SetFdtVersion(
    std::uint32_t major, std::uint32_t minor, std::uint32_t release, std::uint32_t build)
{
    RethrowFrom(HERE, [&] {
        const auto write = [&](const OLECHAR* part, std::uint32_t number) {
            CXMLUtilities::SetAttributeValue(m_document, u"//FDTVersion", part, CConversions::ToString(number));
        };
        write(u"major", major);
        write(u"minor", minor);
        if (HasReleaseAndBuild()) {
            write(u"release", release);
            write(u"build", build);
        }
    });
}

void CDTMInformationDocumentImpl::GetFdtVersion(
    std::uint32_t& major, std::uint32_t& minor, std::uint32_t& release, std::uint32_t& build) const
{
    RethrowFrom(HERE, [&] {
        const auto read = [&](const OLECHAR* part) {
            return CConversions::ToUInt32(CXMLUtilities::GetNodeValue(m_document, _bstr_t(u"//FDTVersion/@") + part));
        };
        major = read(u"major");
        minor = read(u"minor");
        const bool isComplete = HasReleaseAndBuild();
        release = isComplete ? read(u"release") : 0;
        build = isComplete ? read(u"build") : 0;
    });
}

void CDTMInformationDocumentImpl::SetVersionInformation(
    const _bstr_t& name, const _bstr_t& vendor, const _bstr_t& version, const _bstr_t& date)
{
    RethrowFrom(HERE, [&] {
        const SAttributeValue attributes[]
            = { { u"name", name }, { u"vendor", vendor }, { u"version", version }, { u"date", date } };
        for (const auto& [attribute, value] : attributes)
            CXMLUtilities::SetAttributeValue(m_document, u"//DtmInfo/fdt:VersionInformation", attribute, value);
    });
}

void CDTMInformationDocumentImpl::AddSchemaPath(const _bstr_t& busCategory, const _bstr_t& path)
{
    RethrowFrom(HERE, [&] {
        const auto create = [&](const OLECHAR* name) {
            return m_document->createNode(EXmlNodeType::Element, name, m_document->documentElement()->namespaceURI());
        };
        IXMLDOMNodePtr paths = m_document->selectSingleNode(u"//DtmSchemaPaths");
        if (!paths) {
            const IXMLDOMNodePtr information = m_document->selectSingleNode(u"//DtmInfo");
            if (!information)
                throw CBaseException(HERE, ErrorCode::InvalidXmlFormat, {});
            paths = create(u"DtmSchemaPaths");
            CXMLUtilities::InsertChildInOrder(information, paths, { u"VersionInformation", u"FDTVersion" });
        }
        const IXMLDOMNodePtr schemaPath = create(u"DtmSchemaPath");
        SetAttributes(schemaPath, { { u"fdt:busCategory", busCategory }, { u"fdt:path", path } });
        CXMLUtilities::AddChildNode(paths, schemaPath, false, true);
    });
}

void CDTMInformationDocumentImpl::AddDeviceType(const CDeviceType& deviceType)
{
    RethrowFrom(HERE, [&] {
        CXMLUtilities::InsertChildByXPath(m_document, u"//DtmDeviceTypes", deviceType.GetNode(), false, false);
    });
}

std::int32_t CDTMInformationDocumentImpl::GetDeviceTypeCount() const
{
    return RethrowFrom(HERE, [&] { return m_document->selectNodes(u"//fdt:DtmDeviceType")->length(); });
}

bool CDTMInformationDocumentImpl::GetDeviceType(std::int32_t index, CDeviceType& deviceType) const
{
    return RethrowFrom(HERE, [&] {
        if (index < 0 || index >= GetDeviceTypeCount())
            return false;
        const IXMLDOMNodePtr node = m_document->selectSingleNode(
            _bstr_t(u"//DtmDeviceTypes/fdt:DtmDeviceType[") + CConversions::ToString(index) + u"]");
        if (!node)
            return false;
        deviceType.Attach(m_document, node, m_owner);
        return true;
    });
}

bool CDTMInformationDocumentImpl::ContainsDeviceType(const CDeviceType& deviceType) const
{
    CDeviceType candidate;
    const std::int32_t count = GetDeviceTypeCount();
    for (std::int32_t i = 0; i < count; ++i) {
        if (GetDeviceType(i, candidate) && candidate.GetDtmDevTypeID() == deviceType.GetDtmDevTypeID()
            && candidate.GetVerInfo_Name() == deviceType.GetVerInfo_Name())
            return true;
    }
    return false;
}
