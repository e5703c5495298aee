#include "DTM/Framework/Functions/FunctionManagerImpl.h"

#include "DTM/Documents/Translator.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "Platform/Com/ClassObjects.h"
#include "Platform/Text/Format.h"

namespace {

constexpr const OLECHAR* FunctionsNamespace = u"x-schema:DTMFunctionsSchema.xml";

constexpr const OLECHAR* EmptyFunctionsDocument
    = u"<FDT xmlns='x-schema:DTMFunctionsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
      u"xmlns:appId='x-schema:FDTApplicationIdSchema.xml' >\t<Functions label='---' fdt:name='' "
      u"help=''>\t</Functions></FDT>";

constexpr const OLECHAR* FunctionCallDocument
    = u"<?xml version='1.0'?>\t\t <FDT xmlns='x-schema:DTMFunctionCallSchema.xml' "
      u"xmlns:func='x-schema:DTMFunctionsSchema.xml' xmlns:appId='x-schema:FDTApplicationIdSchema.xml' "
      u"xmlns:ops='x-schema:FDTOperationPhaseSchema.xml' >\t\t <FDTFunctionCall func:functionId='' "
      u"ops:operationPhase='' />\t\t </FDT>";

_bstr_t ElementsOfFunction(std::int32_t functionId) { return FormatText(u"//*[@functionId='%d']", functionId); }

}

void CFunctionManagerImpl::Initialize(
    IDTMStatus* status, IDTMNotification* notification, CUIManager* uiManager, IDTMBaseCallback* callback)
{
    m_status = status;
    m_notification = notification;
    m_uiManager = uiManager;
    m_callback = callback;
    SetDocument(GetXMLLoader().LoadFromString(EmptyFunctionsDocument, false, GetNullNamespaceManager()));
}

void CFunctionManagerImpl::SetDocument(const IXMLDOMDocument2Ptr& document)
{
    CAutoLock lock(m_lock);
    m_document = document;
}

void CFunctionManagerImpl::LoadTemplate(const _bstr_t& xml)
{
    RethrowFrom(HERE, [&] {
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(xml, false, GetFdtNamespaceManager());
        CTranslator::TranslateAttributeValues(document);
        SetDocument(document);
    });
}

void CFunctionManagerImpl::LoadTemplateFromFile(const _bstr_t& path)
{
    RethrowFrom(HERE, [&] {
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromFile(path, false, GetFdtNamespaceManager());
        CTranslator::TranslateAttributeValues(document);
        SetDocument(document);
    });
}

CFunctionBase& CFunctionManagerImpl::AddFunction(
    std::int32_t functionId, const _bstr_t& label, EFunctionAvailability availability, bool isPrintable)
{
    const _bstr_t id = CConversions::ToString(functionId);
    auto function = std::make_unique<CFunctionBase>(functionId);
    function->SetLabel(label);
    return Add(std::move(function), availability, u"Function",
        { { u"fdt:name", id }, { u"help", {} }, { u"printable", CConversions::ToString(isPrintable) }, { u"label", {} },
            { u"hasGUI", u"0" }, { u"functionId", id } });
}

CFunctionActiveX& CFunctionManagerImpl::AddActiveXFunction(std::int32_t functionId, const _bstr_t& label,
    const _bstr_t& progId, EFunctionAvailability availability, bool isPrintable)
{
    const _bstr_t id = CConversions::ToString(functionId);
    auto function = std::make_unique<CFunctionActiveX>(functionId, progId, m_uiManager);
    function->SetLabel(label);
    return Add(std::move(function), availability, u"Function",
        { { u"fdt:name", id }, { u"help", {} }, { u"printable", CConversions::ToString(isPrintable) }, { u"label", {} },
            { u"hasGUI", u"1" }, { u"resizable", u"1" }, { u"functionId", id } });
}

CFunctionActiveX& CFunctionManagerImpl::AddStandardFunction(std::int32_t functionId, std::int32_t applicationId,
    const _bstr_t& progId, EFunctionAvailability availability, bool isPrintable)
{
    const _bstr_t id = CConversions::ToString(functionId);
    return Add(std::make_unique<CFunctionActiveX>(functionId, progId, m_uiManager), availability, u"StandardFunction",
        { { u"fdt:name", id }, { u"help", {} }, { u"printableStandardFunction", CConversions::ToString(isPrintable) },
            { u"functionId", id } },
        applicationId);
}

