#pragma once

#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Communication.h"
#include "Platform/Threads/Waitable.h"

#include <atomic>
#include <cstdint>
#include <memory>

class CCommunicationProvider;

// What the events thread, its sink and the provider share: the parent may hold the sink for longer than the others
// live.
struct SCommunicationEventsLink {
    Platform::Mutex turn; // owned for as long as an event takes, with all that the frame is told of it
    Platform::CriticalSection lock; // held while the provider takes an event
    CCommunicationProvider* provider = nullptr; // null: events are ignored
    std::atomic<std::uint32_t> sinkCookie = 0; // in the global interface table; 0: none
    Platform::Event isReady { Platform::EReset::Manual };
    Platform::Event isSinkReleased { Platform::EReset::Manual };
};

// Takes the parent channel's events. The parent never hears of a failure.
class CCommunicationEventsProxy final : public ComObject<IFdtCommunicationEvents, IFdtCommunicationEvents2> {
public:
    explicit CCommunicationEventsProxy(std::shared_ptr<SCommunicationEventsLink> link);
    ~CCommunicationEventsProxy() override;

    HRESULT OnAbort(BSTR communicationReference) override;
    HRESULT OnConnectResponse(BSTR invokeId, BSTR response) override;
    HRESULT OnDisconnectResponse(BSTR invokeId, BSTR response) override;
    HRESULT OnTransactionResponse(BSTR invokeId, BSTR response) override;
    HRESULT OnConnectResponse2(BSTR invokeId, BSTR versionDocument, BSTR response) override;

private:
    template <class Handler, class... Texts> HRESULT Forward(Handler handler, Texts... texts);

    const std::shared_ptr<SCommunicationEventsLink> m_link;
};

// The thread on which the events arrive, whatever the provider's users wait for meanwhile.
class CCommunicationEventsThread {
public:
    explicit CCommunicationEventsThread(CCommunicationProvider& provider);
    // Cuts the sink from the provider. The thread runs on until the parent has released the sink, at most ten seconds.
    ~CCommunicationEventsThread();
    CCommunicationEventsThread(const CCommunicationEventsThread&) = delete;
    CCommunicationEventsThread& operator=(const CCommunicationEventsThread&) = delete;

    // Once started, it stays. False when it is not ready within ten seconds.
    bool Start();
    // Until the frame has heard of every event so far, at most ten seconds. Serves calls into the calling thread.
    void WaitForEvents() const;
    // For the calling thread; null when there is none.
    ComPtr<IFdtCommunicationEvents> GetSink() const;

private:
    const std::shared_ptr<SCommunicationEventsLink> m_link;
    std::unique_ptr<Platform::Thread> m_thread;
};
