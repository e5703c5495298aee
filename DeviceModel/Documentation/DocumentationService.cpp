#include "DeviceModel/Documentation/DocumentationService.h"

#include "DTM/Documents/DeviceType.h"
#include "DTM/Documents/Documentation.h"
#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Functions/FunctionManagerImpl.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DTM/Framework/State/DTMStateMachine.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Parameters/AccessCodes.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/Types/EnumParameter.h"
#include "DeviceModel/Parameters/Types/NumericParameter.h"
#include "DeviceModel/UIDescription/UIServiceBase.h"
#include "Platform/Text/Format.h"

#include <algorithm>

namespace {

constexpr std::int64_t FreshSeconds = 10;

IXMLDOMDocument2Ptr Load(const _bstr_t& xml)
{
    return GetXMLLoader().LoadFromString(xml, false, GetNullNamespaceManager());
}

// Null for a parameter that is not shown or has no single value.
const CPrimitiveParameter* FindPrintable(const IVirtualMemory& store, std::uint32_t parameterId)
{
    if (!store.HasParameter(parameterId))
        return nullptr;
    const auto* parameter = dynamic_cast<const CPrimitiveParameter*>(store.GetParameter(parameterId));
    return parameter != nullptr && parameter->IsVisible() ? parameter : nullptr;
}

_bstr_t GetPrintedValue(const CPrimitiveParameter& parameter)
{
    if (IsAccessCode(parameter.GetIdentifier()))
        return AccessCodeMask;
    if (const auto* enumeration = dynamic_cast<const CEnumParameter*>(&parameter))
        return GetLanguageText(enumeration->GetCurrentValueLabel());
    const _bstr_t value = parameter.GetDisplayValue();
    if (!IsBitEnumType(parameter.GetDataType()))
        return value;
    constexpr const OLECHAR* Formats[] = { u"0x%02X", u"0x%04X", u"0x%06X", u"0x%08X" };
    return FormatText(Formats[parameter.GetDataType() - EBitEnum8], CConversions::ToUInt32(value));
}

bool HasPrintedRange(const CNumericParameter& number)
{
    const auto isBounded = [](const CNumericRange& range) { return range != CNumericRange(); };
    return !number.IsFullTypeRange() && std::ranges::any_of(number.GetRanges(), isBounded);
}

// The mark is the key of a text, or null.
void WriteParameter(CDocumentation& target, const CPrimitiveParameter& parameter, const OLECHAR* mark)
{
    _bstr_t value = GetPrintedValue(parameter);
    if (mark != nullptr)
        value = _bstr_t(std::u16string_view(value).substr(0, std::u16string_view(value).find(u'\0'))) + u" ("
            + GetLanguageText(mark) + u")";
    target.AddDocumentVariable(GetLanguageText(parameter.GetLabel()), value, 0);
    target.AddUnit(parameter.GetUnit());
    const auto* number = dynamic_cast<const CNumericParameter*>(&parameter);
    if (number != nullptr && HasPrintedRange(*number))
        target.AddRange(number->GetRangeMinText(), number->GetRangeMaxText());
}

}

// The views of a control as they are being written.
struct CDocumentationService::SLayout {
    CDocumentation& target;
    const IVirtualMemory& store;
    const std::uint32_t dataSource;
    const _bstr_t progId;
    const IXMLDOMDocument2Ptr document;
};

CDocumentationService::CDocumentationService(
    CDTMBase& dtm, ICommonServices& commonServices, IParameters& parameters, ICommunication& communication)
    : m_dtm(dtm)
    , m_commonServices(commonServices)
    , m_parameters(parameters)
    , m_communication(communication)
{
}

void CDocumentationService::RequestPrinting(std::int32_t functionId)
{
    const CBaseException failure = CaptureFailure(HERE, [&] {
        m_dtm.GetFunctionManager().CheckFunctionAvailable(functionId, true);
        m_dtm.SignalPrint(functionId, true);
    });
    if (failure.HasError())
        LogError(u"Error requesting printing.", failure.GetDescription());
}

