#pragma once

#include "Platform/Threads/Apartment.h"
#include "Platform/Threads/Waitable.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

// The inside of this folder: what threads wait for, and how they are woken.
namespace Platform {

// Guards signals, waits, queues and everything else here that several threads touch: the process has one such lock.
// Held for moments only; nothing outside is called under it. A thread that was woken under it is notified after it is
// left, so that it does not run into the lock.
class Lock {
public:
    Lock() { lock(); }
    ~Lock()
    {
        if (m_lock.owns_lock())
            unlock();
    }
    Lock(const Lock&) = delete;
    Lock& operator=(const Lock&) = delete;
    void lock();
    void unlock();

private:
    friend struct ThreadRecord;
    std::unique_lock<std::mutex> m_lock;
};

using Deadline = std::optional<std::chrono::steady_clock::time_point>; // none: for ever
Deadline DeadlineAfter(std::uint32_t milliseconds);

// What can end a thread's sleep besides the objects that it waits for.
enum EArrival : std::uint8_t { Nothing = 0, Calls = 1, CallsAndMessages = 3 };

// A function that another thread runs for a waiting one. Lives in the frame of the waiting caller.
struct QueuedCall {
    HRESULT (*const function)(void* context);
    void* const context;
    ThreadRecord& caller;
    HRESULT result = S_OK;
    bool isDone = false;

    // What the function throws must not reach the thread that it runs on.
    HRESULT Run() const;
    // Under the lock; the call is gone as soon as it is left.
    void Finish(HRESULT answer);
};

// Apart from the thread, only that thread touches it.
struct Window {
    ThreadRecord& thread;
    const WindowProcedure procedure;
    const std::function<void()> onFinalMessage;
    std::uint32_t messagesInProcess = 0;
    bool isDestroyed = false;
};

struct WakeUp {
    std::mutex lock; // guards the function, also while it runs
    std::function<void()> function;
};

// What the layer knows of a thread. Everything is guarded by the lock unless it says otherwise.
struct ThreadRecord : std::enable_shared_from_this<ThreadRecord> {
    ThreadRecord();
    ThreadRecord(const ThreadRecord&) = delete;
    ThreadRecord& operator=(const ThreadRecord&) = delete;

    static ThreadRecord& GetCurrent();
    // Makes a record the calling thread's; it ends with the thread.
    static void Adopt(std::shared_ptr<ThreadRecord> record);

    // Sleeps until woken; false when the time is over.
    bool Sleep(Lock& lock, EArrival arrival, const Deadline& deadline);
    void Wake();
    bool Has(EArrival arrival) const;

    // Each wakes the thread. The lock is left for a moment when a toolkit has to be woken too; the thread may have
    // ended by then.
    void Queue(Lock& lock, QueuedCall& call);
    void Queue(Lock& lock, const Message& message);
    void Queue(Lock& lock, std::function<void()> errand);

    // Runs the calls that are waiting now; later ones wait for the next time, so that everything gets its turn.
    void Serve(Lock& lock);
    // Calls that have not started fail.
    void RefuseCalls();
    // On its own thread.
    void LeaveApartment();
    void End();

    const std::uint32_t id; // never 0, never given twice
    bool hasEnded = false;
    Thread* holder = nullptr;
    std::vector<Mutex*> ownedMutexes;

    std::deque<QueuedCall*> calls;
    std::vector<QueuedCall*> runningCalls;
    std::deque<std::function<void()>> errands; // like calls, but nobody waits for them
    std::deque<Message> messages;
    std::shared_ptr<WakeUp> wakeUp;

    // On its own thread only.
    std::shared_ptr<Apartment> apartment;
    std::uint32_t apartmentDepth = 0;

private:
    void Arrived(Lock& lock, EArrival arrival);

    friend class Lock;
    std::condition_variable wake;
    bool isAsleep = false;
    EArrival sleepsFor = Nothing;
};

// Every thread that has not ended, and every window. Never destroyed: threads may outlive the static objects.
struct Directory {
    std::map<std::uint32_t, ThreadRecord*> threads;
    std::map<WindowId, std::shared_ptr<Window>> windows;
    // To be notified as soon as the lock is left.
    std::shared_ptr<ThreadRecord> woken;
};
Directory& GetDirectory();

// One wait of a thread for several objects. The first signal ends it and is taken for it at once, so that no signal is
// spent on a thread that has another already.
struct Wait {
    // The lowest index of a signalled object, the number of objects for an arrival, WaitTimeout or WaitFailed.
    static std::uint32_t ForAny(std::span<Waitable* const> objects, const Deadline& deadline, EArrival arrival);

    // Both under the lock. False when the object has no signal for the thread.
    bool Offer(std::uint32_t index);
    void Finish(std::uint32_t answer);

    ThreadRecord& thread;
    const std::span<Waitable* const> objects;
    std::optional<std::uint32_t> result;
};

}
