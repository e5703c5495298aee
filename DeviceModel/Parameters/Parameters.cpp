#include "DeviceModel/Parameters/Parameters.h"

#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DeviceModel/Parameters/ParameterBase.h"

#include <algorithm>
#include <mutex>
#include <stdexcept>

namespace {

[[noreturn]] void ThrowUnknownStore() { throw std::runtime_error(GetLanguageText(u"UNKNOWN_VIRTUAL_MEMORY").ToAnsi()); }

}

IVirtualMemory& CParameters::Selected() const
{
    IVirtualMemory* selected = m_selected;
    if (selected == nullptr)
        ThrowUnknownStore();
    return *selected;
}

std::pair<std::uint32_t, IVirtualMemory*> CParameters::FindByName(const _bstr_t& name) const
{
    const auto found
        = std::ranges::find_if(m_stores, [&](const auto& entry) { return entry.second->GetName() == name; });
    if (found == m_stores.end())
        ThrowUnknownStore();
    return *found;
}

bool CParameters::AddVirtualMemory(IVirtualMemory& store, std::uint32_t storeId)
{
    if (!m_stores.emplace(storeId, &store).second)
        return false;
    store.SetRepository(this);
    store.SetStoreId(storeId);
    return true;
}

void CParameters::SelectMatchingVirtualMemory(const IVirtualMemory& store)
{
    m_selected = FindByName(store.GetName()).second;
}

IVirtualMemory& CParameters::GetVirtualMemory(std::uint32_t storeId) const
{
    const auto found = m_stores.find(storeId);
    if (found == m_stores.end())
        ThrowUnknownStore();
    return *found->second;
}

bool CParameters::IsModified(std::uint32_t storeId) const
{
    const std::lock_guard guard(m_lock);
    return GetVirtualMemory(storeId).GetBufferAdministration().IsModified();
}

void CParameters::AddParameter(std::unique_ptr<CParameterBase> parameter, std::uint32_t identifier)
{
    Selected().AddParameter(std::move(parameter), identifier);
}

CPrimitiveParameter& CParameters::GetPrimitiveParameter(std::uint32_t identifier) const
{
    return Selected().GetPrimitiveParameter(identifier);
}

CPrimitiveParameter& CParameters::GetNumericParameter(std::uint32_t identifier) const
{
    return Selected().GetNumericParameter(identifier);
}

void CParameters::SetRawValue(std::uint32_t identifier, std::span<const std::uint8_t> bytes)
{
    Selected().SetRawValue(identifier, bytes);
}

std::vector<std::uint32_t> CParameters::GetDifferingParameterIds(const CBinaryBuffer& formerValues) const
{
    return Selected().GetDifferingParameterIds(formerValues);
}

std::vector<std::uint32_t> CParameters::GetParameterIdsWithUpdaters() const
{
    return Selected().GetParameterIdsWithUpdaters();
}

void CParameters::NotifyParameterChanged(std::int32_t notification, std::uint32_t identifier)
{
    Selected().NotifyParameterChanged(notification, identifier);
}

void CParameters::NotifyParameterChangedByText(std::int32_t notification, const _bstr_t& text)
{
    Selected().NotifyParameterChangedByText(notification, text);
}

void CParameters::SetNotificationFilter(NotificationFilter filter)
{
    Selected().SetNotificationFilter(std::move(filter));
}
