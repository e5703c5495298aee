#pragma once

#include "Platform/Xml/Dom.h"

class CDTMBase;
class SourceLocation;

// The protocols that a channel names to the frame.
class CChannelProtocols {
public:
    CChannelProtocols();

    // One that is added twice is named twice.
    void Add(const _bstr_t& protocolId, const _bstr_t& name);
    // Letter case does not count.
    bool Contains(const _bstr_t& protocolId) const;
    // For the frame's question; told to be uninitialized without any protocol.
    HRESULT Answer(const CDTMBase& dtm, const SourceLocation& here, BSTR* protocols) const;

private:
    const IXMLDOMDocument2Ptr m_document;
};
