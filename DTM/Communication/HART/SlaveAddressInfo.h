#pragma once

#include "DTM/Communication/Profibus/BusInformation.h"

// The HART form of the bus information.
class CSlaveAddressInfo final : public CBusInformation {
public:
    CSlaveAddressInfo();

    std::unique_ptr<CBusInformation> Clone() const override { return std::make_unique<CSlaveAddressInfo>(*this); }
};
