#pragma once

#include "DeviceModel/Common/Initializers.h"

class CProfibusPAIdentificationService;

// Names the parameters by which a device shows that it is a Y6 PA.
class CDeviceModelServicesInitializer final : public IInitializer {
public:
    // The service expects the values that the parameters have now.
    explicit CDeviceModelServicesInitializer(CProfibusPAIdentificationService& identification)
        : m_identification(identification)
    {
    }

    // A failure is logged and ends here; no device is the right one then.
    void Initialize() override;

private:
    CProfibusPAIdentificationService& m_identification;
};
