#pragma once

#include "OfflineParameterization/Pages/StoredParameters.h"

namespace Offline {

// Who the device is, for reading alone.
class CStoredBusInformation final : public CStoredParameters {
public:
    CStoredBusInformation(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
};

}