void CDocumentationService::LogError(const _bstr_t& text, const _bstr_t& details) const
{
    m_commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, text, details);
}

bool CDocumentationService::RegisterFunctionDocumentation(std::int32_t functionId, const _bstr_t& xml)
{
    return m_functionDocumentations.try_emplace(functionId, xml).second;
}

bool CDocumentationService::UnregisterFunctionDocumentation(std::int32_t functionId)
{
    return m_functionDocumentations.erase(functionId) > 0;
}

bool CDocumentationService::AddDocumentation(
    std::int32_t functionId, const _bstr_t& title, const _bstr_t& rootSectionName)
{
    return m_documentations.try_emplace(functionId, title, rootSectionName).second;
}

bool CDocumentationService::AddLayoutDocumentation(
    std::int32_t functionId, std::uint32_t dataSource, const _bstr_t& title, const _bstr_t& rootSectionName)
{
    return AddDocumentation(functionId, title, rootSectionName)
        && m_layoutDataSources.try_emplace(functionId, dataSource).second;
}

CDMDocumentation* CDocumentationService::FindDocumentation(std::int32_t functionId)
{
    const auto found = m_documentations.find(functionId);
    return found != m_documentations.end() ? &found->second : nullptr;
}

CDocumentSection* CDocumentationService::FindSection(std::int32_t functionId, std::int32_t sectionId)
{
    CDMDocumentation* documentation = FindDocumentation(functionId);
    return documentation != nullptr ? documentation->FindSection(sectionId) : nullptr;
}

bool CDocumentationService::AddSection(std::int32_t sectionId, const _bstr_t& name, std::int32_t functionId)
{
    CDMDocumentation* documentation = FindDocumentation(functionId);
    return documentation != nullptr && documentation->AddSection(sectionId, name);
}

bool CDocumentationService::RemoveSection(std::int32_t sectionId, std::int32_t functionId)
{
    CDMDocumentation* documentation = FindDocumentation(functionId);
    return documentation != nullptr && documentation->RemoveSection(sectionId);
}

bool CDocumentationService::AddParameter(std::uint32_t parameterId, std::int32_t functionId, std::int32_t sectionId)
{
    if (CDocumentSection* section = FindSection(functionId, sectionId))
        section->parameterIds.push_back(parameterId);
    return FindDocumentation(functionId) != nullptr;
}

bool CDocumentationService::RemoveParameter(std::uint32_t parameterId, std::int32_t functionId, std::int32_t sectionId)
{
    CDocumentSection* section = FindSection(functionId, sectionId);
    if (section != nullptr)
        std::erase(section->parameterIds, parameterId);
    return section != nullptr;
}

void CDocumentationService::SetRootSectionName(const _bstr_t& name, std::int32_t functionId)
{
    if (CDMDocumentation* documentation = FindDocumentation(functionId))
        documentation->SetRootSectionName(name);
}

_bstr_t CDocumentationService::GetDocumentation(std::int32_t functionId, bool isOnline)
{
    _bstr_t result;
    if (!LogFailureOf({}, HERE, [&] { result = Build(functionId, isOnline); }))
        m_dtm.SignalError(GetLanguageText(u"DOCUMENTATION_SERVICE_CONSTRUCTING_ERROR"));
    return result;
}

_bstr_t CDocumentationService::GetDocumentationForFunctionCall(const _bstr_t& functionCall, bool isOnline)
{
    std::int32_t functionId = 0;
    const CBaseException failure
        = CaptureFailure({}, [&] { functionId = GetFunctionIdFromFunctionCall(functionCall); });
    return failure.HasError() ? _bstr_t() : GetDocumentation(functionId, isOnline);
}

