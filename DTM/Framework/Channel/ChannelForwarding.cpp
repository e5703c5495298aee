/*
 * Answers the frame's calls about communication, scanning, children and function blocks, mostly by
 * passing them to the handler or the callback that the channel was made with. Apart from the
 * sequences, the calls run inside RunChannelCall or AnswerChannelCall, so a throw in a body is
 * logged and the frame sees S_OK with FALSE or an empty text. A child arrives as a system tag and
 * is wrapped in a CDTMProxy that lives for that one call.
 */
#include "DTM/Framework/Channel/Channel.h"

#include "DTM/Documents/DtmDeviceList.h"
#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Channel/ChannelFrames.h"
#include "DTM/Framework/Links/DTMProxy.h"
#include "DTM/Framework/Object/DTMParameterDocumentImpl.h"

#include <algorithm>

namespace {

// FDT's sequences are not offered.
HRESULT RefuseSequence(VARIANT_BOOL* result)
{
    // This stands outside the frames: the refusal is the same in every state of the DTM, so
    // neither the state is checked nor anything logged. The frame gets S_OK with FALSE, not a
    // failure code.
    if (result == nullptr)
        return E_POINTER;
    *result = VARIANT_FALSE;
    return S_OK;
}

}

IChannelCommunicationHandler& CChannel::GetHandler(const SourceLocation& here) const
{
    // Call this only inside the body of a channel call, which catches the throw. Anywhere else it
    // would leave a COM method as a C++ exception.
    if (m_handler == nullptr)
        throw CBaseException(here, ErrorCode::NotInitialized, {});
    return *m_handler;
}

HRESULT CChannel::Abort(BSTR communicationReference)
{
    // There is no result to report through, so a missing handler or a failure in it shows only in
    // the log.
    return RunChannelCall(m_dtm, HERE, ECondition::CommunicationAbort,
        [&] { GetHandler(HERE).Abort(_bstr_t::FromBstr(communicationReference), m_context); });
}

HRESULT CChannel::ConnectRequest(
    IFdtCommunicationEvents* events, BSTR invokeId, BSTR protocolId, BSTR request, VARIANT_BOOL* result)
{
    return AnswerChannelCall(m_dtm, HERE, ECondition::ConnectRequest, result, [&] {
        // Fetched before the protocol is checked, so a channel without a handler logs
        // NotInitialized whatever protocol the frame names.
        IChannelCommunicationHandler& handler = GetHandler(HERE);
        const _bstr_t protocol = _bstr_t::FromBstr(protocolId);
        // The comparison ignores letter case, but the handler gets the id as the frame spelt it. A
        // handler that compares ids itself has to allow for that.
        if (!m_protocols.Contains(protocol))
            throw CBaseException(HERE, ErrorCode::ProtocolNotSupported, protocol);
        return handler.ConnectRequest(
            events, _bstr_t::FromBstr(invokeId), protocol, _bstr_t::FromBstr(request), m_context);
    });
}

HRESULT CChannel::DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result)
{
    // TRUE means only that the handler accepted the request. FALSE can be its refusal or a failure
    // on the way; the log tells them apart.
    return AnswerChannelCall(m_dtm, HERE, ECondition::DisconnectRequest, result, [&] {
        return GetHandler(HERE).DisconnectRequest(_bstr_t::FromBstr(invokeId), _bstr_t::FromBstr(request), m_context);
    });
}

HRESULT CChannel::TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result)
{
    return AnswerChannelCall(m_dtm, HERE, ECondition::TransactionRequest, result, [&] {
        return GetHandler(HERE).TransactionRequest(_bstr_t::FromBstr(invokeId), _bstr_t::FromBstr(request), m_context);
    });
}

HRESULT CChannel::GetSupportedProtocols(BSTR* protocols)
{
    return AnswerChannelCall(m_dtm, HERE, ECondition::GetSupportedProtocols, protocols, [&] {
        // The outer call adds the check of the DTM's state, which GetSupportedProtocolsXML leaves
        // out. Its result code is not passed on: for a channel without protocols the text stays
        // empty and the frame gets no NotInitialized from here.
        _bstr_t text;
        GetSupportedProtocolsXML(text.GetAddress());
        return text;
    });
}

HRESULT CChannel::SequenceBegin(BSTR, VARIANT_BOOL* result) { return RefuseSequence(result); }
HRESULT CChannel::SequenceStart(BSTR, VARIANT_BOOL* result) { return RefuseSequence(result); }
HRESULT CChannel::SequenceEnd(BSTR, VARIANT_BOOL* result) { return RefuseSequence(result); }

HRESULT CChannel::ScanRequest(BSTR invokeId, VARIANT_BOOL* result)
{
    return AnswerChannelCall(m_dtm, HERE, ECondition::SubTopologyScanRequest, result,
        [&] { return GetHandler(HERE).SubTopologyScanRequest(_bstr_t::FromBstr(invokeId), m_context); });
}

// The overload with a request document goes to ChannelScanRequest, the one without to
// SubTopologyScanRequest. Each checks its own condition, so the two are not interchangeable.
HRESULT CChannel::ScanRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result)
{
    return AnswerChannelCall(m_dtm, HERE, ECondition::ChannelScanRequest, result, [&] {
        return GetHandler(HERE).ChannelScanRequest(_bstr_t::FromBstr(invokeId), _bstr_t::FromBstr(request), m_context);
    });
}

