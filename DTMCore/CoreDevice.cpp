/*
 * Builds the parts that work on one device model and ties them together. The model is built first,
 * since the other parts are given it. Its services then get callbacks that lead back to the parts:
 * a wrong device and urgent work in communication go to identity, urgent work of the audit service
 * to the request queue, written values to documentation and editSessions. Last come the GSD data
 * for the modules and the settings of the documentation and UI services.
 */
#include "DTMCore/CoreDevice.h"

#include "DTM/Documents/BrandingManager.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DTMCore/Device/CommandQueue.h"
#include "DTMCore/Device/DeviceConnection.h"
#include "DTMSpecific/Controls.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Documentation/DocumentationService.h"
#include "DeviceModel/Profibus/ProfibusPAIdentificationService.h"
#include "DeviceModel/Services/AuditService.h"
#include "DeviceModel/UIDescription/UIServiceBase.h"

// Members are built in the order of the header, not of this list; gsd is absent here, but is built
// between model and modules and so exists when items is given it. The callbacks set below capture
// this, so the object must stay at its address once built.
SCoreDevice::SCoreDevice(const SEnvironment& environment, const _bstr_t& deviceType)
    : model(environment.dtm, environment.connection.GetDevice())
    , modules(environment.dtm, model, environment.busInformation, environment.dpv0Configuration)
    , identity(environment.dtm, model, environment.connection, environment.requests)
    , editSessions(environment.dtm, model, identity, environment.requests, modules)
    , transfers(environment.dtm, model, environment.requests)
    , documentation(environment.dtm, model, identity, environment.requests)
    , items({ environment.dtm, model, environment.branding, gsd, environment.busInformation, identity, editSessions,
          transfers, documentation, deviceType, environment.cyclicReadingInterval, {} })
{
    model.InitializeModel(OfflineControl, OnlineControl);
    model.GetProfibusIdentificationService()->SetWrongDeviceHandler(
        [this](bool isReported) { identity.OnWrongDevice(isReported); });
    model.GetCommunicationService()->SetUrgentWork([this] { identity.GiveWay(); });
    // A slow frame must not keep an abort from the device.
    model.GetAuditService()->SetUrgentWork([&requests = environment.requests] { requests.RunFirstIfPossible(); });
    // Values that IsQuestion accepts leave the document standing; any other write makes
    // editSessions and documentation both act. LogWrites runs in either case, so questions reach
    // it too.
    model.GetCommunicationService()->SetWrittenHandler([this](const std::vector<SWrittenValue>& values) {
        if (!CEditSessions::IsQuestion(values))
            documentation.ForgetDocument();
        editSessions.LogWrites(values);
    });
    // Controls of other makers that follow the device.
    IVirtualMemory& online = model.GetParameters().GetVirtualMemory(OnlineStoreId);
    for (const OLECHAR* control :
        { u"Y6OnlineDiagnosisUI_PB.DiagnosisView", u"Y6OnlineObserveUI_PB.ObserveView", u"QuillmarUI.UICtrl" })
        online.AddNotificationTarget(control);

    // Without its modules the DTM can still do everything else.
    LogFailureOf(environment.dtm.GetTag(), HERE, [&] {
        // Load has to come first, as SetUp works on what it has filled in. If Load throws, SetUp
        // is skipped and the constructor goes on after the block.
        gsd.Load(environment.branding.GetGSDFilePath(deviceType));
        modules.SetUp(gsd);
    });

    // Only the offline function draws on the offline store; the other three share the online store
    // and differ in title and section.
    const struct {
        std::int32_t functionId;
        std::uint32_t dataSource;
        const OLECHAR* title;
        const OLECHAR* section;
    } documentations[] = {
        { OfflineFunction, OfflineStoreId, u"Offline UI", u"offline section" },
        { OnlineFunction, OnlineStoreId, u"Online UI", u"online section" },
        { ObserveFunction, OnlineStoreId, u"Observe UI", u"observe section" },
        { DiagnosisFunction, OnlineStoreId, u"Diagnosis UI", u"diagnosis section" },
    };
    for (const auto& [functionId, dataSource, title, section] : documentations)
        model.GetDocumentationService()->AddLayoutDocumentation(functionId, dataSource, title, section);

    constexpr std::uint32_t ValidityPeriod = 10; // seconds
    model.GetUIService()->SetBrandingManager(&environment.branding);
    model.GetUIService()->SetValidityPeriod(ValidityPeriod);
}
