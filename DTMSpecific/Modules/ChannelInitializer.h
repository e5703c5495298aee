#pragma once

#include "DeviceModel/Common/Initializers.h"

class IModuleParameters;
class INameLookup;

// Tells which parameters the modules of the GSD file exchange with the master in each cycle.
class CProfibusChannelInitializer final : public IInitializer {
public:
    // The lookup knows the modules by their names in the GSD file.
    CProfibusChannelInitializer(IModuleParameters& modules, const INameLookup& names)
        : m_modules(modules)
        , m_names(names)
    {
    }

    // A module that the GSD file does not name is logged and ends it; the modules before it keep their parameters.
    void Initialize() override;

private:
    IModuleParameters& m_modules;
    const INameLookup& m_names;
};
