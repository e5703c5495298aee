#pragma once

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "UIFramework/Widgets/HandlingScope.h"

#include <functional>
#include <utility>

// Runs what a widget or the user has set off. A failure is logged and ends here, since nothing may be thrown through
// the toolkit.
template <class Body> void RunHandler(Body&& body)
{
    const CHandlingScope scope;
    LogFailureOf(u"A user interface failed to handle an event.", HERE, std::forward<Body>(body));
}

// What a widget tells its owner. A failure of the receiver is logged and ends here, since nothing may be thrown through
// the toolkit. The receiver must not destroy the widget; it can leave that to deleteLater.
template <class... Arguments> class CNotice {
public:
    CNotice& operator=(std::function<void(Arguments...)> receiver)
    {
        m_receiver = std::move(receiver);
        return *this;
    }

    void operator()(Arguments... arguments) const
    {
        const auto receiver = m_receiver; // it may name another one meanwhile
        if (receiver)
            RunHandler([&] { receiver(arguments...); });
    }

private:
    std::function<void(Arguments...)> m_receiver;
};
