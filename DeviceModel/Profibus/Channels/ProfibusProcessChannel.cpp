/*
 * Holds the parameter documents of one process channel, one per protocol plus a default, and keeps
 * tag, protection and frame application tag in the data set. Incoming documents end in
 * TakeDocument, which stores the text and writes its properties. Outgoing ones are made by
 * FillDocument, which puts the stored properties over the text, so the data set wins over what a
 * document once said. The channel id must be set before that, as it is part of the property keys.
 */
#include "DeviceModel/Profibus/Channels/ProfibusProcessChannel.h"

#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Channel/Channel.h"
#include "DTM/Framework/Channel/ChannelDocument.h"
#include "DeviceModel/Profibus/Channels/ChannelProperties.h"

using namespace ChannelDocument;

namespace {

constexpr const OLECHAR* TypeNamePath = u"//FDTChannelType/fdt:VersionInformation/@name";

bool ReadProtection(const IXMLDOMDocument2Ptr& document)
{
    return CConversions::ToBool(CXMLUtilities::GetNodeValue(document, Protection.path));
}

}

// The default entry exists from the start, so looking up the default document cannot fail for want
// of a key.
CProfibusProcessChannel::CProfibusProcessChannel(CDTMBase& dtm, CChannelCallbackBase* callback)
    : CChannelBase(dtm, callback)
    , m_documents { { DefaultDocument, GetTemplate() } }
{
}

IXMLDOMDocument2Ptr CProfibusProcessChannel::LoadDocument(const _bstr_t& text, bool validate) const
{
    const IXMLDOMDocument2Ptr document = Load(text, validate);
    // Without an id node the text is no channel document, even if it is well-formed XML.
    if (!document->selectSingleNode(IdPath))
        throw CBaseException(HERE, ErrorCode::InvalidXmlFormat, text);
    return document;
}

// Refuses a second assignment but lets a release through. On a protected channel, a document with
// protection "1" is refused, while one with "0" is taken and ends the protection.
bool CProfibusProcessChannel::IsRefused(const IXMLDOMDocument2Ptr& document) const
{
    return ReadProtection(document) && m_isProtected;
}

void CProfibusProcessChannel::TakeDocument(const _bstr_t& key, const _bstr_t& text, const IXMLDOMDocument2Ptr& document)
{
    // Stored before the loop below, so that the new key also gets the shared properties.
    m_documents[key] = text;
    // What a document does not mention stays as it is.
    if (document->selectSingleNode(Tag.path)) {
        const _bstr_t tag = CXMLUtilities::GetNodeValue(document, Tag.path);
        WriteProperty(key, Tag, tag);
        // The default document follows the latest tag, while the other protocols keep theirs.
        WriteProperty(DefaultDocument, Tag, tag);
    }
    // The default document is given this name in FillDocument, so it is learned from protocol
    // documents alone.
    if (key != DefaultDocument)
        m_typeName = CXMLUtilities::GetNodeValue(document, TypeNamePath);
    if (document->selectSingleNode(Protection.path))
        m_isProtected = ReadProtection(document);
    if (document->selectSingleNode(FrameApplicationTag.path))
        m_frameApplicationTag = CXMLUtilities::GetNodeValue(document, FrameApplicationTag.path);
    // Protection and frame application tag belong to the channel as a whole, so a change through
    // one document is written for the others too.
    for (const auto& [other, otherText] : m_documents) {
        WriteProperty(other, Protection, CConversions::ToString(m_isProtected));
        WriteProperty(other, FrameApplicationTag, m_frameApplicationTag);
    }
}

void CProfibusProcessChannel::WriteProperty(const _bstr_t& key, const SProperty& property, const _bstr_t& value) const
{
    WriteChannelProperty(m_dtm, m_channelId, key, property.name, value);
}

