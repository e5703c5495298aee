#pragma once

#include "DeviceModel/Services/IdentificationService.h"
#include "Platform/Text/Bstr.h"

#include <cstdint>

class CProfibusCommunicationService;
class IParameters;

// Asks the device who it is. Three of its parameters must arrive and be what the device's description says of them; the
// values are expected to be those that the parameters have when they are set here. On the command worker's thread.
class CProfibusPAIdentificationService final : public IIdentificationService {
public:
    // None is owned.
    CProfibusPAIdentificationService(CProfibusCommunicationService& communication, const IParameters& parameters)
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

private:
    bool EnsureConnect();
    bool ReadAndCompare();
    void Read(std::uint32_t parameterId);

    CProfibusCommunicationService& m_communication;
    const IParameters& m_parameters;
    std::uint32_t m_deviceIdParameter = 0; // 0 is none, as for the others
    std::uint32_t m_manufacturerIdParameter = 0;
    std::uint32_t m_thirdParameter = 0;
    _bstr_t m_deviceId;
    std::uint16_t m_manufacturerId = 0;
};
