#pragma once

#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Documents/BrandingManager.h"
#include "DTM/Framework/Channel/ChannelCallback.h"
#include "DTM/Framework/DataSet/StringObject.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DTMCore/CoreSettings.h"
#include "DTMCore/Device/CommandQueue.h"
#include "DTMCore/Device/DeviceConnection.h"
#include "Platform/Threads/Waitable.h"

#include <atomic>
#include <cstdint>
#include <memory>

struct SCoreDevice;

constexpr CLSID CLSID_DTMCore = "e06f1fc6-bca9-47f3-ae54-16d7a9e53848"_guid;

// The DTM of this device: what the framework leaves open, and the interfaces that need the device. Owns the parts that
// do the work.
class CDTMCoreImpl final : public CDTMBase, public IStateObserver, public CChannelCallbackBase {
public:
    CDTMCoreImpl();
    ~CDTMCoreImpl() override;

    bool Initialize(const void* module, const ComPtr<IUnknown>& outerObject) override;

    void Callback_SetLanguage(const _bstr_t& language) override;
    bool Callback_IsDeviceTypeSupported(const CDeviceType& deviceType) override;
    void Callback_FillInformation(CDTMInformationDocument& document) override;
    _bstr_t Callback_GetDeviceIdentificationInformation(
        const CDeviceType& deviceType, const _bstr_t& protocolId) override;
    CLSID Callback_GetClassID() const override { return CLSID_DTMCore; }
    void Callback_ConfigureLogging() override { m_settings.ConfigureLogging(); }
    void Callback_InitNew(const CDeviceType& deviceType) override;
    _bstr_t Callback_GetTag() const override { return m_tag.GetValue(); }
    bool Callback_SetCommunication() override;
    bool Callback_PrepareToReleaseCommunication(bool& completesAsynchronously) override;
    bool Callback_ReleaseCommunication() override;
    bool Callback_PrepareToRelease() override;
    bool Callback_InvokeFunctionRequest(
        std::int32_t functionId, const _bstr_t& invokeId, const _bstr_t& unused, bool& isHandled) override;
    void Callback_FillParameters(CDTMParameterDocumentImpl& document) override;
    bool Callback_SetParameters(CDTMParameterDocumentImpl& document) override;
    void Callback_OnStatusChanged(std::int32_t event) override;
    void Callback_GetItem(const _bstr_t& name, _variant_t& value) override;
    bool Callback_SetItem(const _bstr_t& name, const _variant_t& value) override;

    // The frame may keep a channel longer than the device model, so the channels ask the DTM itself.
    bool Callback_SetChannelParameters(
        const _bstr_t& channelId, const _bstr_t& protocolId, const _bstr_t& document) override;

    void OnStateChanged(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText) override;

    // For the frame: DTMCoreImplServices.cpp, as are those below. They answer E_FAIL after a failure, which is logged.
    HRESULT _UploadRequest(const _bstr_t& invokeId, const _bstr_t& parameterPath, VARIANT_BOOL* result);
    HRESULT _DownloadRequest(const _bstr_t& invokeId, const _bstr_t& parameterPath, VARIANT_BOOL* result);
    HRESULT _CancelAction(const _bstr_t& invokeId, VARIANT_BOOL* result);
    HRESULT _GetDocumentation(const _bstr_t& functionCall, BSTR* documentation); // after a failure S_OK and empty

