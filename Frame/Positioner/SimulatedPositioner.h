#pragma once

#include "Frame/Positioner/PositionerChannel.h"
#include "Platform/Threads/Apartment.h"
#include "Platform/Threads/InterfaceTable.h"
#include "Platform/Threads/Waitable.h"

#include <functional>
#include <memory>

// A positioner on its bus, on a thread of its own.
class CSimulatedPositioner {
public:
    CSimulatedPositioner();
    // Takes the channel from whoever still has it. Serves calls into this thread meanwhile.
    ~CSimulatedPositioner();
    CSimulatedPositioner(const CSimulatedPositioner&) = delete;
    CSimulatedPositioner& operator=(const CSimulatedPositioner&) = delete;

    // What a DTM is given, for the calling thread.
    ComPtr<IFdtCommunication> GetCommunication() const;
    // On the positioner's thread, and waits for it.
    void Run(const std::function<void(CPositionerChannel& channel)>& work) const;

private:
    void Serve();

    ComPtr<CPositionerChannel> m_channel;
    std::shared_ptr<Platform::Apartment> m_apartment;
    ComPtr<IGlobalInterfaceTable> m_interfaces;
    DWORD m_cookie = 0;
    std::unique_ptr<Platform::Thread> m_thread;
};
