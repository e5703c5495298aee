#pragma once

#include "DeviceModel/Common/Initializers.h"

class IUserParameters;

// Creates the device's own parameters among those that the master sends when the bus starts.
class CProfibusUserParameterInitializer final : public IInitializer {
public:
    CProfibusUserParameterInitializer(
        IUserParameters& userParameters, ICommonServices& commonServices, IVirtualMemory& store)
        : m_userParameters(userParameters)
        , m_commonServices(commonServices)
        , m_store(store)
    {
    }

    void Initialize() override;

private:
    IUserParameters& m_userParameters;
    ICommonServices& m_commonServices;
    IVirtualMemory& m_store;
};
