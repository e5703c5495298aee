/*
 * Opens the way to the device when the frame lends a channel, moves it when the bus address
 * changes, and closes it on release. Communication begins with a queued request that attaches to
 * the address. Release runs on a thread of its own, which stops the queue, detaches, closes the
 * connection and sets m_isReleased. m_isReleasing lets one release begin per channel, and
 * m_isReleaseAwaited decides whether the frame is told of the end by an event.
 */
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/GIT.h"
#include "DTM/Foundation/Threads/ProgressTicker.h"
#include "DTM/Framework/State/DTMStateMachine.h"
#include "DTMCore/CoreDevice.h"
#include "DTMCore/DTMCoreImpl.h"
#include "DeviceModel/Commands/CommunicationOptimizer.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Documentation/DocumentationService.h"
#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Services/AuditService.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"

#include <utility>

// How the DTM gets its way to the device, and gives it back.

namespace {

// Runs on a thread of its own and keeps the DTM meanwhile.
class CDecoupledRelease final : public IDecoupledFunctionObject {
public:
    // The DTM goes through the global interface table, because an interface pointer may not simply
    // be carried to a thread of another apartment.
    CDecoupledRelease(const ComPtr<IUnknown>& dtm, std::function<void()> release)
        : m_dtmCookie(GetGIT().RegisterInterface(dtm))
        , m_release(std::move(release))
    {
    }
    ~CDecoupledRelease() override { GetGIT().RevokeInterface(m_dtmCookie); }

    void Invoke() override
    {
        // Held in a local so that the DTM has a reference while m_release works on it.
        const auto dtm = GetGIT().GetInterface<IUnknown>(m_dtmCookie);
        m_release();
    }

private:
    const std::uint32_t m_dtmCookie;
    const std::function<void()> m_release;
};

}

// Answers false without a communication interface or when the queue refuses the first request.
bool CDTMCoreImpl::Callback_SetCommunication()
{
    if (GetCommunication() == nullptr)
        return false;
    SCoreDevice& device = GetDevice();
    // What was learnt earlier may belong to another device, so identity, documentation and
    // consistency state are dropped before the connection opens.
    device.identity.Forget();
    device.documentation.ForgetDocument();
    device.model.GetOnlineConsistencyService()->Invalidate();
    m_connection.Open(*this);
    device.model.GetCommunicationService()->GetOptimizer()->Clear();
    m_requests.Start();
    // Attaching is queued as the first request, so that the others find the connection attached.
    // If it is refused, the connection just opened is closed again.
    if (!m_requests.Push(
            { .run = [this] { m_connection.Attach(m_busInformation.GetBusAddress()); }, .isFirst = true })) {
        m_connection.Terminate();
        return false;
    }
    // The release state is reset only after success. The event begins as signalled; reset here, it
    // makes the next release wait for its thread.
    m_isReleasing = false;
    *m_isReleaseAwaited = false;
    m_isReleased->Reset();
    return true;
}

// Without communication there is no method to disturb, and the check passes. Otherwise the user is
// told before the exception reaches the caller.
void CDTMCoreImpl::VerifyMayLeaveDevice()
{
    if (!GetStateMachine().IsCommunicationSet() || !m_requests.IsAskingUser())
        return;
    SignalError(GetLanguageText(u"METHOD_CANNOT_CANCEL"));
    throw CBaseException(HERE, ErrorCode::DtmBusy, {});
}

void CDTMCoreImpl::FollowBusAddress()
{
    if (!GetStateMachine().IsCommunicationSet())
        return;
    // Leave and the cancelling come first, so that the request under way ends soon and the urgent
    // one below gets its turn.
    m_connection.Leave();
    CancelRunningRequest();
    m_requests.Push({ .run =
                          [this] {
                              SCoreDevice& device = GetDevice();
                              // The address is read when the request runs: after two quick
                              // changes, say to 5 and then 7, a request that runs late goes to 7
                              // at once. The old device's data is dropped after the move, when no
                              // request to the old address can still be running.
                              m_connection.MoveTo(m_busInformation.GetBusAddress());
                              device.identity.Forget();
                              device.documentation.ForgetDocument();
                              device.model.GetOnlineConsistencyService()->Invalidate();
                              device.model.GetCommunicationService()->GetOptimizer()->Clear();
                          },
        .isUrgent = true });
}

