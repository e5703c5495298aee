#pragma once

#include "DTM/Foundation/AtScopeEnd.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Threads/WorkerQueue.h"
#include "Platform/Text/Bstr.h"

#include <atomic>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

enum class ECommand { Read, Write, Method, Transfer, Other };

// Work for the device's thread. One that is dropped is destroyed without having run: what it holds tells whoever waits.
struct CommandRequest {
    std::function<void()> run; // a failure is logged
    ECommand kind = ECommand::Other;
    _bstr_t context = {}; // of a read or write: who may take it back
    std::uint32_t parameterId = 0; // that is written
    bool isUrgent = false;
    // Before the urgent ones too, and in the middle of a long request that lets it pass: such as what stops a valve.
    bool isFirst = false;
    bool isPatient = false; // lets single reads and writes pass as well, one between two steps
    bool isLocal = false; // needs no device: is carried out even when the DTM leaves the device
    bool asksUser = false; // through a page in a user interface, which must be able to answer
    std::chrono::steady_clock::time_point time = std::chrono::steady_clock::now();
};

// Runs when the last copy goes: a dropped request that holds one ends like one that was carried out.
template <class Function> std::shared_ptr<void> MakeRequestEnd(Function function)
{
    const auto end = [function = std::move(function)] { LogFailureOf({}, HERE, function); };
    return std::make_shared<CAtScopeEnd<decltype(end)>>(end);
}

// Everything that uses the device or takes long, one request after another on one thread. Urgent requests go first, in
// their order, and those that have to be first before them. Any thread may use it.
class CCommandQueue {
public:
    // Also after a Stop, but not once the queue is shut down.
    void Start();
    // False when the queue is not running, or about to stop and the request neither local nor an abort: it is dropped.
    bool Push(CommandRequest request);
    // From a long request, between two of its steps: carries out what may pass it.
    void RunFirst();
    // The same from work that any thread may do, also for a method, which lets nothing pass.
    void RunFirstIfPossible();
    // The device's thread has called the frame, which is calling the DTM from there: nothing goes on until it returns.
    bool IsWaitingForCaller() const { return m_requests.IsWaitingForCaller(); }
    // When the request under way was made. On the device's thread.
    std::chrono::steady_clock::time_point GetRequestTime() const { return m_requestTime; }
    // The device's thread waits for the user, or may do so next.
    bool IsAskingUser() const { return m_isAskingUser; }
    std::size_t GetCount() const { return m_requests.GetCount(); }
    // Drops those of the kind that wait; of one context, or of all.
    void Remove(ECommand kind, const std::optional<_bstr_t>& context = {});
    void RemoveWrites(std::uint32_t parameterId);

    // Takes only local requests and aborts from now on, drops the others, and ends the thread after the last request:
    // nobody leaves a valve that shall stop. The request under way is cancelled by a function that is called, on this
    // thread, until it has ended. Calls into this thread are served meanwhile, its messages on demand. Local requests
    // that come too late begin a new thread.
    void Stop(const std::function<void()>& last, const std::function<void()>& cancel, bool pumpMessages);
    bool IsStopping() const { return m_isStopping; }
    // A queue that is shut down cannot be started.
    void SetShutDown(bool isShutDown) { m_isShutDown = isShutDown; }
    bool IsShutDown() const { return m_isShutDown; }

private:
    bool Enqueue(CommandRequest request);
    void EndThread(bool pumpMessages);

    std::chrono::steady_clock::time_point m_requestTime;
    bool m_isPatient = false; // the request under way; on the device's thread, too
    std::atomic<bool> m_isAskingUser = false;
    std::atomic<std::uint32_t> m_threadId = 0; // the device's
    std::atomic<bool> m_isStopping = false;
    std::atomic<bool> m_isShutDown = false;
    Platform::CriticalSection m_lock; // guards the two below
    bool m_isThreadEnding = false;
    std::vector<CommandRequest> m_late; // local ones, since then
    Threading::CWorkerQueue<CommandRequest> m_requests; // last: its thread ends first
};
