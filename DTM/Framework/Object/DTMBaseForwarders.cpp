/*
 * Passes the calls made on a CDTMBase on to its CDTMBaseImpl. Nearly all go through Forward, which
 * looks the implementation up anew for each call. Without one, a command does nothing and a query
 * returns an empty value: false, zero, an empty text or a null pointer. GetState, ChangeState and
 * VerifyCondition do not use Forward, since they need another answer in that case or more than one
 * step.
 */
#include "DTM/Framework/Object/DTMBase.h"

#include "DTM/Framework/Object/DTMBaseImpl.h"
#include "DTM/Framework/State/DTMStateMachine.h"

#include <functional>

using Impl = CDTMBaseImpl;

// Calls a member function of CDTMBaseImpl on the current implementation, or returns a
// value-initialised result without one. Result() also compiles for void, which lets commands and
// queries share this one expression. An enumeration comes back as its zero value, whatever that
// stands for.
template <class Operation, class... Arguments>
auto CDTMBase::Forward(Operation operation, Arguments&&... arguments) const
{
    using Result = std::invoke_result_t<Operation, Impl&, Arguments...>;
    // Looked up once and held in a local, so the test and the call see the same object.
    const auto dtm = FindImplementation();
    return dtm ? std::invoke(operation, *dtm, std::forward<Arguments>(arguments)...) : Result();
}

void CDTMBase::SignalParameterChanged() { Forward(&Impl::SignalParameterChanged); }
// False is also the answer without an implementation, so the caller cannot tell this from a false
// given by the implementation itself.
bool CDTMBase::SignalSaveRequest() { return Forward(&Impl::SignalSaveRequest); }
void CDTMBase::SignalFunctionChanged() { Forward(&Impl::SignalFunctionChanged); }
void CDTMBase::SignalFunctionFinished(const _bstr_t& invokeId, bool success)
{
    Forward(&Impl::SignalFunctionFinished, invokeId, success);
}
void CDTMBase::SingalApplicationClosed(const _bstr_t& invokeId) { Forward(&Impl::SingalApplicationClosed, invokeId); }
void CDTMBase::SignalPreparedToRelease() { Forward(&Impl::SignalPreparedToRelease); }
void CDTMBase::SignalScanResponse(const _bstr_t& invokeId, const _bstr_t& response)
{
    Forward(&Impl::SignalScanResponse, invokeId, response);
}
void CDTMBase::SignalError(const _bstr_t& message) { Forward(&Impl::SignalError, message); }
void CDTMBase::SignalOnlineStateChanged(bool isOnline) { Forward(&Impl::SignalOnlineStateChanged, isOnline); }
void CDTMBase::SignalPreparedToReleaseCommunication() { Forward(&Impl::SignalPreparedToReleaseCommunication); }
void CDTMBase::SignalProgress(const _bstr_t& title, std::int16_t percent, bool show)
{
    Forward(&Impl::SignalProgress, title, percent, show);
}
void CDTMBase::SignalUploadFinished(const _bstr_t& invokeId, bool success)
{
    Forward(&Impl::SignalUploadFinished, invokeId, success);
}
void CDTMBase::SignalDownloadFinished(const _bstr_t& invokeId, bool success)
{
    Forward(&Impl::SignalDownloadFinished, invokeId, success);
}
void CDTMBase::SignalPrint(std::int32_t functionId, bool check) { Forward(&Impl::SignalPrint, functionId, check); }
bool CDTMBase::SignalAuditTrailTransaction(bool start) { return Forward(&Impl::SignalAuditTrailTransaction, start); }
void CDTMBase::SignalAuditTrailEvent(const _bstr_t& event) { Forward(&Impl::SignalAuditTrailEvent, event); }
void CDTMBase::SignalExplorerCall1(const _bstr_t& first, const _bstr_t& second)
{
    Forward(&Impl::SignalExplorerCall1, first, second);
}
void CDTMBase::SignalExplorerCall4(const _bstr_t& first, const _bstr_t& second)
{
    Forward(&Impl::SignalExplorerCall4, first, second);
}
void CDTMBase::SignalExplorerCall3(const _bstr_t& first, const _bstr_t& second)
{
    Forward(&Impl::SignalExplorerCall3, first, second);
}

bool CDTMBase::OpenActiveXRequest(const _bstr_t& functionCall)
{
    return Forward(&Impl::OpenActiveXRequest, functionCall);
}
bool CDTMBase::CloseActiveXRequest(const _bstr_t& invokeId, bool asynchronous)
{
    return Forward(&Impl::CloseActiveXRequest, invokeId, asynchronous);
}
bool CDTMBase::LockDataSet() { return Forward(&Impl::LockDataSet); }
bool CDTMBase::UnlockDataSet() { return Forward(&Impl::UnlockDataSet); }
// A DTM borrowed here has to be given back through ReleaseDTMForSystemTag. The implementation
// keeps a count for the whole process, and TerminateFramework logs a warning when that is not
// zero.
ComPtr<IUnknown> CDTMBase::GetDTMForSystemTag(const _bstr_t& systemTag)
{
    return Forward(&Impl::GetDTMForSystemTag, systemTag);
}
bool CDTMBase::ReleaseDTMForSystemTag(const _bstr_t& systemTag)
{
    return Forward(&Impl::ReleaseDTMForSystemTag, systemTag);
}
bool CDTMBase::IsProtocolRequired(const _bstr_t& systemTag, const _bstr_t& protocolId)
{
    return Forward(&Impl::IsProtocolRequired, systemTag, protocolId);
}
// Without an implementation the vector is left as the caller passed it and is not cleared. The
// same holds for GetChildren.
void CDTMBase::GetLinkedDTMs(const _bstr_t& systemTag, const _bstr_t& channelPath, std::vector<_bstr_t>& systemTags)
{
    Forward(&Impl::GetLinkedDTMs, systemTag, channelPath, systemTags);
}
_bstr_t CDTMBase::UserDialog(const _bstr_t& userMessage) { return Forward(&Impl::UserDialog, userMessage); }
ComPtr<IFdtContainer> CDTMBase::GetFrameInterface() { return Forward(&Impl::GetFrameInterface); }
void CDTMBase::GetChildren(const _bstr_t& channelName, std::vector<_bstr_t>& systemTags)
{
    Forward(&Impl::GetChildren, channelName, systemTags);
}
void CDTMBase::DeleteChild(const _bstr_t& channelName, const _bstr_t& child)
{
    Forward(&Impl::DeleteChild, channelName, child);
}
_bstr_t CDTMBase::CreateChild(const _bstr_t& channelName, const _bstr_t& childDescription)
{
    return Forward(&Impl::CreateChild, channelName, childDescription);
}

