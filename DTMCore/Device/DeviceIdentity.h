#pragma once

#include "DTM/Interfaces/DtmInterfaces.h"

#include <atomic>
#include <chrono>
#include <cstdint>

class CCommandQueue;
class CDTMBase;
class CDeviceConnection;
class CProfibusDeviceModel;
class IIdentificationService;

enum class EDeviceIdentity : std::int32_t { Unknown = 0, Confirmed = 1, Refused = 2, Checking = 3 };

// Keeps the DTM from using a device that it is not made for. Checks on the device's thread; the answers may be asked
// for and forgotten on any.
class CDeviceIdentity {
public:
    // None is owned.
    CDeviceIdentity(CDTMBase& dtm, CProfibusDeviceModel& model, CDeviceConnection& connection, CCommandQueue& requests)
        : m_dtm(dtm)
        , m_model(model)
        , m_connection(connection)
        , m_requests(requests)
    {
    }

    // Asks the device and tells the online control; the user hears of a wrong or silent device, and of the right one if
    // wanted. Any but the right one is disconnected.
    bool Check(bool tellsSuccess);
    // The frame has lent a channel, and the device's thread holds it: a request may be older than the connection that
    // the frame is just opening.
    bool HasDevice() const;
    // Before the device is used: checks it unless that was done, and reads what the online data set lacks. False when
    // the device must not be used. A refusal holds for the requests that were made before it alone; later ones have the
    // device checked again, of which nobody hears unless it is the right one now.
    bool Ensure();
    // The same without the reading, for what has to be first. No earlier refusal holds for it: the connection may only
    // have been lost for a moment.
    bool EnsureDevice();
    // Between two steps of a long request: waits for a bus that has just ended or refused the connection, and then lets
    // pass what has to be first.
    void GiveWay();
    // The device is connected, or may be at once.
    bool MayConnect() const;
    // For the request under way.
    EDeviceIdentity Get() const { return IsRefusalOver() ? EDeviceIdentity::Unknown : m_identity.load(); }
    void Forget() { m_identity = EDeviceIdentity::Unknown; }
    // A refusal is forgotten by asking, so that the next user interface checks the device anew.
    bool IsCheckNeeded();
    // Another device has answered after the connection was lost. The user hears of it once, from here unless somebody
    // else reports it, and the online control when no method uses it any more.
    void OnWrongDevice(bool isReported);

private:
    bool IsRefusalOver() const;
    bool EnsureDevice(bool isCheckDue);
    bool ReadIdentification(IIdentificationService& service);
    template <class Tell> void Refuse(bool hasAnswered, bool isReported, const Tell& tellControl);
    void Close();
    void ShowMessage(std::int32_t messageType, const OLECHAR* textKey);

    CDTMBase& m_dtm;
    CProfibusDeviceModel& m_model;
    CDeviceConnection& m_connection;
    CCommandQueue& m_requests;
    std::atomic<EDeviceIdentity> m_identity = EDeviceIdentity::Unknown;
    std::chrono::steady_clock::time_point m_refusalTime; // on the device's thread, as the next two
    bool m_isChecking = false;
    bool m_hasAnswered = false; // the refused device
};
