/*
 * Carries the calls of the frame and the user interfaces to the parts of the device. Nearly each
 * method wraps its body in UseDevice, which fetches the device, logs a failure and turns it into
 * E_FAIL, so that no exception crosses the COM boundary. Calls for layouts, values and dialogs are
 * answered at once. Transfers, parameter reads and writes, and methods are requested, and their
 * result comes later by notification or event.
 */
#include "DTM/Documents/UserInfo.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/Controls/UserDialog.h"
#include "DTMCore/CoreDevice.h"
#include "DTMCore/DTMCoreImpl.h"
#include "DTMSpecific/Controls.h"
#include "DeviceModel/Documentation/DocumentationService.h"
#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Services/ObserveService.h"
#include "DeviceModel/UIDescription/UIServiceBase.h"

#include <memory>
#include <type_traits>

// GetDevice is called inside the guarded body, so a missing device is logged and answered with
// E_FAIL like other failures.
template <class Body> HRESULT CDTMCoreImpl::UseDevice(const SourceLocation& here, const Body& body)
{
    return LogFailureOf(GetLogTag(), here, [&] { body(GetDevice()); }) ? S_OK : E_FAIL;
}

// The answer's type selects the conversion: a flag becomes VARIANT_BOOL, a text becomes a BSTR
// copy that the caller has to free. A null pointer gives E_POINTER before the body runs, so
// nothing is started whose answer could not be delivered.
template <class Answer, class Body>
HRESULT CDTMCoreImpl::UseDevice(const SourceLocation& here, Answer* answer, const Body& body)
{
    if (answer == nullptr)
        return E_POINTER;
    // Set in advance, so that a caller reads false after a failure. A BSTR is not written in that
    // case.
    if constexpr (std::is_same_v<Answer, VARIANT_BOOL>)
        *answer = VARIANT_FALSE;
    return UseDevice(here, [&](SCoreDevice& device) {
        if constexpr (std::is_same_v<Answer, VARIANT_BOOL>)
            *answer = ToVariantBool(body(device));
        else
            *answer = body(device).Copy();
    });
}

HRESULT CDTMCoreImpl::_UploadRequest(const _bstr_t& invokeId, const _bstr_t&, VARIANT_BOOL* result)
{
    return UseDevice(HERE, result, [&](SCoreDevice& device) {
        // Throws if the state forbids online parameters; the frame then gets E_FAIL and false. The
        // same holds for the download below.
        VerifyCondition(ECondition::DtmOnlineParameter);
        return device.transfers.RequestUpload(invokeId);
    });
}

HRESULT CDTMCoreImpl::_DownloadRequest(const _bstr_t& invokeId, const _bstr_t&, VARIANT_BOOL* result)
{
    return UseDevice(HERE, result, [&](SCoreDevice& device) {
        VerifyCondition(ECondition::DtmOnlineParameter);
        return device.transfers.RequestDownload(invokeId);
    });
}

HRESULT CDTMCoreImpl::_CancelAction(const _bstr_t& invokeId, VARIANT_BOOL* result)
{
    return UseDevice(HERE, result, [&](SCoreDevice& device) {
        // True says that the wish was passed on, not that a transfer with this invokeId was found.
        device.transfers.Cancel(invokeId);
        return true;
    });
}

HRESULT CDTMCoreImpl::_GetDocumentation(const _bstr_t& functionCall, BSTR* documentation)
{
    // Uses the framework's AnswerFrame in place of UseDevice, as a failure must give S_OK and an
    // empty text here.
    return AnswerFrame(HERE, ECondition::DtmDocumentation, documentation, [&](_bstr_t& answer) {
        const ComPtr<IUnknown> dtm = GetOuterObject(); // the frame may let go of it while it waits
        answer = GetDevice().documentation.Get(functionCall);
    });
}

HRESULT CDTMCoreImpl::_GetLayoutDescription(const _bstr_t& progId, std::int32_t dataSource, BSTR* layout)
{
    return UseDevice(HERE, layout, [&](SCoreDevice& device) {
        // The store number arrives signed, as the interface has it, and is cast without a check:
        // -1 would become 4294967295. The calls below do the same.
        return device.model.GetUIService()->GetLayoutDescription(
            GetUserInfo(), progId, static_cast<std::uint32_t>(dataSource));
    });
}

HRESULT CDTMCoreImpl::_GetLayoutDescriptionById(
    const _bstr_t& progId, std::int32_t dataSource, std::int32_t viewId, BSTR* layout)
{
    return UseDevice(HERE, layout, [&](SCoreDevice& device) {
        // Differs from the call above in the view id, which picks one view of the layout.
        return device.model.GetUIService()->GetLayoutDescription(
            GetUserInfo(), progId, static_cast<std::uint32_t>(dataSource), viewId);
    });
}

