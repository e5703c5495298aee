/*
 * Takes requests for an upload or a download, queues them as urgent commands and sees each through
 * to its End. Request puts a transfer in the list, Run later locks the data set and lets Perform
 * drive the device model's service, and End tells frame and user interfaces. Cancel and CancelAll
 * can come in at any point of this sequence, so the list and the flags they share with it change
 * under m_lock. What differs between the directions lies in the SDirection tables.
 */
#include "DTMCore/Requests/Transfers.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DTMCore/Device/CommandQueue.h"
#include "DeviceModel/DeviceModelBase.h"
#include "DeviceModel/Services/TransferServices.h"

#include <algorithm>
#include <utility>

struct CTransfers::SDirection {
    LONG started; // what the user interfaces are told
    LONG ended;
    const OLECHAR* lockFailedKey;
    const OLECHAR* failedKey; // null when whoever failed has told the user
    ITransferService& (*getService)(const CDeviceModelBase& model);
    bool (*perform)(const CDeviceModelBase& model, bool& isCanceled);
    void (IDTMNotification::*signalFinished)(const _bstr_t& invokeId, bool success);
};

const CTransfers::SDirection CTransfers::Upload {
    .started = ControlUpdate::UploadStarted,
    .ended = ControlUpdate::UploadEnded,
    .lockFailedKey = u"LOCKING_DATASET_FAILED_UPLOAD_PARAMETERS_NOT_PERFORMED",
    .failedKey = u"UPLOAD_SERVICE_ERROR_DURING_UPLOAD",
    .getService = [](const CDeviceModelBase& model) -> ITransferService& { return *model.GetUploadService(); },
    .perform = [](const CDeviceModelBase& model,
                   bool& isCanceled) { return model.GetUploadService()->PerformUploadFromDevice(isCanceled); },
    .signalFinished = &IDTMNotification::SignalUploadFinished,
};

const CTransfers::SDirection CTransfers::Download {
    .started = ControlUpdate::DownloadStarted,
    .ended = ControlUpdate::DownloadEnded,
    .lockFailedKey = u"LOCKING_DATASET_FAILED_DOWNLOAD_PARAMETERS_NOT_PERFORMED",
    .failedKey = nullptr,
    .getService = [](const CDeviceModelBase& model) -> ITransferService& { return *model.GetDownloadService(); },
    .perform = [](const CDeviceModelBase& model,
                   bool& isCanceled) { return model.GetDownloadService()->PerformDownloadToDevice(isCanceled); },
    .signalFinished = &IDTMNotification::SignalDownloadFinished,
};

// Held by the queued closures as well as by the list, so it outlives its removal from the list in
// End.
struct CTransfers::STransfer {
    const SDirection& direction;
    const _bstr_t invokeId;
    const bool isChecked; // for edits that would get lost
    bool isRefused = false;
    bool hasLock = false; // on the data set
    bool hasBegun = false;
    bool isRunning = false; // in the service
    bool isCanceled = false;
    bool isCanceledByFrame = false;
    bool hasEnded = false;
};

bool CTransfers::Request(const SDirection& direction, const _bstr_t& invokeId)
{
    const bool isFirst = !IsRequested();
    // What another transfer is bringing meanwhile would look like edits: this one looks when its turn comes.
    if (isFirst && !direction.getService(m_model).CheckUnappliedData())
        return false;

    m_requests.Start();
    // A transfer behind another goes into the queue unchecked: with an upload waiting, a download
    // requested now gets isChecked false, and Perform makes the check.
    const auto transfer = std::make_shared<STransfer>(direction, invokeId, isFirst);
    {
        const CAutoLock lock(m_lock);
        m_transfers.push_back(transfer);
    }
    m_dtm.GetUIManager().BroadcastNotification(direction.started, {});
    // run keeps a copy of end, and End ignores a second call, so this failure counts just for a
    // transfer that has not ended otherwise.
    const auto end = MakeRequestEnd([this, transfer] { End(*transfer, EOutcome::Failed); });
    const auto run = [this, transfer, end] { Run(*transfer); };
    if (m_requests.Push({ .run = run, .kind = ECommand::Transfer, .isUrgent = true }))
        return true;
    // Set while run and end are still held here: an End that follows from their release must not
    // signal the frame, which learns of the refusal from the return value.
    transfer->isRefused = true;
    return false;
}

bool CTransfers::IsRequested() const
{
    const CAutoLock lock(m_lock);
    return !m_transfers.empty();
}

