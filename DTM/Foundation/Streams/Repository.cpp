#include "DTM/Foundation/Streams/Repository.h"

#include "DTM/Foundation/Threads/AutoLock.h"

#include <stdexcept>
#include <utility>

void CRepository::SetItem(const _bstr_t& key, const VARIANT& value)
{
    _variant_t copy(value);
    const CAutoLock lock(m_lock);
    m_items[key] = std::move(copy);
    m_isDirty = true;
}

_variant_t CRepository::GetItem(const _bstr_t& key) const
{
    const CAutoLock lock(m_lock);
    const auto found = m_items.find(key);
    if (found == m_items.end())
        throw std::runtime_error("CRepository: Item not found");
    return found->second;
}

void CRepository::Save(CStreamWrapper& stream) const
{
    CAutoLock lock(m_lock);
    const Items items = m_items;
    lock.Unlock();
    stream.WriteDWORD(static_cast<std::uint32_t>(items.size()));
    for (const auto& [key, value] : items) {
        stream.WriteString(key);
        stream.WriteVariant(value);
    }
}

void CRepository::Load(CStreamWrapper& stream)
{
    Items items;
    for (std::uint32_t count = stream.ReadDWORD(); count > 0; --count) {
        const _bstr_t key = stream.ReadString();
        items[key] = stream.ReadVariant();
    }
    const CAutoLock lock(m_lock);
    items.merge(m_items); // those of the same key are replaced
    m_items = std::move(items);
    m_isDirty = false;
}

bool CRepository::IsDirty() const
{
    const CAutoLock lock(m_lock);
    return m_isDirty;
}

void CRepository::ClearDirty()
{
    const CAutoLock lock(m_lock);
    m_isDirty = false;
}
