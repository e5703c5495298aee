#pragma once

#include "DTMCore/Device/DeviceIdentity.h"
#include "DTMCore/Device/ModuleConfiguration.h"
#include "DTMCore/NamedItems.h"
#include "DTMCore/Requests/DocumentationRequests.h"
#include "DTMCore/Requests/EditSessions.h"
#include "DTMCore/Requests/Transfers.h"
#include "DTMSpecific/Y6DeviceModel.h"

// The parts of the DTM that work on one device model, from the choice of its device type on.
struct SCoreDevice {
    struct SEnvironment {
        CDTMBase& dtm;
        const CBrandingManager& branding;
        CDeviceConnection& connection;
        CCommandQueue& requests;
        CMasterSlaveBusInfo& busInformation;
        CStringObject& dpv0Configuration;
        std::uint32_t cyclicReadingInterval;
    };

    SCoreDevice(const SEnvironment& environment, const _bstr_t& deviceType);

    CProfibusY6DeviceModel model;
    CGsdExtractor gsd;
    CModuleConfiguration modules;
    CDeviceIdentity identity;
    CEditSessions editSessions;
    CTransfers transfers;
    CDocumentationRequests documentation;
    CNamedItems items;
};
