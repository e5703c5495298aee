#pragma once

#include "DTM/Foundation/MessagePump.h"
#include "Platform/Threads/Apartment.h"
#include "Platform/Threads/Waitable.h"

#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <utility>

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
    // are served; its messages are dispatched only on demand.
    void Stop(bool pumpMessages);
    bool IsRunning() const;

    // False when the queue is not running; the item is then dropped.
    bool PushBack(Item item);
    bool PushFront(Item item);
    std::size_t GetCount() const;
    // Answers how many were removed. The predicate takes an item.
    template <class Predicate> std::size_t RemoveIf(Predicate predicate);

    // No further item is begun until Resume, or until one is pushed onto the empty queue. May wait for the one under
    // way, 100 ms at most and serving calls into the waiting thread.
    void Pause(bool wait);
    void Resume();

private:
    bool Push(Item&& item, bool atFront);
    void Run();

    mutable std::mutex m_lock; // guards all members but the event
    std::condition_variable m_changed;
    std::deque<Item> m_items;
    Handler m_handler;
    std::shared_ptr<Platform::Thread> m_thread;
    bool m_isAccepting = false;
    bool m_isPaused = false;
    Platform::Event m_idle { Platform::EReset::Manual, true }; // no item is being handled
};

template <class Item> CWorkerQueue<Item>::~CWorkerQueue()
{
    RemoveIf([](const Item&) { return true; });
    Stop(false);
}

template <class Item> void CWorkerQueue<Item>::Start(Handler handler)
{
    const std::lock_guard lock(m_lock);
    if (m_thread != nullptr)
        return;
    m_handler = std::move(handler);
    m_isPaused = false;
    m_isAccepting = true;
    m_thread = Platform::Thread::Start([this] {
        CoInitialize();
        Run();
        CoUninitialize();
        return 0u;
    });
    if (m_thread == nullptr) {
        m_isAccepting = false;
        throw std::runtime_error("CWorkerQueue: Thread creation failed!");
    }
}

template <class Item> void CWorkerQueue<Item>::Stop(bool pumpMessages)
{
    std::shared_ptr<Platform::Thread> thread;
    {
        const std::lock_guard lock(m_lock);
        m_isAccepting = false;
        m_isPaused = false;
        thread = m_thread;
    }
    if (thread == nullptr)
        return;
    m_changed.notify_all();
    Platform::Waitable* end = thread.get();
    if (pumpMessages)
        WaitWithMessagePump({ &end, 1 }, Platform::Infinite);
    else
        Platform::WaitAndServeCalls({ &end, 1 }, Platform::Infinite);
    const std::lock_guard lock(m_lock);
    // A call served meanwhile may have stopped the queue too, and even started it again.
    if (m_thread == thread)
        m_thread.reset();
}

template <class Item> bool CWorkerQueue<Item>::IsRunning() const
{
    const std::lock_guard lock(m_lock);
    return m_thread != nullptr;
}

template <class Item> bool CWorkerQueue<Item>::PushBack(Item item) { return Push(std::move(item), false); }

template <class Item> bool CWorkerQueue<Item>::PushFront(Item item) { return Push(std::move(item), true); }

template <class Item> bool CWorkerQueue<Item>::Push(Item&& item, bool atFront)
{
    {
        const std::lock_guard lock(m_lock);
        if (!m_isAccepting)
            return false;
        if (m_items.empty())
            m_isPaused = false;
        m_items.insert(atFront ? m_items.begin() : m_items.end(), std::move(item));
    }
    m_changed.notify_all();
    return true;
}

template <class Item> std::size_t CWorkerQueue<Item>::GetCount() const
{
    const std::lock_guard lock(m_lock);
    return m_items.size();
}

template <class Item> template <class Predicate> std::size_t CWorkerQueue<Item>::RemoveIf(Predicate predicate)
{
    const std::lock_guard lock(m_lock);
    return std::erase_if(m_items, predicate);
}

template <class Item> void CWorkerQueue<Item>::Pause(bool wait)
{
    {
        const std::lock_guard lock(m_lock);
        m_isPaused = true;
    }
    Platform::Waitable* idle = &m_idle;
    if (wait)
        Platform::WaitAndServeCalls({ &idle, 1 }, 100);
}

template <class Item> void CWorkerQueue<Item>::Resume()
{
    {
        const std::lock_guard lock(m_lock);
        m_isPaused = false;
    }
    m_changed.notify_all();
}

template <class Item> void CWorkerQueue<Item>::Run()
{
    std::unique_lock lock(m_lock);
    for (;;) {
        m_changed.wait(lock, [this] { return !m_isPaused && (!m_items.empty() || !m_isAccepting); });
        if (m_items.empty())
            return;
        Item item = std::move(m_items.front());
        m_items.pop_front();
        m_idle.Reset();
        lock.unlock();
        m_handler(item);
        m_idle.Set();
        lock.lock();
    }
}

}
