/*
 * Passes notifications to the receiver in the order they came, at once if nothing else waits and
 * no handling scope is open, otherwise from the event loop.
 */
#include "UIFramework/Control/NotificationQueue.h"

#include "DTM/Foundation/AutoFlag.h"
#include "UIFramework/Widgets/HandlingScope.h"

#include <utility>

bool CNotificationQueue::Add(std::int32_t kind, const _bstr_t& data)
{
    m_waiting.push_back({ kind, data });
    if (m_waiting.size() == 1 && !CHandlingScope::IsOpen())
        return DeliverWaiting();
    DeliverLater();
    return true;
}

bool CNotificationQueue::DeliverWaiting()
{
    if (m_isDelivering)
        return true;
    const CAutoFlag delivering(m_isDelivering);
    bool succeeded = true;
    while (!m_waiting.empty() && !IsHeld()) {
        // Taken out before the call, so that the receiver may add another, which this loop then
        // delivers.
        const SNotification next = std::move(m_waiting.front());
        m_waiting.pop_front();
        // The receiver stands before the && so that it is called even after a failure.
        succeeded = m_receiver(next.kind, next.data) && succeeded;
    }
    return succeeded;
}

void CNotificationQueue::DeliverLater()
{
    QMetaObject::invokeMethod(
        &m_context, [this] { DeliverWaiting(); }, Qt::QueuedConnection);
}
