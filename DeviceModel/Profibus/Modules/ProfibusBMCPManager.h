#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <span>
#include <vector>

class CGsdExtractor;
class CPrimitiveParameter;
class CProfibusModuleManager;
class IVirtualMemory;

// The bus-master configuration part: the bytes with which a PROFIBUS master takes the device into its cyclic exchange,
// as hexadecimal text. The frame carries them between the DTM and the master's own configuration.
class CProfibusBMCPManager {
public:
    // The GSD file is read here alone; modules and store are not owned. The store holds the user parameters.
    CProfibusBMCPManager(
        const CGsdExtractor& gsd, const CProfibusModuleManager& modules, IVirtualMemory& userParameters);

    _bstr_t GetBusMasterConfigurationPart() const;
    // False, with nothing changed, for a text that is not whole. The configuration of the modules is not taken from it.
    bool SetBusMasterConfigurationPart(const _bstr_t& text);

private:
    using Bytes = std::vector<std::uint8_t>;

    // Those that fit into the user parameters' bytes, in their order.
    std::vector<CPrimitiveParameter*> GetUserParameters() const;
    Bytes MakeParameterisation() const;
    Bytes MakeConfiguration() const;

    const CProfibusModuleManager& m_modules;
    IVirtualMemory& m_userParameters;
    Bytes m_slave; // abilities and limits of the device
    Bytes m_parameterisationHead; // the user parameters follow it
    Bytes m_tables; // three blocks that nobody fills here
};
