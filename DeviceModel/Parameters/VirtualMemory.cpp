#include "DeviceModel/Parameters/VirtualMemory.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "Platform/Text/Format.h"

#include <algorithm>
#include <stdexcept>

namespace {

constexpr std::uint32_t LocalVariableId = 0xFFFFFFFF;
constexpr std::uint32_t LongestEntry = 2000; // milliseconds until its write is requested

CPrimitiveParameter* AsPrimitive(CParameterBase* parameter)
{
    return parameter != nullptr && parameter->GetParameterKind() == EParameterKind::Primitive
        ? static_cast<CPrimitiveParameter*>(parameter)
        : nullptr;
}

}

CKeptValues::CKeptValues(IVirtualMemory& store, std::vector<std::uint32_t> identifiers)
    : m_store(store)
    , m_identifiers(std::move(identifiers))
{
    const CAutoLock lock(*m_store.GetLock());
    for (const std::uint32_t identifier : m_identifiers)
        m_store.KeepValue(identifier);
}

CKeptValues::~CKeptValues()
{
    const CAutoLock lock(*m_store.GetLock());
    for (const std::uint32_t identifier : m_identifiers)
        m_store.ReleaseValue(identifier);
}

CVirtualMemory::CVirtualMemory(
    CBinaryBuffer* buffer, ICommonServices& commonServices, const _bstr_t& name, bool isOnline)
    : m_ownBuffer(buffer == nullptr ? std::make_unique<CBinaryBuffer>() : nullptr)
    , m_mainBuffer(buffer == nullptr ? m_ownBuffer.get() : buffer)
    , m_name(name)
    , m_commonServices(commonServices)
    , m_isOnline(isOnline)
{
}

CVirtualMemory::~CVirtualMemory() = default;

void CVirtualMemory::LogParameter(
    EDeviceModelLogLevel level, const _bstr_t& text, const _bstr_t& detailsKey, std::uint32_t identifier) const
{
    m_commonServices.GetLogger().Log(level, text, FormatText(GetLanguageText(detailsKey), identifier));
}

void CVirtualMemory::AddParameter(std::unique_ptr<CParameterBase> parameter, std::uint32_t identifier)
{
    const auto place = std::ranges::lower_bound(m_parameters, identifier, {}, &Entry::identifier);
    if (place != m_parameters.end() && place->identifier == identifier) {
        if (identifier == LocalVariableId)
            LogParameter(EDeviceModelLogLevel::Warning,
                u"Parameter with unknwon address used. Is this is a local varisble in a method?",
                u"PARAMETER_ID_DUPLICATE", identifier);
        else
            LogParameter(EDeviceModelLogLevel::Error, u"Access violation!", u"PARAMETER_ID_DUPLICATE", identifier);
        KeepUnlisted(std::exchange(place->parameter, std::move(parameter)));
    } else {
        m_parameters.insert(place, Entry { identifier, std::move(parameter) });
    }
    ++m_addedCount;
}

void CVirtualMemory::KeepUnlisted(std::unique_ptr<CParameterBase> parameter)
{
    m_unlisted.push_back(std::move(parameter));
}

CParameterBase* CVirtualMemory::FindParameter(std::uint32_t identifier) const
{
    const auto found = std::ranges::lower_bound(m_parameters, identifier, {}, &Entry::identifier);
    return found != m_parameters.end() && found->identifier == identifier ? found->parameter.get() : nullptr;
}

CParameterBase* CVirtualMemory::GetParameter(std::uint32_t identifier) const
{
    CParameterBase* parameter = FindParameter(identifier);
    if (parameter == nullptr)
        LogParameter(EDeviceModelLogLevel::Error, u"Access violation!", u"PARAMETER_ID_NOT_FOUND", identifier);
    return parameter;
}

CParameterBase* CVirtualMemory::GetParameterAt(std::uint32_t index) const
{
    if (index >= m_addedCount)
        throw std::runtime_error(GetLanguageText(u"INVALID_INDEX").ToAnsi());
    return FindParameter(index);
}

CPrimitiveParameter& CVirtualMemory::GetPrimitiveParameter(std::uint32_t identifier) const
{
    CParameterBase* parameter = GetParameter(identifier);
    if (parameter == nullptr)
        throw std::runtime_error("Parameter is unknown");
    CPrimitiveParameter* primitive = AsPrimitive(parameter);
    if (primitive == nullptr) {
        LogParameter(EDeviceModelLogLevel::Error, u"Type violation!", u"PARAMETER_ID_NOT_FOUND", identifier);
        throw std::runtime_error("Parameter is not of type primitive");
    }
    return *primitive;
}