void CProfibusProcessChannel::FillDocument(const _bstr_t& key, const IXMLDOMDocument2Ptr& document) const
{
    CXMLUtilities::SetNodeValue(document, IdPath, m_channelId);
    if (key == DefaultDocument && !m_typeName.empty())
        CXMLUtilities::SetNodeValue(document, TypeNamePath, m_typeName);
    // A property that was never stored leaves the document's own value in place.
    for (const SProperty& property : { Tag, Protection, FrameApplicationTag }) {
        if (const auto value = ReadChannelProperty(m_dtm, m_channelId, key, property.name))
            CXMLUtilities::SetNodeValue(document, property.path, *value);
    }
}

_bstr_t CProfibusProcessChannel::GetDocumentText(const _bstr_t& key) const
{
    // Works on a freshly parsed copy, so the text in m_documents stays as it was received. The key
    // must exist, since at() throws otherwise.
    const IXMLDOMDocument2Ptr document = Load(m_documents.at(key), false);
    FillDocument(key, document);
    return document->xml();
}

// Writes the template's properties under the channel id, which the constructor could not do
// because the id was still unknown.
void CProfibusProcessChannel::OnIdentified() { TakeDocument(DefaultDocument, GetTemplate(), Create()); }

HRESULT CProfibusProcessChannel::SetParameterXML(BSTR document)
{
    if (m_channelId.empty())
        return ToChannelResult(ErrorCode::NotInitialized);
    // The answer until the end is reached: whatever throws below, be it parsing or storing, is
    // reported as an invalid format.
    HRESULT answer = ToChannelResult(ErrorCode::InvalidXmlFormat);
    LogFailureOf(m_dtm.GetTag(), HERE.NamedInLog(), [&] {
        const IXMLDOMDocument2Ptr parameters = LoadDocument(_bstr_t::FromBstr(document), false);
        if (IsRefused(parameters)) {
            answer = ToChannelResult(ErrorCode::ChannelProtected);
            return;
        }
        TakeDocument(DefaultDocument, _bstr_t::FromBstr(document), parameters);
        answer = S_OK;
    });
    return answer;
}

HRESULT CProfibusProcessChannel::GetParameterXML(BSTR* document)
{
    if (document != nullptr && m_channelId.empty())
        return ToChannelResult(ErrorCode::NotInitialized);
    return AnswerChannelCall(m_dtm, HERE, {}, document, [&] { return GetDocumentText(DefaultDocument); });
}

HRESULT CProfibusProcessChannel::IsChannelProtected(VARIANT_BOOL* isProtected)
{
    return AnswerChannelCall(m_dtm, HERE, {}, isProtected, [&] { return m_isProtected; });
}

HRESULT CProfibusProcessChannel::GetChannelFlags(LONG* flags)
{
    if (flags == nullptr)
        return E_POINTER;
    *flags = CChannel::ProcessValue;
    return S_OK;
}

HRESULT CProfibusProcessChannel::GetChannelTag(BSTR* tag)
{
    // value() throws when no tag is stored, so a missing tag is a failure and not an empty text.
    return AnswerChannelCall(m_dtm, HERE, {}, tag,
        [&] { return ReadChannelProperty(m_dtm, m_channelId, DefaultDocument, Tag.name).value(); });
}

HRESULT CProfibusProcessChannel::SetChannelTag(BSTR tag)
{
    const _bstr_t newTag = _bstr_t::FromBstr(tag);
    // "Tank/1" is refused before anything is written. An accepted tag changes the default document
    // alone.
    if (CStringUtilities::Contains(newTag, u"/"))
        return ToChannelResult(ErrorCode::InvalidTagCharacter);
    return RunChannelCall(m_dtm, HERE, {}, [&] { WriteProperty(DefaultDocument, Tag, newTag); });
}

HRESULT CProfibusProcessChannel::GetChannelParameters(BSTR, BSTR protocolId, BSTR* document)
{
    return AnswerChannelCall(m_dtm, HERE, ECondition::FdtChannel, document,
        [&] { return MakeChannelParameters(_bstr_t::FromBstr(protocolId)); });
}

