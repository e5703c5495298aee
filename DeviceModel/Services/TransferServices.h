#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>

// What the upload and the download of the whole data set have in common. Cancel and SetInvokeId may come from other
// threads while a transfer runs.
class ITransferService {
public:
    virtual ~ITransferService() = default;

    // Appends to the list of the parameters to transfer.
    virtual void AddParameter(std::uint32_t parameterId) = 0;
    virtual void Cancel(const _bstr_t& invokeId) = 0;
    virtual void SetInvokeId(const _bstr_t& invokeId) = 0;
    // Whether the transfer may start; edits that were never applied are discarded then.
    virtual bool CheckUnappliedData() = 0;
};

// Reads the device into the offline data set. True when every parameter was transferred.
class IUploadService : public ITransferService {
public:
    virtual bool PerformUploadFromDevice(bool& isCanceled) = 0;
};

// Writes the offline data set into the device. True when every parameter was transferred.
class IDownloadService : public ITransferService {
public:
    virtual bool PerformDownloadToDevice(bool& isCanceled) = 0;
};
