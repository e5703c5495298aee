/*
 * Takes a DTM through its life with a frame and turns wishes about the device into work for one
 * worker thread. Open comes first, as the device model is made on its way, in Callback_InitNew.
 * Connect starts the queue in Callback_SetCommunication, and Disconnect empties it, ends the
 * connection on the worker and stops it. The requests in between differ mainly in their place in
 * the queue: transfers go to the front, writes behind other writes, the rest to the back.
 */
#include "Frame/SampleModel/SampleDtm.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Object/DTMParameterDocumentImpl.h"
#include "DeviceModel/Commands/CommunicationOptimizer.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Services/ExportService.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"
#include "DeviceModel/Services/PersistenceService.h"
#include "DeviceModel/Services/TransferServices.h"
#include "Frame/HostedDtm.h"

constexpr const OLECHAR* DeviceType = u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
                                      u"<fdt:VersionInformation name='Y6 PA'/></fdt:DtmDeviceType>";
constexpr const OLECHAR* User = u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><User "
                                u"userLevel='planningEngineer' administrator='0'/></FDT>";

// Done here because the members and overrides of this class are still alive; in the base
// destructor they would be gone.
CSampleDtm::~CSampleDtm() { Terminate(); }

bool CSampleDtm::Open(const ComPtr<IFdtContainer>& frame, const _bstr_t& systemTag, const ComPtr<IStream>& dataSet)
{
    const auto isAccepted = [](const auto& call) { return IsAccepted(call); };
    // The steps build on each other, and the first refusal ends them. A stored data set is loaded;
    // without one the DTM starts empty and, once it knows its environment, is told its device
    // type.
    return Initialize(nullptr, nullptr) && SUCCEEDED(dataSet ? _Load(dataSet) : _InitNew())
        && isAccepted([&](VARIANT_BOOL* answer) { return _Environment(systemTag, frame, answer); })
        && (dataSet || isAccepted([&](VARIANT_BOOL* answer) { return _InitNew(DeviceType, answer); }))
        && isAccepted([&](VARIANT_BOOL* answer) { return _Config(User, answer); });
}

bool CSampleDtm::Connect(const ComPtr<IFdtCommunication>& channel)
{
    return IsAccepted([&](VARIANT_BOOL* answer) { return _SetCommunication(channel, answer); });
}

bool CSampleDtm::Disconnect()
{
    // The release is tried only after the DTM has agreed to prepare for it. By then the worker has
    // stopped.
    return IsAccepted([&](VARIANT_BOOL* answer) { return _PrepareToReleaseCommunication(answer); })
        && IsAccepted([&](VARIANT_BOOL* answer) { return _ReleaseCommunication(answer); });
}

bool CSampleDtm::Close()
{
    const bool isAccepted = IsAccepted([&](VARIANT_BOOL* answer) { return _PrepareToRelease(answer); });
    // Whatever the answer was, messages still waiting for this thread are handled before the
    // caller goes on.
    Platform::DispatchWaiting();
    return isAccepted;
}

ComPtr<IStream> CSampleDtm::Save()
{
    const ComPtr<IStream> dataSet = Platform::CreateMemoryStream();
    if (FAILED(_Save(dataSet, true)))
        return nullptr;
    // Writing has left the position at the end, where a reader would find nothing.
    dataSet->Seek(0, EStreamSeek::Set, nullptr);
    return dataSet;
}

void CSampleDtm::Callback_SetLanguage(const _bstr_t& language)
{
    GetLanguageSupport().SetLanguageFromFile(GetModuleFolder() + u"NLS\\Language.xml", language, true);
}

void CSampleDtm::Callback_InitNew(const CDeviceType&)
{
    // The bus address is registered for persistence below, so it is part of the data set like the
    // parameters.
    m_busInformation.SetBusAddress(1);
    // The model refers to m_device. It is declared after the device and therefore destroyed before
    // it.
    m_model = m_createModel(*this, m_device);
    GetPersistenceManager().RegisterPersistence(&m_busInformation);
    GetPersistenceManager().RegisterPersistence(m_model->GetPersistenceService()->GetPersistence());
}

void CSampleDtm::Callback_FillParameters(CDTMParameterDocumentImpl& document)
{
    document.SetBusInformation(m_busInformation);
    m_model->GetExportService()->ExportVariables(document);
}

