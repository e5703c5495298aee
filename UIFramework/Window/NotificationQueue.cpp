/*
 * Passes notifications to one receiver in the order of their arrival, never one inside another.
 * What cannot go out at once waits for the event loop, and while something is being handled a
 * timer looks again every 50 milliseconds.
 */
#include "UIFramework/Window/NotificationQueue.h"

#include "DTM/Foundation/AutoFlag.h"

#include <chrono>
#include <utility>

CNotificationQueue::CNotificationQueue(Receiver receiver, std::function<bool()> isHandling)
    : m_receiver(std::move(receiver))
    , m_isHandling(std::move(isHandling))
{
    m_nextLook.setSingleShot(true);
    m_nextLook.setInterval(std::chrono::milliseconds(50));
    m_nextLook.callOnTimeout([this] { DeliverWaiting(); });
}

bool CNotificationQueue::Add(std::int32_t kind, const _bstr_t& data)
{
    m_waiting.push_back({ kind, data });
    // A size of 1 means that nothing older waits. Otherwise true only says that the notification
    // was queued.
    if (m_waiting.size() == 1 && !m_isHandling())
        return DeliverWaiting();
    DeliverLater();
    return true;
}

bool CNotificationQueue::DeliverWaiting()
{
    if (m_isDelivering)
        return true;
    if (m_isHandling()) {
        // A question to the user runs the event loop inside of what is being handled.
        m_nextLook.start();
        return true;
    }
    const CAutoFlag delivering(m_isDelivering);
    bool succeeded = true;
    while (!m_waiting.empty() && !IsHeld()) {
        const SNotification next = std::move(m_waiting.front());
        m_waiting.pop_front();
        // The receiver stands before &&, so an earlier failure does not keep later notifications
        // from it.
        succeeded = m_receiver(next.kind, next.data) && succeeded;
    }
    return succeeded;
}

void CNotificationQueue::DeliverLater()
{
    // With the timer as context, the call is dropped if the timer is destroyed first.
    QMetaObject::invokeMethod(
        &m_nextLook, [this] { DeliverWaiting(); }, Qt::QueuedConnection);
}
