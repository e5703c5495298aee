#pragma once

#include "DeviceModel/Common/Initializers.h"

// Creates the parameters of the device in a store, with their links, collections, updaters and actions.
class CParameterInitializer final : public CParameterInitializerBase {
public:
    using CParameterInitializerBase::CParameterInitializerBase;

    // A failure is logged and ends here: what was created before it stays.
    void Initialize() override;

private:
    void Define();
};
