#pragma once

#include "DTM/Framework/DataSet/StringObject.h"
#include "DeviceModel/Profibus/Gsd/GsdExtractor.h"

class CDTMBase;
class CMasterSlaveBusInfo;
class CProfibusDeviceModel;
class CProfibusExportService;

// Which modules the device has in its cyclic exchange: keeps the choice of the export service, what the data set stores
// of it and what the bus master gets to know in line. The frame's thread, but for UpdateBusMasterPart.
class CModuleConfiguration {
public:
    // None is owned. The stored text is a DPV0Configuration document, or empty.
    CModuleConfiguration(
        CDTMBase& dtm, CProfibusDeviceModel& model, CMasterSlaveBusInfo& busInformation, CStringObject& stored)
        : m_dtm(dtm)
        , m_model(model)
        , m_busInformation(busInformation)
        , m_stored(stored)
    {
    }

    // Takes over what the device's GSD file offers, with its own choice.
    void SetUp(const CGsdExtractor& gsd);
    // Puts what the data set holds into force, and makes the channels.
    void Restore();
    // Before the data set is stored.
    void Store();

    _bstr_t Get() const;
    // False when it is refused, or when not all of its channels could be made. Failures are thrown.
    bool Set(const _bstr_t& configuration);
    _bstr_t GetSelectionLayout(const _bstr_t& configuration) const;
    // What the frame gives back of the bus master's part; the chosen modules stay in it. False when it is refused.
    bool SetBusMasterPart(const _bstr_t& text);
    // The user parameters in it have changed. Any thread.
    void UpdateBusMasterPart();
    void FillParameters(const IXMLDOMNodePtr& document) const;

    // Tells the control that chooses the modules whether it may.
    void OnChannelParametersChanged(const _bstr_t& channelId, const _bstr_t& document) const;

private:
    CProfibusExportService& GetService() const;
    void RestoreChoice();
    // The modules are the bus master's too, under the stores' lock.
    bool Choose(const _bstr_t& configuration);
    bool IsStored(const _bstr_t& configuration) const;
    void LogChange();

    CDTMBase& m_dtm;
    CProfibusDeviceModel& m_model;
    CMasterSlaveBusInfo& m_busInformation;
    CStringObject& m_stored;
};
