#include "DTM/Communication/Provider/CommunicationProvider.h"

#include "DTM/Foundation/AtScopeEnd.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

#include <utility>

namespace {

constexpr std::uint16_t AlreadyConnected = 2402; // has no text of its own

constexpr EDtmState GetDtmState(EConnectionState state)
{
    switch (state) {
    case EConnectionState::Connected:
        return EDtmState::Online;
    case EConnectionState::Connecting:
        return EDtmState::GoingOnline;
    case EConnectionState::Disconnecting:
        return EDtmState::GoingOffline;
    default:
        return EDtmState::CommunicationSet;
    }
}

SchemaVersion ReadParentVersion(const _bstr_t& versionDocument)
{
    CNamespaceManager namespaces;
    namespaces.AddNamespace(u"dtmInfo", u"x-schema:DTMInformationSchema.xml");
    const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(versionDocument, false, namespaces);
    const auto readNumber = [&](const OLECHAR* name) {
        return static_cast<std::int32_t>(
            CConversions::ToUInt32(CXMLUtilities::GetAttributeValue(document, u"//dtmInfo:FDTVersion", name)));
    };
    return { readNumber(u"major"), readNumber(u"minor"), readNumber(u"release"), readNumber(u"build") };
}

// Empty when the answer opens no connection; what cannot be read opens none.
_bstr_t ReadCommunicationReference(const _bstr_t& logTag, const _bstr_t& response)
{
    _bstr_t reference;
    LogFailureOf(logTag, HERE, [&] {
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(response, false, GetNullNamespaceManager());
        reference = CXMLUtilities::GetNodeValue(document, u"//@communicationReference");
        if (reference.empty())
            reference = CXMLUtilities::GetNodeValue(document, u"//@fftypes:communicationReference");
    });
    return reference == u"00000000-0000-0000-0000-000000000000" ? _bstr_t() : reference;
}

// An answer that cannot be read counts as an error.
bool HasCommunicationError(const _bstr_t& logTag, const _bstr_t& response)
{
    bool hasError = true;
    LogFailureOf(logTag, HERE, [&] {
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(response, false, GetNullNamespaceManager());
        hasError = !CXMLUtilities::GetNodeValue(document, u"//@communicationError").empty();
    });
    return hasError;
}

_bstr_t MakeAbortDocument(const _bstr_t& communicationReference)
{
    CXMLDocumentBuilder builder;
    builder.AddElement(u"FDT");
    builder.AddElement(u"Abort");
    builder.SetAttribute(u"communicationReference", communicationReference);
    return builder.GetXML();
}

}

void CCommunicationProvider::Initialize(IDTMStatus* status, IFdtInterfaceAccess* access)
{
    RethrowFrom(HERE, [&] {
        if (status == nullptr)
            throw CBaseException(HERE, ErrorCode::InvalidArgument, u"poDTMStatus == NULL");
        if (access == nullptr)
            access = dynamic_cast<IFdtInterfaceAccess*>(status);
        if (access == nullptr)
            throw CBaseException(HERE, ErrorCode::InvalidArgument, {});
        if (!m_eventsThread.Start())
            throw CBaseException(HERE, ErrorCode::ThreadNotCreated, {});
        const CAutoLock lock(m_lock);
        m_status = status;
        m_access = access;
        m_responses.SetActive(true);
        m_isInitialized = true;
    });
}

void CCommunicationProvider::Terminate()
{
    const ComPtr<IFdtCommunication> parent = FetchParent();
    const _bstr_t logTag = GetLogTag();
    _bstr_t reference;
    {
        const CAutoLock lock(m_lock);
        if (!std::exchange(m_isInitialized, false))
            return;
        reference = m_communicationReference;
        AbortAllPendingRequests();
    }
    if (!reference.empty())
        LogFailureOf(logTag, HERE, [&] { parent->Abort(MakeAbortDocument(reference).GetBSTR()); });
    {
        CStateNotification notification;
        const CAutoLock lock(m_lock);
        // Also from the middle of a connect: the frame could not take the communication back otherwise.
        if (GetDtmState(m_state) != EDtmState::CommunicationSet)
            LogFailureOf(logTag, HERE, [&] { notification = Enter(EConnectionState::NotConnected, {}); });
        m_responses.SetActive(false);
        ClearRequests();
        m_status = nullptr;
        m_access = nullptr;
    }
    DetachFromThread();
    m_eventsThread.WaitForEvents(); // they lead through the DTM, which may go next
}