template <class Function>
Function& CFunctionManagerImpl::Add(std::unique_ptr<Function> function, EFunctionAvailability availability,
    const OLECHAR* element, std::initializer_list<Attribute> attributes, std::int32_t applicationId)
{
    CAutoLock lock(m_lock);
    Function& added = *function;
    added.SetAvailability(availability);
    const IXMLDOMNodePtr functions = m_document->selectSingleNode(u"//Functions");
    RegisterFunction(std::move(function));

    CXMLDocumentBuilder builder(m_document, functions);
    builder.CreateElement(element, FunctionsNamespace);
    for (const Attribute& attribute : attributes)
        builder.SetAttribute(attribute.name, attribute.value);
    builder.CreateElement(u"Status", FunctionsNamespace);
    for (const OLECHAR* name : { u"toggle", u"checked", u"hidden", u"enabled", u"separator" })
        builder.SetAttribute(name, u"0");
    builder.MoveToParent();
    if (applicationId != 0) {
        builder.AddElement(u"appId:ApplicationId");
        builder.SetAttribute(u"applicationId", FdtStandardFunctionToString(applicationId));
    }
    return added;
}

void CFunctionManagerImpl::RegisterFunction(std::unique_ptr<IFunction> function)
{
    CAutoLock lock(m_lock);
    const std::int32_t functionId = function->GetFunctionId();
    if (m_functions.contains(functionId))
        throw CBaseException(HERE, ErrorCode::InvalidKey, _bstr_t());
    if (auto* base = dynamic_cast<CFunctionBase*>(function.get()))
        base->SetStatus(m_status);
    m_functions.emplace(functionId, std::move(function));
}

IFunction* CFunctionManagerImpl::FindFunction(std::int32_t functionId) const
{
    CAutoLock lock(m_lock);
    const auto found = m_functions.find(functionId);
    return found != m_functions.end() ? found->second.get() : nullptr;
}

std::int32_t CFunctionManagerImpl::GetOperationPhase(const _bstr_t& operationState)
{
    return RethrowFrom(HERE, [&] {
        const IXMLDOMDocument2Ptr document
            = GetXMLLoader().LoadFromString(operationState, false, GetFdtNamespaceManager());
        GetXMLLoader().CheckNamespace(document, u"x-schema:FDTOperationPhaseSchema.xml");
        return StringToFdtOperationPhase(CXMLUtilities::GetNodeValue(document, u"//@operationPhase"));
    });
}

_bstr_t CFunctionManagerImpl::GetXML(const _bstr_t& operationState)
{
    return RethrowFrom(HERE, [&] {
        CAutoLock lock(m_lock);
        if (!m_document)
            throw CBaseException(HERE, ErrorCode::NotInitialized, _bstr_t());
        UpdateFunctionStates(GetOperationPhase(operationState));
        m_callback->Callback_GetFunctions(m_document);
        return m_document->xml();
    });
}

void CFunctionManagerImpl::UpdateFunctionStates(std::int32_t operationPhase)
{
    CAutoLock lock(m_lock);
    for (const auto& [functionId, function] : m_functions) {
        const IXMLDOMNodeListPtr elements = m_document->selectNodes(ElementsOfFunction(functionId));
        while (const IXMLDOMNodePtr element = elements->nextNode()) {
            // An element that lacks the attribute does without.
            const auto setFlag = [&](const OLECHAR* query, bool value) {
                CXMLUtilities::SetNodeValue(element, query, CConversions::ToString(value));
            };
            setFlag(u"Status/@enabled", function->IsEnabled(operationPhase));
            setFlag(u"Status/@visible", function->IsVisible(operationPhase));
            setFlag(u"Status/@checked", function->IsChecked(operationPhase));
            if (function->HasLabel())
                CXMLUtilities::SetNodeValue(element, u"./@label", function->GetLabel());
        }
    }
}

std::int32_t CFunctionManagerImpl::GetFunctionId(const _bstr_t& functionCall)
{
    return RethrowFrom(HERE, [&] {
        const IXMLDOMDocument2Ptr document
            = GetXMLLoader().LoadFromString(functionCall, true, GetFdtNamespaceManager());
        GetXMLLoader().CheckNamespace(document, u"x-schema:DTMFunctionCallSchema.xml");
        const IXMLDOMNodePtr id = document->selectSingleNode(u"//@func:functionId");
        return id ? id->nodeValue().ToInt32() : 0;
    });
}

