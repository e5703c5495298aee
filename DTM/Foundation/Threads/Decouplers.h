#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Apartment.h"
#include "Platform/Threads/Waitable.h"

#include <atomic>
#include <cstdint>
#include <deque>
#include <memory>

// Hears of a message decoupler, on the thread that made it.
class IDecoupledMessages {
public:
    virtual ~IDecoupledMessages() = default;

    virtual void OnDecoupledMessage(const _bstr_t& text) = 0;
    // Once, when the decoupler has closed; no message follows.
    virtual void AsynchronousReleaseDTM() = 0;
};

// Lets the thread that made it do something later, when it dispatches its messages. Keeps itself alive until it is
// closed; the sink must live until then, or be detached.
class CMessageDecoupler {
public:
    static std::shared_ptr<CMessageDecoupler> Create(IDecoupledMessages& sink);

    // Use Create: without a window nothing arrives.
    explicit CMessageDecoupler(IDecoupledMessages& sink)
        : m_sink(&sink)
    {
    }

    // Both on any thread; false when it is closed already. Texts arrive in order.
    bool PostText(const _bstr_t& text);
    bool PostClose();
    // Takes back a close that has not arrived yet. On the decoupler's own thread.
    void CancelClose() { m_isClosing = false; }
    // The sink hears nothing more, not even of the close. On the decoupler's own thread.
    void Detach() { m_sink = nullptr; }

private:
    void ProcessWindowMessage(const Platform::Message& message);
    void OnFinalMessage();

    Platform::WindowId m_window = 0;
    IDecoupledMessages* m_sink;
    std::atomic<bool> m_isClosing = false;
    Platform::CriticalSection m_lock; // guards the texts
    std::deque<_bstr_t> m_texts;
};

// A piece of work for a thread of its own. It must hold, or keep alive, all that it touches: nobody waits for it.
class IDecoupledFunctionObject {
public:
    virtual ~IDecoupledFunctionObject() = default;

    virtual void Invoke() = 0;
};

class CInvokeDecoupler {
public:
    virtual ~CInvokeDecoupler() = default;

    // Runs the object on a new thread in an apartment of its own; failures are logged. False for no object, or when
    // no thread can be started: the object then stays the caller's.
    static bool Invoke(std::unique_ptr<IDecoupledFunctionObject>&& object);
};

namespace Threading {

// Starts a thread on a member function; the object must outlive it. Null when the thread cannot be started.
template <class Object> std::unique_ptr<Platform::Thread> BeginThread(Object* object, void (Object::*function)())
{
    return Platform::Thread::Start([object, function] { (object->*function)(); });
}

}
