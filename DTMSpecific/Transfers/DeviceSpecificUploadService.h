#pragma once

#include "DeviceModel/Services/TransferServices.h"

// Reads the data set of a Y6 PA.
class CDeviceSpecificUploadService final : public CUploadService {
public:
    using CUploadService::CUploadService;

private:
    void BuildParameterList() override;
};
