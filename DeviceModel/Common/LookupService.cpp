#include "DeviceModel/Common/LookupService.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "Platform/Text/Format.h"

namespace {

template <class Key, class Value> const Value* Find(const std::unordered_map<Key, Value>& values, const Key& key)
{
    const auto found = values.find(key);
    return found != values.end() ? &found->second : nullptr;
}

}

const _bstr_t* CLookupService::FindName(std::uint32_t identifier) const
{
    const _bstr_t* name = Find(m_shared->names, identifier);
    return name != nullptr ? name : Find(m_own.names, identifier);
}

const std::uint32_t* CLookupService::FindID(const _bstr_t& name) const
{
    const std::uint32_t* identifier = Find(m_shared->identifiers, name);
    return identifier != nullptr ? identifier : Find(m_own.identifiers, name);
}

_bstr_t CLookupService::GetNameForID(std::uint32_t identifier) const
{
    const _bstr_t* name = FindName(identifier);
    return name != nullptr ? *name : FormatText(u"No name for %d", identifier);
}

std::uint32_t CLookupService::GetIDForName(const _bstr_t& name) const
{
    const std::uint32_t* identifier = FindID(name);
    if (identifier == nullptr)
        throw CBaseException(HERE, FormatText(u"no id for name %s found", name), _bstr_t());
    return *identifier;
}

void CLookupService::AddNameForID(std::uint32_t identifier, const _bstr_t& name)
{
    if (!HasID(identifier))
        m_own.names.emplace(identifier, name);
    if (!HasName(name))
        m_own.identifiers.emplace(name, identifier);
}

void CLookupService::ShareNames()
{
    static Platform::CriticalSection lock; // guards the names that were shared last
    static std::shared_ptr<const SNames> latest = std::make_shared<SNames>();

    SNames names = std::exchange(m_own, {});
    names.names.insert(m_shared->names.begin(), m_shared->names.end());
    names.identifiers.insert(m_shared->identifiers.begin(), m_shared->identifiers.end());
    const CAutoLock guard(lock);
    if (names != *latest)
        latest = std::make_shared<SNames>(std::move(names));
    m_shared = latest;
}
