#include "Platform/Threads/InterfaceTable.h"

#include "Platform/Com/ClassObjects.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Threads/Proxies.h"

#include <map>
#include <mutex>

namespace Platform {

namespace {

class InterfaceTable final : public ComObject<IGlobalInterfaceTable> {
public:
    HRESULT RegisterInterfaceInGlobal(IUnknown* object, REFIID iid, DWORD* cookie) override
    {
        if (object == nullptr || cookie == nullptr)
            return E_INVALIDARG;
        *cookie = 0;
        ComPtr<IUnknown> exported;
        const HRESULT result = ExportInterface(object, iid, exported);
        if (FAILED(result))
            return result;
        const std::lock_guard lock(m_lock);
        *cookie = ++m_lastCookie;
        m_objects.emplace(*cookie, std::move(exported));
        return S_OK;
    }

    HRESULT RevokeInterfaceFromGlobal(DWORD cookie) override
    {
        std::unique_lock lock(m_lock);
        // Released outside of the lock: on the object's own thread this may destroy it.
        const auto entry = m_objects.extract(cookie);
        lock.unlock();
        return entry.empty() ? E_INVALIDARG : S_OK;
    }

    HRESULT GetInterfaceFromGlobal(DWORD cookie, REFIID iid, void** object) override
    {
        if (object == nullptr)
            return E_INVALIDARG;
        *object = nullptr;
        std::unique_lock lock(m_lock);
        const auto entry = m_objects.find(cookie);
        if (entry == m_objects.end())
            return E_INVALIDARG;
        const ComPtr<IUnknown> exported = entry->second;
        lock.unlock();
        return ImportInterface(exported.Get(), iid, object);
    }

private:
    std::mutex m_lock; // guards both
    DWORD m_lastCookie = 0;
    std::map<DWORD, ComPtr<IUnknown>> m_objects;
};

// Whoever creates one gets the one that the process has. Never destroyed: threads may outlive the static objects.
[[maybe_unused]] const bool IsRegistered = [] {
    IGlobalInterfaceTable* const table = MakeObject<InterfaceTable>().Detach();
    RegisterClassObject(
        CLSID_StdGlobalInterfaceTable, MakeClassFactory([table](IUnknown* outer, REFIID iid, void** object) {
            return outer != nullptr ? CLASS_E_NOAGGREGATION : table->QueryInterface(iid, object);
        }));
    return true;
}();

}

}
