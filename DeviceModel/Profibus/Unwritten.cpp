/*
 * Defines the GSD loader and the members of the module, bus master and channel managers, nearly
 * all of which throw std::logic_error through Refuse. As that is marked noreturn, functions with a
 * result need no return statement. Callers meet the exception at run time.
 */
#include "DeviceModel/Profibus/Gsd/GsdExtractor.h"
#include "DeviceModel/Profibus/ProfibusExportService.h"

#include <stdexcept>

// Until their bodies are here.
[[noreturn]] static void Refuse() { throw std::logic_error("not written yet"); }

std::shared_ptr<const CGsdFile> LoadGsdFile(const _bstr_t&) { Refuse(); }
_bstr_t CProfibusModuleManager::GetDPV0Configuration() const { Refuse(); }
bool CProfibusModuleManager::SetDPV0Configuration(const _bstr_t&) { Refuse(); }
CProfibusBMCPManager::CProfibusBMCPManager(
    const CGsdExtractor&, const CProfibusModuleManager& modules, IVirtualMemory& userParameters)
    : m_modules(modules)
    , m_userParameters(userParameters)
{
    Refuse();
}
_bstr_t CProfibusBMCPManager::GetBusMasterConfigurationPart() const { Refuse(); }
bool CProfibusBMCPManager::SetBusMasterConfigurationPart(const _bstr_t&) { Refuse(); }
// Stores the references and reads nothing through them, so CProfibusExportService can pass its own
// members here while it is still under construction.
CProfibusChannelManager::CProfibusChannelManager(CDTMBase& dtm, const IParameters& parameters,
    const ICommandBasedCommunication& communication, const CProfibusModuleManager& modules)
    : m_dtm(dtm)
    , m_parameters(parameters)
    , m_communication(communication)
    , m_modules(modules)
{
}
bool CProfibusChannelManager::RebuildChannels(bool) { Refuse(); }
void CProfibusChannelManager::FillChannelReferences(const IXMLDOMNodePtr&) const { Refuse(); }
bool CProfibusChannelManager::IsAnyChannelProtected() const { Refuse(); }
