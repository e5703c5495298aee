#include "DTMSpecific/Parameters/ParameterInitializer.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTMSpecific/Parameters/ParameterDescriptions.h"
#include "DTMSpecific/Parameters/Relations.h"
#include "DTMSpecific/Parameters/Updaters.h"
#include "DeviceModel/Parameters/ParameterFactory.h"
#include "DeviceModel/Parameters/ParameterStore.h"

namespace {

constexpr std::int32_t LedDisplay = 1;

CPrimitiveParameter& CreateNumber(CParameterFactory& factory, const SParameterDescription& description)
{
    auto* parameter = factory.CreateNumericParameter(description.id, description.texts->name, description.type);
    parameter->SetOptions(description.options);
    return *parameter;
}

void OfferValues(CListedValueParameter& parameter, const SParameterDescription& description)
{
    parameter.SetPossibleValues(description.values);
    if (description.details->initial)
        parameter.SetDefaultValue(static_cast<std::uint32_t>(*description.details->initial));
}

CPrimitiveParameter& CreateText(CParameterFactory& factory, const SParameterDescription& description)
{
    auto* parameter = factory.CreateStringParameter(
        description.id, description.texts->name, description.type, description.details->length);
    if (description.details->hasDefaultText)
        parameter->SetDefaultValue(GetLanguageText(description.texts->name + u"_Default"));
    return *parameter;
}

CPrimitiveParameter& Create(CParameterFactory& factory, const SParameterDescription& description)
{
    if (IsNumberType(description.type))
        return CreateNumber(factory, description);
    if (IsStringType(description.type))
        return CreateText(factory, description);
    if (description.type == ETime)
        return *factory.CreateTimeParameter(description.id, description.texts->name, ETimeKind::DateAndTime);
    if (IsEnumType(description.type)) {
        auto* parameter = factory.CreateEnumParameter(description.id, description.texts->name, description.type);
        OfferValues(*parameter, description);
        return *parameter;
    }
    auto* parameter = factory.CreateBitEnumParameter(description.id, description.texts->name, description.type);
    OfferValues(*parameter, description);
    parameter->SetDisplayKind(LedDisplay);
    return *parameter;
}

}

void CParameterInitializer::Initialize()
{
    LogFailureOf({}, HERE.NamedInLog(), [this] { Define(); });
    for (const SParameterDescription& description : GetParameterDescriptions()) {
        if (m_store.HasParameter(description.id))
            m_store.GetParameter(description.id)->EnableChangeNotification(true);
    }
}

void CParameterInitializer::Define()
{
    CParameterFactory factory(m_store, m_commonServices);
    for (const SParameterDescription& description : GetParameterDescriptions()) {
        CPrimitiveParameter& parameter = Create(factory, description);
        parameter.ApplyDefault();
        parameter.SetTexts(description.texts);
        parameter.SetRefreshing(description.details->isDynamic);
        parameter.SetCyclicKind(description.details->signal);
        parameter.SetVisible(!description.details->isHidden);
        parameter.SetHandling(description.details->access);
    }
    AttachUpdaters(m_store, m_operations);
    Relations::Link(m_store);
    Relations::CreateCollections(factory);
    Relations::SetActions(m_store, m_operations);
}
