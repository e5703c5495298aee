#include "DeviceModel/DeviceModelBase.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DeviceModel/Commands/CommunicationOptimizer.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Documentation/DocumentationService.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Services/AuditService.h"
#include "DeviceModel/Services/ExportService.h"
#include "DeviceModel/Services/IdentificationService.h"
#include "DeviceModel/Services/ObserveService.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"
#include "DeviceModel/Services/PersistenceService.h"
#include "DeviceModel/Services/TransferServices.h"
#include "DeviceModel/UIDescription/MenuBuilder.h"
#include "DeviceModel/UIDescription/UIService.h"

CDeviceModelBase::CDeviceModelBase(CDTMBase& dtm)
    : m_dtm(dtm)
    , m_commonServices(std::make_unique<CCommonServices>())
{
}

CDeviceModelBase::~CDeviceModelBase() { LogInfo(u"Shutting down Device Model ..."); }

void CDeviceModelBase::LogInfo(const _bstr_t& text) { m_commonServices->GetLogger().LogInfo(text, {}); }

template <class Step>
void CDeviceModelBase::ReportFailureOf(
    const SourceLocation& here, const OLECHAR* logText, const OLECHAR* messageKey, const Step& step)
{
    const CBaseException failure = CaptureFailure(here, step);
    if (!failure.HasError())
        return;
    m_commonServices->GetLogger().Log(EDeviceModelLogLevel::Error, logText, failure.GetErrorText());
    m_dtm.SignalError(GetLanguageText(messageKey));
    throw failure;
}

void CDeviceModelBase::Initialize(EUIServiceKind uiKind, const _bstr_t& offlineProgId, const _bstr_t& onlineProgId)
{
    LogInfo(u"Initializing Device Model!");
    ReportFailureOf(HERE, u"Could not create Device Model", u"ERROR_CREATING_DEVICE_MODEL", [&] {
        CreateStores(offlineProgId, onlineProgId);
        Callback_CreateCommunicationLayer();
        Callback_CreateIdentificationService();
        CreateFDTServices();
        ReportFailureOf(
            HERE, u"Could not create operations", u"ERROR_CREATING_OPERATIONS", [&] { Callback_CreateMethodLayer(); });
        if (m_methodEnvironment != nullptr)
            m_methodEnvironment->operations = m_operations.get();
        ReportFailureOf(HERE, u"Could not create Export Service", u"ERROR_CREATING_EXPORT_SERVICE",
            [&] { Callback_CreateExportService(); });
        CreateUIService(uiKind);
        Callback_RunInitializers();
        m_commonServices->GetLookupService().ShareNames();
        auto* menuBuilder = dynamic_cast<IMenuBuilder*>(m_uiService.get());
        m_offlineStore->RunUpdatersWith(menuBuilder);
        m_onlineStore->RunUpdatersWith(menuBuilder);
        // From here on the offline data set is edited in a working copy.
        m_offlineStore->BeginEdit();
        m_onlineConsistencyService = std::make_unique<COnlineConsistencyService>(
            *m_communication, *m_onlineStore, m_dtm, m_dtm.GetUIManager());
        LogInfo(u"Device Model is up and running!");
    });
}

void CDeviceModelBase::CreateStores(const _bstr_t& offlineProgId, const _bstr_t& onlineProgId)
{
    const auto create = [&](CBinaryBuffer& memory, const OLECHAR* name, std::uint32_t storeId, const _bstr_t& progId) {
        auto store = std::make_unique<CVirtualMemory>(&memory, *m_commonServices, name, storeId == OnlineStoreId);
        store->SetNotificationSink(&m_dtm.GetUIManager());
        store->AddNotificationTarget(progId);
        m_parameters.AddVirtualMemory(*store, storeId);
        return store;
    };
    m_onlineStore = create(m_onlineMemory, u"OnlineParameters", OnlineStoreId, onlineProgId);
    LogInfo(u"Diagnosis Parameters are up and running!");
    m_offlineStore = create(m_offlineMemory, u"OfflineParameters", OfflineStoreId, offlineProgId);
    LogInfo(u"Configuration Parameters are up and running!");
    m_parameters.SelectVirtualMemory(OnlineStoreId);
}

void CDeviceModelBase::CreateFDTServices()
{
    m_auditService = std::make_unique<CAuditService>(*m_commonServices, m_dtm);
    m_auditService->Start();
    Callback_CreateUpDownLoadServices({ m_communication.get(), &m_parameters, m_commonServices.get(), &m_dtm,
        m_identificationService.get(), &m_dtm, &m_dtm.GetPersistenceManager(), m_auditService.get(), &m_dtm });
    Callback_CreateObserveService({ &m_parameters, &m_dtm.GetUIManager() });
    m_documentationService
        = std::make_unique<CDocumentationService>(m_dtm, *m_commonServices, m_parameters, *m_communication);
    m_persistenceService = std::make_unique<CPersistenceService>(*m_commonServices, m_parameters, m_dtm);
    LogInfo(u"FDT Services are up and running!");
}

void CDeviceModelBase::Callback_CreateUpDownLoadServices(const CUpDownLoadEnvironment& environment)
{
    m_uploadService = std::make_unique<CUploadService>(environment);
    m_downloadService = std::make_unique<CDownloadService>(environment);
}

void CDeviceModelBase::Callback_CreateObserveService(const CObserveEnvironment& environment)
{
    m_observeService = std::make_unique<CObserveService>(environment);
}

void CDeviceModelBase::CreateUIService(EUIServiceKind uiKind)
{
    const CUIServiceEnvironment environment { m_parameters, *m_commonServices, m_dtm, *m_auditService,
        m_operations.get() };
    if (uiKind == EUIServiceKind::LayoutFile)
        m_uiService = std::make_unique<CUIService>(environment, GetModuleFolder() + m_layoutFileName);
    else if (uiKind == EUIServiceKind::Menus)
        m_uiService = std::make_unique<CMenuBuilder>(environment);
    Callback_UIServiceCreated();
    LogInfo(u"UI Service is up and running!");
    m_documentationService->SetUIService(m_uiService.get());
    if (m_methodEnvironment != nullptr)
        m_methodEnvironment->uiService = m_uiService.get();
}