bool CSampleDtm::Callback_SetCommunication()
{
    // What was known of the device may not hold for the one behind the new channel. Clearing the
    // optimizer below has the same reason: RequestRead would otherwise skip values as already
    // read.
    m_model->GetOnlineConsistencyService()->Invalidate();
    m_provider.Initialize(this);
    m_access.SetCommunicationProvider(&m_provider);
    m_device.SetDPV1Access(&m_access);
    m_device.SetBusAddress(m_busInformation.GetBusAddress());
    m_model->GetCommunicationService()->GetOptimizer()->Clear();
    // Whoever failed has told the frame.
    m_requests.Start([](SRequest& request) { LogFailureOf({}, HERE, request.work); });
    // Goes to the front because the worker must attach itself to the provider before any request
    // uses it.
    return m_requests.PushFront({ [this] { m_provider.AttachToCurrentThread(); } });
}

bool CSampleDtm::Callback_PrepareToReleaseCommunication(bool&)
{
    // Waiting requests are dropped and a running method is cancelled, as the worker gets to the
    // disconnection only after its present work.
    m_requests.RemoveIf([](const SRequest&) { return true; });
    if (m_model->GetOperations()->IsMethodRunning())
        m_model->GetOperations()->CancelMethod();
    // Queued and not called directly, since the connection belongs to the worker's thread. If the
    // device can't be left properly, the connection is aborted. The provider is ended last, after
    // the worker has detached from it.
    Request([this] {
        if (m_access.IsConnected() && CaptureFailure({}, [&] { m_access.Disconnect(); }).HasError())
            m_access.Abort();
        m_provider.DetachFromThread();
    });
    m_requests.Stop(true);
    m_provider.Terminate();
    return true;
}

bool CSampleDtm::Request(std::function<void()> work) { return m_requests.PushBack({ std::move(work) }); }

bool CSampleDtm::RequestRead(std::uint32_t parameterId)
{
    // Also true when nothing is queued because no read is needed.
    ICommunication& communication = *m_model->GetCommunicationService();
    // A read that is queued already will bring it.
    return !communication.GetOptimizer()->IsReadNeeded(parameterId) || Request([&communication, parameterId] {
        communication.HandleCommunicationRequest({ ECommunicationRequest::Read, parameterId });
    });
}

bool CSampleDtm::RequestWrite(std::uint32_t parameterId)
{
    // The write request is made now, on the caller's thread, and only sent by the worker. It is
    // shared because the queued function must be copyable.
    const std::shared_ptr<IWriteRequest> write = m_model->GetCommunicationService()->RequestWrite(parameterId);
    return m_requests.PushBehind(
        { [write] { write->Send(); }, true }, [](const SRequest& request) { return request.isWrite; });
}

bool CSampleDtm::RequestMethod(const _bstr_t& name)
{
    // The name is copied, as the method runs after this call has returned.
    return Request([this, name] { m_model->GetOperations()->RunMethodByName(name, Sample::OnlineControl); });
}

bool CSampleDtm::RequestUpload(const _bstr_t& invokeId)
{
    IUploadService& service = *m_model->GetUploadService();
    return RequestTransfer(
        service, invokeId, [&service](bool& isCanceled) { return service.PerformUploadFromDevice(isCanceled); },
        &IDTMNotification::SignalUploadFinished);
}

bool CSampleDtm::RequestDownload(const _bstr_t& invokeId)
{
    IDownloadService& service = *m_model->GetDownloadService();
    return RequestTransfer(
        service, invokeId, [&service](bool& isCanceled) { return service.PerformDownloadToDevice(isCanceled); },
        &IDTMNotification::SignalDownloadFinished);
}

bool CSampleDtm::RequestTransfer(
    ITransferService& service, const _bstr_t& invokeId, const Perform& perform, SignalFinished signalFinished)
{
    // Checked before anything is queued: on false there will be no signal that the transfer has
    // finished.
    if (!service.CheckUnappliedData())
        return false;
    service.SetInvokeId(invokeId);
    // If the data set can't be locked, nothing is transferred and the end is signalled with false.
    // A cancelled transfer gives no signal at all. The lock is released only if it was obtained.
    return m_requests.PushFront({ [this, invokeId, perform, signalFinished] {
        const bool isLocked = GetPersistenceManager().LockDataSet();
        bool isCanceled = false;
        const bool isDone = isLocked && perform(isCanceled);
        if (!isCanceled)
            (this->*signalFinished)(invokeId, isDone);
        if (isLocked)
            GetPersistenceManager().UnlockDataSet();
    } });
}

bool CSampleDtm::Finish()
{
    // Shared with the queued function: if the wait ends after 60000 ms, the worker may still set
    // the event later. Being last in the queue, it comes after what was requested before.
    const auto isDone = std::make_shared<Platform::Event>(Platform::EReset::Manual);
    return Request([isDone] { isDone->Set(); }) && WaitForSingleObjectWithMessageLoop(*isDone, 60000);
}
