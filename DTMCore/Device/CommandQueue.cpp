/*
 * Runs requests one after another on the worker thread of m_requests: Push puts them in order
 * through Enqueue, and the function given to Start carries out each one. During a long request,
 * RunFirst takes what may overtake it out of the queue and runs it in place, on the same thread.
 * Stop drops what needs the device, cancels until the queue has drained, and ends the thread
 * through EndThread. Local requests that arrive while the thread ends wait in m_late for the next
 * thread.
 */
#include "DTMCore/Device/CommandQueue.h"

#include "DTM/Foundation/Threads/AutoLock.h"

#include <cstdint>
#include <utility>
#include <vector>

constexpr std::uint32_t LongestCancel = 100; // milliseconds

static bool IsAbort(const CommandRequest& request) { return request.isFirst && request.kind == ECommand::Write; }

void CCommandQueue::Start()
{
    if (m_isShutDown)
        return;
    m_requests.Start([this](CommandRequest& request) {
        const CommandRequest own = std::move(request); // ends here, where it may use the queue
        m_threadId = Platform::GetCurrentThreadId();
        m_isAskingUser = own.asksUser;
        m_isPatient = own.isPatient;
        m_requestTime = own.time;
        LogFailureOf({}, HERE, own.run);
        m_isAskingUser = false;
    });
}

bool CCommandQueue::Push(CommandRequest request)
{
    if (!request.isLocal)
        return (!m_isStopping || IsAbort(request)) && Enqueue(std::move(request));
    // Choice and push are one step against EndThread: a local request enters the queue before the
    // flag is set, or waits in m_late.
    const CAutoLock lock(m_lock);
    if (!m_isThreadEnding || m_isShutDown)
        return Enqueue(std::move(request));
    m_late.push_back(std::move(request));
    return true;
}

bool CCommandQueue::Enqueue(CommandRequest request)
{
    const bool isFirst = request.isFirst;
    // With first F1, urgent U1 and plain P1 waiting, a new first request makes it F1 F2 U1 P1, a
    // new urgent one F1 U1 U2 P1.
    if (!request.isUrgent && !isFirst)
        return m_requests.PushBack(std::move(request));
    return m_requests.PushBehind(std::move(request),
        [isFirst](const CommandRequest& waiting) { return waiting.isFirst || (!isFirst && waiting.isUrgent); });
}

void CCommandQueue::RunFirst()
{
    std::vector<CommandRequest> first;
    const bool isPatient = std::exchange(m_isPatient, false); // what passes comes here, too
    bool mayPass = isPatient;
    m_requests.RemoveIf([&](const CommandRequest& request) {
        if (request.kind == ECommand::Transfer)
            mayPass = false; // a download would undo a newer write that has gone before it
        const bool isSingle = request.kind == ECommand::Read || request.kind == ECommand::Write;
        // One single read or write passes in each call: of F, R1 and R2, a patient request lets F
        // and R1 pass. F does not use up that place, because the exchange is not reached for it.
        const bool passes = request.isFirst || (isSingle && std::exchange(mayPass, false));
        // The copy keeps alive what the request holds, so an end from MakeRequestEnd does not run
        // before the request has.
        if (passes)
            first.push_back(request);
        return passes;
    });
    const auto requestTime = m_requestTime;
    for (const CommandRequest& request : first) {
        m_requestTime = request.time;
        LogFailureOf({}, HERE, request.run);
    }
    m_requestTime = requestTime;
    m_isPatient = isPatient;
}

void CCommandQueue::RunFirstIfPossible()
{
    // RunFirst changes members that belong to the device's thread without a lock, so other threads
    // do nothing here.
    if (m_threadId == Platform::GetCurrentThreadId() && !m_isAskingUser)
        RunFirst();
}

void CCommandQueue::Remove(ECommand kind, const std::optional<_bstr_t>& context)
{
    m_requests.RemoveIf([&](const CommandRequest& request) {
        return request.kind == kind && (!context || request.context == *context);
    });
}

void CCommandQueue::RemoveWrites(std::uint32_t parameterId)
{
    m_requests.RemoveIf([&](const CommandRequest& request) {
        return request.kind == ECommand::Write && request.parameterId == parameterId;
    });
}

void CCommandQueue::Stop(const std::function<void()>& last, const std::function<void()>& cancel, bool pumpMessages)
{
    // Set before the sweep: the other way round, requests pushed in between would be neither
    // refused nor dropped.
    m_isStopping = true;
    m_requests.RemoveIf([](const CommandRequest& request) { return !request.isLocal && !IsAbort(request); });
    Platform::Event isIdle { Platform::EReset::Manual };
    const auto isBusy = [&](std::uint32_t milliseconds) {
        Platform::Waitable* const idle = &isIdle;
        return pumpMessages ? !WaitForSingleObjectWithMessageLoop(isIdle, milliseconds)
                            : Platform::WaitAndServeCalls({ &idle, 1 }, milliseconds) == Platform::WaitTimeout;
    };
    const auto pushMark = [&] {
        isIdle.Reset();
        return m_requests.PushBack({ .run = [&] { isIdle.Set(); } });
    };
    // The loop repeats the cancel about every 100 ms: a request that needs 250 ms to end is
    // cancelled at 0, 100 and 200.
    if (pushMark()) {
        // A request that is just beginning cannot be cancelled yet.
        while (isBusy(0) && (cancel(), isBusy(LongestCancel))) { }
        // The second mark resets the event, so the wait covers the last function, which is not
        // cancelled.
        if (last && m_requests.PushBack({ .run = last }) && pushMark())
            isBusy(Platform::Infinite);
    }
    EndThread(pumpMessages);
    m_isStopping = false;
}

void CCommandQueue::EndThread(bool pumpMessages)
{
    {
        const CAutoLock lock(m_lock);
        m_isThreadEnding = true;
    }
    // Not under the lock: a request still running may push a local one, and Push would wait for
    // the lock while this waits for the thread.
    m_requests.Stop(pumpMessages);
    const CAutoLock lock(m_lock);
    m_isThreadEnding = false;
    if (m_late.empty())
        return;
    LogFailureOf({}, HERE, [&] { Start(); });
    for (CommandRequest& request : std::exchange(m_late, {}))
        Enqueue(std::move(request));
}
