#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Threads/InterfaceTable.h"
#include "Platform/Threads/Waitable.h"

#include <cstdint>

// Carries interface pointers between apartments. Any thread.
class CGIT {
public:
    virtual ~CGIT() = default;

    static CGIT& GetInstance();

    // Answers the cookie under which other threads fetch the interface; throws 548.
    std::uint32_t RegisterInterface(IUnknown* object, REFIID iid);
    template <class Interface> std::uint32_t RegisterInterface(const ComPtr<Interface>& object)
    {
        return RegisterInterface(object.Get(), Interface::Iid);
    }
    // For the calling thread; null for cookie 0 and for one that is not registered.
    template <class Interface> ComPtr<Interface> GetInterface(std::uint32_t cookie)
    {
        return ComPtr<Interface>::Attach(static_cast<Interface*>(Fetch(cookie, Interface::Iid)));
    }
    // Cookie 0 is none.
    void RevokeInterface(std::uint32_t cookie);
    // The table is made anew when it is needed again.
    void ReleaseTable();

private:
    void* Fetch(std::uint32_t cookie, REFIID iid);
    // Made on first use; throws _com_error (E_POINTER) when that is impossible.
    ComPtr<IGlobalInterfaceTable> GetTable();

    ComPtr<IGlobalInterfaceTable> m_table;
    Platform::CriticalSection m_lock; // guards the pointer
};

CGIT& GetGIT();
