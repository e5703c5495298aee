#include "Platform/Threads/Apartment.h"

#include "Platform/Threads/ThreadRecord.h"

#include <algorithm>
#include <utility>

namespace Platform {

namespace {

std::shared_ptr<Window> FindWindow(WindowId id)
{
    const auto& windows = GetDirectory().windows;
    const auto found = windows.find(id);
    return found != windows.end() ? found->second : nullptr;
}

// Null for a window of another thread too.
std::shared_ptr<Window> FindOwnWindow(WindowId id)
{
    const ThreadRecord& thread = ThreadRecord::GetCurrent();
    const Lock lock;
    std::shared_ptr<Window> window = FindWindow(id);
    return window && &window->thread == &thread ? window : nullptr;
}

void SendFinalMessage(const Window& window)
{
    if (window.isDestroyed && window.messagesInProcess == 0 && window.onFinalMessage)
        window.onFinalMessage();
}

}

WindowId CreateHiddenWindow(WindowProcedure procedure, std::function<void()> onFinalMessage)
{
    static WindowId lastId = 0; // guarded by the lock
    auto window = std::make_shared<Window>(ThreadRecord::GetCurrent(), std::move(procedure), std::move(onFinalMessage));
    const Lock lock;
    GetDirectory().windows.emplace(++lastId, std::move(window));
    return lastId;
}

bool DestroyHiddenWindow(WindowId id)
{
    const std::shared_ptr<Window> window = FindOwnWindow(id);
    if (!window)
        return false;
    Lock lock;
    GetDirectory().windows.erase(id);
    std::erase_if(window->thread.messages, [&](const Message& message) { return message.window == id; });
    lock.unlock();
    window->isDestroyed = true;
    SendFinalMessage(*window);
    return true;
}

bool PostWindowMessage(WindowId id, std::uint32_t number, MessageParameter first, MessageParameter second)
{
    std::shared_ptr<Window> window; // let go after the lock is left
    Lock lock;
    window = FindWindow(id);
    if (!window)
        return false;
    window->thread.Queue(lock, Message { id, number, first, second });
    return true;
}

bool PostThreadMessage(std::uint32_t threadId, std::uint32_t number, MessageParameter first, MessageParameter second)
{
    Lock lock;
    const auto& threads = GetDirectory().threads;
    const auto found = threads.find(threadId);
    if (found == threads.end())
        return false;
    found->second->Queue(lock, Message { 0, number, first, second });
    return true;
}

bool PeekMessage(Message& message)
{
    ThreadRecord& thread = ThreadRecord::GetCurrent();
    Lock lock;
    thread.Serve(lock);
    if (thread.messages.empty())
        return false;
    message = thread.messages.front();
    thread.messages.pop_front();
    return true;
}

bool GetMessage(Message& message)
{
    while (!PeekMessage(message))
        WaitForAnyOrMessage({}, Infinite);
    return message.number != MessageQuit;
}

void DispatchMessage(const Message& message)
{
    const std::shared_ptr<Window> window = FindOwnWindow(message.window);
    if (!window)
        return;
    ++window->messagesInProcess;
    try {
        window->procedure(message);
    } catch (...) {
        --window->messagesInProcess;
        SendFinalMessage(*window);
        throw;
    }
    --window->messagesInProcess;
    SendFinalMessage(*window);
}

void SetWakeUp(std::function<void()> wakeUp)
{
    ThreadRecord& thread = ThreadRecord::GetCurrent();
    std::shared_ptr<WakeUp> next;
    if (wakeUp) {
        next = std::make_shared<WakeUp>();
        next->function = wakeUp;
    }
    Lock lock;
    const std::shared_ptr<WakeUp> previous = std::exchange(thread.wakeUp, std::move(next));
    const bool isWaiting = thread.Has(CallsAndMessages);
    lock.unlock();
    if (previous) {
        const std::lock_guard guard(previous->lock);
        previous->function = nullptr;
    }
    if (wakeUp && isWaiting)
        wakeUp();
}

void DispatchWaiting()
{
    const ThreadRecord& thread = ThreadRecord::GetCurrent();
    Lock lock;
    std::size_t count = std::max<std::size_t>(thread.messages.size(), 1);
    lock.unlock();
    Message message;
    do {
        if (!PeekMessage(message))
            return;
        DispatchMessage(message);
    } while (--count > 0);
}

}
