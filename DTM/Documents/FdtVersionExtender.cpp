#include "DTM/Documents/FdtVersionExtender.h"

#include <cstddef>
#include <iterator>
#include <string_view>

namespace {

// By EFrameCall. One character for each state of EDtmState: x where a frame of FDT 1.2.1 accepts the call.
struct SFrameCall {
    const OLECHAR* name;
    std::string_view allowedStates;
};
constexpr SFrameCall FrameCalls[] = {
    { u"IFdtContainer::GetXMLSchemaPath", "--xxxxxxx-x-" },
    { u"IFdtContainer::LockDataSet", "----xxxxx-x-" },
    { u"IFdtContainer::SaveRequest", "----xxxxx-x-" },
    { u"IFdtContainer::UnlockDataSet", "----xxxxx-x-" },
    { u"IDtmEvents::OnApplicationClosed", "----xxxxx-x-" },
    { u"IDtmEvents::OnDownloadFinished", "-------x----" },
    { u"IDtmEvents::OnErrorMessage", "--xxxxxxx-x-" },
    { u"IDtmEvents::OnFunctionChanged", "----xxxxx-x-" },
    { u"IDtmEvents::OnChannelFunctionChanged", "----xxxxx-x-" },
    { u"IDtmEvents::OnInvokedFunctionFinished", "----xxxxx-x-" },
    { u"IDtmEvents::OnNavigation", "-----xxxx-x-" },
    { u"IDtmEvents::OnOnlineStateChanged", "------xxx-x-" },
    { u"IDtmEvents::OnParameterChanged", "----xxxxx-x-" },
    { u"IDtmEvents::OnPreparedToRelease", "-----------x" },
    { u"IDtmEvents::OnPreparedToReleaseCommunication", "------xxx-x-" },
    { u"IDtmEvents::OnPrint", "----xxxxx-x-" },
    { u"IDtmEvents::OnProgress", "-----xxxx-x-" },
    { u"IDtmEvents::OnScanResponse", "-------x----" },
    { u"IDtmEvents::OnUploadFinished", "-------x----" },
    { u"IDtmAuditTrailEvents", "-----xxxx-x-" },
    { u"IFdtActiveX", "----xxxxx-x-" },
    { u"IFdtActiveX2", "----xxxxx-x-" },
    { u"IFdtBulkData", "--x-xxxxx-x-" },
    { u"IFdtDialog", "----xxxxx-x-" },
    { u"IFdtTopology", "-----xxxx-x-" },
    { u"IDtmSingleDeviceDataAccessEvents::OnItemListResponse", "-----xxxx-x-" },
    { u"IDtmSingleDeviceDataAccessEvents::OnDeviceItemListChanged", "-----xxxx-x-" },
    { u"IDtmSingleDeviceDataAccessEvents::OnReadResponse", "-------xx-x-" },
    { u"IDtmSingleDeviceDataAccessEvents::OnWriteResponse", "-------xx-x-" },
    { u"IDtmSingleInstanceDataAccessEvents", "-----xxxx-x-" },
};

const SFrameCall* Find(EFrameCall call)
{
    const auto index = static_cast<std::size_t>(call);
    return index < std::size(FrameCalls) ? &FrameCalls[index] : nullptr;
}

}

_bstr_t CFdtVersionExtenderBase::GetConditionName(EFrameCall call) const
{
    const SFrameCall* found = Find(call);
    return found != nullptr ? found->name : u"? Unknown Condition ?";
}

bool CFdtVersionExtender_1_2_1::IsFrameCallAllowed(EFrameCall call) const
{
    const SFrameCall* found = Find(call);
    const auto state = static_cast<std::size_t>(m_owner->GetState());
    return found != nullptr && state < found->allowedStates.size() && found->allowedStates[state] == 'x';
}