CPrimitiveParameter& CVirtualMemory::GetNumericParameter(std::uint32_t identifier) const
{
    CPrimitiveParameter* parameter = AsPrimitive(GetParameter(identifier));
    if (parameter == nullptr || !parameter->GetValueWrapper().IsNumeric())
        throw std::runtime_error("Parameter is not a number");
    return *parameter;
}

void CVirtualMemory::SetBuffer(CBinaryBuffer& buffer)
{
    m_mainBuffer = &buffer;
    m_ownBuffer.reset();
}

CBinaryBuffer& CVirtualMemory::GetBuffer(bool useWorkingCopy) const
{
    return useWorkingCopy && m_workingBuffer != nullptr ? *m_workingBuffer : *m_mainBuffer;
}

void CVirtualMemory::CommitValueChange(std::uint32_t identifier)
{
    CPrimitiveParameter* parameter = AsPrimitive(GetParameter(identifier));
    if (parameter != nullptr && parameter->OnValueChanged())
        NotifyParameterChanged(ControlUpdate::ParameterUpdatersRan, identifier);
}

void CVirtualMemory::KeepEntry(std::uint32_t identifier, std::span<const std::uint8_t> formerValue)
{
    const auto [found, isFirst] = m_kept.try_emplace(identifier);
    SKept& kept = found->second;
    if (isFirst)
        kept.deviceValue.assign(formerValue.begin(), formerValue.end());
    kept.isEntry = true;
    kept.isRefused = false;
    kept.entryTime = Platform::GetTickCount();
}

void CVirtualMemory::GiveUpValue(std::uint32_t identifier, bool hadOwnWrite)
{
    const auto found = m_kept.find(identifier);
    if (found == m_kept.end())
        return;
    if (!IsKept(identifier)) { // nobody has requested its write in time
        const std::vector<std::uint8_t> deviceValue = std::move(found->second.deviceValue);
        m_kept.erase(found);
        if (!deviceValue.empty())
            GetPrimitiveParameter(identifier).SetData(deviceValue);
        return;
    }
    SKept& kept = found->second;
    kept.isRefused |= hadOwnWrite; // others may still wait with it
    if (kept.writes > 1 || kept.isEntry)
        return;
    const std::vector<std::uint8_t> deviceValue = kept.deviceValue;
    if (!kept.isRefused)
        kept.isEntry = true; // for what is left of its time
    else if (!deviceValue.empty())
        GetPrimitiveParameter(identifier).SetData(deviceValue);
}

void CVirtualMemory::KeepValue(std::uint32_t identifier)
{
    SKept& kept = m_kept[identifier];
    kept.isEntry = false;
    ++kept.writes;
}

void CVirtualMemory::ReleaseValue(std::uint32_t identifier)
{
    const auto found = m_kept.find(identifier);
    if (found != m_kept.end() && --found->second.writes == 0 && !found->second.isEntry)
        m_kept.erase(found);
}

bool CVirtualMemory::IsKept(std::uint32_t identifier) const
{
    const auto found = m_kept.find(identifier);
    if (found == m_kept.end())
        return false;
    const SKept& kept = found->second;
    return kept.writes > 0 || (kept.isEntry && Platform::GetTickCount() - kept.entryTime < LongestEntry);
}

std::vector<std::uint8_t> CVirtualMemory::GetDeviceValue(std::uint32_t identifier) const
{
    const auto found = m_kept.find(identifier);
    return found != m_kept.end() ? found->second.deviceValue : std::vector<std::uint8_t>();
}

