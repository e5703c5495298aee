#pragma once

#include "Platform/Text/Bstr.h"

#include <vector>

class CDTMBase;
class SourceLocation;

// The protocols that a channel names to the frame.
class CChannelProtocols {
public:
    // One that is added twice is named twice.
    void Add(const _bstr_t& protocolId, const _bstr_t& name) { m_protocols.push_back({ protocolId, name }); }
    // Letter case does not count.
    bool Contains(const _bstr_t& protocolId) const;
    // For the frame's question; told to be uninitialized without any protocol.
    HRESULT Answer(const CDTMBase& dtm, const SourceLocation& here, BSTR* protocols) const;

private:
    struct SProtocol {
        _bstr_t id;
        _bstr_t name;
    };

    std::vector<SProtocol> m_protocols;
};
