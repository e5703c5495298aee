#pragma once

#include "Platform/Text/Types.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <span>

namespace Platform {

constexpr std::uint32_t Infinite = 0xFFFFFFFF;

// What a wait answers: the lowest index of a signalled object, or one of these.
constexpr std::uint32_t WaitTimeout = 258;
constexpr std::uint32_t WaitFailed = 0xFFFFFFFF;

// Re-entrant; a thread that waits for it serves nothing meanwhile.
using CriticalSection = std::recursive_mutex;

// Something a thread can sleep on. A sleeping thread costs nothing and is woken only by what it waits for.
class Y6_EXPORT Waitable
{
public:
    virtual ~Waitable();
    Waitable(const Waitable&) = delete;
    Waitable& operator=(const Waitable&) = delete;

protected:
    Waitable() = default;

    friend struct WaitEngine;
    // Both run under the engine's lock.
    virtual bool IsSignalled() const = 0;
    // Takes the signal for the calling thread: resets an automatic event, owns a mutex.
    virtual void Consume() { }
};

enum class EReset
{
    Manual,
    Automatic // the first waiter takes the signal; without a waiter it is kept for the next one
};

class Y6_EXPORT Event final : public Waitable
{
public:
    explicit Event(EReset reset, bool isSignalled = false);
    ~Event() override;
    void Set();
    void Reset();

private:
    bool IsSignalled() const override;
    void Consume() override;

    const EReset m_reset;
    bool m_isSignalled;
};

// Knows its owner, who may take it again; one whose owner has ended counts as obtained by the next waiter.
class Y6_EXPORT Mutex final : public Waitable
{
public:
    Mutex();
    ~Mutex() override;
    // False when the calling thread does not own it.
    bool Release();

private:
    struct State;
    bool IsSignalled() const override;
    void Consume() override;

    std::unique_ptr<State> m_state;
};

// A started thread; signalled once it has ended. Destroying the holder lets the thread run on.
class Y6_EXPORT Thread final : public Waitable
{
public:
    // Null when the system cannot start a thread.
    static std::unique_ptr<Thread> Start(std::function<std::uint32_t()> function);
    ~Thread() override;
    std::uint32_t GetId() const;
    // Meaningful once the thread has ended.
    std::uint32_t GetExitCode() const;

private:
    struct State;
    explicit Thread(std::shared_ptr<State> state);
    bool IsSignalled() const override;

    std::shared_ptr<State> m_state;
};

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

// Calls a function again and again on a thread of its own. Stopping waits for a call under way, except from inside it.
class Y6_EXPORT PeriodicTimer
{
public:
    PeriodicTimer(std::uint32_t milliseconds, std::function<void()> function);
    ~PeriodicTimer();
    void Stop();

private:
    struct State;
    std::shared_ptr<State> m_state;
};

}