void CDTMBase::SetState(EDtmState state, bool force, const _bstr_t& accompanyingText)
{
    Forward(&Impl::SetState, state, force, accompanyingText);
}
// Changes the state at once but leaves the delivery of the change to the returned notification, so
// the caller decides when it goes out by how long it keeps that object. Null means that there is
// nothing to deliver.
CStateNotification CDTMBase::ChangeState(EDtmState state, const _bstr_t& accompanyingText)
{
    const auto dtm = FindImplementation();
    // Outside of Initialize and Terminate GetState answers Zombie. A request for Zombie then ends
    // here with null, while one for another state goes on to GetStateMachine, which throws
    // NotInitialized.
    if (!dtm || dtm->GetState() == state)
        return nullptr;
    dtm->GetStateMachine().ChangeState(state, false, accompanyingText);
    // The function captures its own copy of dtm, because the raw pointer beside it does not keep
    // the implementation alive until delivery.
    return { dtm.get(), [dtm](void*) { dtm->GetStateMachine().DeliverChanges(); } };
}
void CDTMBase::SetDataSetState(std::int32_t dataSetState) { Forward(&Impl::SetDataSetState, dataSetState); }
void CDTMBase::SetIsCommunicating(bool isCommunicating) { Forward(&Impl::SetIsCommunicating, isCommunicating); }
std::int32_t CDTMBase::GetDataSetState() const { return Forward(&Impl::GetDataSetState); }
bool CDTMBase::IsBusy() const { return Forward(&Impl::IsBusy); }
void CDTMBase::SetBusy(bool isBusy) { Forward(&Impl::SetBusy, isBusy); }
_bstr_t CDTMBase::GetSystemTag() const { return Forward(&Impl::GetSystemTag); }
bool CDTMBase::IsPrivateDialogEnabled() const { return Forward(&Impl::IsPrivateDialogEnabled); }
void CDTMBase::CanOpenPrivateDialog(bool isEnabled) { Forward(&Impl::CanOpenPrivateDialog, isEnabled); }
// Gives the enumeration's zero value without an implementation, so the result need not be a
// version that a frame has set.
EFdtVersion CDTMBase::GetFdtVersion() const { return Forward(&Impl::GetFdtVersion); }
_bstr_t CDTMBase::GetSystemGuiLabel() const { return Forward(&Impl::GetSystemGuiLabel); }
void CDTMBase::SetSystemGuiLabel(const _bstr_t& label) { Forward(&Impl::SetSystemGuiLabel, label); }
void CDTMBase::SetIsModifiedInDevice(bool isModified) { Forward(&Impl::SetIsModifiedInDevice, isModified); }
bool CDTMBase::GetIsModifiedInDevice() const { return Forward(&Impl::GetIsModifiedInDevice); }
_bstr_t CDTMBase::GetLanguage() const { return Forward(&Impl::GetLanguage); }

ComPtr<IFdtCommunication> CDTMBase::GetCommunication() { return Forward(&Impl::GetCommunication); }
ComPtr<IDtmEvents> CDTMBase::GetDtmEvents() { return Forward(&Impl::GetDtmEvents); }
ComPtr<IDtmEvents2> CDTMBase::GetDtmEvents2() { return Forward(&Impl::GetDtmEvents2); }
ComPtr<IFdtScanEvents> CDTMBase::GetScanEvents() { return Forward(&Impl::GetScanEvents); }
ComPtr<IDtmAuditTrailEvents> CDTMBase::GetAuditTrailEvents() { return Forward(&Impl::GetAuditTrailEvents); }

// Names Zombie explicitly instead of relying on the zero value that Forward would return.
EDtmState CDTMBase::GetState() const
{
    const auto dtm = FindImplementation();
    return dtm ? dtm->GetState() : EDtmState::Zombie;
}

// Uses GetImplementation, not FindImplementation, and so has no answer of its own for a missing
// implementation.
void CDTMBase::VerifyCondition(EFrameCall call) const { GetImplementation()->VerifyCondition(call); }

void CDTMBase::VerifyCondition(ECondition condition) const
{
    if (const auto dtm = FindImplementation())
        return dtm->VerifyCondition(condition);
    // A check must not pass silently, as it would through Forward. A missing implementation is
    // therefore refused in the same way as a DTM in the Zombie state.
    throw MakeRefusal(HERE, ConditionName(condition), EDtmState::Zombie);
}
