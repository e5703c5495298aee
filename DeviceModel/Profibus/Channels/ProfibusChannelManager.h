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
        const ICommandBasedCommunication& communication, const CProfibusModuleManager& modules)
        : m_dtm(dtm)
        , m_parameters(parameters)
        , m_communication(communication)
        , m_modules(modules)
    {
    }

    void SetVendorName(const _bstr_t& name) { m_vendorName = name; }

    // Replaces all channels. False when one could not be created, or a slot or its module is missing; the others are
    // there then. With restore, the channels get back what the data set keeps of them.
    bool RebuildChannels(bool restore);
    // Writes slots, modules and the ids of their channels into the DTM's parameter document.
    void FillChannelReferences(const IXMLDOMNodePtr& document) const;
    // Whether the frame has assigned one, so that its module must stay. The one with this id does not count.
    bool IsAnyChannelProtected(const _bstr_t& exceptId = {}) const;

private:
    // What the documents of a channel say beside what follows from its parameter.
    struct SProperties {
        _bstr_t tag;
        _bstr_t protection = u"0";
        _bstr_t frameApplicationTag;

        bool operator==(const SProperties&) const = default;
    };

    bool CreateProcessChannel(std::uint32_t parameterId, bool restore);
    SProperties ReadProperties(const _bstr_t& channelId, const _bstr_t& protocolId, bool restore) const;
    _bstr_t BuildChannelParameterDocument(const CPrimitiveParameter& parameter, const SProperties& properties) const;

    CDTMBase& m_dtm;
    const IParameters& m_parameters;
    const ICommandBasedCommunication& m_communication;
    const CProfibusModuleManager& m_modules;
    _bstr_t m_vendorName;
    std::uint32_t m_channelCount = 0; // of the present rebuild
};
