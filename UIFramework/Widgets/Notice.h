#pragma once

#include "DTM/Foundation/Failures/FailureFrames.h"

#include <functional>
#include <utility>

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
            LogFailureOf(u"A user interface failed to handle an event.", HERE, [&] { receiver(arguments...); });
    }

private:
    std::function<void(Arguments...)> m_receiver;
};