void CCommunicationProvider::ConnectRequest(const _bstr_t& invokeId, const _bstr_t& protocolId, const _bstr_t& document)
{
    const ComPtr<IFdtCommunication> parent = FetchParent();
    {
        CStateNotification notification;
        const CAutoLock lock(m_lock);
        CheckRequest(HERE, ECondition::ConnectRequest, EReference::Absent, parent);
        notification = Enter(EConnectionState::Connecting, {});
        AddPendingRequest(ERequestKind::Connect, invokeId, document, false);
    }
    Send(HERE, invokeId, [&](VARIANT_BOOL* isAccepted) {
        return parent->ConnectRequest(
            m_eventsThread.GetSink().Get(), invokeId.GetBSTR(), protocolId.GetBSTR(), document.GetBSTR(), isAccepted);
    });
}

void CCommunicationProvider::DisconnectRequest(const _bstr_t& invokeId, const _bstr_t& document)
{
    const ComPtr<IFdtCommunication> parent = FetchParent();
    {
        CStateNotification notification;
        const CAutoLock lock(m_lock);
        CheckRequest(HERE, ECondition::DisconnectRequest, EReference::Held, parent);
        notification = Enter(EConnectionState::Disconnecting, m_communicationReference);
        AddPendingRequest(ERequestKind::Disconnect, invokeId, document, false);
    }
    Send(HERE, invokeId, [&](VARIANT_BOOL* isAccepted) {
        return parent->DisconnectRequest(invokeId.GetBSTR(), document.GetBSTR(), isAccepted);
    });
}

void CCommunicationProvider::TransactionRequest(const _bstr_t& invokeId, const _bstr_t& document, bool keepPending)
{
    const ComPtr<IFdtCommunication> parent = FetchParent();
    {
        const CAutoLock lock(m_lock);
        CheckRequest(HERE, ECondition::TransactionRequest, EReference::Held, parent);
        AddPendingRequest(ERequestKind::Transaction, invokeId, document, keepPending);
    }
    Send(HERE, invokeId, [&](VARIANT_BOOL* isAccepted) {
        return parent->TransactionRequest(invokeId.GetBSTR(), document.GetBSTR(), isAccepted);
    });
}

void CCommunicationProvider::Abort(const _bstr_t& document)
{
    const ComPtr<IFdtCommunication> parent = FetchParent();
    CStateNotification notification;
    {
        // All at once: whoever is woken must not use the old connection, and may open a new one already.
        const CAutoLock lock(m_lock);
        CheckRequest(HERE, ECondition::CommunicationAbort, EReference::Ignored, parent);
        notification = Enter(EConnectionState::NotConnected, {});
        AbortAllPendingRequests();
    }
    parent->Abort(document.GetBSTR());
}

_bstr_t CCommunicationProvider::GetSupportedProtocols()
{
    const ComPtr<IFdtCommunication> parent = FetchParent();
    {
        const CAutoLock lock(m_lock);
        CheckRequest(HERE, ECondition::GetSupportedProtocols, EReference::Ignored, parent);
    }
    _bstr_t protocols;
    const HRESULT result = parent->GetSupportedProtocols(protocols.GetAddress());
    if (FAILED(result))
        throw CBaseException(HERE, ErrorCode::ComError, CConversions::ToString(result));
    return protocols;
}

void CCommunicationProvider::RefuseSequence(const SourceLocation& here, ECondition condition) const
{
    const CAutoLock lock(m_lock);
    if (m_status != nullptr)
        m_status->VerifyCondition(condition);
    throw CBaseException(here, ErrorCode::NotSupported, {});
}

template <class Call>
void CCommunicationProvider::Send(const SourceLocation& here, const _bstr_t& invokeId, const Call& call)
{
    try {
        VARIANT_BOOL isAccepted = VARIANT_FALSE;
        const HRESULT result = call(&isAccepted);
        if (FAILED(result))
            throw CBaseException(here, ErrorCode::ComError, CConversions::ToString(result));
        if (!FromVariantBool(isAccepted))
            throw CBaseException(here, ErrorCode::RequestDenied, {});
    } catch (...) {
        CStateNotification notification;
        const CAutoLock lock(m_lock);
        notification = DropPendingRequest(invokeId);
        throw;
    }
}

