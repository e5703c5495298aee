#pragma once

#include "DeviceModel/Services/DeviceModelLogger.h"
#include "DeviceModel/Services/LookupService.h"

#include <memory>

// What stores, factory and methods of a device model share.
class ICommonServices {
public:
    virtual ~ICommonServices() = default;

    virtual IDeviceModelLogger& GetLogger() = 0;
    virtual INameLookup& GetLookupService() = 0;
};

class CCommonServices final : public ICommonServices {
public:
    CCommonServices();
    ~CCommonServices() override;

    IDeviceModelLogger& GetLogger() override { return *m_logger; }
    INameLookup& GetLookupService() override { return *m_lookupService; }

private:
    std::unique_ptr<IDeviceModelLogger> m_logger;
    std::unique_ptr<INameLookup> m_lookupService;
};
