#pragma once

class CDTMBase;
class CDeviceType;
class CFunctionManagerImpl;
class CPersistenceManager;
class IContainerServices;
class IDTMStatus;
class IUINotification;

// What the device model gets from the DTM. Not owned; all of it outlives the device model.
class CBaseLibraryInterfaces {
public:
    virtual ~CBaseLibraryInterfaces() = default;

    CDTMBase* dtm = nullptr;
    IUINotification* uiManager = nullptr;
    CDeviceType* deviceType = nullptr;
    IContainerServices* containerServices = nullptr;
    CFunctionManagerImpl* functionManager = nullptr;
    IDTMStatus* status = nullptr;
    CPersistenceManager* persistenceManager = nullptr;
};
