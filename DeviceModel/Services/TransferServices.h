#pragma once

#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Parameters/ParameterStore.h"

#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

class CPersistenceManager;
class IAuditService;
class ICommonServices;
class ICommunication;
class IIdentificationService;

// What upload and download work with; not owned. Without an identification service no device is the right one.
struct CUpDownLoadEnvironment {
    ICommunication* communication = nullptr;
    IParameters* parameters = nullptr;
    ICommonServices* commonServices = nullptr;
    IDTMNotification* notification = nullptr;
    IIdentificationService* identificationService = nullptr;
    IDTMStatus* status = nullptr;
    CPersistenceManager* persistenceManager = nullptr;
    IAuditService* auditService = nullptr;
    IContainerServices* containerServices = nullptr;
};

// What the upload and the download of the whole data set have in common. A transfer blocks its thread; Cancel and
// SetInvokeId may come from other threads meanwhile.
class ITransferService {
public:
    virtual ~ITransferService() = default;

    // Appends to the list of the parameters to transfer.
    virtual void AddParameter(std::uint32_t parameterId) = 0;
    // Ends the transfer before its next parameter; before it has begun, keeps it from beginning.
    virtual void Cancel(const _bstr_t& invokeId) = 0;
    // Announces a new transfer: it does not inherit the cancel of an earlier one.
    virtual void SetInvokeId(const _bstr_t& invokeId) = 0;
    // Whether the transfer may start; edits that were never applied are discarded then.
    virtual bool CheckUnappliedData() = 0;
};

// Reads the device into the offline data set. True when every parameter was transferred that ICommunication does not
// pass over; otherwise the data set is as it was before.
class IUploadService : public virtual ITransferService {
public:
    virtual bool PerformUploadFromDevice(bool& isCanceled) = 0;
};

// Writes the offline data set into the device. True when the device has confirmed every parameter that ICommunication
// does not pass over.
class IDownloadService : public virtual ITransferService {
public:
    virtual bool PerformDownloadToDevice(bool& isCanceled) = 0;
};

// The course of a transfer: audit trail, check of the device, list, progress, cancel and outcome.
class CTransferService : public virtual ITransferService {
public:
    void AddParameter(std::uint32_t parameterId) override { m_parameterIds.push_back(parameterId); }
    void Cancel(const _bstr_t&) override { m_isCanceled = true; }
    void SetInvokeId(const _bstr_t&) override { m_isCanceled = false; }

protected:
    // What a direction has texts for: language keys first, then the log, then the audit trail.
    struct STexts {
        const OLECHAR* progressKey;
        const OLECHAR* parameterFailedKey;
        const OLECHAR* logText;
        const OLECHAR* started;
        const OLECHAR* finished;
        const OLECHAR* failed;
        const OLECHAR* canceled;
    };
    enum class EOutcome { Finished, Failed, Canceled };

    CTransferService(const CUpDownLoadEnvironment& environment, const STexts& texts)
        : m_environment(environment)
        , m_texts(texts)
    {
    }

    // Fills the list for one transfer: clears it first. The offline store is the selected one; a device specific
    // service may read the device meanwhile.
    virtual void BuildParameterList() { }
    void ClearParameterList() { m_parameterIds.clear(); }
    IVirtualMemory& GetOfflineParameters() const;
    ICommunication& GetCommunication() const { return *m_environment.communication; }

    bool Perform(bool& isCanceled);
    // In this order; the offline store is the selected one. A failure of the first three makes the transfer fail.
    virtual void Prepare() { }
    virtual void TransferParameter(std::uint32_t parameterId) = 0;
    virtual void Complete() { }
    virtual void Conclude(EOutcome) { }
    void ReportProgress(std::int32_t percent);

    const CUpDownLoadEnvironment m_environment;

private:
    EOutcome Transfer();
    // False when it was cancelled.
    bool TransferList();
    void LogToAuditTrail(const OLECHAR* text);

    const STexts& m_texts;
    std::vector<std::uint32_t> m_parameterIds;
    std::atomic<bool> m_isCanceled = false;
};

class CUploadService : public IUploadService, public CTransferService {
public:
    explicit CUploadService(const CUpDownLoadEnvironment& environment);

    bool PerformUploadFromDevice(bool& isCanceled) override { return Perform(isCanceled); }
    // Always true: what the device holds replaces the edits.
    bool CheckUnappliedData() override;

private:
    void Prepare() override;
    void TransferParameter(std::uint32_t parameterId) override;
    void Complete() override;
    void Conclude(EOutcome outcome) override;
    void Restore(const CBinaryBuffer& beforeImage);

    static const STexts Texts;

    std::optional<CBinaryBuffer> m_beforeImage; // the offline values, while a transfer runs
};

class CDownloadService : public IDownloadService, public CTransferService {
public:
    explicit CDownloadService(const CUpDownLoadEnvironment& environment);

    bool PerformDownloadToDevice(bool& isCanceled) override { return Perform(isCanceled); }
    // Asks the user before it discards edits; on the frame's thread.
    bool CheckUnappliedData() override;

private:
    void Prepare() override;
    void TransferParameter(std::uint32_t parameterId) override;
    void Conclude(EOutcome outcome) override;

    static const STexts Texts;

    // While a transfer runs: what the actions of the parameters read back must not replace what is still to be written.
    std::optional<CKeptValues> m_keptValues;
};
