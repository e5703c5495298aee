#pragma once

#include "DeviceModel/Parameters/VirtualMemory.h"
#include "DeviceModel/Profibus/Channels/ProfibusChannelManager.h"
#include "DeviceModel/Profibus/Modules/ProfibusBMCPManager.h"
#include "DeviceModel/Profibus/Modules/ProfibusModuleManager.h"
#include "DeviceModel/Services/ExportService.h"

#include <optional>

class CDTMBase;
class CGsdExtractor;
class ICommandBasedCommunication;

constexpr std::uint32_t UserParameterStoreId = 10;

// Adds what a PROFIBUS device tells the frame beside its variables: its modules, their channels, and the bytes for the
// bus master. All of it comes from the GSD file; without one there are no modules. The frame's thread.
class CProfibusExportService final : public CExportServiceBase {
public:
    // None is owned.
    CProfibusExportService(ICommonServices& commonServices, IParameters& parameters, IAuditService* auditService,
        CDTMBase& dtm, const ICommandBasedCommunication& communication, IModuleTables& tables);

    // The reader is not kept. The chosen modules are those of the file afterwards.
    void ApplyGsd(const CGsdExtractor& gsd);

    // Else there is nothing to choose modules from.
    bool HasGsd() const { return m_hasGsd; }
    // A document without slots and modules when there are none.
    _bstr_t GetDPV0Configuration() const { return m_modules.GetDPV0Configuration(); }
    // For the data set: empty when there is no GSD file to judge by, so that what is stored must stay.
    _bstr_t GetDPV0ConfigurationToStore() const;
    // See CProfibusModuleManager; false without a GSD file too. The channels are rebuilt by the caller.
    bool SetDPV0Configuration(const _bstr_t& configuration)
    {
        return m_hasGsd && m_modules.SetDPV0Configuration(configuration);
    }
    // The layout of the page on which users choose modules.
    _bstr_t GetModuleSelectionLayout(const _bstr_t& configuration) const;
    // Empty and false before the first ApplyGsd.
    _bstr_t GetBusMasterConfigurationPart() const;
    bool SetBusMasterConfigurationPart(const _bstr_t& text);

    // See CProfibusChannelManager.
    bool RebuildChannels(bool restore) { return m_channels.RebuildChannels(restore); }
    void FillChannelReferences(const IXMLDOMNodePtr& document) const { m_channels.FillChannelReferences(document); }
    bool IsAnyChannelProtected(const _bstr_t& exceptId) const { return m_channels.IsAnyChannelProtected(exceptId); }

    const CProfibusModuleManager& GetModuleManager() const { return m_modules; }

private:
    CDTMBase& m_dtm;
    IModuleTables& m_tables;
    CVirtualMemory m_userParameters;
    CProfibusModuleManager m_modules;
    CProfibusChannelManager m_channels;
    std::optional<CProfibusBMCPManager> m_busMaster; // from the first GSD file on
    bool m_hasGsd = false;
};
