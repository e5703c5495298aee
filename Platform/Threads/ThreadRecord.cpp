/*
 * Keeps a record for each thread that uses this layer and brings work to it. Other threads put
 * calls, messages and errands into the record's queues; Arrived then wakes the thread or its
 * toolkit, and Serve runs the calls and errands on it. A call moves from calls to runningCalls,
 * and Finish wakes the thread that waits for it. Functions from outside run while the lock is
 * left, so the queues may have changed afterwards.
 */
#include "Platform/Threads/ThreadRecord.h"

#include "Platform/Threads/ApartmentCalls.h"

#include <atomic>
#include <utility>

namespace Platform {

Directory& GetDirectory()
{
    static Directory& directory = *std::make_unique<Directory>().release();
    return directory;
}

void Lock::lock()
{
    static constinit std::mutex mutex;
    m_lock = std::unique_lock(mutex);
}

void Lock::unlock()
{
    // Taken while the lock is still held, as the field is shared. The copy keeps the record alive
    // even if its thread ends before it is notified.
    const std::shared_ptr<ThreadRecord> woken = std::exchange(GetDirectory().woken, nullptr);
    m_lock.unlock();
    if (woken)
        woken->wake.notify_one();
}

Deadline DeadlineAfter(std::uint32_t milliseconds)
{
    if (milliseconds == Infinite)
        return std::nullopt;
    return std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
}

HRESULT QueuedCall::Run() const
{
    try {
        return function(context);
    } catch (...) {
        return E_UNEXPECTED;
    }
}

void QueuedCall::Finish(HRESULT answer)
{
    result = answer;
    isDone = true;
    caller.Wake();
}

namespace {

thread_local ThreadRecord* currentRecord = nullptr;
// A plain bool has no destructor, so it can still be read after recordHolder is gone.
thread_local bool isHolderGone = false;

// Adopted before anything else of a started thread, so that it goes last among the thread's own objects.
struct RecordHolder {
    std::shared_ptr<ThreadRecord> record;

