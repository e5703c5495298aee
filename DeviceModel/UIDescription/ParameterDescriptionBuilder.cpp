#include "DeviceModel/UIDescription/ParameterDescriptionBuilder.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/Types/BitEnumParameter.h"
#include "DeviceModel/Parameters/Types/CollectionParameters.h"
#include "DeviceModel/Parameters/Types/EnumParameter.h"
#include "DeviceModel/Parameters/Types/NumericParameter.h"
#include "DeviceModel/Parameters/Types/StringParameter.h"
#include "DeviceModel/UIDescription/LayoutDescriptionWriter.h"

namespace {

_bstr_t ToFlag(bool value) { return CConversions::ToString(value); }

_bstr_t GetOptionalText(const _bstr_t& key) { return key.empty() ? key : GetLanguageText(key); }

const OLECHAR* GetHandlingName(std::int32_t handling)
{
    switch (handling) {
    case HandlingRead:
        return u"ParameterHandlingRead";
    case HandlingWrite:
        return u"ParameterHandlingWrite";
    case HandlingReadWrite:
        return u"ParameterHandlingBoth";
    default:
        return u"ParameterHandlingNone";
    }
}

const OLECHAR* GetStateName(std::int32_t state)
{
    return state == BitWarning ? u"warning" : state == BitError ? u"error" : u"ok";
}

void WriteNumber(const CNumericParameter& parameter, const IXMLDOMElementPtr& element)
{
    const CNumericOptions& options = parameter.GetOptions();
    const _bstr_t minimum = parameter.GetRangeMinText();
    const _bstr_t maximum = parameter.GetRangeMaxText();
    SetAttributes(element, { { u"min", minimum }, { u"max", maximum } });
    if (const _bstr_t exactValue = parameter.GetHiddenDigits(); !exactValue.empty())
        SetAttributes(element, { { u"exactValue", exactValue } });
    const _bstr_t& format = options.editFormat.empty() ? options.displayFormat : options.editFormat;
    if (!format.empty())
        SetAttributes(element, { { u"editFormat", format } });
    // A scaled whole number is entered with its fraction.
    const bool isFloating = parameter.GetDataType() == EFloat || parameter.GetDataType() == EDouble
        || CStringUtilities::Contains(options.displayFormat, u"f");
    CLayoutDescriptionWriter::WriteValidator(element, isFloating, minimum, maximum);
}

void WriteEnumeration(const CEnumParameter& parameter, const IXMLDOMElementPtr& element)
{
    for (const CPossibleEnumValue& value : parameter.GetPossibleValues())
        CLayoutDescriptionWriter::WriteChoice(
            element, GetLanguageText(value.label), CConversions::ToString(value.value));
    const auto index = static_cast<std::uint32_t>(parameter.GetCurrentValueIndex());
    SetAttributes(element, { { u"selectedIndex", CConversions::ToString(index) } });
}

void WriteBits(const CBitEnumParameter& parameter, const IXMLDOMElementPtr& element)
{
    for (const CPossibleEnumValue& bit : parameter.GetPossibleValues())
        CLayoutDescriptionWriter::WriteBitEnumerator(
            element, GetLanguageText(bit.label), bit.value, GetOptionalText(bit.help), GetStateName(bit.state));
}

void WriteLength(const CStringParameter& parameter, const IXMLDOMElementPtr& element)
{
    // A byte takes two digits.
    const std::uint32_t length = parameter.GetLength() * (parameter.GetDataType() == EOctetString ? 2 : 1);
    SetAttributes(element, { { u"stringLength", CConversions::ToString(length) } });
}

void WritePrimitive(const CPrimitiveParameter& parameter, const IXMLDOMElementPtr& element)
{
    const _bstr_t identifier = CConversions::ToString(parameter.GetIdentifier());
    SetAttributes(element,
        { { u"tag", identifier }, { u"parameterID", identifier }, { u"name", parameter.GetName() },
            { u"label", GetLanguageText(parameter.GetLabel()) }, { u"value", parameter.GetDisplayValue() },
            { u"unit", parameter.GetUnit() } });
    if (!parameter.GetHelp().empty())
        SetAttributes(element, { { u"tooltip", GetLanguageText(parameter.GetHelp()) } });
    SetAttributes(element, { { u"modified", ToFlag(!parameter.GetValueWrapper().IsUnchanged()) } });
    if (parameter.IsRefreshing() && parameter.GetStore().IsOnline())
        SetAttributes(element, { { u"refreshing", u"1" } });
    _bstr_t message;
    if (!parameter.CheckValue(message) && !message.empty())
        SetAttributes(element, { { u"semanticError", message } });
    SetAttributes(element, { { u"handling", GetHandlingName(parameter.GetHandling()) } });
    if (parameter.GetHandling() == HandlingRead)
        SetAttributes(element, { { u"enabled", u"0" } });
    SetAttributes(element,
        { { u"visible", ToFlag(parameter.IsVisible()) }, { u"valueType", DataTypeToString(parameter.GetDataType()) } });

    if (const auto* number = dynamic_cast<const CNumericParameter*>(&parameter))
        WriteNumber(*number, element);
    else if (const auto* enumeration = dynamic_cast<const CEnumParameter*>(&parameter))
        WriteEnumeration(*enumeration, element);
    else if (const auto* bits = dynamic_cast<const CBitEnumParameter*>(&parameter))
        WriteBits(*bits, element);
    else if (const auto* text = dynamic_cast<const CStringParameter*>(&parameter))
        WriteLength(*text, element);
}

}

