#pragma once

#include <cstdint>

class ICommonServices;
class INameLookup;
class IVirtualMemory;

// The names of modules and slots are in the name lookup, under their number plus these.
constexpr std::uint32_t ModuleNameBase = 0xEE0000;
constexpr std::uint32_t SlotNameBase = 0xFF0000;

// Takes the process values of the modules, in the order of their bytes on the bus.
class IModuleParameters {
public:
    virtual ~IModuleParameters() = default;

    // Does nothing for a module that the GSD file does not name.
    virtual void AddModuleParameter(std::int32_t moduleNumber, std::uint32_t parameterId) = 0;
};

// Takes the parameters that travel to the device when the bus starts, in the order of their bytes.
class IUserParameters {
public:
    virtual ~IUserParameters() = default;

    virtual void AddUserParameter(std::uint32_t parameterId) = 0;
};

// What the device adds to its GSD file each time one is applied. Belongs to a layer above this one.
class IModuleTables {
public:
    virtual ~IModuleTables() = default;

    virtual void FillModules(IModuleParameters& modules, const INameLookup& names) = 0;
    // Creates the parameters in the store, then names them.
    virtual void CreateUserParameters(
        IUserParameters& parameters, ICommonServices& commonServices, IVirtualMemory& store)
        = 0;
};
