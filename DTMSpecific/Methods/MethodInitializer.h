#pragma once

#include "DeviceModel/Common/Initializers.h"

// Gives the device model its methods, and the actions that run before a point of the characteristic is transferred.
class CMethodInitializer final : public CMethodInitializerBase {
public:
    using CMethodInitializerBase::CMethodInitializerBase;

    void Initialize() override;

private:
    void AddMethods() const;
    void AddTablePointActions() const;
};
