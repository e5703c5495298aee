#pragma once

#include "DTM/Framework/Channel/ChannelBase.h"
#include "Platform/Xml/Dom.h"

#include <map>

namespace ChannelDocument {
struct SProperty;
}

// The channel of one cyclic value. It describes itself in one document for each protocol and a default one; the frame
// may write them, and protects the channel when it assigns it. Tag, protection and the frame's own tag live in the
// DTM's data set and are filled in when a document is read. The frame's thread.
class CProfibusProcessChannel final : public CChannelBase<> {
public:
    CProfibusProcessChannel(CDTMBase& dtm, CChannelCallbackBase* callback);

    // The default document.
    HRESULT SetParameterXML(BSTR document) override;
    HRESULT GetParameterXML(BSTR* document) override;
    HRESULT IsChannelProtected(VARIANT_BOOL* isProtected) override;
    HRESULT GetChannelFlags(LONG* flags) override;
    HRESULT GetChannelTag(BSTR* tag) override;
    HRESULT SetChannelTag(BSTR tag) override;

    HRESULT GetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR* document) override;
    HRESULT SetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR document, VARIANT_BOOL* result) override;

    // For the DTM itself, which needs no permission. Throws when the document or the protocol is not accepted.
    void SetProtocolDocument(const _bstr_t& protocolId, const _bstr_t& text);

private:
    void OnIdentified() override;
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

    _bstr_t m_typeName;
    _bstr_t m_frameApplicationTag;
    bool m_isProtected = false;
    std::map<_bstr_t, _bstr_t> m_documents; // as last written; by protocol, and the default one
};
