/*
 * Assembles the services of a PROFIBUS device and fills them with the parameters, commands, menus
 * and identification data of the concrete device. The callbacks build on each other: communication
 * has to exist before identification, methods and export, and the initializers need all but the
 * export service. Some services refer to each other, so the later one is handed back to the
 * earlier one by a setter once it exists.
 */
#include "DeviceModel/Profibus/ProfibusDeviceModel.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DeviceModel/Common/Initializers.h"
#include "DeviceModel/Documentation/DocumentationService.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Profibus/ProfibusCommunicationService.h"
#include "DeviceModel/Profibus/ProfibusExportService.h"
#include "DeviceModel/Profibus/ProfibusPAIdentificationService.h"
#include "DeviceModel/Services/AuditService.h"
#include "DeviceModel/Services/ObserveService.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"
#include "DeviceModel/Services/PersistenceService.h"
#include "DeviceModel/Services/TransferServices.h"
#include "DeviceModel/UIDescription/MenuBuilder.h"

void CProfibusDeviceModel::InitializeModel(const _bstr_t& offlineProgId, const _bstr_t& onlineProgId)
{
    // The kind is fixed to Menus because Callback_RunInitializers later needs a UI service that is
    // also a menu builder.
    Initialize(EUIServiceKind::Menus, offlineProgId, onlineProgId);
}

// The cast is unchecked and relies on Callback_CreateCommunicationLayer having put this very type
// there. It must not be called earlier, as the pointer is dereferenced.
CProfibusCommunicationService& CProfibusDeviceModel::GetProfibusCommunication() const
{
    return static_cast<CProfibusCommunicationService&>(*m_communication);
}

// Null until Callback_CreateExportService has run.
CProfibusExportService* CProfibusDeviceModel::GetProfibusExportService() const
{
    return static_cast<CProfibusExportService*>(m_exportService.get());
}

CProfibusPAIdentificationService* CProfibusDeviceModel::GetProfibusIdentificationService() const
{
    return static_cast<CProfibusPAIdentificationService*>(m_identificationService.get());
}

void CProfibusDeviceModel::Callback_CreateCommunicationLayer()
{
    // The DTM object is passed twice, once to receive notifications and once as the status that a
    // write marks as modified.
    m_communication = std::make_unique<CProfibusCommunicationService>(
        m_parameters, *m_commonServices, m_dtm, m_dtm, &m_dtm.GetUIManager());
    m_communication->AddDeviceCommunication(&m_device);
    m_commonServices->GetLogger().LogInfo(u"Communication is up and running!", {});
}

void CProfibusDeviceModel::Callback_CreateIdentificationService()
{
    m_identificationService
        = std::make_unique<CProfibusPAIdentificationService>(GetProfibusCommunication(), m_parameters);
    // The service needs the communication in its constructor, so the way back can only be set
    // afterwards. Without it, commands would run without the check for the right device.
    GetProfibusCommunication().SetIdentification(GetProfibusIdentificationService());
    m_commonServices->GetLogger().LogInfo(u"Identification Service is up and running!", {});
}

void CProfibusDeviceModel::Callback_CreateMethodLayer()
{
    m_methodEnvironment = std::make_unique<CMethodEnvironment>(
        m_dtm.GetUIManager(), m_parameters, m_communication.get(), *m_commonServices, m_identificationService.get());
    m_methodEnvironment->frame = &m_dtm;
    // The lambda keeps a pointer to this model, which owns the environment and so has to outlive
    // every use of it.
    m_methodEnvironment->createParameterInitializer
        = [this](IVirtualMemory& store, ICommonServices* commonServices, IOperations* operations) {
              return CreateParameterInitializer(store, commonServices, operations);
          };
    m_operations = std::make_unique<COperations>(*m_methodEnvironment);
    AddMethods(*m_methodEnvironment);
    // Lets the communication run the actions before and after a command. The environment already
    // points to the communication, so this link too has to be made last.
    m_communication->SetActionExecutor(m_operations.get());
    m_commonServices->GetLogger().LogInfo(u"Method Layer is up and ready!", {});
}

void CProfibusDeviceModel::Callback_CreateExportService()
{
    // Takes the module tables from the concrete device, which the export service needs to complete
    // the GSD data.
    m_exportService = std::make_unique<CProfibusExportService>(
        *m_commonServices, m_parameters, m_auditService.get(), m_dtm, GetProfibusCommunication(), GetModuleTables());
}

void CProfibusDeviceModel::Callback_RunInitializers()
{
    RethrowFrom(HERE, [&] {
        CParameterInitializerCustom(
            CreateParameterInitializer(*m_onlineStore, m_commonServices.get(), m_operations.get()))
            .Initialize();
        // The offline store gets null for the common services, unlike the online store, while both
        // share the same operations.
        CParameterInitializerCustom(CreateParameterInitializer(*m_offlineStore, nullptr, m_operations.get()))
            .Initialize();
        CProfibusCommunicationService& communication = GetProfibusCommunication();
        // Has its own failure frame, so that menus and identification are still set up when adding
        // the commands fails. The other steps pass their failures on to the caller.
        LogFailureOf({}, HERE, [&] {
            AddCommands(
                communication.GetCommandAssembler(), communication.GetCommandSelector(), communication.GetBlockStore());
        });
        // The cast to a reference throws std::bad_cast when the UI service is no menu builder.
        AddMenus(dynamic_cast<IMenuBuilder&>(*m_uiService));
        SetUpIdentification(*GetProfibusIdentificationService());
    });
}
