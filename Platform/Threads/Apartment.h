#pragma once

#include "Platform/Com/Unknown.h"

#include <cstdint>
#include <functional>
#include <memory>

// What needs an apartment answers this outside of one.
constexpr HRESULT CO_E_NOTINITIALIZED = static_cast<HRESULT>(0x800401F0);

// A thread that has entered an apartment owns the objects made on it: calls from other threads are queued and run when
// it takes messages or waits inside a call of its own. Calls in and out nest. S_FALSE when the thread was inside
// already.
Y6_EXPORT HRESULT CoInitialize();
// The last one of a thread ends its apartment: waiting calls fail, and whatever other threads still hold of its objects
// is released here and now. Windows and posted messages belong to the thread and stay.
Y6_EXPORT void CoUninitialize();

namespace Platform {

using WindowId = std::uint32_t; // 0: none
using MessageParameter = std::intptr_t;

constexpr std::uint32_t MessageQuit = 0x0012;
constexpr std::uint32_t MessageKeyFirst = 0x0100;
constexpr std::uint32_t MessageKeyLast = 0x0108;
constexpr std::uint32_t MessageMouseFirst = 0x0200;
constexpr std::uint32_t MessageMouseLast = 0x020D;
constexpr std::uint32_t MessageApplication = 0x8000;

struct Message {
    WindowId window = 0;
    std::uint32_t number = 0;
    MessageParameter first = 0;
    MessageParameter second = 0;
};

// A window that is never visible: an address for posted messages on the thread that made it. Its procedure runs there
// and gets every message; nothing has a default meaning. The final function runs once the window is destroyed and none
// of its messages is being processed any more. A thread that ends drops its windows without a word.
using WindowProcedure = std::function<void(const Message&)>;
Y6_EXPORT WindowId CreateHiddenWindow(WindowProcedure procedure, std::function<void()> onFinalMessage = {});
// On the window's own thread; messages still waiting for it are dropped.
Y6_EXPORT bool DestroyHiddenWindow(WindowId window);

// False when the window is gone. Messages keep their order.
Y6_EXPORT bool PostWindowMessage(
    WindowId window, std::uint32_t number, MessageParameter first, MessageParameter second);
// To the thread itself, without a window. False when it has ended.
Y6_EXPORT bool PostThreadMessage(
    std::uint32_t threadId, std::uint32_t number, MessageParameter first, MessageParameter second);

// Both also serve calls into this thread. GetMessage waits; false when it took a quit message.
Y6_EXPORT bool GetMessage(Message& message);
// Takes the next message if there is one.
Y6_EXPORT bool PeekMessage(Message& message);
// Runs the procedure of the message's window, if that still exists and belongs to this thread.
Y6_EXPORT void DispatchMessage(const Message& message);

// Runs a function on the thread of an apartment and waits for it, serving calls into the calling thread meanwhile.
// RPC_E_SERVER_DIED when that thread has left the apartment or leaves it before the function has started. The same
// thread: runs at once. What the function throws stays there and answers E_UNEXPECTED.
class Apartment;
Y6_EXPORT std::shared_ptr<Apartment> GetCurrentApartment(); // null outside of any apartment
Y6_EXPORT HRESULT CallInApartment(
    const std::shared_ptr<Apartment>& apartment, const std::function<HRESULT()>& function);

// Whether the calling thread is inside a call from the other one, which goes on only when that has ended.
class Thread;
Y6_EXPORT bool IsInCallFrom(const Thread& thread);

// A window toolkit on this thread sleeps in its own loop: the function wakes it when something is queued, and it then
// calls DispatchWaiting. The function runs on any thread and only wakes. Empty takes it back: it is not running any
// more when this returns.
Y6_EXPORT void SetWakeUp(std::function<void()> wakeUp);
// Everything that is waiting now; what comes meanwhile has its own wake-up.
Y6_EXPORT void DispatchWaiting();

}
