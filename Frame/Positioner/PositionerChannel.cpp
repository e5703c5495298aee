/*
 * Plays the bus between a client and the positioner. Take parses a request, logs it, decides
 * whether it meets the fault that is set, and usually queues it for the time that the bus needs.
 * SendDueAnswers has to be called for the queue to move; only then is a queued request executed on
 * the device and its response given to the sink of the last ConnectRequest. The reference stands
 * for the connection: while it is empty, every request but a connect is answered with an error.
 */
#include "Frame/Positioner/PositionerChannel.h"

#include "Platform/Text/Numbers.h"
#include "Platform/Xml/Dom.h"

#include <stdexcept>
#include <utility>

namespace {

constexpr const OLECHAR* Protocols
    = u"<FDT xmlns='x-schema:DTMProtocolsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:BusCategories>"
      u"<fdt:BusCategory busCategory='036D1499-387B-11D4-86E1-00E0987270B9'/></fdt:BusCategories></FDT>";

// A document of the bus with one thing in it.
_bstr_t MakeDocument(const _bstr_t& content)
{
    return u"<FDT xmlns='x-schema:FDTProfibusDPV1CommunicationSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
        + content + u"</FDT>";
}

// The elements of the requests.
const std::string Connect = "ConnectRequest";
const std::string Disconnect = "DisconnectRequest";
const std::string Read = "ReadRequest";
const std::string Write = "WriteRequest";

// The whole text has to be a number: an empty one, "12a" and 256 throw, which Take turns into
// E_INVALIDARG.
std::uint8_t ToByte(const _bstr_t& text)
{
    const auto number = ParseUInt32(text, 10);
    if (number.length == 0 || number.length != text.length() || number.value > 255)
        throw std::runtime_error("Not a byte: " + text.ToUtf8());
    return static_cast<std::uint8_t>(number.value);
}

}

CPositionerChannel::SRequest CPositionerChannel::Parse(const _bstr_t& invokeId, const _bstr_t& text)
{
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    document->loadXML(text);
    const auto read = [&](const OLECHAR* query) { return document->selectSingleNode(query)->nodeValue().ToText(); };

    SRequest request;
    request.kind = document->selectSingleNode(u"/FDT/*")->baseName().ToUtf8();
    // Nothing may depend on the letter case of an identifier.
    std::u16string upperCase(invokeId);
    for (OLECHAR& character : upperCase)
        character = character >= u'a' && character <= u'z' ? static_cast<OLECHAR>(character - 32) : character;
    request.invokeId = upperCase;
    const bool isConnect = request.kind == Connect;
    // A connect has no reference yet; Execute hands it out.
    if (!isConnect)
        request.reference = read(u"//@communicationReference");
    if (isConnect || request.kind == Disconnect) {
        request.busAddress = ToByte(read(u"//@busAddress"));
        return request;
    }
    request.slot = ToByte(read(u"//@slot"));
    request.index = ToByte(read(u"//@index"));
    if (request.kind == Write)
        request.data = FromHexText(read(u"//@byteArray"));
    return request;
}

HRESULT CPositionerChannel::ConnectRequest(
    IFdtCommunicationEvents* sink, BSTR invokeId, BSTR, BSTR request, VARIANT_BOOL* result)
{
    // There is one sink for all answers. It is replaced even if the request is then refused, and
    // answers still queued go to the new one.
    events = sink;
    return Take(invokeId, request, result);
}

HRESULT CPositionerChannel::DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result)
{
    return Take(invokeId, request, result);
}

HRESULT CPositionerChannel::TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result)
{
    return Take(invokeId, request, result);
}

// Takes effect at once, without bus time or faults, and the sink hears nothing of it. A reference
// that is no longer the current one ends nothing. Requests still queued are answered later as
// having no connection.
HRESULT CPositionerChannel::Abort(BSTR request)
{
    requests.push_back("Abort");
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    document->loadXML(_bstr_t::FromBstr(request));
    const IXMLDOMNodePtr ended = document->selectSingleNode(u"//@communicationReference");
    if (ended && ended->nodeValue().ToText() == reference)
        reference = {};
    return S_OK;
}

// The caller gets a copy of its own and has to free it.
HRESULT CPositionerChannel::GetSupportedProtocols(BSTR* protocols)
{
    *protocols = _bstr_t(Protocols).Copy();
    return S_OK;
}