_bstr_t IParameterDescriptionBuilder::GetParameterDescription(
    const IVirtualMemory& store, std::uint32_t parameterId, bool isEnabled) const
{
    return CreateParameterDescription(CreateDomDocument(), store, parameterId, isEnabled)->xml();
}

void CParameterDescriptionBuilder::BuildParameterDescription(
    const CParameterBase& parameter, const IXMLDOMElementPtr& element)
{
    const auto lock = LockValues(parameter.GetStore());
    if (const auto* primitive = dynamic_cast<const CPrimitiveParameter*>(&parameter))
        WritePrimitive(*primitive, element);
    else if (const auto* image = dynamic_cast<const CImageParameter*>(&parameter))
        SetAttributes(element,
            { { u"tag", CConversions::ToString(image->GetIdentifier()) },
                { u"imagePath", MakeAbsolutePath(GetLanguageText(image->GetImage())) } });
}

bool CParameterDescriptionBuilder::IsOutdated(const CParameterBase& parameter) const
{
    return parameter.GetStore().IsOnline()
        && CParameterBase::GetCurrentTimeStamp() - parameter.GetTimeStamp() > m_validityPeriod;
}

IXMLDOMElementPtr CParameterDescriptionBuilder::CreateParameterDescription(
    const IXMLDOMDocument2Ptr& document, const IVirtualMemory& store, std::uint32_t parameterId, bool isEnabled) const
{
    constexpr const OLECHAR* Name = u"ControlData";
    IXMLDOMElementPtr element = document->createElement(Name);
    const CBaseException failure = CaptureFailure(HERE, [&] {
        const CParameterBase* parameter = store.GetParameter(parameterId);
        if (parameter == nullptr)
            return;
        const auto lock = LockValues(store);
        SetAttributes(element,
            { { u"tag", {} }, { u"name", {} }, { u"label", {} }, { u"value", {} }, { u"unit", {} },
                { u"dynamic", u"0" }, { u"available", ToFlag(!IsOutdated(*parameter)) }, { u"enabled", u"1" },
                { u"modified", u"0" } });
        BuildParameterDescription(*parameter, element);
        if (!isEnabled)
            SetAttributes(element, { { u"enabled", u"0" } });
    });
    if (failure.HasError()) {
        GetLogger().Log(LOG_LEVEL_ERROR, HERE, failure.GetSource(), failure.GetErrorText(), failure.GetDescription());
        element = document->createElement(Name);
    }
    return element;
}

EParameterClass CParameterDescriptionBuilder::ClassifyParameter(
    const IVirtualMemory& store, std::uint32_t parameterId) const
{
    const CParameterBase* parameter = store.GetParameter(parameterId);
    if (parameter == nullptr)
        throw CBaseException(HERE, ErrorCode::UnknownParameter, CConversions::ToString(parameterId));
    if (parameter->GetParameterKind() == EParameterKind::StandardCollection)
        return EParameterClass::Collection;
    const auto* primitive = dynamic_cast<const CPrimitiveParameter*>(parameter);
    if (primitive == nullptr)
        return EParameterClass::Other;
    const EValueType type = primitive->GetDataType();
    return IsNumberType(type) ? EParameterClass::Number
        : IsStringType(type)  ? EParameterClass::Text
        : IsEnumType(type)    ? EParameterClass::Selection
        : IsBitEnumType(type) ? EParameterClass::BitSelection
        : type == ETime       ? EParameterClass::Time
                              : EParameterClass::Other;
}
