#include "DeviceModel/Services/ExportService.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Object/DTMParameterDocumentImpl.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/AccessCodes.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/Types/BitEnumParameter.h"
#include "DeviceModel/Parameters/Types/EnumParameter.h"
#include "DeviceModel/Parameters/Types/NumericParameter.h"
#include "DeviceModel/Services/AuditService.h"

#include <algorithm>

namespace {

// Where a variable holds a value, in export and import.
struct SValueForm {
    const OLECHAR* element; // below fdt:Variant
    const OLECHAR* query; // of the element with the value itself
    const OLECHAR* attribute;
    const OLECHAR* refusedText; // for the log
};

constexpr SValueForm NumberForm
    = { u"NumberData", u".//fdt:NumberData", u"number", u"Error setting numeric parameter" };
constexpr SValueForm EnumForm
    = { u"EnumeratorVariable", u".//fdt:Value/fdt:Variant/fdt:EnumeratorVariable/fdt:Variable/fdt:EnumeratorEntry",
          u"index", u"Error setting enum parameter" };
constexpr SValueForm BitEnumForm = { u"BitEnumeratorVariable",
    u".//fdt:Value/fdt:Variant/fdt:BitEnumeratorVariable/fdt:BitVariable/fdt:EnumeratorEntry", u"index",
    u"Error setting bit enum parameter" };
constexpr SValueForm StringForm
    = { u"StringData", u".//fdt:Value/fdt:Variant/fdt:StringData", u"string", u"Error setting string parameter" };
constexpr SValueForm DateForm
    = { u"TimeData", u".//fdt:Value/fdt:Variant/fdt:TimeData", u"time", u"Error setting date parameter" };

enum EFdtDataType : std::int32_t {
    FdtFloat = 2,
    FdtDouble = 3,
    FdtInt = 4,
    FdtEnumerator = 6,
    FdtBitEnumerator = 7,
    FdtAscii = 9,
    FdtPackedAscii = 10,
    FdtDate = 14
};

struct SVariableType {
    EValueType first;
    EValueType last;
    std::int32_t fdtDataType; // 0: not exported
    const SValueForm& form;
};

constexpr SVariableType VariableTypes[] = {
    { EUInt8, EUInt32, FdtInt, NumberForm },
    { EInt8, EInt32, FdtInt, NumberForm },
    { EFloat, EFloat, FdtFloat, NumberForm },
    { EDouble, EDouble, FdtDouble, NumberForm },
    { EEnum8, EEnum8, FdtEnumerator, EnumForm },
    { EBitEnum8, EBitEnum8, FdtBitEnumerator, BitEnumForm },
    { EBitEnum16, EBitEnum16, 0, BitEnumForm },
    { EBitEnum32, EBitEnum32, FdtBitEnumerator, BitEnumForm },
    { EPackedAscii, EPackedAscii, FdtPackedAscii, StringForm },
    { EAscii, EAscii, FdtAscii, StringForm },
    { EDate, EDate, FdtDate, DateForm },
};

// Null for values that no variable can hold.
const SVariableType* FindVariableType(EValueType type)
{
    const auto found = std::ranges::find_if(
        VariableTypes, [type](const SVariableType& row) { return type >= row.first && type <= row.last; });
    return found != std::end(VariableTypes) ? found : nullptr;
}

// Builds one variable.
class CVariableBuilder {
public:
    CVariableBuilder(const IXMLDOMDocument2Ptr& document, CPrimitiveParameter& parameter, const SVariableType& type)
        : m_document(document)
        , m_parameter(parameter)
        , m_type(type)
        , m_variable(CreateFdtElement(document, u"DtmVariable", { { u"name", parameter.GetName() } }))
    {
    }

