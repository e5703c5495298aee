#include "DTM/Foundation/Threads/MessagePump.h"

#include "Platform/Threads/Apartment.h"

#include <optional>

namespace {

using Platform::Message;

// Dispatches the thread's messages. A quit message stays here until the whole wait is over, and is then posted again:
// it is meant for the thread's own loop, and would end a wait at once if it went back earlier.
class Pump {
public:
    ~Pump()
    {
        if (m_quit)
            Platform::PostThreadMessage(
                Platform::GetCurrentThreadId(), Platform::MessageQuit, m_quit->first, m_quit->second);
    }

    // False when nothing was waiting.
    bool DispatchNext()
    {
        Message message;
        if (!Platform::PeekMessage(message))
            return false;
        if (message.number == Platform::MessageQuit)
            m_quit = message;
        else if (!IsInput(message))
            Platform::DispatchMessage(message);
        return true;
    }

private:
    static bool IsInput(const Message& message)
    {
        return (message.number >= Platform::MessageKeyFirst && message.number <= Platform::MessageKeyLast)
            || (message.number >= Platform::MessageMouseFirst && message.number <= Platform::MessageMouseLast);
    }

    std::optional<Message> m_quit;
};

}

void PumpMessagesExceptInput()
{
    Pump pump;
    while (pump.DispatchNext()) { }
}

std::uint32_t WaitWithMessagePump(std::span<Platform::Waitable* const> objects, std::uint32_t milliseconds)
{
    const std::uint32_t start = Platform::GetTickCount();
    std::uint32_t remaining = milliseconds;
    Pump pump;
    for (;;) {
        const std::uint32_t result = Platform::WaitForAnyOrMessage(objects, remaining);
        if (result != objects.size())
            return result;
        pump.DispatchNext(); // one at a time, so that messages without end cannot outlast the time
        if (milliseconds == Platform::Infinite)
            continue;
        const std::uint32_t elapsed = Platform::GetTickCount() - start;
        if (elapsed >= milliseconds)
            return Platform::WaitTimeout;
        remaining = milliseconds - elapsed;
    }
}

bool WaitForSingleObjectWithMessageLoop(Platform::Waitable& object, std::uint32_t milliseconds)
{
    Platform::Waitable* const objects[] = { &object };
    return WaitWithMessagePump(objects, milliseconds) == 0;
}
