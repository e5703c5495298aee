/*
 * Bundles the logger and the name lookup behind one interface, so that their users need to hold
 * only a single reference.
 */
#pragma once

#include "DeviceModel/Common/DeviceModelLogger.h"
#include "DeviceModel/Common/LookupService.h"

// What stores, factory and methods of a device model share.
class ICommonServices {
public:
    virtual ~ICommonServices() = default;

    virtual IDeviceModelLogger& GetLogger() = 0;
    virtual INameLookup& GetLookupService() = 0;
};

// Owns both services by value; the references handed out are valid only as long as this object.
class CCommonServices final : public ICommonServices {
public:
    IDeviceModelLogger& GetLogger() override { return m_logger; }
    INameLookup& GetLookupService() override { return m_lookupService; }

private:
    CDeviceModelLogger m_logger;
    CLookupService m_lookupService;
};