void CVirtualMemory::SetRawValue(std::uint32_t identifier, std::span<const std::uint8_t> bytes)
{
    if (IsKept(identifier)) {
        m_kept[identifier].deviceValue.assign(bytes.begin(), bytes.end());
        return;
    }
    m_kept.erase(identifier); // an entry whose time is over
    CPrimitiveParameter& parameter = GetPrimitiveParameter(identifier);
    const std::span<const std::uint8_t> current = parameter.GetRawData();
    const bool isSame = bytes.size() >= current.size() && std::ranges::equal(bytes.first(current.size()), current);
    parameter.SetData(bytes);
    parameter.RenewTimeStamp();
    if (m_notificationSink == nullptr)
        return;
    NotifyParameterChanged(ControlUpdate::ParameterReceived, identifier);
    if (isSame)
        return;
    for (const CPrimitiveParameter* dependent : parameter.GetDependentParameters()) {
        if (!IsKept(dependent->GetIdentifier())) // else an entry would pass for what the device holds
            NotifyParameterChanged(ControlUpdate::ParameterReceived, dependent->GetIdentifier());
    }
}

Platform::CriticalSection* CVirtualMemory::GetLock() const
{
    return m_repository != nullptr ? m_repository->GetLock() : nullptr;
}

template <class Condition> std::vector<std::uint32_t> CVirtualMemory::CollectPrimitiveIds(Condition condition) const
{
    std::vector<std::uint32_t> identifiers;
    for (const Entry& entry : m_parameters) {
        const CPrimitiveParameter* parameter = AsPrimitive(entry.parameter.get());
        if (parameter != nullptr && condition(*parameter))
            identifiers.push_back(entry.identifier);
    }
    return identifiers;
}

std::vector<std::uint32_t> CVirtualMemory::GetDifferingParameterIds(const CBinaryBuffer& formerValues) const
{
    return CollectPrimitiveIds([&](const CPrimitiveParameter& parameter) {
        return !parameter.GetValueWrapper().IsEqualToBuffer(formerValues);
    });
}

std::vector<std::uint32_t> CVirtualMemory::GetChangedParameterIds() const
{
    return CollectPrimitiveIds(
        [](const CPrimitiveParameter& parameter) { return !parameter.GetValueWrapper().IsUnchanged(); });
}

void CVirtualMemory::RunUpdatersWith(IMenuBuilder* menuBuilder)
{
    for (const Entry& entry : m_parameters) {
        if (CPrimitiveParameter* parameter = AsPrimitive(entry.parameter.get()))
            parameter->RunUpdatersWith(menuBuilder);
    }
}

void CVirtualMemory::RunUpdaters()
{
    for (const Entry& entry : m_parameters) {
        if (CPrimitiveParameter* parameter = AsPrimitive(entry.parameter.get()))
            parameter->RunUpdaters();
    }
}

std::vector<std::uint32_t> CVirtualMemory::GetParameterIdsWithUpdaters() const
{
    return CollectPrimitiveIds([](const CPrimitiveParameter& parameter) { return parameter.HasUpdaters(); });
}

std::vector<std::uint32_t> CVirtualMemory::GetReadableParameterIds() const
{
    return CollectPrimitiveIds([](const CPrimitiveParameter& parameter) { return parameter.IsReadable(); });
}

void CVirtualMemory::NotifyParameterChanged(std::int32_t notification, std::uint32_t identifier)
{
    if (m_notificationSink == nullptr)
        return;
    const _bstr_t data = CConversions::ToString(identifier);
    for (const _bstr_t& target : m_notificationTargets) {
        if (!m_notificationFilter || m_notificationFilter(identifier, target))
            m_notificationSink->NotifyControl(target, notification, data);
    }
}

void CVirtualMemory::NotifyParameterChangedByText(std::int32_t notification, const _bstr_t& text)
{
    std::uint32_t identifier = 0;
    try {
        identifier = CConversions::ToUInt32(text);
    } catch (const std::exception&) {
        if (m_notificationSink != nullptr) {
            for (const _bstr_t& target : m_notificationTargets)
                m_notificationSink->NotifyControl(target, notification, text);
        }
        return;
    }
    NotifyParameterChanged(notification, identifier);
}

void CVirtualMemory::BeginEdit() { m_workingBuffer = std::make_unique<CBinaryBuffer>(*m_mainBuffer); }

bool CVirtualMemory::ResetEdit()
{
    if (m_workingBuffer == nullptr)
        return false;
    BeginEdit();
    return true;
}

bool CVirtualMemory::HasChanges() const { return m_workingBuffer != nullptr && *m_workingBuffer != *m_mainBuffer; }

bool CVirtualMemory::CommitEdit()
{
    if (!HasChanges())
        return false;
    *m_mainBuffer = *m_workingBuffer;
    m_isModified = true;
    return true;
}
