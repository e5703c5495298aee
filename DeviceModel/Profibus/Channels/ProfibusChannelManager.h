#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>

class CDTMBase;
class CPrimitiveParameter;
class CProfibusModuleManager;
class ICommandBasedCommunication;
class IParameters;

// Creates the channels that the DTM offers the frame: one for each cyclic value of the modules in its slots. The
// channels belong to the DTM's collection. The frame's thread.
class CProfibusChannelManager {
public:
    // None is owned.
    CProfibusChannelManager(CDTMBase& dtm, const IParameters& parameters,
        const ICommandBasedCommunication& communication, const CProfibusModuleManager& modules);

    void SetVendorName(const _bstr_t& name) { m_vendorName = name; }

    // Replaces all channels. False when one could not be created, or a slot or its module is missing; the others are
    // there then. With restore, the channels get back what the data set keeps of them.
    bool RebuildChannels(bool restore);
    // Writes slots, modules and the ids of their channels into the DTM's parameter document.
    void FillChannelReferences(const IXMLDOMNodePtr& document) const;
    // Whether the frame has assigned one, so that its module must stay.
    bool IsAnyChannelProtected() const;

private:
    bool CreateProcessChannel(std::uint32_t parameterId, bool restore);

    CDTMBase& m_dtm;
    const IParameters& m_parameters;
    const ICommandBasedCommunication& m_communication;
    const CProfibusModuleManager& m_modules;
    _bstr_t m_vendorName;
    std::uint32_t m_channelCount = 0; // of the present rebuild
};
