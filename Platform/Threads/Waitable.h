#pragma once

#include "Platform/Text/Types.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

namespace Platform {

constexpr std::uint32_t Infinite = 0xFFFFFFFF;

// What a wait answers: the lowest index of a signalled object, or one of these.
constexpr std::uint32_t WaitTimeout = 258;
constexpr std::uint32_t WaitFailed = 0xFFFFFFFF;

// Re-entrant; a thread that waits for it serves nothing meanwhile.
using CriticalSection = std::recursive_mutex;

struct ThreadRecord;
struct Wait;

// Something a thread can sleep on. A sleeping thread costs nothing and is woken only by what it waits for; a signal
// goes to the threads that wait in the order in which they came.
class Y6_EXPORT Waitable {
public:
    // A thread that still waits for the object gets WaitFailed.
    virtual ~Waitable();
    Waitable(const Waitable&) = delete;
    Waitable& operator=(const Waitable&) = delete;

protected:
    Waitable() = default;

    // To be called, under the lock of the waits, whenever the object may have become signalled.
    void WakeWaiting();

private:
    friend struct Wait;
    // Takes the signal for a thread if there is one. Runs under the lock of the waits.
    virtual bool TryTake(ThreadRecord& thread) = 0;

    struct Waiter {
        Wait* wait;
        std::uint32_t index; // of this object in that wait
    };
    std::vector<Waiter> m_waiters;
};

enum class EReset {
    Manual,
    Automatic // the first waiter takes the signal; without a waiter it is kept for the next one
};

class Y6_EXPORT Event final : public Waitable {
public:
    explicit Event(EReset reset, bool isSignalled = false);
    // The event may be destroyed as soon as a waiter has seen the signal: nothing touches it afterwards.
    void Set();
    void Reset();

private:
    bool TryTake(ThreadRecord& thread) override;

    const EReset m_reset;
    bool m_isSignalled;
};

// Knows its owner, who may take it again; one whose owner has ended counts as obtained by the next waiter.
class Y6_EXPORT Mutex final : public Waitable {
public:
    Mutex() = default;
    ~Mutex() override;
    // Once for each time it was taken. False when the calling thread does not own it.
    bool Release();

private:
    friend struct ThreadRecord;
    bool TryTake(ThreadRecord& thread) override;
    void Abandon();

    ThreadRecord* m_owner = nullptr;
    std::uint32_t m_depth = 0;
};

// A started thread; signalled once it has ended. Destroying the holder lets the thread run on.
class Y6_EXPORT Thread final : public Waitable {
public:
    // Null when the system cannot start a thread. The function must not throw. A thread that ends inside an apartment
    // leaves it.
    static std::unique_ptr<Thread> Start(std::function<void()> function);
    ~Thread() override;
    std::uint32_t GetId() const;

private:
    friend struct ThreadRecord;
    explicit Thread(std::shared_ptr<ThreadRecord> record);
    bool TryTake(ThreadRecord& thread) override;

    const std::shared_ptr<ThreadRecord> m_record;
};

// Never 0, never given twice.
Y6_EXPORT std::uint32_t GetCurrentThreadId();
// Milliseconds since some start; wraps, so only unsigned differences count.
Y6_EXPORT std::uint32_t GetTickCount();
Y6_EXPORT void Sleep(std::uint32_t milliseconds);

// Plain waits: nothing of the thread's queue is served.
Y6_EXPORT std::uint32_t WaitForOne(Waitable& object, std::uint32_t milliseconds);
Y6_EXPORT std::uint32_t WaitForAny(std::span<Waitable* const> objects, std::uint32_t milliseconds);

// Also ends, with the number of objects as answer, when a message or call is waiting for this thread.
Y6_EXPORT std::uint32_t WaitForAnyOrMessage(std::span<Waitable* const> objects, std::uint32_t milliseconds);
// Serves calls into this thread while it waits, but no posted message.
Y6_EXPORT std::uint32_t WaitAndServeCalls(std::span<Waitable* const> objects, std::uint32_t milliseconds);

}
