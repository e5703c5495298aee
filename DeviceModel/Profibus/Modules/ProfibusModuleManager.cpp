#include "DeviceModel/Profibus/Modules/ProfibusModuleManager.h"

void CProfibusModuleManager::SetModules(const CProfibusModules& modules, const CProfibusModuleSlots& slots)
{
    m_modules = modules;
    m_slots = slots;
}

const CProfibusModule* CProfibusModuleManager::FindSelectedModule(const CProfibusModuleSlot& slot) const
{
    const auto found = slot.selectedModule != NoModule ? m_modules.find(slot.selectedModule) : m_modules.end();
    return found != m_modules.end() ? &found->second : nullptr;
}

void CProfibusModuleManager::AddModuleParameter(std::int32_t moduleNumber, std::uint32_t parameterId)
{
    if (const auto found = m_modules.find(moduleNumber); found != m_modules.end())
        found->second.processData.push_back(parameterId);
}
