#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "Platform/Text/Variant.h"

#include <cstdint>

class CBrandingManager;
class CDTMBase;
class CDeviceIdentity;
class CDeviceModelBase;
class CDocumentationRequests;
class CEditSessions;
class CGsdExtractor;
class CMasterSlaveBusInfo;
class CTransfers;

// The small things that user interfaces ask of the DTM, and have it do, by name. The frame's thread.
class CNamedItems {
public:
    // What the items stand for; the objects are not owned.
    struct SSources {
        CDTMBase& dtm;
        CDeviceModelBase& model;
        const CBrandingManager& branding;
        const CGsdExtractor& gsd;
        const CMasterSlaveBusInfo& busInformation;
        CDeviceIdentity& identity;
        CEditSessions& editSessions;
        const CTransfers& transfers;
        CDocumentationRequests& documentation;
        _bstr_t deviceType; // its name
        std::uint32_t cyclicReadingInterval = 0;
        _bstr_t pdTag;
    };

    explicit CNamedItems(const SSources& sources)
        : m_sources(sources)
    {
    }

    // Empty for an unknown name.
    _variant_t Get(const _bstr_t& name) const;
    // Whether the value was accepted; an unknown name is thrown.
    bool Set(const _bstr_t& name, const _variant_t& value);

private:
    SSources m_sources;
};
