#pragma once

#include "DeviceModel/Services/IdentificationService.h"
#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <functional>
#include <utility>

class CProfibusCommunicationService;
class IParameters;

// Asks the device who it is. Three of its parameters must arrive and be what the device's description says of them; the
// values are expected to be those that the parameters have when they are set here. On the command worker's thread.
class CProfibusPAIdentificationService final : public IIdentificationService {
public:
    // None is owned.
    CProfibusPAIdentificationService(CProfibusCommunicationService& communication, IParameters& parameters)
        : m_communication(communication)
        , m_parameters(parameters)
    {
    }

    void SetDeviceIdParameter(std::uint32_t parameterId);
    void SetManufacturerIdParameter(std::uint32_t parameterId);
    // An enumeration; every value that it lists will do.
    void SetIdentificationParameter3(std::uint32_t parameterId) { m_thirdParameter = parameterId; }

    // Without any parameter set, every device that answers is the right one.
    bool ReadIdentificationData() override;
    // Why the latest answer of it was no: another device is there. Else none could be asked.
    bool HasOtherAnswered() const { return m_hasOtherAnswered; }

    // Before a command uses the device: asks it once for each connection, as another one may be there the next time.
    // True when the command belongs to a connection that was made, which may have ended since; false when the caller
    // may connect, as there is nothing to compare or the command begins the question. Throws when the device does not
    // answer or is another one.
    bool EnsureRightDevice();
    // Called when another device turns up there; whoever reads the identification data reports it himself.
    void SetWrongDeviceHandler(std::function<void(bool isReported)> handler) { m_onWrongDevice = std::move(handler); }

private:
    bool IsConfigured() const
    {
        return m_deviceIdParameter != 0 || m_manufacturerIdParameter != 0 || m_thirdParameter != 0;
    }
    bool IsIdentified() const;
    bool EnsureConnect();
    bool ReadAndCompare();
    bool Compare() const;
    void Read(std::uint32_t parameterId);

    CProfibusCommunicationService& m_communication;
    IParameters& m_parameters;
    std::uint32_t m_deviceIdParameter = 0; // 0 is none, as for the others
    std::uint32_t m_manufacturerIdParameter = 0;
    std::uint32_t m_thirdParameter = 0;
    _bstr_t m_deviceId;
    std::uint16_t m_manufacturerId = 0;
    std::function<void(bool isReported)> m_onWrongDevice;
    std::uint32_t m_identifiedConnection = 0; // the latest one with the right device; 0 is none
    std::uint32_t m_askedConnection = 0; // the one over which all answers to a question come
    bool m_isAsking = false;
    bool m_hasOtherAnswered = false;
};