HRESULT CDTMCoreImpl::_GetViewDataForUser(
    const _bstr_t& progId, std::int32_t dataSource, std::int32_t viewId, BSTR* viewData)
{
    return UseDevice(HERE, viewData, [&](SCoreDevice& device) {
        return device.model.GetUIService()->GetViewData(
            GetUserInfo(), progId, static_cast<std::uint32_t>(dataSource), viewId);
    });
}

HRESULT CDTMCoreImpl::_GetViewData(std::int32_t dataSource, const _bstr_t& view, BSTR* viewData)
{
    return UseDevice(HERE, viewData, [&](SCoreDevice& device) {
        return device.model.GetUIService()->GetViewData(static_cast<std::uint32_t>(dataSource), view);
    });
}

HRESULT CDTMCoreImpl::_GetControlData(
    std::int32_t dataSource, std::int32_t parameterId, LONG* parameterType, BSTR* controlData)
{
    return UseDevice(HERE, controlData, [&](SCoreDevice& device) {
        std::int32_t type = 0;
        const _bstr_t description = device.model.GetUIService()->GetParameterDescription(
            static_cast<std::uint32_t>(dataSource), static_cast<std::uint32_t>(parameterId), type);
        // The type is optional, and it is written only after the description has been obtained
        // without failure.
        if (parameterType != nullptr)
            *parameterType = type;
        return description;
    });
}

HRESULT CDTMCoreImpl::_SetEngineeringValue(
    std::int32_t dataSource, std::int32_t parameterId, const _bstr_t& value, VARIANT* errorText)
{
    return UseDevice(HERE, [&](SCoreDevice& device) {
        // The service's answer about the value goes to errorText, while the HRESULT tells only
        // whether the call itself went through.
        _variant_t answer = device.model.GetUIService()->SetEngineeringValue(
            static_cast<std::uint32_t>(dataSource), static_cast<std::uint32_t>(parameterId), value);
        // Detach hands the content over without a copy, so the caller has to clear the VARIANT,
        // and should pass an empty one because its old content is overwritten unreleased.
        if (errorText != nullptr)
            *errorText = answer.Detach();
    });
}

HRESULT CDTMCoreImpl::_RequestParameterRead(
    std::int32_t dataSource, const _bstr_t& context, std::int32_t parameterId, VARIANT_BOOL isUrgent)
{
    return UseDevice(HERE, [&](SCoreDevice& device) {
        // Urgent means exactly VARIANT_TRUE, which is -1. A caller that passes 1 gets an ordinary
        // request.
        device.editSessions.RequestRead(
            dataSource, static_cast<std::uint32_t>(parameterId), context, isUrgent == VARIANT_TRUE);
    });
}

HRESULT CDTMCoreImpl::_RequestParameterWrite(
    std::int32_t dataSource, const _bstr_t& context, std::int32_t parameterId, VARIANT_BOOL isUrgent)
{
    return UseDevice(HERE, [&](SCoreDevice& device) {
        device.editSessions.RequestWrite(
            dataSource, static_cast<std::uint32_t>(parameterId), context, isUrgent == VARIANT_TRUE);
    });
}

HRESULT CDTMCoreImpl::_CancelParameterReads(const _bstr_t& context, VARIANT_BOOL all, VARIANT_BOOL* isDone)
{
    return UseDevice(HERE, isDone, [&](SCoreDevice& device) {
        // No context stands for all of them: with VARIANT_TRUE in all, the context passed is
        // ignored.
        device.editSessions.CancelReads(all == VARIANT_TRUE ? std::nullopt : std::optional(context));
        return true;
    });
}

HRESULT CDTMCoreImpl::_CancelParameterWrites(const _bstr_t& context, VARIANT_BOOL all, VARIANT_BOOL* isDone)
{
    return UseDevice(HERE, isDone, [&](SCoreDevice& device) {
        device.editSessions.CancelWrites(all == VARIANT_TRUE ? std::nullopt : std::optional(context));
        return true;
    });
}

HRESULT CDTMCoreImpl::_ManageEditSession(
    std::int32_t dataSource, std::int32_t requestCode, const _bstr_t& data, VARIANT_BOOL* isAccepted)
{
    return UseDevice(HERE, isAccepted, [&](SCoreDevice& device) {
        // The code is cast without a range check, so Manage has to cope with numbers outside the
        // enumeration.
        return device.editSessions.Manage(dataSource, static_cast<EEditRequest>(requestCode), data);
    });
}

