#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Com/Unknown.h"

#include <atomic>
#include <tuple>
#include <type_traits>
#include <utility>

// The living objects of this library, so that it is not unloaded under them: each library has a count of its own, and
// DllCanUnloadNow answers by it. A thread that runs the library's code may hold a lock too.
inline std::atomic<ULONG> ModuleLocks { 0 };
inline void LockModule() { ++ModuleLocks; }
inline void UnlockModule() { --ModuleLocks; }
inline bool IsModuleLocked() { return ModuleLocks != 0; }

namespace ComDetail {

// Answers the four slots of a dual interface; an interface without them passes through.
template <class Interface, bool IsDual = std::is_base_of_v<IDispatch, Interface>> struct Part : Interface {
};

template <class Interface> struct Part<Interface, true> : Interface {
    HRESULT GetTypeInfoCount(ULONG* count) final
    {
        if (count == nullptr)
            return E_POINTER;
        *count = 1;
        return S_OK;
    }
    HRESULT GetTypeInfo(ULONG, ULONG, void**) final { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(REFIID, OLECHAR**, ULONG, ULONG, LONG*) final { return E_NOTIMPL; }
    HRESULT Invoke(LONG, REFIID, ULONG, WORD, void*, VARIANT*, void*, ULONG*) final { return E_NOTIMPL; }
};

}

// Base of every object that answers interfaces. Counts references, answers the listed interfaces in their order and
// deletes itself with the last reference. The first one also answers for IUnknown, the first dual one for IDispatch.
//
//     class CSink final : public ComObject<IFdtCommunicationEvents, IFdtCommunicationEvents2> { ... };
//     ComPtr<CSink> sink = MakeObject<CSink>(queue);
template <class... Interfaces> class ComObject : public ComDetail::Part<Interfaces>... {
public:
    ComObject(const ComObject&) = delete;
    ComObject& operator=(const ComObject&) = delete;

    HRESULT QueryInterface(REFIID iid, void** object) override
    {
        if (object == nullptr)
            return E_POINTER;
        *object = Find(iid);
        if (*object == nullptr)
            return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }
    ULONG AddRef() override { return ++m_references; }
    ULONG Release() override
    {
        const ULONG left = --m_references;
        if (left == 0) {
            // Whatever FinalRelease does with references to this object must not bring it here again.
            m_references += 0x10000000;
            FinalRelease();
            delete this;
        }
        return left;
    }

protected:
    ComObject() { LockModule(); }
    virtual ~ComObject() { UnlockModule(); }

    // Runs once, after the last reference is gone and before the destructor.
    virtual void FinalRelease() { }

    // The interface's pointer without a reference, or null.
    virtual void* Find(REFIID iid)
    {
        void* found = nullptr;
        if (iid == IUnknown::Iid)
            return static_cast<ComDetail::Part<std::tuple_element_t<0, std::tuple<Interfaces...>>>*>(this);
        ((found == nullptr
                     && (iid == Interfaces::Iid || (iid == IDispatch::Iid && std::is_base_of_v<IDispatch, Interfaces>))
                 ? found = static_cast<Interfaces*>(static_cast<ComDetail::Part<Interfaces>*>(this))
                 : nullptr),
            ...);
        return found;
    }

private:
    std::atomic<ULONG> m_references { 0 };
};

template <class Object, class... Arguments> ComPtr<Object> MakeObject(Arguments&&... arguments)
{
    return ComPtr<Object>(new Object(std::forward<Arguments>(arguments)...));
}
