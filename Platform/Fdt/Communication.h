/*
 * Declares both directions of the link to the bus: requests go to IFdtCommunication, and events
 * come back to the object that made the connection. The invoke id matches an answer to its
 * request, while the communication reference names the connection. A request's Boolean result
 * tells whether it was accepted; the bus's reply comes with the event.
 */
#pragma once

#include "Platform/Com/Unknown.h"

// The road to the bus. Requests are answered later, through the events interface that ConnectRequest was given.

struct Y6_EXPORT IFdtCommunicationEvents : IDispatch {
    static constexpr GUID Iid = "036d1485-387b-11d4-86e1-00e0987270b9"_guid;

    // Has no invoke id because it answers no request: it names the connection that is lost.
    virtual HRESULT OnAbort(BSTR communicationReference) = 0;
    virtual HRESULT OnConnectResponse(BSTR invokeId, BSTR response) = 0;
    virtual HRESULT OnDisconnectResponse(BSTR invokeId, BSTR response) = 0;
    virtual HRESULT OnTransactionResponse(BSTR invokeId, BSTR response) = 0;

protected:
    ~IFdtCommunicationEvents() = default;
};

// The second argument is the FDT version document of the communication's DTM.
struct Y6_EXPORT IFdtCommunicationEvents2 : IDispatch {
    static constexpr GUID Iid = "7a0aef6a-a9e7-4673-8f45-01b8ac28f55d"_guid;

    // The answer of OnConnectResponse with one document more. It has an interface of its own
    // because another slot in IFdtCommunicationEvents would break those who implement that one.
    virtual HRESULT OnConnectResponse2(BSTR invokeId, BSTR parentInformation, BSTR response) = 0;

protected:
    ~IFdtCommunicationEvents2() = default;
};

struct Y6_EXPORT IFdtCommunication : IDispatch {
    static constexpr GUID Iid = "039ecfc4-9ca8-44e6-944d-b37f288a34d8"_guid;

    virtual HRESULT Abort(BSTR communicationReference) = 0;
    virtual HRESULT ConnectRequest(
        IFdtCommunicationEvents* events, BSTR invokeId, BSTR protocolId, BSTR request, VARIANT_BOOL* result)
        = 0;
    virtual HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) = 0;
    virtual HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) = 0;
    virtual HRESULT GetSupportedProtocols(BSTR* protocols) = 0;
    virtual HRESULT SequenceBegin(BSTR sequence, VARIANT_BOOL* result) = 0;
    virtual HRESULT SequenceStart(BSTR communicationReference, VARIANT_BOOL* result) = 0;
    virtual HRESULT SequenceEnd(BSTR communicationReference, VARIANT_BOOL* result) = 0;

protected:
    ~IFdtCommunication() = default;
};