_bstr_t CDocumentationService::Build(std::int32_t functionId, bool isOnline)
{
    if (const auto found = m_functionDocumentations.find(functionId); found != m_functionDocumentations.end()) {
        const _bstr_t& xml = found->second;
        if (CaptureFailure({}, [&] { GetXMLLoader().Validate(HERE, xml, true); }).HasError())
            LogError(u"Failed to validate user documentation XML", {});
        return xml;
    }

    CDMDocumentation* documentation = FindDocumentation(functionId);
    if (documentation == nullptr)
        return {};
    const CDeviceType& deviceType = m_dtm.GetDeviceType();
    const _bstr_t name = deviceType.GetVerInfo_Name();
    const _bstr_t version = deviceType.GetVerInfo_Version();
    const _bstr_t& title = documentation->GetTitle();
    CDocumentation target;
    target.Initialize(title.empty() ? name + u" " + version : title, name, deviceType.GetVerInfo_Vendor(), version,
        deviceType.GetVerInfo_Date(false), {});
    if (const auto found = m_layoutDataSources.find(functionId); found != m_layoutDataSources.end())
        WriteLayout(target, functionId, found->second, isOnline);
    else
        WriteSections(target, *documentation);
    return target.GetXML();
}

void CDocumentationService::WriteLayout(
    CDocumentation& target, std::int32_t functionId, std::uint32_t dataSource, bool isOnline)
{
    if (m_uiService == nullptr)
        throw CBaseException(HERE, ErrorCode::NotInitialized, u"There is no UI service.");
    const IVirtualMemory& store = m_parameters.GetVirtualMemory(dataSource);
    const CFunctionManagerImpl& functions = m_dtm.GetFunctionManager();
    const _bstr_t progId = functions.FindActiveXProgId(functions.MakeFunctionCall(functionId, false, 0, 0));
    SLayout layout { .target = target,
        .store = store,
        .dataSource = dataSource,
        .progId = progId,
        .document = Load(m_uiService->GetLayoutDescription(m_dtm.GetUserInfo(), progId, dataSource)) };
    m_readsDevice = isOnline && dataSource == OnlineStoreId && m_dtm.GetStateMachine().IsCommunicationSet();
    m_freshTime = CParameterBase::GetCurrentTimeStamp() - FreshSeconds;
    // All of them before any is written: others may change a value while the device is read.
    for (const IXMLDOMNodePtr& entry : SelectNodes(layout.document, u"//NavigationArea//Entry")) {
        if (m_readsDevice)
            UploadParametersForOnlinePrinting(store, GetParameterIds(layout, entry));
    }
    for (const IXMLDOMNodePtr& entry : SelectNodes(layout.document, u"//NavigationArea/Entry"))
        WriteEntry(layout, entry);
}

void CDocumentationService::WriteEntry(SLayout& layout, const IXMLDOMNodePtr& entry)
{
    layout.target.PushVariableList(CXMLUtilities::GetAttributeValue(entry, {}, u"label"));
    WriteParameters(layout.target, layout.store, GetParameterIds(layout, entry));
    for (const IXMLDOMNodePtr& child : SelectNodes(entry, u"./Entry"))
        WriteEntry(layout, child);
    layout.target.PopVariableList();
}

std::vector<std::uint32_t> CDocumentationService::GetParameterIds(
    const SLayout& layout, const IXMLDOMNodePtr& entry) const
{
    const _bstr_t id = CXMLUtilities::GetAttributeValue(entry, {}, u"assignedApplicationViewId");
    const std::uint32_t viewId = id.empty() ? 0 : CConversions::ToUInt32(id);
    const IXMLDOMDocument2Ptr ownLayout = Load(m_uiService->GetLayoutDescription(
        m_dtm.GetUserInfo(), layout.progId, layout.dataSource, static_cast<std::int32_t>(viewId)));
    const _bstr_t query = u"//ApplicationArea/GenericView[@viewId='" + CConversions::ToString(viewId) + u"']";
    IXMLDOMNodePtr view = ownLayout->selectSingleNode(query);
    if (!view)
        view = layout.document->selectSingleNode(query);
    std::vector<std::uint32_t> parameterIds;
    if (!view)
        return parameterIds;
    for (const IXMLDOMNodePtr& control : SelectNodes(view, u".//*[@tag]")) {
        // The tag of a choice is a value. Tags that are no numbers belong to device methods.
        if (control->nodeName() == u"Choice")
            continue;
        IgnoreFailureOf([&] {
            parameterIds.push_back(CConversions::ToUInt32(CXMLUtilities::GetAttributeValue(control, {}, u"tag")));
        });
    }
    return parameterIds;
}

