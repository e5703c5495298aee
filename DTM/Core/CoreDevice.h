#pragma once

#include "DTM/Core/Device/DeviceIdentity.h"
#include "DTM/Core/Device/ModuleConfiguration.h"
#include "DTM/Core/NamedItems.h"
#include "DTM/Core/Requests/DocumentationRequests.h"
#include "DTM/Core/Requests/EditSessions.h"
#include "DTM/Core/Requests/Transfers.h"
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