void CFunctionManagerImpl::CheckFunctionAvailable(std::int32_t functionId, bool isPrinting) const
{
    bool isAvailable = false;
    LogFailureOf(m_status->GetTag(), HERE, [&] {
        CAutoLock lock(m_lock);
        const IXMLDOMNodePtr element = m_document->selectSingleNode(ElementsOfFunction(functionId));
        if (!element)
            return;
        const auto isSet = [&](const OLECHAR* query) { return CXMLUtilities::GetNodeValue(element, query) == u"1"; };
        isAvailable = isPrinting ? isSet(u"./@printable") || isSet(u"./@printableStandardFunction")
                                 : isSet(u"./Status/@enabled");
    });
    if (!isAvailable)
        throw CBaseException(HERE, ErrorCode::FunctionNotFound, CConversions::ToString(functionId));
}

_bstr_t CFunctionManagerImpl::FindActiveXProgId(const _bstr_t& functionCall) const
{
    const auto* control = dynamic_cast<IFunctionActiveXInfo*>(FindFunction(GetFunctionId(functionCall)));
    if (control == nullptr)
        throw CBaseException(HERE, ErrorCode::FunctionNotFound, functionCall);
    return control->GetProgId();
}

_bstr_t CFunctionManagerImpl::FindActiveXClassId(const _bstr_t& functionCall) const
{
    const _bstr_t progId = FindActiveXProgId(functionCall);
    CLSID classId;
    if (FAILED(CLSIDFromProgID(progId.c_str(), &classId)))
        throw CBaseException(HERE, ErrorCode::InvalidProgId, progId);
    return StringFromGUID(classId).View().substr(1, 36);
}

void CFunctionManagerImpl::ExecuteFunction(const _bstr_t& invokeId, const _bstr_t& functionCall)
{
    const std::int32_t functionId = GetFunctionId(functionCall);
    CheckFunctionAvailable(functionId, false);
    IFunction* function = FindFunction(functionId);
    if (dynamic_cast<IFunctionActiveXInfo*>(function) != nullptr)
        throw CBaseException(
            HERE, ErrorCode::FunctionNotFound, CConversions::ToString(functionId) + u" (is user interface!)");
    if (auto* command = dynamic_cast<IFunctionCommand*>(function)) {
        command->Execute(invokeId, m_notification);
        return;
    }

    bool isHandled = false; // then whoever handles it tells the frame of the end
    bool isDone = false;
    CBaseException failure = CaptureFailure(
        HERE, [&] { isDone = m_callback->Callback_InvokeFunctionRequest(functionId, invokeId, {}, isHandled); });
    if (!isHandled)
        m_notification->SignalFunctionFinished(invokeId, isDone);
    if (failure.HasError())
        failure.Throw(HERE);
}

_bstr_t CFunctionManagerImpl::MakeFunctionCall(
    std::int32_t functionId, bool check, std::int32_t operationPhase, std::int32_t applicationId) const
{
    if (check)
        CheckFunctionAvailable(functionId, false);
    return BuildFunctionCall(functionId, operationPhase, applicationId);
}

_bstr_t CFunctionManagerImpl::MakePrintFunctionCall(
    std::int32_t functionId, bool check, std::int32_t operationPhase, std::int32_t applicationId) const
{
    if (check)
        CheckFunctionAvailable(functionId, true);
    return BuildFunctionCall(functionId, operationPhase, applicationId);
}

_bstr_t CFunctionManagerImpl::BuildFunctionCall(
    std::int32_t functionId, std::int32_t operationPhase, std::int32_t applicationId)
{
    const IXMLDOMDocument2Ptr document
        = GetXMLLoader().LoadFromString(FunctionCallDocument, false, GetNullNamespaceManager());
    const IXMLDOMNodePtr call = document->selectSingleNode(u"//FDTFunctionCall");
    CXMLUtilities::SetAttributeValue(call, {}, u"func:functionId", CConversions::ToString(functionId));
    CXMLUtilities::SetAttributeValue(call, {}, u"ops:operationPhase", FdtOperationPhaseToString(operationPhase));
    if (applicationId != 0) {
        const IXMLDOMElementPtr application = document->createElement(u"appId:ApplicationId");
        application->setAttribute(u"applicationId", FdtStandardFunctionToString(applicationId));
        CXMLUtilities::AddChildNode(call, application, false, true);
    }
    return document->xml();
}
