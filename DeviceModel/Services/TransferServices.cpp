/*
 * Moves the offline store's parameters from or to the device, one id at a time, with progress,
 * audit trail and cancel. Perform checks the device and frames the run with an audit transaction.
 * Transfer selects the offline store and calls the steps that the two directions override:
 * Prepare, building the list, one transfer per id, Complete and Conclude. The upload holds a
 * before image, which it puts back unless it finishes; the download holds the values that are
 * still to be written. The cancel flag is shared with the threads that call Cancel and
 * SetInvokeId.
 */
#include "DeviceModel/Services/TransferServices.h"

#include "DTM/Documents/AuditTrailEvent.h"
#include "DTM/Foundation/AtScopeEnd.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Framework/Controls/UserDialog.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Services/AuditService.h"
#include "DeviceModel/Services/IdentificationService.h"
#include "Platform/Text/Format.h"

constexpr std::uint32_t PauseBeforeDownload = 20; // milliseconds

IVirtualMemory& CTransferService::GetOfflineParameters() const
{
    return m_environment.parameters->GetVirtualMemory(OfflineStoreId);
}

void CTransferService::ReportProgress(std::int32_t percent)
{
    // Only 100 passes false as the last argument; 99 still passes true.
    m_environment.notification->SignalProgress(
        GetLanguageText(m_texts.progressKey), static_cast<std::int16_t>(percent), percent != 100);
}

void CTransferService::LogToAuditTrail(const OLECHAR* text)
{
    LogFailureOf({}, HERE, [&] {
        CAuditTrailEvent event;
        event.InitFunctionEvent(text);
        m_environment.auditService->LogEvent(event.GetXML(), false);
    });
}

bool CTransferService::Perform(bool& isCanceled)
{
    ReportProgress(0);
    // Without a transaction there are no audit entries and nothing to stop, but the transfer runs
    // all the same.
    const bool isAudited = m_environment.auditService->StartTransaction();
    if (isAudited)
        LogToAuditTrail(m_texts.started);
    EOutcome outcome = EOutcome::Failed;
    GetCommunication().DoUrgentWork();
    IIdentificationService* identificationService = m_environment.identificationService;
    // A missing service and a failed read end alike: Transfer is not called, so the offline store
    // is neither selected nor changed by it, and the outcome stays Failed.
    if (identificationService != nullptr && identificationService->ReadIdentificationData()) {
        outcome = Transfer();
    } else {
        ReportProgress(100);
        m_environment.notification->SignalError(GetLanguageText(u"ERROR_CONNECTED_DEVICE"));
    }
    if (isAudited) {
        LogToAuditTrail(outcome == EOutcome::Finished ? m_texts.finished
                : outcome == EOutcome::Failed         ? m_texts.failed
                                                      : m_texts.canceled);
        m_environment.auditService->StopTransaction();
    }
    // The caller needs both results: finished is true with isCanceled false, failed is false with
    // false, cancelled is false with true.
    isCanceled = outcome == EOutcome::Canceled;
    return outcome == EOutcome::Finished;
}

CTransferService::EOutcome CTransferService::Transfer()
{
    IParameters& parameters = *m_environment.parameters;
    // Remembered because the steps need the offline store selected; it is selected again only
    // after Conclude, which relies on the offline store too.
    const std::uint32_t selectedStore = parameters.GetSelectedVirtualMemoryId();
    EOutcome outcome = EOutcome::Failed;
    LogFailureOf({}, HERE, [&] {
        parameters.SelectVirtualMemory(OfflineStoreId);
        Prepare();
        BuildParameterList();
        if (!TransferList()) {
            outcome = EOutcome::Canceled;
            // Leaves only the lambda, so Complete is skipped but Conclude below still runs.
            return;
        }
        Complete();
        ReportProgress(100);
        m_environment.status->SetDataSetState(FdtDataSetAllDataLoaded);
        // Set last: an exception in any step above leaves the outcome at Failed.
        outcome = EOutcome::Finished;
    });
    if (outcome == EOutcome::Failed)
        ReportProgress(100); // or the frame goes on showing it
    // Guarded on its own, so that a failure in it cannot keep the old selection from coming back
    // or the save from being requested.
    LogFailureOf({}, HERE, [&] { Conclude(outcome); });
    parameters.SelectVirtualMemory(selectedStore);
    // Must follow Conclude, in which the upload ends the saving of its before image and marks the
    // data set dirty.
    m_environment.persistenceManager->RequestSaveIfDirty();
    return outcome;
}

