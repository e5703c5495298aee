#pragma once

#include "DTM/Communication/Provider/CommunicationEvents.h"
#include "DTM/Documents/SchemaVersion.h"
#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Threads/ResponseQueue.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "Platform/Threads/Waitable.h"

#include <cstdint>
#include <map>
#include <memory>

enum class EConnectionState : std::int32_t {
    Aborted = 0,
    Connected = 1,
    NotConnected = 2,
    Connecting = 3,
    Disconnecting = 4
};

// The DTM's one connection to the frame's communication channel, its parent. Requests go out on the thread that makes
// them; the answers come in on the provider's own events thread and wake the thread that waits for them. The DTM's
// state follows the connection. Any thread; nobody outside the DTM is called under a lock.
class CCommunicationProvider {
public:
    CCommunicationProvider() = default;
    // No event reaches the provider any more once this has begun; the events thread ends on its own.
    ~CCommunicationProvider() = default;
    CCommunicationProvider(const CCommunicationProvider&) = delete;
    CCommunicationProvider& operator=(const CCommunicationProvider&) = delete;

    // Starts the service, or wires it anew. Neither argument is owned; both must outlive the service. Without an access
    // the status object must be one itself.
    void Initialize(IDTMStatus* status, IFdtInterfaceAccess* access = nullptr);
    // Aborts an open connection and releases whoever waits.
    void Terminate();

    // All throw 528 before Initialize, 525 when the DTM's state refuses the request, 542 without a parent, 567 when the
    // parent refuses and 549 when it fails. A refused request leaves the connection as it was.
    void ConnectRequest(const _bstr_t& invokeId, const _bstr_t& protocolId, const _bstr_t& document);
    void DisconnectRequest(const _bstr_t& invokeId, const _bstr_t& document);
    // A request that is kept pending takes any number of answers.
    void TransactionRequest(const _bstr_t& invokeId, const _bstr_t& document, bool keepPending);
    // Ends the connection without an answer; every waiting request fails.
    void Abort(const _bstr_t& document);
    _bstr_t GetSupportedProtocols();
    // FDT's sequences are not offered: 531.
    void SequenceBegin() { RefuseSequence(HERE, ECondition::SequenceBegin); }
    void SequenceStart() { RefuseSequence(HERE, ECondition::SequenceStart); }
    void SequenceEnd() { RefuseSequence(HERE, ECondition::SequenceEnd); }

    // Waits for the answer to one request; -1 waits for ever. Found: the answer holds the response, or has failed when
    // the request was aborted. Without an answer the request is forgotten and a half-done connect or disconnect undone.
    EWaitResult WaitForResponse(const _bstr_t& invokeId, CCommunicationRequest& answer, std::int32_t milliseconds);
    // Forgets all requests and answers; nobody is told.
    void ClearRequests();

    // Exclusive use of the device, by thread; the owner may take it again and gives it back as often.
    bool ObtainOwnership(std::int32_t milliseconds);
    void ReleaseOwnership() { m_ownership.Release(); }

    bool IsOnline() const;
    EConnectionState GetConnectionState() const;
    _bstr_t GetCommunicationReference() const; // empty: no connection
    std::uint32_t GetConnectionNumber() const; // counts the connections so far
    SchemaVersion GetParentVersion() const; // 0.0.0.0 when the parent did not tell

    // The command worker holds the parent while it serves the device.
    void AttachToCurrentThread();
    void DetachFromThread();

    // What the parent tells, on the events thread. The DTM's observers hear of a change of state when the answer is
    // dropped, which has to happen outside of any lock. Failures are logged.
    CStateNotification OnAbort(const _bstr_t& communicationReference);
    CStateNotification OnConnectResponse(const _bstr_t& invokeId, const _bstr_t& response);
    CStateNotification OnConnectResponseWithVersion(
        const _bstr_t& invokeId, const _bstr_t& versionDocument, const _bstr_t& response);
    CStateNotification OnDisconnectResponse(const _bstr_t& invokeId, const _bstr_t& response);
    CStateNotification OnTransactionResponse(const _bstr_t& invokeId, const _bstr_t& response);

private:
    enum class EReference { Ignored, Absent, Held };
    using Requests = std::map<_bstr_t, std::unique_ptr<CCommunicationRequest>>;

    ComPtr<IFdtCommunication> FetchParent() const;
    _bstr_t GetLogTag() const;
    [[noreturn]] void RefuseSequence(const SourceLocation& here, ECondition condition) const;
    // Calls the parent; when it does not take the request, forgets it and throws.
    template <class Call> void Send(const SourceLocation& here, const _bstr_t& invokeId, const Call& call);

    // All below under the lock.
    void CheckRequest(const SourceLocation& here, ECondition condition, EReference reference,
        const ComPtr<IFdtCommunication>& parent) const;
    // Takes the DTM along; when its state refuses the change, nothing changes.
    [[nodiscard]] CStateNotification Enter(EConnectionState state, const _bstr_t& communicationReference);
    // Ends a connection that nobody waits for any more, once the answer is dropped.
    [[nodiscard]] CStateNotification AbortLater(const _bstr_t& communicationReference) const;
    void AddPendingRequest(ERequestKind kind, const _bstr_t& invokeId, const _bstr_t& document, bool keepPending);
    Requests::iterator FindPendingRequest(const _bstr_t& invokeId);
    void Answer(Requests::iterator request, const _bstr_t& response);
    void AbortAllPendingRequests();
    // With it goes what a connect or disconnect had begun.
    [[nodiscard]] CStateNotification DropPendingRequest(const _bstr_t& invokeId);

    mutable Platform::CriticalSection m_lock; // guards all below but what locks itself
    IDTMStatus* m_status = nullptr;
    IFdtInterfaceAccess* m_access = nullptr;
    bool m_isInitialized = false;
    EConnectionState m_state = EConnectionState::NotConnected;
    _bstr_t m_communicationReference;
    std::uint32_t m_connectionNumber = 0;
    SchemaVersion m_parentVersion;
    Requests m_pendingRequests; // by invoke id in lower case
    ComPtr<IFdtCommunication> m_attachedParent;

    CResponseQueue m_responses;
    Platform::Mutex m_ownership;
    CCommunicationEventsThread m_eventsThread { *this }; // last: ends first
};
