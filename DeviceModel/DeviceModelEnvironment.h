#pragma once

class CDTMBase;
class CDeviceType;
class CFunctionManagerImpl;
class CPersistenceManager;
class IAuditService;
class ICommonServices;
class ICommunication;
class IContainerServices;
class IDTMNotification;
class IDTMStatus;
class IIdentificationService;
class IParameters;
class IUINotification;

// What the device model and its services get from the DTM. Nothing in these records is owned; everything outlives the
// device model.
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

// What the upload and the download of the whole data set work with.
struct CUpDownLoadEnvironment {
    ICommunication* communication = nullptr;
    IParameters* parameters = nullptr;
    ICommonServices* commonServices = nullptr;
    IDTMNotification* dtm = nullptr;
    IIdentificationService* identificationService = nullptr;
    IDTMStatus* status = nullptr;
    CPersistenceManager* persistenceManager = nullptr;
    IAuditService* auditService = nullptr;
    IContainerServices* containerServices = nullptr;
};

struct CObserveEnvironment {
    IParameters* parameters = nullptr;
    IUINotification* uiManager = nullptr;
};