bool CTransferService::TransferList()
{
    const std::size_t count = m_parameterIds.size();
    if (count == 0)
        ReportProgress(50);
    for (std::size_t position = 0; position < count; ++position) {
        GetCommunication().DoUrgentWork();
        // The exchange reads and clears the flag in one step, so a cancel is used up by the
        // transfer that it ends.
        if (m_isCanceled.exchange(false))
            return false;
        const std::uint32_t parameterId = m_parameterIds[position];
        try {
            TransferParameter(parameterId);
        } catch (...) {
            ICommonServices& services = *m_environment.commonServices;
            services.GetLogger().Log(EDeviceModelLogLevel::Error, m_texts.logText,
                FormatText(GetLanguageText(m_texts.parameterFailedKey),
                    services.GetLookupService().GetNameForID(parameterId)));
            // Ends the whole transfer, not just this parameter; the log entry above is what names
            // the one that failed.
            throw;
        }
        // Four parameters give 0, 25, 50 and 75. The 100 is left to Transfer, since Complete may
        // still fail.
        ReportProgress(static_cast<std::int32_t>(position * 100 / count));
    }
    // A cancel that arrives during the last parameter still counts, although the whole list has
    // been transferred.
    return !m_isCanceled.exchange(false);
}

const CTransferService::STexts CUploadService::Texts = {
    .progressKey = u"UPLOAD_SERVICE_PROGRESS",
    .parameterFailedKey = u"UPLOAD_SERVICE_ERROR_READING_PARAM",
    .logText = u"Error during upload",
    .started = u"Upload started.",
    .finished = u"Upload finished.",
    .failed = u"Error during Upload. Before image was applied.",
    .canceled = u"Upload aborted. Before image was applied.",
};

CUploadService::CUploadService(const CUpDownLoadEnvironment& environment)
    : CTransferService(environment, Texts)
{
}

bool CUploadService::CheckUnappliedData()
{
    const CAutoLock lock(*m_environment.parameters->GetLock());
    IParameterBufferAdministration& administration = GetOfflineParameters().GetBufferAdministration();
    if (administration.HasChanges())
        administration.ResetEdit();
    return true;
}

void CUploadService::Prepare()
{
    const CAutoLock lock(*m_environment.parameters->GetLock());
    IParameterBufferAdministration& administration = GetOfflineParameters().GetBufferAdministration();
    // A fresh buffer for each run. The administration gets a pointer to this member, so the image
    // must stay until Conclude has passed null.
    administration.CopyTo(m_beforeImage.emplace());
    // The frame may save at any time, and half of the device's values are no data set.
    administration.SaveInstead(&*m_beforeImage);
}

void CUploadService::TransferParameter(std::uint32_t parameterId) { GetCommunication().ReadParameter(parameterId); }

void CUploadService::Complete()
{
    // The updaters run once, after the last parameter. When they throw, the upload counts as
    // failed and the before image returns.
    const CAutoLock lock(*m_environment.parameters->GetLock());
    GetOfflineParameters().RunUpdaters();
}

