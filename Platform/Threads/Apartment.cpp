#include "Platform/Threads/Apartment.h"

#include "Platform/Threads/ApartmentCalls.h"
#include "Platform/Threads/Proxies.h"
#include "Platform/Threads/ThreadRecord.h"

#include <algorithm>
#include <utility>

using Platform::Apartment;
using Platform::ThreadRecord;

HRESULT CoInitialize()
{
    ThreadRecord& thread = ThreadRecord::GetCurrent();
    if (++thread.apartmentDepth > 1)
        return S_FALSE;
    thread.apartment = std::make_shared<Apartment>(thread);
    return S_OK;
}

void CoUninitialize()
{
    ThreadRecord& thread = ThreadRecord::GetCurrent();
    if (thread.apartmentDepth > 1)
        --thread.apartmentDepth;
    else
        thread.LeaveApartment();
}

namespace Platform {

void ThreadRecord::LeaveApartment()
{
    if (!apartment)
        return;
    // Still the thread's apartment while its objects go: to them this is their own thread, and they may enter it again.
    apartment->Leave();
    apartment.reset();
    apartmentDepth = 0;
}

Apartment::Apartment(ThreadRecord& owner)
    : m_owner(&owner)
{
}

HRESULT Apartment::Run(HRESULT (*function)(void* context), void* context)
{
    ThreadRecord& caller = ThreadRecord::GetCurrent();
    QueuedCall call { function, context, caller };
    if (caller.apartment.get() == this)
        return call.Run();

    Lock lock;
    if (m_owner == nullptr)
        return RPC_E_SERVER_DIED;
    m_owner->Queue(lock, call);
    while (!call.isDone) {
        if (caller.Has(Calls))
            caller.Serve(lock);
        else
            caller.Sleep(lock, Calls, std::nullopt);
    }
    return call.result;
}

void Apartment::Post(std::function<void()> function)
{
    if (GetCurrent() == this)
        return function();
    Lock lock;
    if (m_owner != nullptr)
        m_owner->Queue(lock, std::move(function));
}

bool Apartment::HasEnded() const
{
    const Lock lock;
    return m_owner == nullptr;
}

std::deque<std::function<void()>> Apartment::Close()
{
    const Lock lock;
    ThreadRecord* owner = std::exchange(m_owner, nullptr);
    owner->RefuseCalls();
    return std::exchange(owner->errands, {});
}

void Apartment::Leave()
{
    for (const std::function<void()>& errand : Close())
        errand();
    DisconnectProxies(*this);
}

void Apartment::Abandon()
{
    Close();
    // The proxies refer to this apartment.
    proxies.clear();
}

std::shared_ptr<Apartment> GetCurrentApartment() { return ThreadRecord::GetCurrent().apartment; }

HRESULT CallInApartment(const std::shared_ptr<Apartment>& apartment, const std::function<HRESULT()>& function)
{
    return apartment ? apartment->Call(function) : CO_E_NOTINITIALIZED;
}

bool IsInCallFrom(const Thread& thread)
{
    const ThreadRecord& current = ThreadRecord::GetCurrent();
    const Lock lock;
    return std::ranges::any_of(
        current.runningCalls, [&](const QueuedCall* call) { return call->caller.id == thread.GetId(); });
}

}
