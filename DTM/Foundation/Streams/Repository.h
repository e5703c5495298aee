#pragma once

#include "DTM/Foundation/Streams/StreamWrapper.h"
#include "Platform/Threads/Waitable.h"

#include <map>

// Named values that travel with the data set. Any thread.
class IRepository {
public:
    virtual ~IRepository() = default;

    virtual void SetItem(const _bstr_t& key, const VARIANT& value) = 0;
    // Throws std::runtime_error when the key was never set.
    virtual _variant_t GetItem(const _bstr_t& key) const = 0;
    virtual void Save(CStreamWrapper& stream) const = 0;
    // Items that the stream does not name stay. A stream that fails changes nothing.
    virtual void Load(CStreamWrapper& stream) = 0;
    virtual bool IsDirty() const = 0;
    virtual void ClearDirty() = 0;
};

class CRepository final : public IRepository {
public:
    void SetItem(const _bstr_t& key, const VARIANT& value) override;
    _variant_t GetItem(const _bstr_t& key) const override;
    void Save(CStreamWrapper& stream) const override;
    void Load(CStreamWrapper& stream) override;
    bool IsDirty() const override;
    void ClearDirty() override;

private:
    using Items = std::map<_bstr_t, _variant_t>;

    mutable Platform::CriticalSection m_lock; // guards both members; not held while a stream is used
    Items m_items;
    bool m_isDirty = true;
};
