#pragma once

#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Communication/Profibus/DPV1AccessSynchron.h"
#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"
#include "DTM/Communication/Provider/CommunicationProvider.h"
#include "DTM/Foundation/Threads/WorkerQueue.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "Frame/SampleModel/SampleDeviceModel.h"

#include <functional>
#include <memory>

class ITransferService;

// A DTM with the sample device model. What its controls and the frame want of the device is queued and done by one
// worker thread, one after another. Everything here on the frame's thread.
class CSampleDtm final : public CDTMBase {
public:
    using CreateModel = std::function<std::unique_ptr<CDeviceModelBase>(CDTMBase& dtm, CProfibusPAUtilities& device)>;

    // Another device model than the sample can take its place.
    explicit CSampleDtm(
        CreateModel createModel = std::make_unique<CSampleDeviceModel, CDTMBase&, CProfibusPAUtilities&>)
        : m_createModel(std::move(createModel))
    {
    }
    ~CSampleDtm() override;

    // The steps of its life, as a frame takes them. Each tells whether the DTM has accepted it.
    bool Open(const ComPtr<IFdtContainer>& frame, const _bstr_t& systemTag, const ComPtr<IStream>& dataSet = nullptr);
    bool Connect(const ComPtr<IFdtCommunication>& channel);
    // Returns when the connection has ended.
    bool Disconnect();
    bool Close();
    // Null when it cannot be saved.
    ComPtr<IStream> Save();

    // From Open on.
    CDeviceModelBase& GetModel() const { return *m_model; }
    CDPV1AccessSynchron& GetAccess() { return m_access; }
    CProfibusPAUtilities& GetDevice() { return m_device; }

    // All false without a connection to the frame's channel. What becomes of a request, frame and controls are told.
    bool RequestRead(std::uint32_t parameterId);
    bool RequestWrite(std::uint32_t parameterId);
    bool RequestUpload(const _bstr_t& invokeId);
    bool RequestDownload(const _bstr_t& invokeId);
    bool RequestMethod(const _bstr_t& name);
    bool Request(std::function<void()> work);
    // Returns when all requests are done. Serves the worker meanwhile; false when it takes longer than a minute.
    bool Finish();

private:
    struct SRequest {
        std::function<void()> work;
        bool isWrite = false;
    };
    using Perform = std::function<bool(bool& isCanceled)>;
    using SignalFinished = void (IDTMNotification::*)(const _bstr_t& invokeId, bool success);

    void Callback_SetLanguage(const _bstr_t& language) override;
    bool Callback_IsDeviceTypeSupported(const CDeviceType&) override { return true; }
    void Callback_InitNew(const CDeviceType& deviceType) override;
    bool Callback_SetCommunication() override;
    bool Callback_PrepareToReleaseCommunication(bool& completesAsynchronously) override;
    void Callback_FillParameters(CDTMParameterDocumentImpl& document) override;

    bool RequestTransfer(
        ITransferService& service, const _bstr_t& invokeId, const Perform& perform, SignalFinished signalFinished);

    CCommunicationProvider m_provider;
    CDPV1AccessSynchron m_access;
    CProfibusPAUtilities m_device;
    CMasterSlaveBusInfo m_busInformation;
    const CreateModel m_createModel;
    std::unique_ptr<CDeviceModelBase> m_model;
    Threading::CWorkerQueue<SRequest> m_requests;
};
