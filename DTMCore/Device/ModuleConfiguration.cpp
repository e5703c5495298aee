/*
 * Keeps the chosen modules in step between the export service, which works with them, the stored
 * text and the part meant for the bus master. SetUp applies a GSD file, Restore brings the stored
 * choice back, and Set takes a new one and carries it to the channels, the bus master part, the
 * audit trail and the save request. The choice and the bus master part are changed in the service
 * under the lock of the parameters. Changes of channel parameters decide whether the module
 * control may be edited.
 */
#include "DTMCore/Device/ModuleConfiguration.h"

#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Documents/AuditTrailEvent.h"
#include "DTM/Documents/XMLComparer.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DTMSpecific/Controls.h"
#include "DeviceModel/Profibus/ProfibusDeviceModel.h"
#include "DeviceModel/Profibus/ProfibusExportService.h"
#include "DeviceModel/Services/AuditService.h"

CProfibusExportService& CModuleConfiguration::GetService() const { return *m_model.GetProfibusExportService(); }

void CModuleConfiguration::SetUp(const CGsdExtractor& gsd)
{
    GetService().ApplyGsd(gsd);
    // Emptied first, because UpdateBusMasterPart leaves the text alone when there is no GSD file.
    // Restore takes an empty text as the sign that the part has to be filled in.
    m_busInformation.SetModuleConfiguration({});
    UpdateBusMasterPart();
}

void CModuleConfiguration::Restore()
{
    // Comes before the bus master part is looked at, so that a part filled in below is made after
    // the stored modules were chosen.
    RestoreChoice();
    // The data set was made without a GSD file.
    if (m_busInformation.GetModuleConfiguration().empty())
        UpdateBusMasterPart();
}

void CModuleConfiguration::RestoreChoice()
{
    const _bstr_t stored = m_stored.GetValue();
    if (stored.empty()) {
        GetService().RebuildChannels(false);
        return;
    }
    // A mismatch is only logged: the bus master part and the channels are restored all the same,
    // with what the service has accepted.
    if (!Choose(stored))
        GetLogger().Log(LOG_LEVEL_WARNING, m_dtm.GetTag(), HERE,
            u"Persistent module configuration data does not match with GSD information.", {});
    SetBusMasterPart(m_busInformation.GetModuleConfiguration());
    GetService().RebuildChannels(true);
}

void CModuleConfiguration::Store()
{
    // Without a GSD file there is no choice that could replace the stored one.
    if (const _bstr_t configuration = GetService().GetDPV0ConfigurationToStore(); !configuration.empty())
        m_stored.SetValue(configuration);
}

_bstr_t CModuleConfiguration::Get() const { return GetService().GetDPV0Configuration(); }

_bstr_t CModuleConfiguration::GetSelectionLayout(const _bstr_t& configuration) const
{
    return GetService().GetModuleSelectionLayout(configuration);
}

bool CModuleConfiguration::IsStored(const _bstr_t& configuration) const
{
    const _bstr_t stored = m_stored.GetValue();
    // Equal text needs no parsing. Texts that differ are compared as XML and may still be equal;
    // when one cannot be loaded or lacks the root node, the result stays false and Set treats the
    // configuration as new.
    if (configuration == stored)
        return true;
    bool isEqual = false;
    IgnoreFailureOf([&] {
        const auto getRoot = [](const _bstr_t& text) {
            return GetXMLLoader()
                .LoadFromString(text, false, GetNullNamespaceManager())
                ->selectSingleNode(u"/DPV0Configuration");
        };
        const IXMLDOMNodePtr first = getRoot(stored);
        const IXMLDOMNodePtr second = getRoot(configuration);
        isEqual = first && second && CXMLComparer::IsEqual(first, second);
    });
    return isEqual;
}

bool CModuleConfiguration::Set(const _bstr_t& configuration)
{
    // An unchanged choice ends here, without a rebuild, an audit entry or a request to save.
    if (IsStored(configuration))
        return true;
    // Read before Choose, which can change the service's choice even when it fails; this copy is
    // the way back.
    const _bstr_t previous = GetService().GetDPV0Configuration();
    if (!Choose(configuration)) {
        // What stands in front of an unreadable place was taken, but neither the channels nor the bus master know it.
        Choose(previous);
        return false;
    }
    m_stored.SetValue(configuration);
    // The result only goes to the caller: even when it is false, the new choice stays stored, is
    // logged and asks to be saved.
    const bool hasChannels = GetService().RebuildChannels(false);
    UpdateBusMasterPart();
    LogChange();
    m_dtm.SignalSaveRequest();
    return hasChannels;
}

void CModuleConfiguration::LogChange()
{
    IAuditService& audit = *m_model.GetAuditService();
    // Without a transaction there is no audit entry, but the change itself stands.
    if (!audit.StartTransaction())
        return;
    CAuditTrailEvent event;
    event.InitFunctionEvent(u"Module configuration is changed");
    audit.LogEvent(event.GetXML(), false);
    audit.StopTransaction();
}

bool CModuleConfiguration::SetBusMasterPart(const _bstr_t& text)
{
    // Held over both steps, so that the part read back belongs to the text just set. A text that
    // the service rejects leaves the bus information as it was.
    const CAutoLock lock(*m_model.GetParameters().GetLock());
    if (!GetService().SetBusMasterConfigurationPart(text))
        return false;
    // With a GSD file the service's own form of the part is kept, without one the text as it was
    // given.
    m_busInformation.SetModuleConfiguration(
        GetService().HasGsd() ? GetService().GetBusMasterConfigurationPart() : text);
    return true;
}

void CModuleConfiguration::UpdateBusMasterPart()
{
    const CAutoLock lock(*m_model.GetParameters().GetLock());
    // Without a GSD file the part would describe another device, and be stored.
    if (GetService().HasGsd())
        m_busInformation.SetModuleConfiguration(GetService().GetBusMasterConfigurationPart());
}

// False does not mean that nothing has changed: the readable beginning may have been taken. Set
// then chooses the previous configuration again, RestoreChoice goes on with what there is.
bool CModuleConfiguration::Choose(const _bstr_t& configuration)
{
    const CAutoLock lock(*m_model.GetParameters().GetLock());
    return GetService().SetDPV0Configuration(configuration);
}

void CModuleConfiguration::FillParameters(const IXMLDOMNodePtr& document) const
{
    GetService().FillChannelReferences(document);
}

void CModuleConfiguration::OnChannelParametersChanged(const _bstr_t& channelId, const _bstr_t& document) const
{
    const IXMLDOMDocument2Ptr parameters = GetXMLLoader().LoadFromString(document, true, GetFdtNamespaceManager());
    const IXMLDOMNodePtr channel = parameters->selectSingleNode(u"//(FDTBasicChannel|FDTChannel)");
    if (!channel)
        return;
    const _bstr_t protection = CXMLUtilities::GetAttributeValue(channel, {}, u"protectedByChannelAssignment");
    // When channel A becomes protected, the control gets "0". If A is released while B is still
    // protected, nothing is sent; once B is released too, the control gets "1".
    const bool isProtected = CConversions::ToBool(protection);
    // While another channel keeps the modules locked, nothing changes with this one.
    if (isProtected || !GetService().IsAnyChannelProtected(channelId))
        m_dtm.GetUIManager().NotifyControl(ModuleControl, ControlUpdate::ModulesEditable, isProtected ? u"0" : u"1");
}
