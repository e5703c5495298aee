/*
 * Lets threads wait for events, mutexes and the end of other threads. Wait::ForAny first tries to
 * take a signal itself; failing that, it enters the wait in each object's list and sleeps. Whoever
 * signals an object calls WakeWaiting, which takes the signal on behalf of the waiting thread and
 * finishes its wait. The kinds of objects differ in TryTake, which runs under the lock.
 */
#include "Platform/Threads/Waitable.h"

#include "Platform/Threads/ThreadRecord.h"

#include <algorithm>
#include <thread>
#include <utility>

namespace Platform {

std::uint32_t Wait::ForAny(std::span<Waitable* const> objects, const Deadline& deadline, EArrival arrival)
{
    if (std::ranges::find(objects, nullptr) != objects.end())
        return WaitFailed;
    // The record is fetched before the lock is taken: making a new one takes the same lock, which
    // cannot be taken twice.
    Wait wait { ThreadRecord::GetCurrent(), objects, std::nullopt };
    Lock lock;
    const auto count = static_cast<std::uint32_t>(objects.size());
    for (std::uint32_t i = 0; i < count; ++i) {
        if (wait.Offer(i))
            return i;
    }

    // The lock has been held since the objects were tried, so no signal can slip in between.
    for (std::uint32_t i = 0; i < count; ++i)
        objects[i]->m_waiters.push_back({ &wait, i });
    // Work that was queued earlier ends the wait without any sleep. Being woken is not enough by
    // itself, so both conditions are tested again.
    while (!wait.result && !wait.thread.Has(arrival) && wait.thread.Sleep(lock, arrival, deadline)) { }
    // A result that is there already wins over an arrival or a timeout, for its signal has been
    // taken. With two objects, an arrival gives 2.
    if (!wait.result)
        wait.Finish(wait.thread.Has(arrival) ? count : WaitTimeout);
    return *wait.result;
}

bool Wait::Offer(std::uint32_t index)
{
    if (!objects[index]->TryTake(thread))
        return false;
    Finish(index);
    return true;
}

void Wait::Finish(std::uint32_t answer)
{
    result = answer;
    // The wait lives in the frame of ForAny, so no list may keep a pointer to it.
    for (Waitable* object : objects)
        std::erase_if(object->m_waiters, [&](const Waitable::Waiter& waiter) { return waiter.wait == this; });
    thread.Wake();
}

Waitable::~Waitable()
{
    const Lock lock;
    // Finish removes the wait from this list, which is what brings the loop to its end.
    while (!m_waiters.empty())
        m_waiters.front().wait->Finish(WaitFailed);
}

void Waitable::WakeWaiting()
{
    // Goes in the order in which the waits were entered. An automatic event satisfies the first
    // and refuses the second, which ends the loop; a manual one satisfies them all.
    while (!m_waiters.empty() && m_waiters.front().wait->Offer(m_waiters.front().index)) { }
}

Event::Event(EReset reset, bool isSignalled)
    : m_reset(reset)
    , m_isSignalled(isSignalled)
{
}

void Event::Set()
{
    const Lock lock;
    m_isSignalled = true;
    WakeWaiting();
}

void Event::Reset()
{
    const Lock lock;
    m_isSignalled = false;
}

bool Event::TryTake(ThreadRecord&)
{
    const bool wasSignalled = m_isSignalled;
    if (m_reset == EReset::Automatic)
        m_isSignalled = false;
    return wasSignalled;
}

Mutex::~Mutex()
{
    const Lock lock;
    // Otherwise the owner would reach for a destroyed mutex when its thread ends.
    if (m_owner != nullptr)
        std::erase(m_owner->ownedMutexes, this);
}

bool Mutex::Release()
{
    ThreadRecord& thread = ThreadRecord::GetCurrent();
    const Lock lock;
    if (m_owner != &thread)
        return false;
    // A mutex taken twice goes from 2 to 1 and stays owned; the second release frees it.
    if (--m_depth == 0) {
        std::erase(thread.ownedMutexes, this);
        Abandon();
    }
    return true;
}

bool Mutex::TryTake(ThreadRecord& thread)
{
    if (m_owner != nullptr && m_owner != &thread)
        return false;
    if (m_depth++ == 0)
        thread.ownedMutexes.push_back(this);
    m_owner = &thread;
    return true;
}

void Mutex::Abandon()
{
    // The owner must be cleared before the waiters are woken, as TryTake may give the mutex to one
    // of them at once.
    m_owner = nullptr;
    m_depth = 0;
    WakeWaiting();
}

std::unique_ptr<Thread> Thread::Start(std::function<void()> function)
{
    // Made by the starting thread, so that the id and the holder are there before the new thread
    // runs.
    auto record = std::make_shared<ThreadRecord>();
    auto thread = std::unique_ptr<Thread>(new Thread(record));
    try {
        std::thread([record, function = std::move(function)]() mutable noexcept {
            ThreadRecord::Adopt(record);
            // What the function captured is destroyed with this statement, while the thread still
            // has its apartment.
            std::exchange(function, {})();
            record->LeaveApartment();
        }).detach();
    } catch (const std::system_error&) {
        // No thread will end this record, so it is taken out of the directory here.
        record->End();
        return nullptr;
    }
    return thread;
}

Thread::Thread(std::shared_ptr<ThreadRecord> record)
    : m_record(std::move(record))
{
    const Lock lock;
    m_record->holder = this;
}

Thread::~Thread()
{
    const Lock lock;
    // The thread is detached and may run on; its End must then find no holder to wake.
    m_record->holder = nullptr;
}

std::uint32_t Thread::GetId() const { return m_record->id; }

bool Thread::TryTake(ThreadRecord&) { return m_record->hasEnded; }

std::uint32_t GetCurrentThreadId() { return ThreadRecord::GetCurrent().id; }

std::uint32_t GetTickCount()
{
    const auto sinceStart = std::chrono::steady_clock::now().time_since_epoch();
    // The count wraps to 0 after 2^32 milliseconds, about 49.7 days.
    return static_cast<std::uint32_t>(std::chrono::duration_cast<std::chrono::milliseconds>(sinceStart).count());
}

void Sleep(std::uint32_t milliseconds)
{
    if (milliseconds == 0)
        std::this_thread::yield();
    else
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

std::uint32_t WaitForOne(Waitable& object, std::uint32_t milliseconds)
{
    Waitable* const objects[] = { &object };
    return WaitForAny(objects, milliseconds);
}

std::uint32_t WaitForAny(std::span<Waitable* const> objects, std::uint32_t milliseconds)
{
    return Wait::ForAny(objects, DeadlineAfter(milliseconds), Nothing);
}

std::uint32_t WaitForAnyOrMessage(std::span<Waitable* const> objects, std::uint32_t milliseconds)
{
    return Wait::ForAny(objects, DeadlineAfter(milliseconds), CallsAndMessages);
}

std::uint32_t WaitAndServeCalls(std::span<Waitable* const> objects, std::uint32_t milliseconds)
{
    ThreadRecord& thread = ThreadRecord::GetCurrent();
    // Worked out once, so that serving calls does not lengthen the wait.
    const Deadline deadline = DeadlineAfter(milliseconds);
    for (;;) {
        const std::uint32_t result = Wait::ForAny(objects, deadline, Calls);
        // The number of objects stands for arrived calls; anything else is the final answer.
        if (result != objects.size())
            return result;
        Lock lock;
        thread.Serve(lock);
    }
}

}
