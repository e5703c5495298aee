/*
 * Runs queued requests one after the other through m_requests, and decides where a new one waits.
 * Push puts a request marked isFirst at the front, behind others of its kind, an urgent one behind
 * the urgent ones, and the rest at the end. Stop drops what is not local, cancels what runs, lets
 * the local requests finish and then runs the last action.
 */
#include "DTMCore/Requests/CommandQueue.h"

#include <cstdint>
#include <utility>

constexpr std::uint32_t LongestCancel = 100; // milliseconds

void CCommandQueue::Start()
{
    if (m_isShutDown)
        return;
    m_requests.Start([this](CommandRequest& request) {
        const CommandRequest own = std::move(request); // ends here, where it may use the queue
        m_isAskingUser = own.asksUser;
        m_requestTime = own.time;
        LogFailureOf({}, HERE, own.run);
        m_isAskingUser = false;
    });
}

bool CCommandQueue::Push(CommandRequest request)
{
    if (m_isStopping && !request.isLocal)
        return false;
    if (request.isFirst)
        return m_requests.PushBehind(std::move(request), [](const CommandRequest& waiting) { return waiting.isFirst; });
    if (!request.isUrgent)
        return m_requests.PushBack(std::move(request));
    return m_requests.PushBehind(std::move(request), [](const CommandRequest& waiting) { return waiting.isUrgent; });
}

void CCommandQueue::Remove(ECommand kind, const std::optional<_bstr_t>& context)
{
    // Without a context, each waiting request of the kind goes. A running one has left the queue
    // and is not reached.
    m_requests.RemoveIf([&](const CommandRequest& request) {
        const bool isMeant = request.kind == kind && (!context || request.context == *context);
        if (isMeant && request.withdraw)
            request.withdraw();
        return isMeant;
    });
}

void CCommandQueue::Stop(const std::function<void()>& last, const std::function<void()>& cancel, bool pumpMessages)
{
    // Set before the removal, so that Push refuses new requests that are not local from here on.
    m_isStopping = true;
    m_requests.RemoveIf([](const CommandRequest& request) { return !request.isLocal; });
    Platform::Event isIdle { Platform::EReset::Manual };
    const auto isBusy = [&](std::uint32_t milliseconds) {
        Platform::Waitable* const idle = &isIdle;
        return pumpMessages ? !WaitForSingleObjectWithMessageLoop(isIdle, milliseconds)
                            : Platform::WaitAndServeCalls({ &idle, 1 }, milliseconds) == Platform::WaitTimeout;
    };
    const auto pushMark = [&] {
        // The mark goes to the end of the queue: once it sets the event, the requests before it
        // are done.
        isIdle.Reset();
        return m_requests.PushBack({ .run = [&] { isIdle.Set(); } });
    };
    if (pushMark()) {
        // A request that is just beginning cannot be cancelled yet.
        while (isBusy(0) && (cancel(), isBusy(LongestCancel))) { }
        if (last && m_requests.PushBack({ .run = last }) && pushMark())
            isBusy(Platform::Infinite);
    }
    m_requests.Stop(pumpMessages);
    m_isStopping = false;
}