    ~RecordHolder()
    {
        isHolderGone = true;
        if (record)
            record->End();
        // Comes after End, during which code may still ask for the current record.
        currentRecord = nullptr;
    }
};
thread_local RecordHolder recordHolder;

std::uint32_t GetNextThreadId()
{
    static constinit std::atomic<std::uint32_t> lastId { 0 };
    return ++lastId;
}

}

ThreadRecord::ThreadRecord()
    : id(GetNextThreadId())
{
    const Lock lock;
    GetDirectory().threads.emplace(id, this);
}

ThreadRecord& ThreadRecord::GetCurrent()
{
    // A thread that did not come from Thread::Start gets its record the first time it is needed.
    if (currentRecord == nullptr)
        Adopt(std::make_shared<ThreadRecord>());
    return *currentRecord;
}

void ThreadRecord::Adopt(std::shared_ptr<ThreadRecord> record)
{
    currentRecord = record.get();
    if (!isHolderGone) {
        recordHolder.record = std::move(record);
        return;
    }
    // The static objects of a process end after the main thread's own: this record stays until the process is gone.
    static std::vector<std::shared_ptr<ThreadRecord>>& lateRecords
        = *std::make_unique<std::vector<std::shared_ptr<ThreadRecord>>>().release();
    const Lock lock;
    lateRecords.push_back(std::move(record));
}

bool ThreadRecord::Sleep(Lock& lock, EArrival arrival, const Deadline& deadline)
{
    isAsleep = true;
    sleepsFor = arrival;
    // Waiting on the condition variable frees the mutex without going through Lock::unlock, so a
    // thread noted in woken would not be notified. Leaving the lock once does it. A Wake in that
    // gap is not lost, for isAsleep is set already and the loop then does not wait.
    if (GetDirectory().woken) {
        lock.unlock();
        lock.lock();
    }
    while (isAsleep) {
        if (!deadline) {
            wake.wait(lock.m_lock);
        } else if (wake.wait_until(lock.m_lock, *deadline) == std::cv_status::timeout && isAsleep) {
            isAsleep = false;
            return false;
        }
    }
    return true;
}

void ThreadRecord::Wake()
{
    // A thread that is not asleep needs no notice; it looks at its state before it sleeps.
    if (!std::exchange(isAsleep, false))
        return;
    std::shared_ptr<ThreadRecord>& woken = GetDirectory().woken;
    // Rarely more than one: the others are notified at once.
    if (woken)
        woken->wake.notify_one();
    woken = shared_from_this();
}

bool ThreadRecord::Has(EArrival arrival) const
{
    // Calls (1) is also a bit of CallsAndMessages (3), so messages count only when both bits are
    // asked for.
    return ((arrival & Calls) != 0 && (!calls.empty() || !errands.empty()))
        || (arrival == CallsAndMessages && !messages.empty());
}

void ThreadRecord::Arrived(Lock& lock, EArrival arrival)
{
    // A call (1) wakes a thread that sleeps for 1 or 3. A message (3) wakes only one that sleeps
    // for 3, as 1 & 3 gives 1.
    if ((sleepsFor & arrival) == arrival)
        Wake();
    // Also when it was woken: it may leave its wait for another reason, and the toolkit's loop must know then.
    if (!wakeUp)
        return;
    // The copy keeps the function and its mutex in existence while the lock is left.
    const std::shared_ptr<WakeUp> toolkit = wakeUp;
    lock.unlock();
    {
        const std::lock_guard guard(toolkit->lock);
        if (toolkit->function)
            toolkit->function();
    }
    lock.lock();
}

void ThreadRecord::Queue(Lock& lock, QueuedCall& call)
{
    calls.push_back(&call);
    Arrived(lock, Calls);
}

void ThreadRecord::Queue(Lock& lock, const Message& message)
{
    messages.push_back(message);
    Arrived(lock, CallsAndMessages);
}

void ThreadRecord::Queue(Lock& lock, std::function<void()> errand)
{
    errands.push_back(std::move(errand));
    Arrived(lock, Calls);
}

void ThreadRecord::Serve(Lock& lock)
{
    // The number is fixed beforehand: with two errands waiting, a third that the first one queues
    // stays for the next time. The queue is tested too, since an errand may itself serve calls and
    // empty it.
    for (std::size_t count = errands.size(); count > 0 && !errands.empty(); --count) {
        std::function<void()> errand = std::move(errands.front());
        errands.pop_front();
        lock.unlock();
        // The function moves into a temporary that dies with this statement. What it captured is
        // thus released before the lock is taken again, so a destructor may use the lock.
        std::exchange(errand, nullptr)();
        lock.lock();
    }
    for (std::size_t count = calls.size(); count > 0 && !calls.empty(); --count) {
        QueuedCall& call = *calls.front();
        calls.pop_front();
        // Works as a stack: a call served during this one is pushed behind it and popped before
        // it.
        runningCalls.push_back(&call);
        lock.unlock();
        const HRESULT result = call.Run();
        lock.lock();
        runningCalls.pop_back();
        call.Finish(result);
    }
}

void ThreadRecord::RefuseCalls()
{
    for (QueuedCall* call : std::exchange(calls, {}))
        call->Finish(RPC_E_SERVER_DIED);
}

void ThreadRecord::End()
{
    if (apartment)
        apartment->Abandon();
    // Collects the windows, so that their destructors run after the lock has been left.
    std::vector<std::shared_ptr<Window>> windows;
    Lock lock;
    std::erase_if(GetDirectory().windows, [&](const auto& entry) {
        if (&entry.second->thread != this)
            return false;
        windows.push_back(entry.second);
        return true;
    });
    lock.unlock();
    windows.clear();

    lock.lock();
    // The process ends from within these; they never go on.
    for (QueuedCall* call : std::exchange(runningCalls, {}))
        call->Finish(RPC_E_SERVER_DIED);
    for (Mutex* mutex : std::exchange(ownedMutexes, {}))
        mutex->Abandon();
    GetDirectory().threads.erase(id);
    // Must be set before WakeWaiting, because Thread::TryTake reads it to decide whether the
    // waiters get their signal.
    hasEnded = true;
    if (holder != nullptr)
        holder->WakeWaiting();
}

}
