#pragma once

#include "DeviceModel/Profibus/Gsd/ProfibusModule.h"
#include "DeviceModel/Profibus/Modules/ModuleParameters.h"

class CProfibusChannelManager;

// The modules that the device offers, the one chosen for each of its slots, and the parameters that travel to the
// device when the bus starts. The frame and its module editor exchange the choice as a "DPV0Configuration" document.
class CProfibusModuleManager final : public IModuleParameters, public IUserParameters {
public:
    // The chosen modules stay as they are while a channel is protected. The manager is not owned; none is asked when
    // null.
    void SetChannelManager(const CProfibusChannelManager* channels) { m_channels = channels; }
    // Drops all that was there but the user parameters.
    void SetModules(const CProfibusModules& modules, const CProfibusModuleSlots& slots);

    const CProfibusModuleSlots& GetSlots() const { return m_slots; }
    const CProfibusModules& GetModules() const { return m_modules; }
    const std::vector<std::uint32_t>& GetUserParameters() const { return m_userParameters; }
    // The one in a slot; null when there is none.
    const CProfibusModule* FindSelectedModule(const CProfibusModuleSlot& slot) const;

    void AddModuleParameter(std::int32_t moduleNumber, std::uint32_t parameterId) override;
    void AddUserParameter(std::uint32_t parameterId) override { m_userParameters.push_back(parameterId); }

    // A document without slots and modules when it cannot be built.
    _bstr_t GetDPV0Configuration() const;
    _bstr_t BuildDPV0Configuration() const; // throws instead
    // Only the chosen modules count. False while a channel is protected, and for a document that cannot be read; the
    // choices in front of the unreadable place stay then.
    bool SetDPV0Configuration(const _bstr_t& configuration);

private:
    CProfibusModules m_modules;
    CProfibusModuleSlots m_slots;
    std::vector<std::uint32_t> m_userParameters;
    const CProfibusChannelManager* m_channels = nullptr;
};
