/*
 * Links provider, access and device into one way to the bus, and ends an open connection before
 * the address changes or the channel is let go.
 */
#include "DTMCore/Device/DeviceConnection.h"

#include "DTM/Foundation/Failures/FailureFrames.h"

CDeviceConnection::CDeviceConnection()
{
    m_access.SetCommunicationProvider(&m_provider);
    m_device.SetDPV1Access(&m_access);
}

void CDeviceConnection::Attach(std::uint8_t busAddress)
{
    m_device.SetBusAddress(busAddress);
    m_provider.AttachToCurrentThread();
    m_isAttached = true;
}

void CDeviceConnection::Detach()
{
    // Cleared first, so that IsAttached is already false while the connection is being closed.
    m_isAttached = false;
    Close();
    m_provider.DetachFromThread();
}

void CDeviceConnection::MoveTo(std::uint8_t busAddress)
{
    Close();
    m_device.SetBusAddress(busAddress);
}

void CDeviceConnection::Close()
{
    if (!m_access.IsConnected())
        return;
    if (CaptureFailure(HERE, [&] { m_access.Disconnect(); }).HasError())
        m_access.Abort();
}
