#include "DTM/Communication/Provider/CommunicationEvents.h"

#include "DTM/Communication/Provider/CommunicationProvider.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Threads/GIT.h"
#include "DTM/Foundation/Threads/MessagePump.h"
#include "Platform/Threads/Apartment.h"

#include <utility>

namespace {

constexpr std::uint32_t LongestWait = 10000; // milliseconds

void ServeEvents(const std::shared_ptr<SCommunicationEventsLink>& link)
{
    CoInitialize();
    const bool hasSink = LogFailureOf({}, HERE, [&] {
        const ComPtr<IFdtCommunicationEvents> sink = MakeObject<CCommunicationEventsProxy>(link);
        link->sinkCookie = GetGIT().RegisterInterface(sink);
    });
    // Without a sink the DTM works on, but hears no answers.
    link->isReady.Set();
    if (hasSink) {
        Platform::Message message;
        while (Platform::GetMessage(message))
            Platform::DispatchMessage(message);
        GetGIT().RevokeInterface(link->sinkCookie.exchange(0));
        WaitForSingleObjectWithMessageLoop(link->isSinkReleased, LongestWait);
    }
    CoUninitialize();
}

}

CCommunicationEventsProxy::CCommunicationEventsProxy(std::shared_ptr<SCommunicationEventsLink> link)
    : m_link(std::move(link))
{
}

CCommunicationEventsProxy::~CCommunicationEventsProxy() { m_link->isSinkReleased.Set(); }

template <class Handler, class... Texts> HRESULT CCommunicationEventsProxy::Forward(Handler handler, Texts... texts)
{
    Platform::WaitForOne(m_link->turn, Platform::Infinite);
    {
        CStateNotification notification; // goes out when the lock is left
        const CAutoLock lock(m_link->lock);
        if (m_link->provider != nullptr)
            notification = (m_link->provider->*handler)(_bstr_t::FromBstr(texts)...);
    }
    m_link->turn.Release();
    return S_OK;
}

HRESULT CCommunicationEventsProxy::OnAbort(BSTR communicationReference)
{
    return Forward(&CCommunicationProvider::OnAbort, communicationReference);
}

HRESULT CCommunicationEventsProxy::OnConnectResponse(BSTR invokeId, BSTR response)
{
    return Forward(&CCommunicationProvider::OnConnectResponse, invokeId, response);
}

HRESULT CCommunicationEventsProxy::OnDisconnectResponse(BSTR invokeId, BSTR response)
{
    return Forward(&CCommunicationProvider::OnDisconnectResponse, invokeId, response);
}

HRESULT CCommunicationEventsProxy::OnTransactionResponse(BSTR invokeId, BSTR response)
{
    return Forward(&CCommunicationProvider::OnTransactionResponse, invokeId, response);
}

HRESULT CCommunicationEventsProxy::OnConnectResponse2(BSTR invokeId, BSTR versionDocument, BSTR response)
{
    return Forward(&CCommunicationProvider::OnConnectResponseWithVersion, invokeId, versionDocument, response);
}

CCommunicationEventsThread::CCommunicationEventsThread(CCommunicationProvider& provider)
    : m_link(std::make_shared<SCommunicationEventsLink>())
{
    m_link->provider = &provider;
}

CCommunicationEventsThread::~CCommunicationEventsThread()
{
    {
        const CAutoLock lock(m_link->lock);
        m_link->provider = nullptr;
    }
    if (m_thread)
        Platform::PostThreadMessage(m_thread->GetId(), Platform::MessageQuit, 0, 0);
}

bool CCommunicationEventsThread::Start()
{
    if (!m_thread) {
        m_thread = Platform::Thread::Start([link = m_link] {
            LockModule();
            ServeEvents(link);
            UnlockModule();
        });
    }
    return m_thread && Platform::WaitForOne(m_link->isReady, LongestWait) == 0;
}

void CCommunicationEventsThread::WaitForEvents() const
{
    Platform::Waitable* const turns[] = { &m_link->turn };
    if (Platform::WaitAndServeCalls(turns, LongestWait) == 0)
        m_link->turn.Release();
}

ComPtr<IFdtCommunicationEvents> CCommunicationEventsThread::GetSink() const
{
    return GetGIT().GetInterface<IFdtCommunicationEvents>(m_link->sinkCookie);
}
