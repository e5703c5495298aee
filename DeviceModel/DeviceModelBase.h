#pragma once

#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/Parameters.h"
#include "DeviceModel/Parameters/VirtualMemory.h"

#include <memory>

class CDTMBase;
class CDocumentationService;
class CMethodEnvironment;
class COperations;
class IAuditService;
class ICommunication;
class IDownloadService;
class IExportService;
class IIdentificationService;
class IObserveService;
class IOnlineConsistencyService;
class IPersistenceService;
class IUIService;
class IUploadService;
class SourceLocation;
struct CObserveEnvironment;
struct CUpDownLoadEnvironment;

// Where the menus and views of the controls come from.
enum class EUIServiceKind : std::int32_t {
    LayoutFile = 0,
    Menus = 1, // the device's own initializer builds them
    None = 2
};

// The DTM's picture of the device: its parameters and every service that works on them. Owns all of it and creates it
// in a fixed order; what depends on the fieldbus and the device comes from the derived classes. Set up and destroyed
// once, while nothing else uses it.
class CDeviceModelBase {
public:
    virtual ~CDeviceModelBase();
    CDeviceModelBase(const CDeviceModelBase&) = delete;
    CDeviceModelBase& operator=(const CDeviceModelBase&) = delete;

    IParameters& GetParameters() { return m_parameters; }
    ICommonServices& GetCommonServices() { return *m_commonServices; }
    // Null until Initialize has created them.
    ICommunication* GetCommunicationService() const { return m_communication.get(); }
    IUIService* GetUIService() const { return m_uiService.get(); }
    IUploadService* GetUploadService() const { return m_uploadService.get(); }
    IObserveService* GetObserveService() const { return m_observeService.get(); }
    IDownloadService* GetDownloadService() const { return m_downloadService.get(); }
    CDocumentationService* GetDocumentationService() const { return m_documentationService.get(); }
    IAuditService* GetAuditService() const { return m_auditService.get(); }
    IIdentificationService* GetIdentificationService() const { return m_identificationService.get(); }
    IPersistenceService* GetPersistenceService() const { return m_persistenceService.get(); }
    IExportService* GetExportService() const { return m_exportService.get(); }
    COperations* GetOperations() const { return m_operations.get(); }
    IOnlineConsistencyService* GetOnlineConsistencyService() const { return m_onlineConsistencyService.get(); }

protected:
    // The DTM outlives its device model.
    explicit CDeviceModelBase(CDTMBase& dtm);

    // A failure is logged, told to the frame and thrown; what was created before it stays. The ProgIDs name the
    // controls that hear of changes in the two stores.
    void Initialize(EUIServiceKind uiKind, const _bstr_t& offlineProgId, const _bstr_t& onlineProgId);

    // Initialize calls these once, in this order. Each creates its part, or throws.
    virtual void Callback_CreateCommunicationLayer() = 0;
    virtual void Callback_CreateIdentificationService() = 0;
    virtual void Callback_CreateUpDownLoadServices(const CUpDownLoadEnvironment& environment);
    virtual void Callback_CreateObserveService(const CObserveEnvironment& environment);
    virtual void Callback_CreateMethodLayer() { } // the environment, and the operations on it
    virtual void Callback_CreateExportService() = 0;
    virtual void Callback_UIServiceCreated() { }
    // Fills the model with the device's parameters, commands, menus and lists.
    virtual void Callback_RunInitializers() { }

    CDTMBase& m_dtm;
    _bstr_t m_layoutFileName; // beside the DTM's library

    // Destroyed from the last one to the first. The common services go early: nothing may log while it is destroyed.
    CBinaryBuffer m_offlineMemory;
    CBinaryBuffer m_onlineMemory;
    CParameters m_parameters;
    std::unique_ptr<CMethodEnvironment> m_methodEnvironment;
    std::unique_ptr<COperations> m_operations;
    std::unique_ptr<ICommunication> m_communication;
    std::unique_ptr<CVirtualMemory> m_onlineStore;
    std::unique_ptr<CVirtualMemory> m_offlineStore;
    std::unique_ptr<IObserveService> m_observeService;
    std::unique_ptr<IOnlineConsistencyService> m_onlineConsistencyService;
    std::unique_ptr<IAuditService> m_auditService;
    std::unique_ptr<IExportService> m_exportService;
    std::unique_ptr<IPersistenceService> m_persistenceService;
    std::unique_ptr<CDocumentationService> m_documentationService;
    std::unique_ptr<IIdentificationService> m_identificationService;
    std::unique_ptr<CCommonServices> m_commonServices;
    std::unique_ptr<IDownloadService> m_downloadService;
    std::unique_ptr<IUploadService> m_uploadService;
    std::unique_ptr<IUIService> m_uiService;

private:
    void CreateStores(const _bstr_t& offlineProgId, const _bstr_t& onlineProgId);
    void CreateFDTServices();
    void CreateUIService(EUIServiceKind uiKind);
    void LogInfo(const _bstr_t& text);
    // Runs one step; a failure is logged, told to the frame and thrown.
    template <class Step>
    void ReportFailureOf(
        const SourceLocation& here, const OLECHAR* logText, const OLECHAR* messageKey, const Step& step);
};
