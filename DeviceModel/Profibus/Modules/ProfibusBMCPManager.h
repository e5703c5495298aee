#pragma once

#include "Platform/Text/Bstr.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

class CGsdExtractor;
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

    Bytes GetUserParameterBytes() const;
    void SetUserParameterBytes(std::span<const std::uint8_t> bytes);
    Bytes GetModuleConfiguration() const;

    const CProfibusModuleManager& m_modules;
    IVirtualMemory& m_userParameters;
    std::array<std::uint8_t, 16> m_slave {}; // its abilities and limits
    std::array<std::uint8_t, 12> m_parameterisation {}; // the head of the telegram; the user parameters follow it
    Bytes m_tables; // three blocks that nobody fills here
};
