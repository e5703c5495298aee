#include "DeviceModel/UIDescription/UIServiceBase.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/Services/AuditService.h"
#include "DeviceModel/UIDescription/BoundControls.h"

#include <stdexcept>

namespace {

constexpr const OLECHAR* EmptyViewData = u"<ViewData />";
constexpr const OLECHAR* EmptyControlData = u"<ControlData />";

constexpr const OLECHAR* NoViewBuilder = u"Error in CUIServiceBase::GetViewData - there is no view builder available";
constexpr const OLECHAR* NoDescriptionBuilder
    = u"Error in CUIServiceBase::GetParameterDescription - there is no parameter description builder available";

}

CUIServiceBase::CUIServiceBase(const CUIServiceEnvironment& environment)
    : m_environment(environment)
    , m_viewBuilder(environment.operations)
    , m_descriptions(std::make_unique<CParameterDescriptionBuilder>())
{
}

void CUIServiceBase::LogError(const _bstr_t& text, const _bstr_t& details) const
{
    m_environment.commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, text, details);
}

bool CUIServiceBase::HasDescriptions(const OLECHAR* errorText) const
{
    if (!m_descriptions)
        LogError(errorText);
    return m_descriptions != nullptr;
}

void CUIServiceBase::SetParameterDescriptionBuilder(std::unique_ptr<IParameterDescriptionBuilder> builder)
{
    m_descriptions = std::move(builder);
}

void CUIServiceBase::SetValidityPeriod(std::uint32_t seconds)
{
    if (m_descriptions)
        m_descriptions->SetValidityPeriod(seconds);
}

_bstr_t CUIServiceBase::GetViewData(std::uint32_t dataSource, const _bstr_t& controlList)
{
    if (!HasDescriptions(NoViewBuilder))
        return EmptyViewData;
    return m_viewBuilder.GetViewDataForControls(
        *m_descriptions, m_environment.parameters.GetVirtualMemory(dataSource), controlList);
}

_bstr_t CUIServiceBase::GetViewData(
    const CUserInfo& userInfo, const _bstr_t& progId, std::uint32_t dataSource, std::int32_t viewId)
{
    if (!HasDescriptions(NoViewBuilder))
        return EmptyViewData;
    const _bstr_t layout = GetLayoutDescription(userInfo, progId, dataSource, viewId);
    return m_viewBuilder.GetViewData(
        *m_descriptions, m_environment.parameters.GetVirtualMemory(dataSource), layout, viewId);
}

_bstr_t CUIServiceBase::GetParameterDescription(
    std::uint32_t dataSource, std::uint32_t parameterId, std::int32_t& parameterClass)
{
    parameterClass = static_cast<std::int32_t>(EParameterClass::Collection);
    if (!HasDescriptions(NoDescriptionBuilder))
        return EmptyControlData;
    const IVirtualMemory& store = m_environment.parameters.GetVirtualMemory(dataSource);
    parameterClass = static_cast<std::int32_t>(m_descriptions->ClassifyParameter(store, parameterId));
    return m_descriptions->GetParameterDescription(store, parameterId, true);
}

_bstr_t CUIServiceBase::GetParameterDescription(std::uint32_t dataSource, std::uint32_t parameterId)
{
    if (!HasDescriptions(NoDescriptionBuilder))
        return EmptyControlData;
    return m_descriptions->GetParameterDescription(
        m_environment.parameters.GetVirtualMemory(dataSource), parameterId, true);
}

_bstr_t CUIServiceBase::SetEngineeringValue(std::uint32_t dataSource, std::uint32_t parameterId, const _bstr_t& value)
{
    const auto fail = [this](const OLECHAR* key, const _bstr_t& details = {}) {
        const _bstr_t text = GetLanguageText(key);
        LogError(text, details);
        return text;
    };
    try {
        // The worker thread may be taking over values from the device.
        const CAutoLock lock(*m_environment.parameters.GetLock());
        IVirtualMemory& store = m_environment.parameters.GetVirtualMemory(dataSource);
        CParameterBase* parameter = store.GetParameter(parameterId);
        if (parameter == nullptr)
            return fail(u"UISERVICE_NONEXISTENT_PARAM", u"ParameterID: " + CConversions::ToString(parameterId));
        const _bstr_t before = parameter->GetDisplayValue();
        std::vector<std::uint8_t> formerValue;
        if (auto* primitive = dynamic_cast<CPrimitiveParameter*>(parameter))
            formerValue.assign(primitive->GetRawData().begin(), primitive->GetRawData().end());
        _bstr_t errorText;
        if (!parameter->SetFromEngineeringValue(value, errorText))
            return errorText.empty() ? GetLanguageText(u"UISERVICE_UNKNOWN_FAIL") : errorText;
        if (store.IsOnline())
            store.KeepEntry(parameterId, formerValue); // the audit trail hears of it when the device has taken it
        else
            m_environment.auditService.LogEvent(
                MakeVariableEvent(*parameter, before, parameter->GetDisplayValue()), true);
        return {};
    } catch (const std::invalid_argument&) {
        return fail(u"UISERVICE_NONEXISTENT_VIEW");
    } catch (...) {
        return fail(u"UISERVICE_UNKNOWN_ERROR");
    }
}

void CUIServiceBase::ExecutePreEditActions(std::uint32_t dataSource, const _bstr_t& layout, std::int32_t viewId)
{
    LogFailureOf(u"Error in ExecutePreEditActions()", HERE,
        [&] { ExecutePreEditActionsOf(dataSource, SelectControlsOfView(layout, viewId)); });
}

void CUIServiceBase::ExecutePreEditActions(std::uint32_t dataSource, const _bstr_t& controlList)
{
    LogFailureOf(u"Error in ExecutePreEditActions()", HERE,
        [&] { ExecutePreEditActionsOf(dataSource, SelectListedControls(controlList)); });
}

void CUIServiceBase::ExecutePreEditActionsOf(std::uint32_t dataSource, const std::vector<IXMLDOMNodePtr>& controls)
{
    for (const IXMLDOMNodePtr& control : controls) {
        const _bstr_t tag = CXMLUtilities::GetAttributeValue(control, {}, u"tag");
        // Tags that are no numbers belong to device methods, and a failing action does not keep the others from
        // running.
        IgnoreFailureOf([&] {
            if (CPrimitiveParameter* parameter = FindPrimitiveParameter(dataSource, CConversions::ToUInt32(tag)))
                parameter->ExecutePreEditAction();
        });
    }
}

bool CUIServiceBase::ExecutePostEditAction(std::uint32_t dataSource, std::uint32_t parameterId)
{
    CPrimitiveParameter* parameter = FindPrimitiveParameter(dataSource, parameterId);
    return parameter != nullptr && parameter->ExecutePostEditAction();
}

CPrimitiveParameter* CUIServiceBase::FindPrimitiveParameter(std::uint32_t dataSource, std::uint32_t parameterId) const
{
    const IVirtualMemory& store = m_environment.parameters.GetVirtualMemory(dataSource);
    return store.HasParameter(parameterId) ? dynamic_cast<CPrimitiveParameter*>(store.GetParameter(parameterId))
                                           : nullptr;
}