    // For the user interfaces. A data source is the number of a parameter store; 0 is the device as well.
    HRESULT _GetLayoutDescription(const _bstr_t& progId, std::int32_t dataSource, BSTR* layout);
    HRESULT _GetLayoutDescriptionById(
        const _bstr_t& progId, std::int32_t dataSource, std::int32_t viewId, BSTR* layout);
    HRESULT _GetViewDataForUser(const _bstr_t& progId, std::int32_t dataSource, std::int32_t viewId, BSTR* viewData);
    HRESULT _GetViewData(std::int32_t dataSource, const _bstr_t& view, BSTR* viewData);
    HRESULT _GetControlData(std::int32_t dataSource, std::int32_t parameterId, LONG* parameterType, BSTR* controlData);
    HRESULT _SetEngineeringValue(
        std::int32_t dataSource, std::int32_t parameterId, const _bstr_t& value, VARIANT* errorText);
    HRESULT _RequestParameterRead(
        std::int32_t dataSource, const _bstr_t& context, std::int32_t parameterId, VARIANT_BOOL isUrgent);
    HRESULT _RequestParameterWrite(
        std::int32_t dataSource, const _bstr_t& context, std::int32_t parameterId, VARIANT_BOOL isUrgent);
    HRESULT _CancelParameterReads(const _bstr_t& context, VARIANT_BOOL all, VARIANT_BOOL* isDone);
    HRESULT _CancelParameterWrites(const _bstr_t& context, VARIANT_BOOL all, VARIANT_BOOL* isDone);
    HRESULT _ManageEditSession(
        std::int32_t dataSource, std::int32_t requestCode, const _bstr_t& data, VARIANT_BOOL* isAccepted);
    HRESULT _GetDataSourceOfFunction(const _bstr_t& functionCall, LONG* dataSource);
    HRESULT _StartMethod(const _bstr_t& control, const _bstr_t& methodName, VARIANT_BOOL* isQueued);
    HRESULT _CancelMethod(VARIANT_BOOL* isDone);
    HRESULT _SetMethodResponse(const _bstr_t& response, VARIANT_BOOL* isDone);
    HRESULT _ShowMessage(std::int32_t messageType, const _bstr_t& title, const _bstr_t& message);
    HRESULT _ShowDialog(std::int32_t messageType, const _bstr_t& title, const _bstr_t& message, std::int32_t buttons,
        std::int32_t defaultButton, LONG* answer);
    HRESULT _GetObserveUIParams(BSTR* parameters);
    HRESULT _GetDPV0Configuration(BSTR* configuration);
    HRESULT _SetDPV0Configuration(const _bstr_t& configuration, VARIANT_BOOL* isChanged);
    HRESULT _GetModuleSelectionLayout(const _bstr_t& configuration, BSTR* layout);

private:
    class CDevicePersistence;

    // The frames around the bodies that work on the device's parts: what a body returns becomes the answer.
    template <class Body> HRESULT UseDevice(const SourceLocation& here, const Body& body);
    template <class Answer, class Body> HRESULT UseDevice(const SourceLocation& here, Answer* answer, const Body& body);

    SCoreDevice& GetDevice() const; // throws 528 before there is a data set
    bool IsLanguageSupported(const _bstr_t& language) const;
    void Register(); // with the framework, once
    void RegisterFunctions();
    void CompleteDeviceType(CDeviceType& deviceType) const;
    // Throws 538, and tells the user, while a method runs: it may have to stop the valve at its end.
    void VerifyMayLeaveDevice();
    // What is under way ends, and the next request goes to the device at the new address.
    void FollowBusAddress();
    // On a thread of its own: ends all use of the device, and gives the channel back. False when it cannot begin.
    bool BeginRelease();
    void ReleaseDevice();
    void CancelRunningRequest();

    CStringObject m_tag; // stored in the data set, like the two below and the device model
    CMasterSlaveBusInfo m_busInformation;
    CStringObject m_dpv0Configuration;
    SCoreSettings m_settings;
    CBrandingManager m_branding;
    CDeviceConnection m_connection;
    std::atomic<bool> m_isReleasing = false; // from the frame's wish on, until it lends the next channel
    // Both outlive this for the thread that gives the channel back.
    const std::shared_ptr<std::atomic<bool>> m_isReleaseAwaited
        = std::make_shared<std::atomic<bool>>(false); // the frame hears of its end
    const std::shared_ptr<Platform::Event> m_isReleased
        = std::make_shared<Platform::Event>(Platform::EReset::Manual, true);
    std::unique_ptr<CDevicePersistence> m_devicePersistence;
    std::unique_ptr<SCoreDevice> m_device; // from the choice of the device type on
    CCommandQueue m_requests; // last: its thread uses all of these
};