HRESULT CPositionerChannel::Take(BSTR invokeId, BSTR document, VARIANT_BOOL* result)
{
    SRequest request;
    // No exception may leave a COM method. A request that can't be parsed isn't logged and uses up
    // no fault.
    try {
        request = Parse(_bstr_t::FromBstr(invokeId), _bstr_t::FromBstr(document));
    } catch (...) {
        return E_INVALIDARG;
    }
    requests.push_back(request.kind);
    if (request.kind == Read || request.kind == Write)
        requests.back() += " " + std::to_string(request.slot) + "/" + std::to_string(request.index);
    // A fault can be meant for a kind, one record or a whole slot: "ReadRequest", "ReadRequest
    // 1/34" or "ReadRequest 1/". The slash at the end keeps slot 12 out of the last one. An empty
    // text means every request.
    const bool isOfSlot = faultyRequest.ends_with('/') && requests.back().starts_with(faultyRequest);
    const bool isConcerned = faultyRequest.empty() || faultyRequest == request.kind || faultyRequest == requests.back();
    // Without a count the fault never ends, since an empty optional isn't equal to 0. A count of 2
    // hits two matching requests and then stops at 0.
    if ((isConcerned || isOfSlot) && fault != EBusFault::None && faultCount != 0) {
        request.fault = fault;
        faultCount = faultCount ? std::optional(*faultCount - 1) : std::nullopt;
    }
    lastFault = request.fault;

    const bool isRefused = request.fault == EBusFault::Refuses || request.fault == EBusFault::AnswersAndRefuses;
    *result = isRefused ? 1 : VARIANT_TRUE; // not even 1 is a yes
    if (request.fault == EBusFault::Fails)
        return E_FAIL;
    // The sink is called before this method returns, so the client gets its answer while it is
    // still sending.
    if (request.fault == EBusFault::AtOnce || request.fault == EBusFault::AnswersAndRefuses)
        Answer(request);
    else if (request.fault != EBusFault::Refuses && request.fault != EBusFault::Silent) {
        // The bus carries one telegram at a time. With 100 ms each, three requests sent together
        // end after 100, 200 and 300 ms; after a pause the next one starts now. So the queue is
        // sorted by end, and SendDueAnswers need only look at its front.
        const Clock::time_point now = Clock::now();
        const Clock::time_point start = m_telegrams.empty() ? now : std::max(now, m_telegrams.back().end);
        m_telegrams.push_back({ start + busTime, std::move(request) });
    }
    return S_OK;
}

// Returns when it has to be called next, or nothing if no answer and no end of the connection is
// pending.
std::optional<CPositionerChannel::Clock::time_point> CPositionerChannel::SendDueAnswers()
{
    for (;;) {
        // The clock is read anew in each round, as the sink takes time and may send more. If the
        // connection ends at 250 ms and this is called at 400, an answer due at 200 still gets
        // through, then comes the abort, and the one due at 300 reports no connection.
        const Clock::time_point now = Clock::now();
        const bool isAnswerDue = !m_telegrams.empty() && m_telegrams.front().end <= now;
        // In their order, however late this is: nothing gets through after the end.
        if (m_connectionEnd && *m_connectionEnd <= (isAnswerDue ? m_telegrams.front().end : now)) {
            // Reset before the sink is called, because a client that connects again from there may
            // set a new end. If the connection is closed already, the end passes without a word.
            m_connectionEnd.reset();
            if (!reference.empty())
                AbortConnection();
        } else if (isAnswerDue) {
            // Taken out of the queue before the answer, so that a sink that calls back in doesn't
            // find it there a second time.
            const SRequest request = std::move(m_telegrams.front().request);
            m_telegrams.pop_front();
            Answer(request);
        } else {
            break;
        }
    }
    if (m_telegrams.empty())
        return m_connectionEnd;
    return std::min(m_telegrams.front().end, m_connectionEnd.value_or(Clock::time_point::max()));
}

void CPositionerChannel::Answer(const SRequest& request)
{
    if (request.fault == EBusFault::Aborts)
        return AbortConnection();
    // The request is executed here, once, whatever becomes of the answer: a late or lost one has
    // still changed the device, and one sent twice has changed it once. An abort, above, comes
    // before that and leaves the device alone.
    const auto send = [this, request, response = MakeResponse(request)] { Send(request, response); };
    if (request.fault == EBusFault::Late) {
        m_lateAnswers.push_back(send);
        return;
    }
    if (request.fault != EBusFault::AnswerLost)
        send();
    if (request.fault == EBusFault::Twice)
        send();
}