// Tries the callback first, and an empty answer from it means to go on here. An unsupported
// protocol gets the bare template with the default properties; a supported one gets its own
// document, or the default one if none was set.
_bstr_t CProfibusProcessChannel::MakeChannelParameters(const _bstr_t& protocolId)
{
    if (m_callback != nullptr) {
        const _bstr_t answer = m_callback->Callback_GetChannelParameters(m_channelId, protocolId);
        if (!answer.empty())
            return answer;
    }
    const auto warn = [&](const OLECHAR* text) {
        GetLogger().Log(LOG_LEVEL_WARNING, m_dtm.GetTag(), HERE_AS("CProfibusProcessChannel::GetChannelParameters"),
            text, protocolId);
    };
    if (!m_protocols.Contains(protocolId)) {
        warn(u"Protocol is not supported. Did you forget to call AddSupportedProtocol()?");
        const IXMLDOMDocument2Ptr document = Create();
        FillDocument(DefaultDocument, document);
        return document->xml();
    }
    const _bstr_t key = CStringUtilities::ToUpper(protocolId);
    if (m_documents.contains(key))
        return GetDocumentText(key);
    warn(u"Protocol specific parameter document not found. Use the default parameter document. Did you forget to call "
         u"SetChannelParameters()?");
    return GetDocumentText(DefaultDocument);
}

HRESULT CProfibusProcessChannel::SetChannelParameters(BSTR, BSTR protocolId, BSTR document, VARIANT_BOOL* result)
{
    // The body reaches true just when TakeChannelParameters has not thrown.
    const HRESULT answer = AnswerChannelCall(m_dtm, HERE, ECondition::FdtChannel, result, [&] {
        TakeChannelParameters(_bstr_t::FromBstr(protocolId), _bstr_t::FromBstr(document));
        return true;
    });
    if (result != nullptr && !FromVariantBool(*result))
        RunChannelCall(m_dtm, HERE, {}, [&] { m_dtm.SignalError(u"SetChannelParameters failed!"); });
    return answer;
}

void CProfibusProcessChannel::TakeChannelParameters(const _bstr_t& protocolId, const _bstr_t& text)
{
    const SourceLocation here = HERE_AS("CProfibusProcessChannel::SetChannelParameters");
    const IXMLDOMDocument2Ptr document = LoadDocument(text, true);
    if (IsRefused(document))
        throw CBaseException(here, ErrorCode::ChannelProtected, m_channelId);
    // Held to the end of the method, so it covers the callback, the storing and the save request.
    const CChannelDataSetLock lock(m_dtm, here);
    if (CXMLUtilities::GetNodeValue(document, IdPath) != m_channelId)
        throw CBaseException(here, ErrorCode::InvalidXmlFormat, text);
    if (!m_protocols.Contains(protocolId))
        throw CBaseException(here, ErrorCode::ProtocolNotSupported, protocolId);
    // Asked after the channel's own checks and before TakeDocument, so a refusal leaves documents
    // and properties as they were.
    if (m_callback != nullptr && !m_callback->Callback_SetChannelParameters(m_channelId, protocolId, text))
        throw CBaseException(here, ErrorCode::ChannelParametersNotAccepted, m_channelId);
    TakeDocument(CStringUtilities::ToUpper(protocolId), text, document);
    m_dtm.SignalSaveRequest();
}

// Leaves out IsRefused on purpose of restoring: once the first document has made the channel
// protected, a second one with protection "1" would be turned away. It also neither asks the
// callback nor requests a save.
void CProfibusProcessChannel::SetProtocolDocument(const _bstr_t& protocolId, const _bstr_t& text)
{
    if (!m_protocols.Contains(protocolId))
        throw CBaseException(HERE, ErrorCode::ProtocolNotSupported, protocolId);
    TakeDocument(CStringUtilities::ToUpper(protocolId), text, LoadDocument(text, true));
}