void CUploadService::Conclude(EOutcome outcome)
{
    if (outcome == EOutcome::Canceled)
        ReportProgress(100);
    {
        // Runs at the end of this block, after Restore and also when that throws. The pointer is
        // withdrawn before the image is destroyed, or the administration would keep one to a dead
        // buffer.
        const CAtScopeEnd forget([this] {
            const CAutoLock lock(*m_environment.parameters->GetLock());
            GetOfflineParameters().GetBufferAdministration().SaveInstead(nullptr);
            m_beforeImage.reset();
        });
        // There is no image when the run failed before Prepare made one; nothing has been read
        // from the device then.
        if (outcome != EOutcome::Finished && m_beforeImage)
            Restore(*m_beforeImage);
    }
    // Also after a cancel: the frame may have saved meanwhile, and edits from before the upload may still be unsaved.
    m_environment.persistenceManager->SetDirty();
}

void CUploadService::Restore(const CBinaryBuffer& beforeImage)
{
    const CAutoLock lock(*m_environment.parameters->GetLock());
    IVirtualMemory& store = GetOfflineParameters();
    store.GetBufferAdministration().CopyFrom(beforeImage);
    store.RunUpdaters();
    store.GetBufferAdministration().CommitEdit();
    // Comes last, so that it also covers what the copy, the updaters and the commit have marked.
    // The save is still ensured by SetDirty in Conclude.
    store.GetBufferAdministration().ClearModified();
}

const CTransferService::STexts CDownloadService::Texts = {
    .progressKey = u"DOWNLOAD_SERVICE_PROGRESS",
    .parameterFailedKey = u"DOWNLOAD_SERVICE_ERROR_WRITING_PARAM",
    .logText = u"Error during download",
    .started = u"Download started.",
    .finished = u"Download finished.",
    .failed = u"Download finished with error.",
    .canceled = u"Download aborted.",
};

CDownloadService::CDownloadService(const CUpDownLoadEnvironment& environment)
    : CTransferService(environment, Texts)
{
}

bool CDownloadService::CheckUnappliedData()
{
    Platform::CriticalSection& storesLock = *m_environment.parameters->GetLock();
    IVirtualMemory& store = GetOfflineParameters();
    {
        // Held for the query only: the dialog below waits for the user, and other threads need the
        // stores meanwhile.
        const CAutoLock lock(storesLock);
        if (!store.GetBufferAdministration().HasChanges())
            return true;
    }
    const std::int32_t answer
        = CUserDialog(m_environment.containerServices)
              .ShowDialog(FdtMessageQuestion, GetLanguageText(u"DOWNLOAD_SERVICE_PROGRESS"),
                  GetLanguageText(u"DOWNLOAD_SERVICE_UNAPPLIED_DATA"), FdtButtonsOkCancel, FdtAnswerCancel - 1);
    // Any answer but OK keeps the edits and refuses the download.
    if (answer != FdtAnswerOk)
        return false;
    const CAutoLock lock(storesLock);
    store.GetBufferAdministration().ResetEdit();
    // After the reset, so that the updaters work on the values that remain and not on the
    // discarded edits.
    store.RunUpdaters();
    return true;
}

void CDownloadService::Prepare() { Platform::Sleep(PauseBeforeDownload); }

void CDownloadService::TransferParameter(std::uint32_t parameterId)
{
    // Not before the list is there: building it takes over what is the device's own.
    if (!m_keptValues)
        m_keptValues.emplace(GetOfflineParameters(), GetOfflineParameters().GetReadableParameterIds());
    GetCommunication().WriteParameter(parameterId, false);
}

void CDownloadService::Conclude(EOutcome outcome)
{
    // Read before the reset. The values are kept from the first TransferParameter on, so a
    // download cancelled before its first parameter shows no message about an incomplete device.
    const bool hasWritten = m_keptValues.has_value();
    m_keptValues.reset();
    // Unlike the data set, the device does not get back what it had.
    if (hasWritten && outcome != EOutcome::Finished)
        m_environment.notification->SignalError(GetLanguageText(u"DOWNLOAD_SERVICE_INCOMPLETE"));
}
