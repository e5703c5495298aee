#pragma once

#include "DeviceModel/Services/TransferServices.h"

// Writes the data set into a Y6 PA.
class CDeviceSpecificDownloadService final : public CDownloadService {
public:
    using CDownloadService::CDownloadService;

private:
    void BuildParameterList() override;
};
