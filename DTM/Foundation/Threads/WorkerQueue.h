#pragma once

#include "DTM/Foundation/Threads/MessagePump.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Threads/Apartment.h"
#include "Platform/Threads/Waitable.h"

#include <algorithm>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <iterator>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <utility>
#include <vector>

namespace Threading {

// Hands items, one after another, to a function on a thread of its own, which is an apartment. Any thread may use the
// queue; the handler too, but for Stop. Without a limit of its own: ask GetCount before pushing.
template <class Item> class CWorkerQueue {
public:
    // Must not throw.
    using Handler = std::function<void(Item&)>;

    CWorkerQueue() = default;
    // Drops what is queued and waits for the item under way.
    ~CWorkerQueue();
    CWorkerQueue(const CWorkerQueue&) = delete;
    CWorkerQueue& operator=(const CWorkerQueue&) = delete;

    // Keeps the present handler when the thread runs already. Throws std::runtime_error when it cannot be started.
    void Start(Handler handler);
    // Takes nothing more, waits until all queued items are handled and ends the thread. Calls into the waiting thread
    // are served; its messages are dispatched only on demand. A thread that takes longer than the time given goes on
    // without the queue, which cannot be started again then: its handler must not need what is destroyed next.
    void Stop(bool pumpMessages, std::uint32_t milliseconds = Platform::Infinite);
    bool IsRunning() const;
    // The item under way has called the calling thread: who waits for the queue there waits for ever.
    bool IsWaitingForCaller() const;

    // False when the queue is not running; the item is then dropped.
    bool PushBack(Item item)
    {
        return PushBehind(std::move(item), [](const Item&) { return true; });
    }
    bool PushFront(Item item)
    {
        return PushBehind(std::move(item), [](const Item&) { return false; });
    }
    // Right behind the last item that the predicate picks; without one, at the front.
    template <class Predicate> bool PushBehind(Item item, Predicate predicate);
    std::size_t GetCount() const;
    // Answers how many were removed. The predicate takes an item; it must not use the queue, the items' destructors
    // may.
    template <class Predicate> std::size_t RemoveIf(Predicate predicate);

    // No further item is begun until Resume, or until one is pushed onto the empty queue. May wait for the one under
    // way, 100 ms at most and serving calls into the waiting thread.
    void Pause(bool wait);
    void Resume();

private:
    // What the thread shares with the queue.
    struct State {
        std::mutex lock; // guards everything here but the event
        std::condition_variable changed;
        std::deque<Item> items;
        Handler handler;
        std::shared_ptr<Platform::Thread> thread;
        bool isAccepting = false;
        bool isPaused = false;
        Platform::Event idle { Platform::EReset::Manual, true }; // no item is being handled
    };

    static void Run(State& state);

    const std::shared_ptr<State> m_state = std::make_shared<State>();
};

template <class Item> CWorkerQueue<Item>::~CWorkerQueue()
{
    RemoveIf([](const Item&) { return true; });
    Stop(false);
}

template <class Item> void CWorkerQueue<Item>::Start(Handler handler)
{
    const std::lock_guard lock(m_state->lock);
    if (m_state->thread != nullptr)
        return;
    m_state->handler = std::move(handler);
    m_state->isPaused = false;
    m_state->isAccepting = true;
    m_state->thread = Platform::Thread::Start([state = m_state] {
        LockModule();
        CoInitialize();
        Run(*state);
        CoUninitialize();
        UnlockModule();
    });
    if (m_state->thread == nullptr) {
        m_state->isAccepting = false;
        throw std::runtime_error("CWorkerQueue: Thread creation failed!");
    }
}

template <class Item> void CWorkerQueue<Item>::Stop(bool pumpMessages, std::uint32_t milliseconds)
{
    std::shared_ptr<Platform::Thread> thread;
    {
        const std::lock_guard lock(m_state->lock);
        m_state->isAccepting = false;
        m_state->isPaused = false;
        thread = m_state->thread;
    }
    if (thread == nullptr)
        return;
    m_state->changed.notify_all();
    Platform::Waitable* end = thread.get();
    if (pumpMessages)
        WaitWithMessagePump({ &end, 1 }, milliseconds);
    else
        Platform::WaitAndServeCalls({ &end, 1 }, milliseconds);
    const std::lock_guard lock(m_state->lock);
    // A call served meanwhile may have stopped the queue too, and even started it again.
    if (m_state->thread == thread)
        m_state->thread.reset();
}

template <class Item> bool CWorkerQueue<Item>::IsRunning() const
{
    const std::lock_guard lock(m_state->lock);
    return m_state->thread != nullptr;
}

template <class Item> bool CWorkerQueue<Item>::IsWaitingForCaller() const
{
    const std::lock_guard lock(m_state->lock);
    return m_state->thread != nullptr && Platform::IsInCallFrom(*m_state->thread);
}

template <class Item> template <class Predicate> bool CWorkerQueue<Item>::PushBehind(Item item, Predicate predicate)
{
    {
        const std::lock_guard lock(m_state->lock);
        if (!m_state->isAccepting)
            return false;
        if (m_state->items.empty())
            m_state->isPaused = false;
        const auto last = std::find_if(m_state->items.rbegin(), m_state->items.rend(), predicate);
        m_state->items.insert(last.base(), std::move(item));
    }
    m_state->changed.notify_all();
    return true;
}

template <class Item> std::size_t CWorkerQueue<Item>::GetCount() const
{
    const std::lock_guard lock(m_state->lock);
    return m_state->items.size();
}

template <class Item> template <class Predicate> std::size_t CWorkerQueue<Item>::RemoveIf(Predicate predicate)
{
    std::vector<Item> removed; // destroyed when the lock is free again
    const std::lock_guard lock(m_state->lock);
    std::deque<Item>& items = m_state->items;
    const auto first
        = std::stable_partition(items.begin(), items.end(), [&](const Item& item) { return !predicate(item); });
    removed.assign(std::make_move_iterator(first), std::make_move_iterator(items.end()));
    items.erase(first, items.end());
    return removed.size();
}

template <class Item> void CWorkerQueue<Item>::Pause(bool wait)
{
    {
        const std::lock_guard lock(m_state->lock);
        m_state->isPaused = true;
    }
    Platform::Waitable* idle = &m_state->idle;
    if (wait)
        Platform::WaitAndServeCalls({ &idle, 1 }, 100);
}

template <class Item> void CWorkerQueue<Item>::Resume()
{
    {
        const std::lock_guard lock(m_state->lock);
        m_state->isPaused = false;
    }
    m_state->changed.notify_all();
}

template <class Item> void CWorkerQueue<Item>::Run(State& state)
{
    std::unique_lock lock(state.lock);
    for (;;) {
        state.changed.wait(lock, [&] { return !state.isPaused && (!state.items.empty() || !state.isAccepting); });
        if (state.items.empty())
            return;
        Item item = std::move(state.items.front());
        state.items.pop_front();
        state.idle.Reset();
        lock.unlock();
        state.handler(item);
        state.idle.Set();
        lock.lock();
    }
}

}
