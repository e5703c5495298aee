#pragma once

#include "Platform/Threads/Waitable.h"

#include <cstdint>
#include <span>

// Waits that keep dispatching the calling thread's messages, so that whoever is waited for can call into this thread.
// The functions of the caller's windows may run meanwhile. Keyboard and mouse input is dropped.

// Dispatches what is waiting now. A quit message is kept for the thread's own loop.
void PumpMessagesExceptInput();
// The lowest index of a signalled object, Platform::WaitTimeout or Platform::WaitFailed.
std::uint32_t WaitWithMessagePump(std::span<Platform::Waitable* const> objects, std::uint32_t milliseconds);
// True when the object was signalled in time.
bool WaitForSingleObjectWithMessageLoop(Platform::Waitable& object, std::uint32_t milliseconds);
