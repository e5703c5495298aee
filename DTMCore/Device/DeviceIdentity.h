#pragma once

#include "DTM/Interfaces/DtmInterfaces.h"

#include <atomic>
#include <cstdint>

class CCommandQueue;
class CDTMBase;
class CDeviceConnection;
class CDeviceModelBase;

enum class EDeviceIdentity : std::int32_t { Unknown = 0, Confirmed = 1, Refused = 2 };

// Keeps the DTM from using a device that it is not made for. Checks on the device's thread; the answers may be asked
// for and forgotten on any.
class CDeviceIdentity {
public:
    // None is owned.
    CDeviceIdentity(CDTMBase& dtm, CDeviceModelBase& model, CDeviceConnection& connection, CCommandQueue& requests)
        : m_dtm(dtm)
        , m_model(model)
        , m_connection(connection)
        , m_requests(requests)
    {
    }

    // Asks the device and tells the online control; the user hears of the wrong device, and of the right one if wanted.
    // The wrong one is disconnected.
    bool Check(bool tellsSuccess);
    // The frame has lent a channel, and the device's thread holds it: a request may be older than the connection that
    // the frame is just opening.
    bool HasDevice() const;
    // Before the device is used: checks it unless that was done, and reads what the online data set lacks. False when
    // the device must not be used.
    bool Ensure();
    EDeviceIdentity Get() const { return m_identity; }
    void Forget() { m_identity = EDeviceIdentity::Unknown; }
    // A refusal is forgotten by asking, so that the next user interface checks the device anew.
    bool IsCheckNeeded();
    // Another device has answered after the connection was lost. The user hears of it once, and the online control when
    // no method uses it any more.
    void OnWrongDevice();

private:
    template <class Tell> void Refuse(const Tell& tellControl);
    void ShowMessage(std::int32_t messageType, const OLECHAR* textKey);

    CDTMBase& m_dtm;
    CDeviceModelBase& m_model;
    CDeviceConnection& m_connection;
    CCommandQueue& m_requests;
    std::atomic<EDeviceIdentity> m_identity = EDeviceIdentity::Unknown;
};
