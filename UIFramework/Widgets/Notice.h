#pragma once

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "UIFramework/Widgets/HandlingScope.h"

#include <functional>
#include <utility>

// Runs what the widget, or the user at it, has set off. A failure is logged and ends here, since nothing may be thrown
// through the toolkit.
template <class Body> void RunHandler(const QWidget* widget, Body&& body)
{
    const CHandlingScope scope(widget);
    LogFailureOf(u"A user interface failed to handle an event.", HERE, std::forward<Body>(body));
}

// What a widget tells its owner. A failure of the receiver is logged and ends here, since nothing may be thrown through
// the toolkit. The receiver must not destroy the widget; it can leave that to deleteLater.
template <class... Arguments> class CNotice {
public:
    explicit CNotice(const QWidget* widget)
        : m_widget(widget)
    {
    }
    CNotice& operator=(std::function<void(Arguments...)> receiver)
    {
        m_receiver = std::move(receiver);
        return *this;
    }

    void operator()(Arguments... arguments) const
    {
        const auto receiver = m_receiver; // it may name another one meanwhile
        if (receiver)
            RunHandler(m_widget, [&] { receiver(arguments...); });
    }

private:
    const QWidget* const m_widget; // whose member it is
    std::function<void(Arguments...)> m_receiver;
};
