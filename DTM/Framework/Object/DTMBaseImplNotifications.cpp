#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Framework/Object/DTMBaseImpl.h"

namespace {

constexpr const OLECHAR* EmptyTopologyScan
    = u"<?xml version='1.0'?>\t\t\t\t\t\t\t\t<TopologyScan xmlns='x-schema:DTMTopologyScanSchema.xml' "
      u"xmlns:dtmInfo='x-schema:DTMInformationSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' >"
      u"\t\t\t\t\t\t\t\t</TopologyScan>";

BSTR ToArgument(const _bstr_t& text) { return text.GetBSTR(); }
VARIANT_BOOL ToArgument(bool value) { return ToVariantBool(value); }
std::int16_t ToArgument(std::int16_t value) { return value; }

void LogFrameFailure(CDTMBaseImpl& dtm, const SourceLocation& here, const OLECHAR* errorText, const _bstr_t& details)
{
    GetLogger().Log(LOG_LEVEL_ERROR, dtm.GetTag(), here, errorText, details);
}

// Sends one event to the frame. A frame without the interface hears nothing; a failed call is logged.
template <class Events, class... Parameters, class... Arguments>
void Send(CDTMBaseImpl& dtm, const SourceLocation& here, const OLECHAR* errorText, const ComPtr<Events>& events,
    HRESULT (Events::*event)(Parameters...), const Arguments&... arguments)
{
    if (!events)
        return;
    const HRESULT result = (events.Get()->*event)(ToArgument(arguments)...);
    if (FAILED(result))
        LogFrameFailure(dtm, here, errorText, CConversions::ToString(result));
}

template <class... Parameters, class... Arguments>
void SendEvent(CDTMBaseImpl& dtm, const SourceLocation& here, const OLECHAR* errorText,
    HRESULT (IDtmEvents::*event)(Parameters...), const Arguments&... arguments)
{
    LogFailureOf(dtm.GetTag(), here, [&] { Send(dtm, here, errorText, dtm.GetDtmEvents(), event, arguments...); });
}

void SendTransferEnd(CDTMBaseImpl& dtm, const SourceLocation& here, const OLECHAR* errorText,
    HRESULT (IDtmEvents::*event)(BSTR, VARIANT_BOOL), const _bstr_t& invokeId, bool success)
{
    // The data set and the device then hold the same.
    const auto markAsTransferred = [&] {
        dtm.SetIsModifiedInDevice(false);
        dtm.SetDataSetState(FdtDataSetAllDataLoaded);
    };
    if (!success || LogFailureOf(dtm.GetTag(), here, markAsTransferred))
        SendEvent(dtm, here, errorText, event, invokeId, success);
}

bool IsTopologyScan(const _bstr_t& document)
{
    return !CaptureFailure(HERE, [&] {
        GetXMLLoader().CheckNamespace(GetXMLLoader().LoadFromString(document, false, GetNullNamespaceManager()),
            u"x-schema:DTMTopologyScanSchema.xml");
    }).HasError();
}

void CallExplorer(CDTMBaseImpl& dtm, const SourceLocation& here, HRESULT (IFdtExplorer::*call)(BSTR, BSTR),
    const _bstr_t& first, const _bstr_t& second)
{
    LogFailureOf(dtm.GetTag(), here, [&] {
        const ComPtr<IFdtExplorer> explorer = dtm.GetFrameInterface();
        if (!explorer)
            return;
        (explorer.Get()->*call)(first.GetBSTR(), second.GetBSTR());
        dtm.GetUIManager().NotifyControl(u"TavenorUI.ExplorerView", ControlUpdate::ExplorerCalled, second);
    });
}

}

void CDTMBaseImpl::SignalParameterChanged()
{
    SendEvent(*this, HERE, u"OnParameterChanged failed!", &IDtmEvents::OnParameterChanged, GetSystemTag(), _bstr_t());
}

void CDTMBaseImpl::SignalFunctionChanged()
{
    SendEvent(*this, HERE, u"OnFunctionChanged failed!", &IDtmEvents::OnFunctionChanged, GetSystemTag());
}

void CDTMBaseImpl::SignalFunctionFinished(const _bstr_t& invokeId, bool success)
{
    SendEvent(
        *this, HERE, u"OnInvokedFunctionFinished failed!", &IDtmEvents::OnInvokedFunctionFinished, invokeId, success);
}

void CDTMBaseImpl::SingalApplicationClosed(const _bstr_t& invokeId)
{
    SendEvent(*this, HERE, u"OnApplicationClosed failed!", &IDtmEvents::OnApplicationClosed, invokeId);
}

void CDTMBaseImpl::SignalPreparedToRelease()
{
    SendEvent(*this, HERE, u"OnPreparedToRelease failed!", &IDtmEvents::OnPreparedToRelease, GetSystemTag());
}

void CDTMBaseImpl::SignalError(const _bstr_t& message)
{
    SendEvent(*this, HERE, u"OnErrorMessage failed!", &IDtmEvents::OnErrorMessage, GetSystemTag(), message);
}

void CDTMBaseImpl::SignalOnlineStateChanged(bool isOnline)
{
    SendEvent(
        *this, HERE, u"OnOnlineStateChanged failed!", &IDtmEvents::OnOnlineStateChanged, GetSystemTag(), isOnline);
}