void CTransfers::Run(STransfer& transfer)
{
    {
        const CAutoLock lock(m_lock);
        // Cancel may have ended the transfer while it waited; its command is not withdrawn from
        // the queue, so it must do nothing when its turn comes.
        if (transfer.hasEnded)
            return;
        transfer.hasBegun = true;
    }
    transfer.hasLock = m_dtm.GetPersistenceManager().LockDataSet();
    if (!transfer.hasLock)
        m_dtm.SignalError(GetLanguageText(transfer.direction.lockFailedKey));
    End(transfer, transfer.hasLock ? Perform(transfer) : EOutcome::Failed);
}

CTransfers::EOutcome CTransfers::Perform(STransfer& transfer)
{
    const SDirection& direction = transfer.direction;
    // Begin comes first, so that a transfer cancelled while it waited skips the check. The check
    // is made here with the data set locked.
    if (!Begin(transfer) || (!transfer.isChecked && !direction.getService(m_model).CheckUnappliedData()))
        return EOutcome::Canceled;
    bool isCanceled = false;
    bool isDone = false;
    // An exception is logged and leaves isDone false, which makes Failed, unless the service had
    // set isCanceled before; that flag goes before isDone.
    LogFailureOf(m_dtm.GetTag(), HERE, [&] { isDone = direction.perform(m_model, isCanceled); });
    return isCanceled ? EOutcome::Canceled : isDone ? EOutcome::Done : EOutcome::Failed;
}

bool CTransfers::Begin(STransfer& transfer)
{
    const CAutoLock lock(m_lock);
    if (transfer.isCanceled)
        return false;
    // The service forgets the cancel of an earlier transfer here, and must not forget one of this.
    transfer.direction.getService(m_model).SetInvokeId(transfer.invokeId);
    // From here a cancel goes on to the service. Set under the same lock as the look at
    // isCanceled, so that no cancel falls between the two.
    transfer.isRunning = true;
    return true;
}

void CTransfers::End(STransfer& transfer, EOutcome outcome)
{
    {
        const CAutoLock lock(m_lock);
        // The first call wins: when Cancel has ended a waiting transfer, a later Failed from the
        // request's end returns here and nobody is told twice.
        if (std::exchange(transfer.hasEnded, true))
            return;
        if (transfer.isCanceled && outcome == EOutcome::Failed)
            outcome = EOutcome::Canceled; // it would have been given up anyway
        std::erase_if(m_transfers, [&](const auto& other) { return other.get() == &transfer; });
    }
    const SDirection& direction = transfer.direction;
    if (outcome == EOutcome::Canceled)
        m_dtm.SignalProgress({}, 100, false);
    else if (outcome == EOutcome::Failed && direction.failedKey != nullptr)
        m_dtm.SignalError(GetLanguageText(direction.failedKey));
    // A cancel by the frame gives no signal, one by CancelAll signals false. A transfer that was
    // cancelled too late and came through as Done still signals true.
    if (!transfer.isRefused && (outcome != EOutcome::Canceled || !transfer.isCanceledByFrame))
        (m_dtm.*direction.signalFinished)(transfer.invokeId, outcome == EOutcome::Done);
    if (transfer.hasLock)
        m_dtm.GetPersistenceManager().UnlockDataSet();
    // Goes out for a refused transfer too, because Request has already broadcast the start.
    m_dtm.GetUIManager().BroadcastNotification(direction.ended,
        outcome == EOutcome::Done         ? u"Success"
            : outcome == EOutcome::Failed ? u"Error"
                                          : u"Canceled");
}

void CTransfers::Cancel(const _bstr_t& invokeId)
{
    std::shared_ptr<STransfer> waiting;
    {
        const CAutoLock lock(m_lock);
        const auto found = std::ranges::find(m_transfers, invokeId, [](const auto& other) { return other->invokeId; });
        if (found == m_transfers.end())
            return;
        (*found)->isCanceledByFrame = true;
        CancelUnderLock(**found);
        if (!(*found)->hasBegun)
            waiting = *found;
    }
    if (waiting != nullptr)
        End(*waiting, EOutcome::Canceled); // nobody need wait for its turn
}

// Marks the transfers and ends none: those that wait stay in the list until Run, where Begin turns
// them down and End reports Canceled.
void CTransfers::CancelAll()
{
    const CAutoLock lock(m_lock);
    for (const auto& transfer : m_transfers)
        CancelUnderLock(*transfer);
}

// The caller holds m_lock. Before isRunning the flag is enough, as Begin looks at it. isRunning is
// never reset, but End takes the transfer off the list and so out of reach of both cancels.
void CTransfers::CancelUnderLock(STransfer& transfer)
{
    transfer.isCanceled = true;
    if (transfer.isRunning)
        transfer.direction.getService(m_model).Cancel(transfer.invokeId);
}
