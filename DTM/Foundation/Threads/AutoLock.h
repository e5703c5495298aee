#pragma once

#include "Platform/Threads/Waitable.h"

// Holds a critical section until the end of the scope, or until Unlock.
class CAutoLock {
public:
    explicit CAutoLock(Platform::CriticalSection& section)
        : m_lock(section)
    {
    }
    void Unlock()
    {
        if (m_lock.owns_lock())
            m_lock.unlock();
    }

private:
    std::unique_lock<Platform::CriticalSection> m_lock;
};