void CDTMBaseImpl::SignalPreparedToReleaseCommunication()
{
    SendEvent(*this, HERE, u"OnPreparedToReleaseCommunication failed!", &IDtmEvents::OnPreparedToReleaseCommunication,
        GetSystemTag());
}

void CDTMBaseImpl::SignalProgress(const _bstr_t& title, std::int16_t percent, bool show)
{
    SendEvent(*this, HERE, u"OnProgress failed!", &IDtmEvents::OnProgress, GetSystemTag(), title, percent, show);
}

void CDTMBaseImpl::SignalUploadFinished(const _bstr_t& invokeId, bool success)
{
    SendTransferEnd(*this, HERE, u"OnUploadFinished failed!", &IDtmEvents::OnUploadFinished, invokeId, success);
}

void CDTMBaseImpl::SignalDownloadFinished(const _bstr_t& invokeId, bool success)
{
    SendTransferEnd(*this, HERE, u"OnDownloadFinished failed!", &IDtmEvents::OnDownloadFinished, invokeId, success);
}

void CDTMBaseImpl::SignalPrint(std::int32_t functionId, bool check)
{
    _bstr_t functionCall;
    if (LogFailureOf(
            GetTag(), HERE, [&] { functionCall = m_functionManager.MakePrintFunctionCall(functionId, check, 0, 0); }))
        SendEvent(*this, HERE, u"OnPrint failed!", &IDtmEvents::OnPrint, GetSystemTag(), functionCall);
}

void CDTMBaseImpl::SignalScanResponse(const _bstr_t& invokeId, const _bstr_t& response)
{
    constexpr const OLECHAR* Failed = u"OnScanResponse failed!";
    LogFailureOf(GetTag(), HERE, [&] {
        if (IsTopologyScan(response))
            Send(*this, HERE, Failed, GetDtmEvents(), &IDtmEvents::OnScanResponse, invokeId, response);
        else if (const ComPtr<IFdtScanEvents> scanEvents = GetScanEvents())
            Send(*this, HERE, Failed, scanEvents, &IFdtScanEvents::OnScanResponse, invokeId, response);
        else if (GetFdtVersion() == EFdtVersion::Fdt_1_2)
            Send(
                *this, HERE, Failed, GetDtmEvents(), &IDtmEvents::OnScanResponse, invokeId, _bstr_t(EmptyTopologyScan));
    });
}

bool CDTMBaseImpl::SignalSaveRequest()
{
    bool isAccepted = false;
    LogFailureOf(GetTag(), HERE, [&] {
        const ComPtr<IFdtContainer> container = GetFrameInterface();
        if (!container)
            return;
        VARIANT_BOOL answer = VARIANT_FALSE;
        const HRESULT result = container->SaveRequest(GetSystemTag().GetBSTR(), &answer);
        isAccepted = SUCCEEDED(result) && FromVariantBool(answer);
        if (FAILED(result))
            LogFrameFailure(*this, HERE, u"SaveRequest failed!", CConversions::ToString(result));
        else if (!isAccepted)
            LogFrameFailure(*this, HERE, u"SaveRequest was not accepted!", {});
    });
    return isAccepted;
}

bool CDTMBaseImpl::SignalAuditTrailTransaction(bool start)
{
    bool isAccepted = false;
    LogFailureOf(GetTag(), HERE, [&] {
        const ComPtr<IDtmAuditTrailEvents> events = GetAuditTrailEvents();
        if (!events)
            return;
        VARIANT_BOOL answer = VARIANT_FALSE;
        const _bstr_t systemTag = GetSystemTag();
        const HRESULT result = start ? events->OnStartTransaction(systemTag.GetBSTR(), &answer)
                                     : events->OnEndTransaction(systemTag.GetBSTR(), &answer);
        isAccepted = SUCCEEDED(result) && FromVariantBool(answer);
        if (!isAccepted)
            LogFrameFailure(*this, HERE, start ? u"OnStartTransaction failed!" : u"OnEndTransaction failed!",
                CConversions::ToString(result));
    });
    return isAccepted;
}

void CDTMBaseImpl::SignalAuditTrailEvent(const _bstr_t& event)
{
    LogFailureOf(GetTag(), HERE, [&] {
        GetXMLLoader().Validate(u"CDTMBaseImpl::SignalAuditTrailEvent", event, true);
        if (const ComPtr<IDtmAuditTrailEvents> events = GetAuditTrailEvents())
            events->OnAuditTrailEvent(GetSystemTag().GetBSTR(), event.GetBSTR());
    });
}

void CDTMBaseImpl::SignalExplorerCall1(const _bstr_t& first, const _bstr_t& second)
{
    CallExplorer(*this, HERE, &IFdtExplorer::ExplorerCall1, first, second);
}

void CDTMBaseImpl::SignalExplorerCall4(const _bstr_t& first, const _bstr_t& second)
{
    CallExplorer(*this, HERE, &IFdtExplorer::ExplorerCall4, first, second);
}

void CDTMBaseImpl::SignalExplorerCall3(const _bstr_t& first, const _bstr_t& second)
{
    CallExplorer(*this, HERE, &IFdtExplorer::ExplorerCall3, first, second);
}
