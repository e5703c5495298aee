/*
 * Keeps a channel on its own thread, which serves calls and sends answers when they are due. Other
 * threads reach it through the interface table or through Run, which brings work to that thread.
 * The constructor returns once the channel is registered, and the destructor ends the loop and
 * waits for the thread.
 */
#include "Frame/Positioner/SimulatedPositioner.h"

#include "Platform/Com/ClassObjects.h"
#include "Platform/Com/ComError.h"

#include <thread>

CSimulatedPositioner::CSimulatedPositioner()
{
    CheckResult(CreateComponent(CLSID_StdGlobalInterfaceTable, m_interfaces));
    Platform::Event isReady(Platform::EReset::Manual);
    m_thread = Platform::Thread::Start([this, &isReady] {
        CoInitialize();
        m_apartment = Platform::GetCurrentApartment();
        m_channel = MakeObject<CPositionerChannel>();
        m_interfaces->RegisterInterfaceInGlobal(m_channel.Get(), IFdtCommunication::Iid, &m_cookie);
        isReady.Set();
        Serve();
        // Undone on the thread that made it, while COM is still initialized there.
        m_interfaces->RevokeInterfaceFromGlobal(m_cookie);
        m_channel.Reset();
        CoUninitialize();
    });
    if (!m_thread)
        throw _com_error(E_OUTOFMEMORY);
    // The thread uses the event on this stack and fills members that the other methods need.
    Platform::WaitForOne(isReady, Platform::Infinite);
}

CSimulatedPositioner::~CSimulatedPositioner()
{
    Platform::PostThreadMessage(m_thread->GetId(), Platform::MessageQuit, 0, 0);
    Platform::Waitable* const threads[] = { m_thread.get() };
    // An answer on its way to a sink in this thread would hold up the other one if calls were not
    // served here.
    Platform::WaitAndServeCalls(threads, Platform::Infinite);
}

void CSimulatedPositioner::Serve()
{
    using namespace std::chrono;
    while (true) {
        Platform::Message message;
        if (Platform::PeekMessage(message) && message.number == Platform::MessageQuit)
            return;
        const auto next = m_channel->SendDueAnswers();
        // With nothing due, only a message can bring new work, so the loop then asks again.
        if (!next) {
            Platform::WaitForAnyOrMessage({}, Platform::Infinite);
            continue;
        }
        // Waits count whole milliseconds; the rest is too short for a call to mind.
        const auto left = duration_cast<milliseconds>(*next - CPositionerChannel::Clock::now()).count();
        // With 2.6 milliseconds left it waits for 2, and the next round sleeps through the
        // remaining 0.6.
        if (left > 0)
            Platform::WaitForAnyOrMessage({}, static_cast<std::uint32_t>(left));
        else
            std::this_thread::sleep_until(*next);
    }
}

ComPtr<IFdtCommunication> CSimulatedPositioner::GetCommunication() const
{
    ComPtr<IFdtCommunication> communication;
    CheckResult(m_interfaces->GetInterfaceFromGlobal(
        m_cookie, IFdtCommunication::Iid, reinterpret_cast<void**>(communication.GetAddress())));
    return communication;
}

void CSimulatedPositioner::Run(const std::function<void(CPositionerChannel& channel)>& work) const
{
    CheckResult(Platform::CallInApartment(m_apartment, [&] {
        work(*m_channel);
        return S_OK;
    }));
}
