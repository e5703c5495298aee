/*
 * Keeps channels in a list behind a mutex, as one object with two interfaces: one adds and
 * removes, the other counts and finds by identifier or position. A static initializer registers
 * the class factory, so the dictionary can be created by its CLSID.
 */
#include "Platform/Com/Channels.h"

#include "Platform/Com/ClassObjects.h"
#include "Platform/Com/ComObject.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

namespace {

class ChannelDictionary final : public ComObject<IFdtChannelCollection, IChannelDictionary> {
public:
    HRESULT get_Count(LONG* count) override
    {
        if (count == nullptr)
            return E_POINTER;
        const std::lock_guard lock(m_mutex);
        *count = static_cast<LONG>(m_channels.size());
        return S_OK;
    }

    HRESULT get_Item(VARIANT key, IDispatch** channel) override
    {
        if (channel == nullptr)
            return E_POINTER;
        *channel = nullptr;
        // The lock is held only for the search. The counted pointer keeps the channel alive for
        // the query, even if another thread removes it meanwhile.
        const ComPtr<IUnknown> found
            = key.vt == VT_BSTR ? FindByIdentifier(_bstr_t::FromBstr(key.bstrVal)) : FindByPosition(key);
        return found ? found->QueryInterface(IDispatch::Iid, reinterpret_cast<void**>(channel)) : E_INVALIDARG;
    }

    HRESULT Add(BSTR channelId, IUnknown* channel) override
    {
        if (channel == nullptr)
            return E_POINTER;
        // Declared before the lock and so destroyed after it. After the swap it holds the replaced
        // channel, whose release may call back into this object.
        Channel added { _bstr_t::FromBstr(channelId), channel };
        // A replaced channel is let go outside of the lock.
        const std::lock_guard lock(m_mutex);
        const auto present = Find(added.id);
        if (present == m_channels.end())
            m_channels.push_back(std::move(added));
        else
            present->object.Swap(added.object);
        return S_OK;
    }

    HRESULT RemoveAll() override
    {
        // Stands before the lock for the same reason as in Add.
        std::vector<Channel> removed;
        const std::lock_guard lock(m_mutex);
        removed.swap(m_channels);
        return S_OK;
    }

private:
    struct Channel {
        _bstr_t id;
        ComPtr<IUnknown> object;
    };

    std::vector<Channel>::iterator Find(const _bstr_t& id) { return std::ranges::find(m_channels, id, &Channel::id); }

    ComPtr<IUnknown> FindByIdentifier(const _bstr_t& id)
    {
        const std::lock_guard lock(m_mutex);
        const auto found = Find(id);
        return found != m_channels.end() ? found->object : nullptr;
    }

    ComPtr<IUnknown> FindByPosition(const VARIANT& key)
    {
        VARIANT position;
        if (FAILED(VariantChangeType(&position, &key, VT_I4)))
            return nullptr;
        const std::lock_guard lock(m_mutex);
        // With three channels, 1 to 3 are inside and 3 gives index 2; 0 and 4 give null, which
        // get_Item answers with E_INVALIDARG.
        const bool isInside = position.lVal >= 1 && static_cast<std::size_t>(position.lVal) <= m_channels.size();
        return isInside ? m_channels[position.lVal - 1].object : nullptr;
    }

    std::mutex m_mutex; // guards the channels
    std::vector<Channel> m_channels;
};

// The constant exists only to have the registration run during static initialization.
[[maybe_unused]] const bool IsRegistered = [] {
    Platform::RegisterClassObject(
        CLSID_ChannelDictionary, Platform::MakeClassFactory([](IUnknown* outer, REFIID iid, void** object) {
            // Each request makes a dictionary of its own; nothing is shared between them.
            return outer != nullptr ? CLASS_E_NOAGGREGATION
                                    : MakeObject<ChannelDictionary>()->QueryInterface(iid, object);
        }));
    return true;
}();

}
