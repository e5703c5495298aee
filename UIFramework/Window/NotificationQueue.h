#pragma once

#include "Platform/Text/Bstr.h"

#include <QTimer>

#include <cstdint>
#include <deque>
#include <functional>

// The DTM's notifications on their way into one user interface. They are delivered in their order, one after the other,
// and wait while that one handles an event. On the window thread.
class CNotificationQueue {
public:
    // The receiver answers false for a failure.
    using Receiver = std::function<bool(std::int32_t kind, const _bstr_t& data)>;
    CNotificationQueue(Receiver receiver, std::function<bool()> isHandling);

    // Delivers at once when nothing stands against it, and then answers false when the receiver failed.
    bool Add(std::int32_t kind, const _bstr_t& data);

    // While it lives nothing is delivered; afterwards the event loop delivers what has come.
    class CHold {
    public:
        explicit CHold(CNotificationQueue& queue)
            : m_queue(queue)
        {
            ++m_queue.m_holds;
        }
        ~CHold()
        {
            if (--m_queue.m_holds == 0 && !m_queue.m_waiting.empty())
                m_queue.DeliverLater();
        }
        CHold(const CHold&) = delete;
        CHold& operator=(const CHold&) = delete;

    private:
        CNotificationQueue& m_queue;
    };
    bool IsHeld() const { return m_holds != 0; }
    bool HasWaiting() const { return !m_waiting.empty(); }
    bool IsDelivering() const { return m_isDelivering; }

private:
    struct SNotification {
        std::int32_t kind = 0;
        _bstr_t data;
    };

    bool DeliverWaiting();
    void DeliverLater();

    Receiver m_receiver;
    std::function<bool()> m_isHandling;
    std::deque<SNotification> m_waiting;
    int m_holds = 0;
    bool m_isDelivering = false;
    QTimer m_nextLook; // what is left to the event loop ends with it
};
