#pragma once

#include "DTM/Framework/Channel/ChannelBase.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>

// A channel that the DTM offers the frame. It keeps its identity, its parameter document and its protocols; whatever
// needs a bus or children goes on to the handler and the callback. Its tag and protection live in the DTM's data set.
// The frame's thread.
class CChannel final : public CChannelBase<IFdtChannelSubTopology, IFdtChannelSubTopology2, IFdtCommunication,
                           IFdtFunctionBlockData, IFdtChannelScan> {
public:
    enum EFlags : std::uint32_t {
        Communication = 1, // offers all interfaces
        ModuleSlot = 2, // offers communication and function block data
        ProcessValue = 4 // keeps the protection and the frame's own tag
    };

    // The handler is a part of the DTM like the callback, or null. The context goes to it with every call.
    CChannel(std::uint32_t flags, CDTMBase& dtm, IChannelCommunicationHandler* handler, CChannelCallbackBase* callback,
        std::int32_t context);

    HRESULT SetParameterXML(BSTR document) override;
    HRESULT GetParameterXML(BSTR* document) override;
    HRESULT IsChannelProtected(VARIANT_BOOL* isProtected) override;
    HRESULT GetChannelFlags(LONG* flags) override;
    HRESULT GetChannelTag(BSTR* tag) override;
    HRESULT SetChannelTag(BSTR tag) override;

    HRESULT GetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR* document) override;
    HRESULT SetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR document, VARIANT_BOOL* result) override;

    // The forwarded requests: ChannelForwarding.cpp
    HRESULT Abort(BSTR communicationReference) override;
    HRESULT ConnectRequest(
        IFdtCommunicationEvents* events, BSTR invokeId, BSTR protocolId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT GetSupportedProtocols(BSTR* protocols) override;
    HRESULT SequenceBegin(BSTR sequence, VARIANT_BOOL* result) override;
    HRESULT SequenceStart(BSTR communicationReference, VARIANT_BOOL* result) override;
    HRESULT SequenceEnd(BSTR communicationReference, VARIANT_BOOL* result) override;

    HRESULT ScanRequest(BSTR invokeId, VARIANT_BOOL* result) override;
    HRESULT ValidateAddChild(BSTR childSystemTag, VARIANT_BOOL* result) override;
    HRESULT ValidateRemoveChild(BSTR childSystemTag, VARIANT_BOOL* result) override;
    HRESULT OnAddChild(BSTR childSystemTag) override;
    HRESULT OnRemoveChild(BSTR childSystemTag) override;
    HRESULT SetChildrenAddresses(BSTR deviceList, BSTR* changedList) override;

    HRESULT ScanRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT CancelAction(BSTR invokeId, VARIANT_BOOL* result) override;

    HRESULT SelectFunctionBlock(BSTR functionBlock, VARIANT_BOOL* result) override;
    HRESULT GetFunctionBlockData(BSTR functionBlock, BSTR* document) override;

private:
    void* Find(REFIID iid) override;
    void OnIdentified() override;

    // The channel's properties in the data set. Reading one that was never written throws.
    _bstr_t ReadProperty(const OLECHAR* name) const;
    void WriteProperty(const OLECHAR* name, const _bstr_t& value);
    // Between the properties and a parameter document.
    void StoreProperties(const IXMLDOMDocument2Ptr& document);
    void FillDocument(const IXMLDOMDocument2Ptr& document) const;

    _bstr_t MakeChannelParameters(const _bstr_t& protocolId);
    void TakeChannelParameters(const _bstr_t& protocolId, const _bstr_t& text);

    IChannelCommunicationHandler& GetHandler(const SourceLocation& here) const; // throws 528 without one
    bool RequiresSupportedProtocol(const IXMLDOMDocument2Ptr& childParameters) const;
    HRESULT TellOfChild(const SourceLocation& here, ECondition condition, BSTR childSystemTag, bool isAdded);

    const std::uint32_t m_flags;
    IChannelCommunicationHandler* const m_handler;
    const std::int32_t m_context;
    IXMLDOMDocument2Ptr m_parameters;
};