HRESULT CDTMCoreImpl::_GetDataSourceOfFunction(const _bstr_t& functionCall, LONG* dataSource)
{
    if (dataSource == nullptr)
        return E_POINTER;
    // The body does not use the device, but UseDevice still demands one. For other functions
    // dataSource stays unwritten and the answer is S_OK, so the caller should preset it.
    return UseDevice(HERE, [&](SCoreDevice&) {
        const std::int32_t functionId = GetFunctionIdFromFunctionCall(functionCall);
        if (functionId == OfflineFunction)
            *dataSource = OfflineStoreId;
        else if (functionId == OnlineFunction)
            *dataSource = OnlineStoreId;
    });
}

HRESULT CDTMCoreImpl::_StartMethod(const _bstr_t& control, const _bstr_t& methodName, VARIANT_BOOL* isQueued)
{
    return UseDevice(HERE, isQueued, [&](SCoreDevice& device) {
        COperations& operations = *device.model.GetOperations();
        // The user interface waits for the end of what was taken, also when it never begins.
        const auto request = std::make_shared<SMethodRequest>(operations.RequestMethod(methodName, control));
        // Fires when the last copy is gone. If the request was removed from the queue unrun,
        // hasBegun is false and the control is told here that the method has finished.
        const auto end = MakeRequestEnd([this, request] {
            if (!request->hasBegun)
                GetUIManager().NotifyControl(request->notificationTarget, ControlUpdate::MethodFinished, {});
        });
        // Captures end merely to keep it alive as long as the request.
        const auto run = [&operations, request, end] { operations.RunRequested(*request); };
        // The kind is what _CancelMethod removes by.
        if (m_requests.Push({ .run = run, .kind = ECommand::Method, .asksUser = true }))
            return true;
        // Set before end goes out of scope on return; otherwise the control would get
        // MethodFinished in addition to the false answer.
        request->hasBegun = true; // the answer tells that it never will
        return false;
    });
}

HRESULT CDTMCoreImpl::_CancelMethod(VARIANT_BOOL* isDone)
{
    return UseDevice(HERE, isDone, [&](SCoreDevice& device) {
        // The running method is cancelled first, then the waiting ones are taken from the queue.
        // Removing them releases their ends, which notify the controls.
        device.model.GetOperations()->CancelMethod();
        m_requests.Remove(ECommand::Method);
        return true;
    });
}

HRESULT CDTMCoreImpl::_SetMethodResponse(const _bstr_t& response, VARIANT_BOOL* isDone)
{
    return UseDevice(HERE, isDone, [&](SCoreDevice& device) {
        // True says that the response was passed on.
        device.model.GetOperations()->SetMethodResponse(response);
        return true;
    });
}

HRESULT CDTMCoreImpl::_ShowMessage(std::int32_t messageType, const _bstr_t& title, const _bstr_t& message)
{
    // Goes through UseDevice for the logging, so no message can be shown before there is a device.
    return UseDevice(HERE, [&](SCoreDevice&) { CUserDialog(this).ShowDialog(messageType, title, message); });
}

HRESULT CDTMCoreImpl::_ShowDialog(std::int32_t messageType, const _bstr_t& title, const _bstr_t& message,
    std::int32_t buttons, std::int32_t defaultButton, LONG* answer)
{
    if (answer == nullptr)
        return E_POINTER;
    // The answer is written after the dialog has closed; after a failure it keeps the caller's
    // value.
    return UseDevice(HERE, [&](SCoreDevice&) {
        *answer = CUserDialog(this).ShowDialog(messageType, title, message, buttons, defaultButton);
    });
}

HRESULT CDTMCoreImpl::_GetObserveUIParams(BSTR* parameters)
{
    return UseDevice(
        HERE, parameters, [](SCoreDevice& device) { return device.model.GetObserveService()->GetObserveUIParams(); });
}

HRESULT CDTMCoreImpl::_GetDPV0Configuration(BSTR* configuration)
{
    // Asks the modules and not m_dpv0Configuration, as the stored text is brought up to date when
    // a save begins.
    return UseDevice(HERE, configuration, [](SCoreDevice& device) { return device.modules.Get(); });
}

HRESULT CDTMCoreImpl::_SetDPV0Configuration(const _bstr_t& configuration, VARIANT_BOOL* isChanged)
{
    // False can mean unchanged or failed; the HRESULT tells the two apart.
    return UseDevice(HERE, isChanged, [&](SCoreDevice& device) { return device.modules.Set(configuration); });
}

HRESULT CDTMCoreImpl::_GetModuleSelectionLayout(const _bstr_t& configuration, BSTR* layout)
{
    // Works on the configuration passed in, so a user interface can ask about a selection that has
    // not been set.
    return UseDevice(
        HERE, layout, [&](SCoreDevice& device) { return device.modules.GetSelectionLayout(configuration); });
}
