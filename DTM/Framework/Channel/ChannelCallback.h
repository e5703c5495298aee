#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Fdt/Communication.h"

#include <cstdint>

class CDtmDeviceList;
class CDTMProxy;

// clang-format off

// What a channel asks the DTM that made it; the answers here are those of a DTM that does not care. The frame's thread.
class CChannelCallbackBase {
public:
    virtual ~CChannelCallbackBase() = default;

    // A document in place of the channel's own; "UNSUPPORTED" for none at all.
    virtual _bstr_t Callback_GetChannelParameters(const _bstr_t& /*channelId*/, const _bstr_t& /*protocolId*/) { return {}; }
    virtual bool Callback_SetChannelParameters(const _bstr_t& /*channelId*/, const _bstr_t& /*protocolId*/, const _bstr_t& /*document*/) { return true; }
    // A child was added or removed.
    virtual void Callback_OnChildChanged(const _bstr_t& /*channelId*/, CDTMProxy& /*child*/, bool /*isAdded*/) { }
    // Whether a child may be added or removed.
    virtual bool Callback_ValidateChild(const _bstr_t& /*channelId*/, CDTMProxy& /*child*/, bool /*isAdding*/) { return true; }
    // May change the addresses in the list.
    virtual void Callback_SetChildrenAddresses(const _bstr_t& /*channelId*/, CDtmDeviceList& /*devices*/) { }
};

// clang-format on

// Serves the communication and scan requests that reach a channel. Every operation gets the context that the channel
// was given. The answers tell whether the request is accepted.
class IChannelCommunicationHandler {
public:
    virtual ~IChannelCommunicationHandler() = default;

    virtual bool ConnectRequest(const ComPtr<IFdtCommunicationEvents>& events, const _bstr_t& invokeId,
        const _bstr_t& protocolId, const _bstr_t& request, std::int32_t context)
        = 0;
    virtual bool DisconnectRequest(const _bstr_t& invokeId, const _bstr_t& request, std::int32_t context) = 0;
    virtual bool TransactionRequest(const _bstr_t& invokeId, const _bstr_t& request, std::int32_t context) = 0;
    virtual bool SubTopologyScanRequest(const _bstr_t& invokeId, std::int32_t context) = 0;
    virtual bool ChannelScanRequest(const _bstr_t& invokeId, const _bstr_t& request, std::int32_t context) = 0;
    virtual bool CancelAction(const _bstr_t& invokeId, std::int32_t context) = 0;
    virtual void Abort(const _bstr_t& communicationReference, std::int32_t context) = 0;
};