    IXMLDOMElementPtr Build()
    {
        const IXMLDOMElementPtr variant = Add(Add(m_variable, u"Value"), u"Variant");
        SetAttributes(variant, { { u"dataType", FdtDataTypeToString(m_type.fdtDataType) } });
        if (m_parameter.GetSize() > 0)
            SetAttributes(variant, { { u"byteLength", CConversions::ToString(m_parameter.GetSize()) } });
        AddValue(variant);
        const _bstr_t unit = m_parameter.GetUnit();
        if (!unit.empty())
            AddEntry(Add(Add(Add(m_variable, u"Unit"), u"EnumeratorVariable"), u"Variable"), u"1", unit);
        AddRanges();
        const IXMLDOMElementPtr status = Add(m_variable, u"StatusInformation");
        SetAttributes(status, { { u"readAccess", u"1" }, { u"writeAccess", u"0" } });
        AddEntry(status, u"0", {});
        return m_variable;
    }

private:
    IXMLDOMElementPtr Add(
        const IXMLDOMElementPtr& parent, const OLECHAR* name, std::initializer_list<SAttributeValue> attributes = {})
    {
        return parent->appendChild(CreateFdtElement(m_document, name, attributes));
    }

    void AddEntry(const IXMLDOMElementPtr& parent, const _bstr_t& index, const _bstr_t& name)
    {
        Add(parent, u"EnumeratorEntry", { { u"index", index }, { u"name", name } });
    }

    void AddValue(const IXMLDOMElementPtr& variant)
    {
        _bstr_t text = m_parameter.GetDisplayValue();
        const IXMLDOMElementPtr value = Add(variant, m_type.form.element);
        if (const auto* listed = dynamic_cast<const CListedValueParameter*>(&m_parameter)) {
            const bool isEnum = m_type.fdtDataType == FdtEnumerator;
            AddEntry(Add(value, isEnum ? u"Variable" : u"BitVariable"), text,
                listed->GetValueLabel(CConversions::ToUInt32(text)));
            const IXMLDOMElementPtr entries = Add(value, u"EnumeratorEntries");
            for (const CPossibleEnumValue& possible : listed->GetPossibleValues())
                AddEntry(entries, CConversions::ToString(possible.value), possible.label);
            return;
        }
        const auto* number = dynamic_cast<const CNumericParameter*>(&m_parameter);
        _bstr_t message;
        if (number != nullptr && !number->ValidateValue(message)) {
            text = u"0";
            SetAttributes(m_variable, { { u"statusFlag", u"invalid" } });
        }
        SetAttributes(value, { { m_type.form.attribute, text } });
    }

    void AddRanges()
    {
        const auto* number = dynamic_cast<const CNumericParameter*>(&m_parameter);
        if (number == nullptr || std::ranges::all_of(number->GetRanges(), [](const CNumericRange& range) {
                return range == CNumericRange {};
            }))
            return;
        const IXMLDOMElementPtr range = Add(Add(m_variable, u"Ranges"), u"Range");
        Add(Add(range, u"LowerRange"), u"NumberData", { { u"number", number->GetRangeMinText() } });
        Add(Add(range, u"UpperRange"), u"NumberData", { { u"number", number->GetRangeMaxText() } });
    }

    const IXMLDOMDocument2Ptr m_document;
    CPrimitiveParameter& m_parameter;
    const SVariableType& m_type;
    const IXMLDOMElementPtr m_variable;
};

}

bool CExportServiceBase::AddExportedVariable(std::uint32_t parameterId)
{
    if (std::ranges::find(m_exported, parameterId) != m_exported.end())
        return false;
    m_exported.push_back(parameterId);
    return true;
}

