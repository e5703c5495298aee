#pragma once

#include "Frame/Positioner/Positioner.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Communication.h"

#include <chrono>
#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

enum class EBusFault {
    None,
    Refuses, // the request
    AnswersAndRefuses, // it all the same
    Fails, // the call
    Silent,
    AnswerLost, // the device has done what it was asked for
    DeviceError, // the error code below in place of an answer
    CommunicationError,
    NoReference, // a connection without one
    NoData, // the answer lacks what was asked for
    Short, // the answer lacks its second half
    Malformed,
    Late, // when told to
    Twice,
    AtOnce, // while the request is still being made
    Aborts // the connection, in place of an answer
};

// The parent channel with one positioner behind it, as a DTM is given it. It answers each request when its telegram has
// been on the bus, in their order, from the thread that serves it. Everything here belongs to that thread.
class CPositionerChannel final : public ComObject<IFdtCommunication> {
public:
    using Clock = std::chrono::steady_clock;

    CPositioner device; // another one in its place is a device that was exchanged
    std::uint8_t busAddress = 1; // nobody answers at any other
    std::chrono::microseconds busTime { 0 }; // of each telegram
    std::optional<std::chrono::milliseconds> connectionTime; // then the bus ends each new connection
    // A fault concerns the requests of one element, such as "ReadRequest", those to one place, such as
    // "ReadRequest 1/26" or "ReadRequest 1/", or, without a name, all of them, until it is changed.
    EBusFault fault = EBusFault::None;
    std::string faultyRequest;
    std::optional<int> faultCount; // how many more requests it concerns; all of them without a number
    EDpv1Error errorCode = EDpv1Error::Busy;
    _bstr_t version; // what the channel tells of its FDT version; empty for FDT 1.2, which does not tell

    std::vector<std::string> requests; // such as "ReadRequest 1/26", the newest last
    ComPtr<IFdtCommunicationEvents> events; // where the answers go
    _bstr_t reference; // of the connection; empty without one
    EBusFault lastFault = EBusFault::None; // of the newest request

    void SendLateAnswers();
    // Ends the connection from this side.
    void AbortConnection();

    // Sends every answer that is due, and ends the connection when its time is over; when the next of them is due, if
    // there is any.
    std::optional<Clock::time_point> SendDueAnswers();

    HRESULT Abort(BSTR communicationReference) override;
    HRESULT ConnectRequest(
        IFdtCommunicationEvents* sink, BSTR invokeId, BSTR protocolId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT GetSupportedProtocols(BSTR* protocols) override;
    HRESULT SequenceBegin(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SequenceStart(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SequenceEnd(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }

private:
    struct SRequest {
        std::string kind; // the name of its element
        _bstr_t invokeId;
        _bstr_t reference;
        std::uint8_t busAddress = 0;
        std::uint8_t slot = 0;
        std::uint8_t index = 0;
        Bytes data;
        EBusFault fault = EBusFault::None;
    };
    struct STelegram {
        Clock::time_point end;
        SRequest request;
    };

    static SRequest Parse(const _bstr_t& invokeId, const _bstr_t& document);
    HRESULT Take(BSTR invokeId, BSTR document, VARIANT_BOOL* result);
    void Answer(const SRequest& request);
    _bstr_t MakeResponse(const SRequest& request);
    // Lets the device do what it is asked for.
    EDpv1Error Execute(const SRequest& request, Bytes& record);
    void Send(const SRequest& request, const _bstr_t& response) const;

    std::deque<STelegram> m_telegrams; // in the order of their ends
    std::optional<Clock::time_point> m_connectionEnd;
    std::vector<std::function<void()>> m_lateAnswers;
    std::uint32_t m_connectionCount = 0;
};
