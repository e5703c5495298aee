#pragma once

#include "Platform/Threads/Apartment.h"
#include "Platform/Threads/ThreadRecord.h"

#include <map>
#include <memory>
#include <type_traits>

namespace Platform {

class ObjectProxy;

// How other threads reach the thread of an apartment. Outlives it; then every call fails.
class Apartment {
public:
    explicit Apartment(ThreadRecord& owner);

    // The calling thread's, or null.
    static Apartment* GetCurrent() { return ThreadRecord::GetCurrent().apartment.get(); }

    // As CallInApartment, without any allocation.
    template <class Function> HRESULT Call(Function&& function)
    {
        using Plain = std::remove_cvref_t<Function>;
        return Run([](void* context) { return (*static_cast<Plain*>(context))(); }, const_cast<Plain*>(&function));
    }
    // Runs the function there without waiting for it; on the thread itself at once, in an ended apartment never.
    void Post(std::function<void()> function);

    bool HasEnded() const;
    // On its own thread: refuses further calls and releases what others still hold of its objects.
    void Leave();
    // The same for a thread that is ending already: the objects are not touched any more.
    void Abandon();

    // The objects that other threads can reach, by identity. On its own thread only.
    std::map<IUnknown*, std::shared_ptr<ObjectProxy>> proxies;

private:
    HRESULT Run(HRESULT (*function)(void* context), void* context);
    // Answers the errands that were left.
    std::deque<std::function<void()>> Close();

    ThreadRecord* m_owner; // null once the apartment has ended; guarded by the lock of the waits
};

}