void CExportServiceBase::ExportVariables(const CDTMParameterDocumentImpl& parameterDocument)
{
    const IXMLDOMDocument2Ptr document = parameterDocument.GetDocument();
    if (!document)
        return;
    LogFailureAs(u"Error during export variables in parameter document.", [&] {
        RemoveFirst(document, u"//ExportedVariables");
        if (m_exported.empty())
            return;
        const IXMLDOMNodePtr section = document->selectSingleNode(u"/FDT/DtmDevice")
                                           ->appendChild(document->createNode(EXmlNodeType::Element,
                                               u"ExportedVariables", document->documentElement()->namespaceURI()));
        const IXMLDOMNodePtr variables
            = section->appendChild(CreateFdtElement(document, u"DtmVariables", { { u"name", u"DTM Variables" } }));
        const IVirtualMemory& offline = m_parameters.GetVirtualMemory(OfflineStoreId);
        for (const std::uint32_t parameterId : m_exported) {
            const CAutoLock lock(*m_parameters.GetLock());
            auto* parameter = dynamic_cast<CPrimitiveParameter*>(offline.GetParameter(parameterId));
            const SVariableType* type = parameter != nullptr ? FindVariableType(parameter->GetDataType()) : nullptr;
            if (type != nullptr && type->fdtDataType != 0 && !IsAccessCode(parameterId))
                variables->appendChild(CVariableBuilder(document, *parameter, *type).Build());
        }
    });
}

void CExportServiceBase::ImportVariables(const CDTMParameterDocumentImpl& parameterDocument)
{
    const IXMLDOMDocument2Ptr document = parameterDocument.GetDocument();
    if (!document)
        return;
    LogFailureAs(u"Error during reading exported variables from parameter document.", [&] {
        if (!document->selectSingleNode(u"//ExportedVariables"))
            return;
        for (const IXMLDOMNodePtr& variable : SelectNodes(document, u".//fdt:DtmVariable"))
            ImportVariable(variable);
    });
}

template <class Body> void CExportServiceBase::LogFailureAs(const OLECHAR* text, const Body& body)
{
    const CBaseException failure = CaptureFailure({}, body);
    if (failure.HasError())
        m_commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, text, failure.GetDescription());
}

void CExportServiceBase::ImportVariable(const IXMLDOMNodePtr& variable)
{
    constexpr const OLECHAR* Status = u"./fdt:StatusInformation";
    bool isDone = false;
    _bstr_t message;
    try {
        if (!CConversions::ToBool(CXMLUtilities::GetAttributeValue(variable, Status, u"writeAccess")))
            return;
        const std::uint32_t parameterId = m_commonServices.GetLookupService().GetIDForName(
            CXMLUtilities::GetAttributeValue(variable, {}, u"name", true));
        CParameterBase* parameter = m_parameters.GetParameter(parameterId);
        if (parameter == nullptr)
            message = GetLanguageText(u"EXPORT_SERVICE_UNKNOWN_PARAM") + CConversions::ToString(parameterId);
        else if (auto* primitive = dynamic_cast<CPrimitiveParameter*>(parameter))
            isDone = SetValue(*primitive, variable, message);
    } catch (const CBaseException& failure) {
        message = GetLanguageText(u"EXPORT_SERVICE_ERROR_SETTING_PARAM") + failure.GetDescription();
    } catch (...) {
        message = GetLanguageText(u"EXPORT_SERVICE_ERROR_SETTING_PARAM_UNKNOWN_REASON");
    }
    if (!isDone)
        m_notification.SignalError(message);
}

bool CExportServiceBase::SetValue(CPrimitiveParameter& parameter, const IXMLDOMNodePtr& variable, _bstr_t& message)
{
    const SVariableType* type = FindVariableType(parameter.GetDataType());
    if (type == nullptr)
        return false;
    const bool mustExist = !IsNumberType(parameter.GetDataType());
    const _bstr_t text = CXMLUtilities::GetAttributeValue(variable, type->form.query, type->form.attribute, mustExist);
    _bstr_t before;
    {
        const CAutoLock lock(*m_parameters.GetLock());
        before = parameter.GetDisplayValue();
        if (!parameter.SetFromEngineeringValue(text, message)) {
            m_commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, type->form.refusedText, message);
            return false;
        }
    }
    LogChange(parameter, before, text);
    return true;
}

void CExportServiceBase::LogChange(const CPrimitiveParameter& parameter, const _bstr_t& before, const _bstr_t& after)
{
    if (m_auditService == nullptr || !m_auditService->StartTransaction())
        return;
    LogFailureOf({}, HERE, [&] { m_auditService->LogEvent(MakeVariableEvent(parameter, before, after), false); });
    m_auditService->StopTransaction();
}
