#pragma once

#include "DTM/Communication/Profibus/DPV1AccessSynchron.h"
#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"
#include "DTM/Communication/Provider/CommunicationProvider.h"

#include <cstdint>

// The way to the device while the frame lends the DTM a channel.
class CDeviceConnection {
public:
    CDeviceConnection();
    // The status object, which must give access to the frame too, is not owned.
    void Open(IDTMStatus& status) { m_provider.Initialize(&status); }
    // The thread that uses the device holds the channel meanwhile.
    void Attach(std::uint8_t busAddress);
    // Only then may that thread use the device. On this thread alone.
    bool IsAttached() const { return m_isAttached && !m_device.IsLeft(); }
    // Nobody uses the device from now on, until MoveTo. Any thread.
    void Leave() { m_device.Leave(); }
    // Ends the connection: the next one goes to the address. On the thread that uses the device.
    void MoveTo(std::uint8_t busAddress);
    // On the same thread: ends the connection and lets go of the channel.
    void Detach();
    // Disconnects, or aborts when that fails. On the thread that uses the device.
    void Close();
    // Nobody uses the device any more.
    void Terminate() { m_provider.Terminate(); }

    CProfibusPAUtilities& GetDevice() { return m_device; }

private:
    CCommunicationProvider m_provider;
    CDPV1AccessSynchron m_access;
    CProfibusPAUtilities m_device;
    bool m_isAttached = false;
};