void CDocumentationService::WriteSections(CDocumentation& target, CDMDocumentation& documentation)
{
    const IVirtualMemory& store = m_parameters.GetVirtualMemory(OfflineStoreId);
    std::vector<CDocumentSection>& sections = documentation.GetSections();
    if (sections.size() == 1) {
        const CDocumentSection& section = sections.front();
        CXMLUtilities::SetAttributeValue(
            target.GetDocument()->selectSingleNode(u"/FDT/DocumentVariables"), {}, u"fdt:name", section.name);
        WriteParameters(target, store, section.parameterIds);
        return;
    }
    for (CDocumentSection& section : sections) {
        if (section.sectionId == CDMDocumentation::RootSectionId && section.name.empty())
            section.name = u"General";
        target.PushVariableList(section.name);
        WriteParameters(target, store, section.parameterIds);
        target.PopVariableList();
    }
}

void CDocumentationService::WriteParameters(
    CDocumentation& target, const IVirtualMemory& store, const std::vector<std::uint32_t>& parameterIds)
{
    for (const std::uint32_t parameterId : parameterIds) {
        const CBaseException failure = CaptureFailure({}, [&] {
            // The frame's thread may be changing values.
            const CAutoLock lock(*m_parameters.GetLock());
            if (const CPrimitiveParameter* parameter = FindPrintable(store, parameterId))
                WriteParameter(target, *parameter, store.IsOnline() ? GetMark(*parameter) : nullptr);
        });
        if (failure.HasError())
            LogError(u"CDocumentationService::InsertDocumentVariable - failed to create <DocumentVariable> for "
                     u"Parameter",
                {});
    }
}

const OLECHAR* CDocumentationService::GetMark(const CPrimitiveParameter& parameter) const
{
    const std::uint32_t parameterId = parameter.GetIdentifier();
    if (m_communication.IsUnread(parameterId))
        return u"DOCUMENTATION_NOT_READ";
    // As long as the device is read, only what the user has entered himself stays as it was.
    const bool isOld
        = !m_readsDevice && m_communication.IsFromDevice(parameterId) && parameter.GetTimeStamp() < m_freshTime;
    return isOld ? u"DOCUMENTATION_OLD" : nullptr;
}

void CDocumentationService::UploadParametersForOnlinePrinting(
    const IVirtualMemory& store, const std::vector<std::uint32_t>& parameterIds)
{
    const bool isDone = LogFailureOf({}, HERE, [&] {
        for (const std::uint32_t parameterId : parameterIds) {
            m_communication.DoUrgentWork();
            const CPrimitiveParameter* parameter = FindPrintable(store, parameterId);
            if (m_readsDevice && parameter != nullptr
                && (m_communication.IsUnread(parameterId) || parameter->GetTimeStamp() < m_freshTime))
                m_communication.ReadParameter(parameterId);
        }
    });
    if (isDone)
        return;
    m_readsDevice = false;
    m_dtm.SignalError(GetLanguageText(u"ERROR_UPLOAD_PRINT"));
}

std::int32_t GetFunctionIdFromFunctionCall(const _bstr_t& functionCall)
{
    const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(functionCall, true, GetNullNamespaceManager());
    return CConversions::ToInt32(CXMLUtilities::GetAttributeValue(document, u"//FDTFunctionCall", u"func:functionId"));
}