HRESULT CChannel::CancelAction(BSTR invokeId, VARIANT_BOOL* result)
{
    return AnswerChannelCall(m_dtm, HERE, ECondition::ChannelScanCancelAction, result,
        [&] { return GetHandler(HERE).CancelAction(_bstr_t::FromBstr(invokeId), m_context); });
}

HRESULT CChannel::ValidateAddChild(BSTR childSystemTag, VARIANT_BOOL* result)
{
    // Three things must hold: the child's bus information can be read, it requires a protocol of
    // this channel, and the callback agrees. A protocol that does not fit is thrown rather than
    // returned as false, so that the log gives the reason for the FALSE.
    return AnswerChannelCall(m_dtm, HERE, ECondition::ValidateAddChild, result, [&] {
        CDTMProxy child(&m_dtm, _bstr_t::FromBstr(childSystemTag));
        CDTMParameterDocumentImpl parameters;
        child.GetBusInformation(parameters);
        if (!RequiresSupportedProtocol(parameters.GetDocument()))
            throw CBaseException(HERE, ErrorCode::ProtocolNotSupported, {});
        // Without a callback the child is refused, whereas a callback that does not override
        // Callback_ValidateChild accepts it.
        return m_callback != nullptr && m_callback->Callback_ValidateChild(m_channelId, child, true);
    });
}

bool CChannel::RequiresSupportedProtocol(const IXMLDOMDocument2Ptr& childParameters) const
{
    // No document means no known protocol, which counts as unsuitable.
    if (!childParameters)
        return false;
    const auto protocols = SelectNodes(childParameters, u"//fdt:DtmDeviceType/fdt:BusCategories/fdt:BusCategory");
    // One match is enough. A child that requires protocols A and B fits a channel that speaks only
    // B.
    return std::ranges::any_of(protocols, [&](const IXMLDOMNodePtr& protocol) {
        // An entry without a communication type is taken as required. One marked "supported" is
        // what the child offers to its own children, so it does not count even if the channel
        // speaks that protocol.
        const _bstr_t type
            = CXMLUtilities::GetAttributeValue(protocol, u"./fdt:CommunicationTypeEntry", u"communicationType");
        return (type.empty() || type == u"required")
            && m_protocols.Contains(CXMLUtilities::GetAttributeValue(protocol, {}, u"busCategory"));
    });
}

HRESULT CChannel::ValidateRemoveChild(BSTR childSystemTag, VARIANT_BOOL* result)
{
    return AnswerChannelCall(m_dtm, HERE, ECondition::ValidateRemoveChild, result, [&] {
        // Protocols play no part in removal; the callback alone decides, and without one the
        // answer is FALSE.
        CDTMProxy child(&m_dtm, _bstr_t::FromBstr(childSystemTag));
        return m_callback != nullptr && m_callback->Callback_ValidateChild(m_channelId, child, false);
    });
}

HRESULT CChannel::OnAddChild(BSTR childSystemTag)
{
    return TellOfChild(HERE, ECondition::OnAddChild, childSystemTag, true);
}

HRESULT CChannel::OnRemoveChild(BSTR childSystemTag)
{
    return TellOfChild(HERE, ECondition::OnRemoveChild, childSystemTag, false);
}

HRESULT CChannel::TellOfChild(const SourceLocation& here, ECondition condition, BSTR childSystemTag, bool isAdded)
{
    return RunChannelCall(m_dtm, here, condition, [&] {
        // The proxy is made even without a callback, so a failure in making it is logged either
        // way. It ends with this call, so the callback must not keep the reference.
        CDTMProxy child(&m_dtm, _bstr_t::FromBstr(childSystemTag));
        if (m_callback != nullptr)
            m_callback->Callback_OnChildChanged(m_channelId, child, isAdded);
    });
}

HRESULT CChannel::SetChildrenAddresses(BSTR deviceList, BSTR* changedList)
{
    constexpr const char* Name = "CChannel::SetChildrenAdresses"; // spelt like this in the log
    return AnswerChannelCall(m_dtm, HERE_AS(Name), ECondition::SetChildrenAddresses, changedList, [&] {
        // A throw and not a quiet return of the list, so the frame gets an empty text instead of
        // addresses that nobody has looked at.
        if (m_callback == nullptr)
            throw CBaseException(HERE_AS(Name), ErrorCode::NotInitialized, {});
        CDtmDeviceList devices;
        devices.LoadFromXML(_bstr_t::FromBstr(deviceList));
        // The callback changes the list in place, so the text for the frame has to be made after
        // it.
        m_callback->Callback_SetChildrenAddresses(m_channelId, devices);
        const _bstr_t text = devices.GetXML();
        // Not wrapped in a frame of its own: a throw from here discards the text and the frame
        // gets an empty one.
        GetXMLLoader().Validate(Name, text, true);
        return text;
    });
}

HRESULT CChannel::SelectFunctionBlock(BSTR, VARIANT_BOOL* result)
{
    // No function block can be selected. The DTM's state is still checked, so a call at the wrong
    // time is logged.
    return AnswerChannelCall(m_dtm, HERE, ECondition::FunctionBlockData, result, [] { return false; });
}

HRESULT CChannel::GetFunctionBlockData(BSTR, BSTR* document)
{
    // The same document for any function block: a root element with its namespaces and no data.
    return AnswerChannelCall(m_dtm, HERE, ECondition::FunctionBlockData, document, []() -> _bstr_t {
        return u"<?xml version='1.0'?><FDT xmlns='x-schema:FDTFailSafeDataSchema.xml' "
               u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'></FDT>";
    });
}
