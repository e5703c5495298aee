#include "DTM/Communication/Profibus/DPV1AccessSynchron.h"

#include "DTM/Communication/Provider/CommunicationProvider.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/IdGenerator.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

#include <algorithm>

constexpr const OLECHAR* ProtocolId = u"036D1499-387B-11D4-86E1-00E0987270B9"; // PROFIBUS DPV1

// Whether an answer with a communication error says that the connection is gone.
static bool EndsConnection(const _bstr_t& response)
{
    CDPV1XMLExtractor answer;
    answer.LoadXML(response);
    const _bstr_t error = answer.GetCommunicationError();
    constexpr std::int32_t Ends[] = { FdtErrorAbort, FdtErrorNoConnection, FdtErrorInvalidCommunicationReference };
    return std::ranges::any_of(Ends, [&](std::int32_t end) { return error == FdtCommunicationErrorToString(end); });
}

void CDPV1AccessSynchron::SetConnectionParameters(
    std::uint8_t busAddress, std::uint8_t api, const _bstr_t& systemTag, const SchemaVersion& version)
{
    m_busAddress = busAddress;
    m_api = api;
    m_systemTag = systemTag;
    m_version = version;
}

void CDPV1AccessSynchron::SetTimeouts(std::int32_t connect, std::int32_t readWrite, std::int32_t disconnect)
{
    m_connectTimeout = connect;
    m_readWriteTimeout = readWrite;
    m_disconnectTimeout = disconnect;
}

CCommunicationProvider& CDPV1AccessSynchron::GetProvider(const SourceLocation& here) const
{
    if (m_provider == nullptr)
        throw CBaseException(here, ErrorCode::NotInitialized, {});
    return *m_provider;
}

void CDPV1AccessSynchron::Connect(
    std::uint8_t busAddress, std::uint8_t api, const _bstr_t& systemTag, const SchemaVersion& version)
{
    SetConnectionParameters(busAddress, api, systemTag, version);
    Connect();
}

void CDPV1AccessSynchron::Connect()
{
    RethrowFrom(HERE, [&] {
        CCommunicationProvider& provider = GetProvider(HERE);
        const bool isNew = provider.GetCommunicationReference().empty();
        provider.ClearRequests();
        LowerVersion(GetDPV1SchemaVersion());
        try {
            Exchange(m_connectTimeout, [&](const _bstr_t& invokeId) {
                provider.ConnectRequest(
                    invokeId, ProtocolId, m_requests.ConnectRequest(m_busAddress, m_api, m_systemTag));
            });
        } catch (...) {
            // Whatever was wrong with the answer, it may have opened a connection.
            if (isNew && !provider.GetCommunicationReference().empty())
                Abort();
            throw;
        }
        if (provider.GetCommunicationReference().empty()
            || provider.GetConnectionState() != EConnectionState::Connected)
            throw CBaseException(HERE, ErrorCode::NoConnection, {});
        LowerVersion(provider.GetParentVersion());
    });
}

void CDPV1AccessSynchron::LowerVersion(const SchemaVersion& version)
{
    if (version.Compare(m_version) < 0)
        m_version = version;
    m_requests.SetParentVersion(m_version);
}

void CDPV1AccessSynchron::Disconnect()
{
    RethrowFrom(HERE, [&] {
        CCommunicationProvider& provider = GetProvider(HERE);
        Exchange(m_disconnectTimeout, [&](const _bstr_t& invokeId) {
            provider.DisconnectRequest(
                invokeId, m_requests.DisconnectRequest(m_busAddress, m_api, provider.GetCommunicationReference()));
        });
    });
}

void CDPV1AccessSynchron::Abort() noexcept
{
    LogFailureOf({}, HERE, [&] {
        CCommunicationProvider& provider = GetProvider(HERE);
        provider.Abort(m_requests.Abort(provider.GetCommunicationReference()));
    });
}

bool CDPV1AccessSynchron::IsConnected() const { return GetProvider(HERE).IsOnline(); }

std::uint32_t CDPV1AccessSynchron::GetConnectionNumber() const { return GetProvider(HERE).GetConnectionNumber(); }

_bstr_t CDPV1AccessSynchron::Read(std::uint8_t slot, std::uint8_t index)
{
    return RethrowFrom(HERE, [&] {
        CCommunicationProvider& provider = GetProvider(HERE);
        return Exchange(m_readWriteTimeout, [&](const _bstr_t& invokeId) {
            provider.TransactionRequest(
                invokeId, m_requests.ReadRequest(slot, index, provider.GetCommunicationReference()), false);
        }).GetByteArray();
    });
}

void CDPV1AccessSynchron::Write(std::uint8_t slot, std::uint8_t index, const _bstr_t& data)
{
    RethrowFrom(HERE, [&] {
        CCommunicationProvider& provider = GetProvider(HERE);
        Exchange(m_readWriteTimeout, [&](const _bstr_t& invokeId) {
            provider.TransactionRequest(
                invokeId, m_requests.WriteRequest(slot, index, provider.GetCommunicationReference(), data), false);
        });
    });
}

template <class Send> CDPV1XMLExtractor CDPV1AccessSynchron::Exchange(std::int32_t milliseconds, const Send& send)
{
    const _bstr_t reference = m_provider->GetCommunicationReference();
    const _bstr_t invokeId = CIdGenerator::CreateGuidString();
    send(invokeId);
    CCommunicationRequest answer;
    const EWaitResult result = m_provider->WaitForResponse(invokeId, answer, milliseconds);
    if (result != EWaitResult::Found || answer.IsFailed())
        throw CBaseException(HERE, ErrorCode::NoResponse, CConversions::ToString(static_cast<std::int32_t>(result)));
    try {
        return ValidateResponseXML(answer.GetResponse());
    } catch (const CBaseException& failure) {
        if (!reference.empty() && failure.GetErrorCode() == ErrorCode::FdtCommunicationError
            && EndsConnection(answer.GetResponse()))
            m_provider->OnAbort(reference);
        throw;
    }
}

bool CDPV1AccessSynchron::ObtainOwnership(std::int32_t milliseconds)
{
    return GetProvider(HERE).ObtainOwnership(milliseconds);
}

void CDPV1AccessSynchron::ReleaseOwnership() { GetProvider(HERE).ReleaseOwnership(); }

CDPV1XMLExtractor CDPV1AccessSynchron::ValidateResponseXML(const _bstr_t& response)
{
    return RethrowFrom(HERE, [&] {
        CDPV1XMLExtractor answer;
        answer.LoadXML(response);
        if (answer.HasCommunicationError())
            throw CBaseException(HERE, ErrorCode::FdtCommunicationError, response);
        const _bstr_t errorCode = answer.GetErrorCode();
        if (errorCode.View().find_first_not_of(u'0') != std::u16string_view::npos)
            throw CBaseException(HERE, ErrorCode::Dpv1Error, errorCode);
        return answer;
    });
}

SchemaVersion CDPV1AccessSynchron::GetDPV1SchemaVersion()
{
    SchemaVersion version;
    IgnoreFailureOf([&] {
        // Only the schema's default can supply the attribute.
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(
            CDPV1XMLBuilder().ConnectRequest(0, 0, u"tag"), true, GetNullNamespaceManager());
        const _bstr_t text = CXMLUtilities::GetAttributeValue(document, u"//FDT", u"schemaVersion");
        if (!text.empty())
            version.Parse(text);
    });
    return version;
}
