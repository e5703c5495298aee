#include "DeviceModel/Common/LookupService.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "Platform/Text/Format.h"

#include <algorithm>

template <class Key>
std::vector<std::uint32_t>::const_iterator CLookupService::FindPlace(
    const std::vector<std::uint32_t>& order, const Key& key, Key Entry::*member) const
{
    return std::ranges::lower_bound(
        order, key, {}, [&](std::uint32_t index) -> const Key& { return m_entries[index].*member; });
}

template <class Key>
const CLookupService::Entry* CLookupService::Find(
    const std::vector<std::uint32_t>& order, const Key& key, Key Entry::*member) const
{
    const auto place = FindPlace(order, key, member);
    return place != order.end() && m_entries[*place].*member == key ? &m_entries[*place] : nullptr;
}

bool CLookupService::HasName(const _bstr_t& name) const { return Find(m_byName, name, &Entry::name) != nullptr; }

bool CLookupService::HasID(std::uint32_t identifier) const
{
    return Find(m_byIdentifier, identifier, &Entry::identifier) != nullptr;
}

_bstr_t CLookupService::GetNameForID(std::uint32_t identifier) const
{
    const Entry* found = Find(m_byIdentifier, identifier, &Entry::identifier);
    return found != nullptr ? found->name : FormatText(u"No name for %d", identifier);
}

std::uint32_t CLookupService::GetIDForName(const _bstr_t& name) const
{
    const Entry* found = Find(m_byName, name, &Entry::name);
    if (found == nullptr)
        throw CBaseException(HERE, FormatText(u"no id for name %s found", name), _bstr_t());
    return found->identifier;
}

void CLookupService::AddNameForID(std::uint32_t identifier, const _bstr_t& name)
{
    const auto index = static_cast<std::uint32_t>(m_entries.size());
    const bool isNewIdentifier = !HasID(identifier);
    const bool isNewName = !HasName(name);
    m_entries.push_back({ identifier, name });
    if (isNewIdentifier)
        m_byIdentifier.insert(FindPlace(m_byIdentifier, identifier, &Entry::identifier), index);
    if (isNewName)
        m_byName.insert(FindPlace(m_byName, name, &Entry::name), index);
}
