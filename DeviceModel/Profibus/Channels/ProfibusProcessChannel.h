#pragma once

#include "DTM/Communication/Channel/ChannelProtocols.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Channel.h"
#include "Platform/Xml/Dom.h"

#include <map>

class CChannelCallbackBase;
class CDTMBase;
namespace ChannelDocument {
struct SProperty;
}

// The channel of one cyclic value. It describes itself in one document for each protocol and a default one; the frame
// may write them, and protects the channel when it assigns it. Tag, protection and the frame's own tag live in the
// DTM's data set and are filled in when a document is read. The frame's thread.
class CProfibusProcessChannel final : public ComObject<IChannelConfiguration, IFdtChannel> {
public:
    // The frame may keep a channel longer than the DTM, so it keeps the object that the DTM is part of. The callback is
    // part of it too, or null.
    CProfibusProcessChannel(CDTMBase& dtm, CChannelCallbackBase* callback);

    // The default document.
    HRESULT SetParameterXML(BSTR document) override;
    HRESULT GetParameterXML(BSTR* document) override;
    HRESULT IsChannelProtected(VARIANT_BOOL* isProtected) override;
    HRESULT GetChannelFlags(LONG* flags) override;
    HRESULT GetChannelId(BSTR* id) override;
    HRESULT SetChannelId(BSTR id) override;
    HRESULT GetChannelTag(BSTR* tag) override;
    HRESULT SetChannelTag(BSTR tag) override;
    HRESULT GetSupportedProtocolsXML(BSTR* protocols) override;
    HRESULT AddSupportedProtocol(BSTR protocolId, BSTR protocolName) override;
    HRESULT Reserved1(BSTR, BSTR, BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT Reserved2(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }

    HRESULT GetChannelPath(BSTR* path) override;
    HRESULT GetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR* document) override;
    HRESULT SetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR document, VARIANT_BOOL* result) override;

    // For the DTM itself, which needs no permission. Throws when the document or the protocol is not accepted.
    void SetProtocolDocument(const _bstr_t& protocolId, const _bstr_t& text);

private:
    // Throws for a text that does not describe a channel.
    IXMLDOMDocument2Ptr LoadDocument(const _bstr_t& text, bool validate) const;
    // Whoever changes a protected channel must give up its protection.
    bool IsRefused(const IXMLDOMDocument2Ptr& document) const;
    // Also stores what the documents have in common.
    void TakeDocument(const _bstr_t& key, const _bstr_t& text, const IXMLDOMDocument2Ptr& document);
    void WriteProperty(const _bstr_t& key, const ChannelDocument::SProperty& property, const _bstr_t& value) const;
    void FillDocument(const _bstr_t& key, const IXMLDOMDocument2Ptr& document) const;
    _bstr_t GetDocumentText(const _bstr_t& key) const;
    _bstr_t MakeChannelParameters(const _bstr_t& protocolId);
    void TakeChannelParameters(const _bstr_t& protocolId, const _bstr_t& text);

    CDTMBase& m_dtm;
    const ComPtr<IUnknown> m_dtmObject;
    CChannelCallbackBase* const m_callback;
    _bstr_t m_channelId;
    _bstr_t m_typeName;
    _bstr_t m_frameApplicationTag;
    bool m_isProtected = false;
    CChannelProtocols m_protocols;
    std::map<_bstr_t, _bstr_t> m_documents; // as last written; by protocol, and the default one
};