_bstr_t CPositionerChannel::MakeResponse(const SRequest& request)
{
    if (request.fault == EBusFault::Malformed)
        return u"<FDT";
    // Has to come before Execute, so that nothing reaches the device without a connection or with
    // the reference of a former one.
    if (request.kind != Connect && (reference.empty() || request.reference != reference))
        return MakeDocument(u"<fdt:CommunicationError communicationError='noConnection'/>");
    if ((request.kind == Connect && request.busAddress != busAddress) || request.fault == EBusFault::CommunicationError)
        return MakeDocument(u"<fdt:CommunicationError communicationError='timeout'/>");

    Bytes record;
    const bool isError = request.fault == EBusFault::DeviceError;
    EDpv1Error error = isError ? errorCode : EDpv1Error::None;
    // A read or write with a device error never gets to the device.
    if (!isError || request.kind == Connect) // a connection may stand all the same
        error = std::max(Execute(request, record), error);
    // The name comes from the request: "ReadRequest" becomes "ReadResponse".
    const _bstr_t element = _bstr_t::FromUtf8(request.kind.substr(0, request.kind.find("Request"))) + u"Response";
    const bool hasData = request.kind == Read && request.fault != EBusFault::NoData;
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    document->loadXML(
        MakeDocument(u"<" + element + u">" + (hasData ? u"<fdt:CommunicationData/>" : u"") + u"</" + element + u">"));
    const IXMLDOMElementPtr response = document->documentElement()->firstChild();
    response->setAttribute(u"errorCode", ToHexText({ static_cast<std::uint8_t>(error) }));
    // Taken after Execute: the response to a connect carries the new reference, that to a
    // disconnect an empty one.
    response->setAttribute(u"communicationReference", reference);
    if (hasData)
        IXMLDOMElementPtr(response->firstChild())->setAttribute(u"byteArray", ToHexText(record));
    return document->xml();
}

EDpv1Error CPositionerChannel::Execute(const SRequest& request, Bytes& record)
{
    if (request.kind == Connect) {
        // The angle bracket has to be escaped in XML, so a client that pastes the reference into a
        // request as it is sends a broken document. The count makes each one different, and a
        // second connect thereby ends the first.
        reference = request.fault == EBusFault::NoReference
            ? _bstr_t(u"00000000-0000-0000-0000-000000000000")
            : _bstr_t::FromUtf8("connection <" + std::to_string(++m_connectionCount) + ">");
        m_connectionEnd = connectionTime ? std::optional(Clock::now() + *connectionTime) : std::nullopt;
    } else if (request.kind == Disconnect) {
        reference = {};
    } else if (request.kind == Write) {
        return device.Write(request.slot, request.index, request.data);
    } else {
        const EDpv1Error error = device.Read(request.slot, request.index, record);
        // Five bytes become two, a single one becomes none.
        if (request.fault == EBusFault::Short)
            record.resize(record.size() / 2);
        return error;
    }
    return EDpv1Error::None;
}

void CPositionerChannel::Send(const SRequest& request, const _bstr_t& response) const
{
    // Keeps the sink alive during the call, even if it connects anew from there with another one.
    const ComPtr<IFdtCommunicationEvents> receiver = events; // may be replaced meanwhile
    if (!receiver)
        return;
    const BSTR id = request.invokeId.GetBSTR();
    if (request.kind == Disconnect)
        receiver->OnDisconnectResponse(id, response.GetBSTR());
    else if (request.kind != Connect)
        receiver->OnTransactionResponse(id, response.GetBSTR());
    else if (version.empty())
        receiver->OnConnectResponse(id, response.GetBSTR());
    else
        ComPtr<IFdtCommunicationEvents2>(receiver)->OnConnectResponse2(id, version.GetBSTR(), response.GetBSTR());
}

// The list is emptied first, so that answers which become late during the calls wait for the next
// time. The responses were made earlier and still carry the reference of then.
void CPositionerChannel::SendLateAnswers()
{
    for (const auto& send : std::exchange(m_lateAnswers, {}))
        send();
}

void CPositionerChannel::AbortConnection()
{
    // Cleared before the sink hears of it, so that a new connection made in OnAbort isn't wiped
    // out afterwards.
    const _bstr_t ended = std::exchange(reference, {});
    const ComPtr<IFdtCommunicationEvents> receiver = events;
    if (receiver)
        receiver->OnAbort(ended.GetBSTR());
}
