#pragma once

#include "Platform/Threads/Waitable.h"

// Lets threads call the frame one after another. The frame may come back with another such call before it has answered
// the first, on another thread: so nobody waits for long, and who waited in vain calls all the same.
class CTurn {
public:
    explicit CTurn(Platform::Mutex& mutex)
        : m_mutex(mutex)
    {
        constexpr std::uint32_t Patience = 100; // milliseconds
        Platform::Waitable* waitable = &mutex;
        m_isOwner = Platform::WaitAndServeCalls({ &waitable, 1 }, Patience) == 0;
    }
    ~CTurn()
    {
        if (m_isOwner)
            m_mutex.Release();
    }
    CTurn(const CTurn&) = delete;
    CTurn& operator=(const CTurn&) = delete;

private:
    Platform::Mutex& m_mutex;
    bool m_isOwner;
};