EWaitResult CCommunicationProvider::WaitForResponse(
    const _bstr_t& invokeId, CCommunicationRequest& answer, std::int32_t milliseconds)
{
    answer.SetReference(invokeId);
    answer.SetKind(ERequestKind::Any);
    const EWaitResult result = m_responses.Wait(answer, static_cast<std::uint32_t>(milliseconds));
    if (result == EWaitResult::Found || invokeId.empty())
        return result;
    CStateNotification notification;
    const CAutoLock lock(m_lock);
    // The answer may have come just now; from here on none can.
    if (m_responses.Take(answer))
        return EWaitResult::Found;
    const auto request = FindPendingRequest(invokeId);
    if (request != m_pendingRequests.end() && !request->second->GetFlag())
        notification = DropPendingRequest(invokeId);
    return result;
}

void CCommunicationProvider::ClearRequests()
{
    const CAutoLock lock(m_lock);
    m_pendingRequests.clear();
    m_responses.Clear();
}

bool CCommunicationProvider::ObtainOwnership(std::int32_t milliseconds)
{
    return Platform::WaitForOne(m_ownership, static_cast<std::uint32_t>(milliseconds)) == 0;
}

bool CCommunicationProvider::IsOnline() const
{
    const CAutoLock lock(m_lock);
    return m_isInitialized && m_status->GetState() == EDtmState::Online;
}

EConnectionState CCommunicationProvider::GetConnectionState() const
{
    const CAutoLock lock(m_lock);
    return m_state;
}

_bstr_t CCommunicationProvider::GetCommunicationReference() const
{
    const CAutoLock lock(m_lock);
    return m_communicationReference;
}

std::uint32_t CCommunicationProvider::GetConnectionNumber() const
{
    const CAutoLock lock(m_lock);
    return m_connectionNumber;
}

SchemaVersion CCommunicationProvider::GetParentVersion() const
{
    const CAutoLock lock(m_lock);
    return m_parentVersion;
}

void CCommunicationProvider::AttachToCurrentThread()
{
    ComPtr<IFdtCommunication> parent = FetchParent(); // afterwards the former one, released without the lock
    const CAutoLock lock(m_lock);
    parent.Swap(m_attachedParent);
}

void CCommunicationProvider::DetachFromThread()
{
    ComPtr<IFdtCommunication> parent;
    const CAutoLock lock(m_lock);
    parent.Swap(m_attachedParent);
}

CStateNotification CCommunicationProvider::OnAbort(const _bstr_t& communicationReference)
{
    CStateNotification notification;
    LogFailureOf(GetLogTag(), HERE, [&] {
        const CAutoLock lock(m_lock);
        if (!m_isInitialized || communicationReference != m_communicationReference)
            return;
        notification = Enter(EConnectionState::Aborted, {});
        AbortAllPendingRequests();
    });
    return notification;
}

CStateNotification CCommunicationProvider::OnConnectResponse(const _bstr_t& invokeId, const _bstr_t& response)
{
    return OnConnectResponseWithVersion(invokeId,
        u"<FDT xmlns:dtmInfo='x-schema:DTMInformationSchema.xml'>"
        u"<dtmInfo:FDTVersion major='0' minor='0' release='0' build='0'/></FDT>",
        response);
}

CStateNotification CCommunicationProvider::OnConnectResponseWithVersion(
    const _bstr_t& invokeId, const _bstr_t& versionDocument, const _bstr_t& response)
{
    CStateNotification notification;
    const _bstr_t logTag = GetLogTag();
    LogFailureOf(logTag, HERE, [&] {
        const SchemaVersion version = ReadParentVersion(versionDocument);
        const CAutoLock lock(m_lock);
        m_parentVersion = version;
        const auto request = FindPendingRequest(invokeId);
        const _bstr_t reference = ReadCommunicationReference(logTag, response);
        if (request == m_pendingRequests.end()) {
            if (!reference.empty() && reference != m_communicationReference)
                notification = AbortLater(reference);
            return;
        }
        notification
            = Enter(reference.empty() ? EConnectionState::NotConnected : EConnectionState::Connected, reference);
        Answer(request, response);
    });
    return notification;
}

CStateNotification CCommunicationProvider::OnDisconnectResponse(const _bstr_t& invokeId, const _bstr_t& response)
{
    CStateNotification notification;
    const _bstr_t logTag = GetLogTag();
    LogFailureOf(logTag, HERE, [&] {
        const CAutoLock lock(m_lock);
        const auto request = FindPendingRequest(invokeId);
        if (request == m_pendingRequests.end())
            return;
        if (!HasCommunicationError(logTag, response))
            notification = Enter(EConnectionState::NotConnected, {});
        else if (m_state == EConnectionState::Disconnecting)
            notification = Enter(EConnectionState::Connected, m_communicationReference);
        Answer(request, response);
    });
    return notification;
}

