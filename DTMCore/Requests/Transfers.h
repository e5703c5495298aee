#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"

#include <memory>
#include <vector>

class CCommandQueue;
class CDTMBase;
class CDeviceModelBase;

// Uploads and downloads of the whole data set. Frame and user interfaces hear once of the end of each one that was
// accepted; the frame does not when it has cancelled the transfer itself.
class CTransfers {
public:
    // None is owned.
    CTransfers(CDTMBase& dtm, CDeviceModelBase& model, CCommandQueue& requests)
        : m_dtm(dtm)
        , m_model(model)
        , m_requests(requests)
    {
    }

    // On the frame's thread. Both false when the transfer is not accepted.
    bool RequestUpload(const _bstr_t& invokeId) { return Request(Upload, invokeId); }
    bool RequestDownload(const _bstr_t& invokeId) { return Request(Download, invokeId); }
    bool IsRequested() const; // one waits or runs
    // On behalf of the frame: ends the transfer with the id, if it still waits or runs.
    void Cancel(const _bstr_t& invokeId);
    // The DTM leaves the device.
    void CancelAll();

private:
    struct SDirection;
    struct STransfer;
    enum class EOutcome { Done, Failed, Canceled };

    bool Request(const SDirection& direction, const _bstr_t& invokeId);
    void Run(STransfer& transfer);
    // False when there is no need to any more.
    bool Begin(STransfer& transfer);
    EOutcome Perform(STransfer& transfer);
    void End(STransfer& transfer, EOutcome outcome);
    void CancelUnderLock(STransfer& transfer);

    static const SDirection Upload;
    static const SDirection Download;

    CDTMBase& m_dtm;
    CDeviceModelBase& m_model;
    CCommandQueue& m_requests;
    mutable Platform::CriticalSection m_lock; // guards the list and what changes in its members
    std::vector<std::shared_ptr<STransfer>> m_transfers; // that have not ended
};
