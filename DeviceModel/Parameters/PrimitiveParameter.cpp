#include "DeviceModel/Parameters/PrimitiveParameter.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DeviceModel/Common/Method.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/Types/EnumParameter.h"
#include "DeviceModel/Parameters/UpdaterBase.h"

#include <algorithm>

CPrimitiveParameter::CPrimitiveParameter(
    IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, EValueType type, std::uint32_t size)
    : CParameterBase(EParameterKind::Primitive, store, identifier, name)
    , m_value(store, identifier, type, size)
    , m_dataType(type)
{
}

CPrimitiveParameter::~CPrimitiveParameter() = default;

const CPrimitiveParameter::Reactions& CPrimitiveParameter::GetReactions() const
{
    static const Reactions none;
    return m_reactions != nullptr ? *m_reactions : none;
}

CPrimitiveParameter::Reactions& CPrimitiveParameter::ChangeReactions()
{
    if (m_reactions == nullptr)
        m_reactions = std::make_unique<Reactions>();
    return *m_reactions;
}

void CPrimitiveParameter::AddDependentParameter(CPrimitiveParameter* parameter)
{
    ChangeReactions().dependents.push_back(parameter);
}

void CPrimitiveParameter::AddUpdater(std::unique_ptr<CUpdaterBase> updater)
{
    ChangeReactions().updaters.push_back(std::move(updater));
}

void CPrimitiveParameter::RunUpdaters()
{
    for (const auto& updater : GetReactions().updaters)
        updater->Update();
}

void CPrimitiveParameter::RunUpdatersWith(IMenuBuilder* menuBuilder)
{
    for (const auto& updater : GetReactions().updaters) {
        updater->SetMenuBuilder(menuBuilder);
        updater->Update();
    }
}

void CPrimitiveParameter::SetValueChecker(std::unique_ptr<IValueChecker> checker)
{
    ChangeReactions().checker = std::move(checker);
}

bool CPrimitiveParameter::CheckValue(_bstr_t& message) const
{
    IValueChecker* checker = GetReactions().checker.get();
    return checker == nullptr || checker->Check(*this, message);
}

void CPrimitiveParameter::LogFailedCheck() const
{
    _bstr_t message;
    if (!CheckValue(message))
        GetLogger().LogText(message);
}

bool CPrimitiveParameter::OnValueChanged()
{
    RunUpdaters();
    LogFailedCheck();
    return HasUpdaters();
}

bool CPrimitiveParameter::OnValueRead()
{
    for (const auto& updater : GetReactions().updaters)
        updater->UpdateAfterRead();
    LogFailedCheck();
    return HasUpdaters();
}

bool CPrimitiveParameter::SetData(std::span<const std::uint8_t> bytes)
{
    if (bytes.size() < GetSize())
        throw CBaseException(HERE, ErrorCode::InvalidArgument, u"Too few bytes for parameter " + GetName());
    bytes = bytes.first(GetSize());
    if (std::ranges::equal(bytes, GetRawData()))
        return false;
    m_value.SetRawData(bytes);
    return OnValueRead();
}

_bstr_t CPrimitiveParameter::GetUnit() const
{
    if (!GetUnitKey().empty())
        return GetLanguageText(GetUnitKey());
    const CPrimitiveParameter* unitParameter = GetUnitParameter();
    if (unitParameter == nullptr)
        return {};
    if (IsEnumType(unitParameter->GetDataType()))
        return GetLanguageText(static_cast<const CEnumParameter*>(unitParameter)->GetCurrentValueLabel());
    return unitParameter->GetDisplayValue();
}

void CPrimitiveParameter::SetAction(EParameterAction action, std::int32_t methodId)
{
    ChangeReactions().actions[std::size_t(action)] = methodId;
}

void CPrimitiveParameter::SetEditAction(EParameterAction action, std::int32_t methodId, IOperations* executor)
{
    SetAction(action, methodId);
    SetAttribute(ChangeReactions().executor, executor);
}

void CPrimitiveParameter::SetPreEditAction(std::int32_t methodId, IOperations* executor)
{
    SetEditAction(EParameterAction::PreEdit, methodId, executor);
}

void CPrimitiveParameter::SetPostEditAction(std::int32_t methodId, IOperations* executor)
{
    SetEditAction(EParameterAction::PostEdit, methodId, executor);
}

bool CPrimitiveParameter::ExecutePreEditAction()
{
    return ExecuteEditAction(EParameterAction::PreEdit, u"CPrimitiveParameter::ExecutePreEditAction");
}

bool CPrimitiveParameter::ExecutePostEditAction()
{
    return ExecuteEditAction(EParameterAction::PostEdit, u"CPrimitiveParameter::ExecutePostEditAction");
}

bool CPrimitiveParameter::ExecuteEditAction(EParameterAction action, const OLECHAR* caller)
{
    IOperations* executor = GetReactions().executor;
    const std::int32_t methodId = GetAction(action);
    if (executor == nullptr || methodId == 0)
        return true;
    bool result = false;
    LogFailureOf(caller, HERE, [&] {
        const std::vector<_bstr_t>& targets = GetStore().GetNotificationTargets();
        result = executor->RunMethod(methodId, targets.empty() ? _bstr_t() : targets.front());
    });
    return result;
}