CStateNotification CCommunicationProvider::OnTransactionResponse(const _bstr_t& invokeId, const _bstr_t& response)
{
    LogFailureOf(GetLogTag(), HERE, [&] {
        const CAutoLock lock(m_lock);
        const auto request = FindPendingRequest(invokeId);
        if (request != m_pendingRequests.end())
            Answer(request, response);
    });
    return nullptr;
}

ComPtr<IFdtCommunication> CCommunicationProvider::FetchParent() const
{
    CAutoLock lock(m_lock);
    IFdtInterfaceAccess* const access = m_access;
    lock.Unlock();
    return access != nullptr ? access->GetCommunication() : nullptr;
}

_bstr_t CCommunicationProvider::GetLogTag() const
{
    const CAutoLock lock(m_lock);
    return m_status != nullptr ? m_status->GetTag() : _bstr_t();
}

void CCommunicationProvider::CheckRequest(const SourceLocation& here, ECondition condition, EReference reference,
    const ComPtr<IFdtCommunication>& parent) const
{
    if (!m_isInitialized)
        throw CBaseException(here, ErrorCode::NotInitialized, {});
    m_status->VerifyCondition(condition);
    if (reference == EReference::Absent && !m_communicationReference.empty())
        throw CBaseException(here, AlreadyConnected, {});
    if (reference == EReference::Held && m_communicationReference.empty())
        throw CBaseException(here, ErrorCode::InvalidCommunicationReference, {});
    if (!parent)
        throw CBaseException(here, ErrorCode::InvalidCommunicationPointer, {});
}

CStateNotification CCommunicationProvider::Enter(EConnectionState state, const _bstr_t& communicationReference)
{
    CStateNotification notification;
    if (m_status != nullptr) {
        const _bstr_t accompanyingText = state == EConnectionState::Aborted
            ? BuildCommunicationErrorDocument(
                FdtErrorAbort, m_status->GetTag(), {}, {}, u"x-schema:FDTDataTypesSchema.xml")
            : _bstr_t();
        notification = m_status->ChangeState(GetDtmState(state), accompanyingText);
    }
    if (m_state == EConnectionState::Connecting && state == EConnectionState::Connected)
        ++m_connectionNumber;
    m_state = state;
    m_communicationReference = communicationReference;
    return notification;
}

CStateNotification CCommunicationProvider::AbortLater(const _bstr_t& communicationReference) const
{
    const auto abort = [access = m_access, communicationReference] {
        LogFailureOf({}, HERE, [&] {
            if (const ComPtr<IFdtCommunication> parent = access != nullptr ? access->GetCommunication() : nullptr)
                parent->Abort(MakeAbortDocument(communicationReference).GetBSTR());
        });
    };
    return std::make_shared<CAtScopeEnd<decltype(abort)>>(abort);
}

void CCommunicationProvider::AddPendingRequest(
    ERequestKind kind, const _bstr_t& invokeId, const _bstr_t& document, bool keepPending)
{
    m_pendingRequests[CStringUtilities::ToLower(invokeId)]
        = std::make_unique<CCommunicationRequest>(kind, invokeId, document, keepPending);
}

CCommunicationProvider::Requests::iterator CCommunicationProvider::FindPendingRequest(const _bstr_t& invokeId)
{
    return m_pendingRequests.find(CStringUtilities::ToLower(invokeId));
}

void CCommunicationProvider::Answer(Requests::iterator request, const _bstr_t& response)
{
    auto answer = std::make_unique<CCommunicationRequest>(*request->second);
    if (!answer->GetFlag())
        m_pendingRequests.erase(request);
    answer->SetResponse(response);
    m_responses.Post(std::move(answer));
}

void CCommunicationProvider::AbortAllPendingRequests()
{
    for (auto& [invokeId, request] : std::exchange(m_pendingRequests, {})) {
        request->SetAborted();
        m_responses.Post(std::move(request));
    }
}

CStateNotification CCommunicationProvider::DropPendingRequest(const _bstr_t& invokeId)
{
    const auto request = FindPendingRequest(invokeId);
    if (request == m_pendingRequests.end())
        return nullptr;
    const ERequestKind kind = request->second->GetKind();
    m_pendingRequests.erase(request);
    CStateNotification notification;
    LogFailureOf(GetLogTag(), HERE, [&] {
        if (kind == ERequestKind::Connect && m_state == EConnectionState::Connecting)
            notification = Enter(EConnectionState::NotConnected, {});
        else if (kind == ERequestKind::Disconnect && m_state == EConnectionState::Disconnecting)
            notification = Enter(EConnectionState::Connected, m_communicationReference);
    });
    return notification;
}