bool CDTMCoreImpl::Callback_PrepareToReleaseCommunication(bool& completesAsynchronously)
{
    // Refused while a method still has abort methods to run, before the release state is touched.
    if (!GetDevice().model.GetOperations()->HasNoPendingAbortMethods()) {
        SignalError(GetLanguageText(u"METHOD_CANNOT_CANCEL"));
        return false;
    }
    // The exchange gives the former value, so one caller gets past it. A later call finds true: it
    // throws while the release runs, and answers true once the event is set.
    if (m_isReleasing.exchange(true)) {
        if (Platform::WaitForOne(*m_isReleased, 0) == Platform::WaitTimeout)
            throw CBaseException(HERE, ErrorCode::DtmBusy, {}); // the frame will hear once
        return true;
    }
    *m_isReleaseAwaited = true;
    // The flag above is up before the thread starts, as the thread could otherwise finish without
    // telling the frame.
    completesAsynchronously = BeginRelease();
    return completesAsynchronously;
}

bool CDTMCoreImpl::Callback_ReleaseCommunication()
{
    constexpr std::uint32_t LongestRelease = 1000; // milliseconds that the frame has to wait

    // The frame need not have prepared it, nor have waited for the end of that.
    if (!m_isReleasing.exchange(true) && !BeginRelease())
        return false;
    // Messages are handled during the wait, so that calls into this thread can go on. If the queue
    // itself waits for the caller, waiting would hold up both, and the time is 0 instead of 1000
    // milliseconds.
    if (WaitForSingleObjectWithMessageLoop(*m_isReleased, m_requests.IsWaitingForCaller() ? 0 : LongestRelease))
        return true;
    // A silent device takes longer, and an event of the DTM from which the frame calls has to return first.
    *m_isReleaseAwaited = true;
    // Asked once more, because the release may have ended between the wait and the raising of the
    // flag. If it ends later, the thread finds the flag and sends the event.
    return Platform::WaitForOne(*m_isReleased, 0) != Platform::WaitTimeout; // just now
}

bool CDTMCoreImpl::BeginRelease()
{
    // The event and the flag are captured as shared pointers of their own, so they can be used
    // after the DTM is gone.
    const auto release = [this, isReleased = m_isReleased, isAwaited = m_isReleaseAwaited] {
        ReleaseDevice();
        // Fetched before Set, since after it nothing of this object may be touched.
        const ComPtr<IDtmEvents> events = GetDtmEvents();
        const _bstr_t systemTag = GetSystemTag();
        isReleased->Set();
        // This object may be gone: it ends with the frame's thread, whoever else holds it.
        if (*isAwaited && events)
            events->OnPreparedToReleaseCommunication(systemTag.GetBSTR());
    };
    // If the thread cannot be started, m_isReleasing is taken back below, so that the frame can
    // try again.
    const bool hasBegun = CInvokeDecoupler::Invoke(std::make_unique<CDecoupledRelease>(GetOuterObject(), release));
    if (!hasBegun)
        m_isReleasing = false;
    return hasBegun;
}

void CDTMCoreImpl::ReleaseDevice()
{
    const std::unique_ptr<CProgressTicker> progress = CProgressTicker::Create();
    const auto report
        = [this](const _bstr_t& text, std::int16_t percent, bool show) { SignalProgress(text, percent, show); };
    if (progress->Initialize(report, {}, true))
        progress->RunProgress(500, std::int16_t { 10 }, GetLanguageText(u"DTMCOREIMPL_SHUTDOWN_THREAD"));
    // Stop gets the detaching as work and the cancelling as a means to end a running request. The
    // connection is terminated after it, when the queue no longer uses it.
    m_requests.Stop([this] { m_connection.Detach(); }, [this] { CancelRunningRequest(); }, false);
    m_connection.Terminate();
    progress->StopProgress(true);
    progress->Terminate();
}

// Called from outside the request it ends. It covers each kind of work that may be running, since
// it does not know which one is: waits, transfers, consistency reading, documentation and methods.
void CDTMCoreImpl::CancelRunningRequest()
{
    SCoreDevice& device = GetDevice();
    m_connection.GetDevice().EndWaits();
    device.transfers.CancelAll();
    device.model.GetOnlineConsistencyService()->Cancel();
    device.model.GetDocumentationService()->StopReading();
    if (device.model.GetOperations()->IsMethodRunning())
        device.model.GetOperations()->CancelMethod();
}

bool CDTMCoreImpl::Callback_PrepareToRelease()
{
    // The device is tested for null here, as the frame may release a DTM that never got a data
    // set.
    if (m_requests.IsWaitingForCaller() || (m_device && m_device->model.GetAuditService()->IsWaitingForCaller()))
        throw CBaseException(HERE, ErrorCode::DtmBusy, {}); // the event that the frame is in has to return first
    // Set before Stop, and kept until Callback_InitNew or the way out of Zombie takes it back.
    m_requests.SetShutDown(true);
    if (m_device == nullptr)
        return true;
    // No detaching is passed here, unlike in ReleaseDevice: this ends the requests and leaves the
    // channel to the release of communication.
    m_requests.Stop(
        {}, [this] { CancelRunningRequest(); }, true);
    if (GetState() != EDtmState::NewEnabled)
        RemoveAllChannels();
    return true;
}
