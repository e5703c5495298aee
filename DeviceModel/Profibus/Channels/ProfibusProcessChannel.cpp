#include "DeviceModel/Profibus/Channels/ProfibusProcessChannel.h"

#include "DTM/Communication/Channel/Channel.h"
#include "DTM/Communication/Channel/ChannelDocument.h"
#include "DTM/Communication/Channel/ChannelFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DeviceModel/Profibus/Channels/ChannelProperties.h"

using namespace ChannelDocument;

namespace {

constexpr const OLECHAR* TypeNamePath = u"//FDTChannelType/fdt:VersionInformation/@name";

}

CProfibusProcessChannel::CProfibusProcessChannel(CDTMBase& dtm, CChannelCallbackBase* callback)
    : m_dtm(dtm)
    , m_dtmObject(dtm.GetOuterObject())
    , m_callback(callback)
    , m_documents { { DefaultDocument, ChannelDocument::Create() } }
{
}

IXMLDOMDocument2Ptr CProfibusProcessChannel::LoadDocument(const _bstr_t& text, bool validate) const
{
    const IXMLDOMDocument2Ptr document = ChannelDocument::Load(text, validate);
    if (!document->selectSingleNode(IdPath))
        throw CBaseException(HERE, ErrorCode::InvalidXmlFormat, text);
    return document;
}

bool CProfibusProcessChannel::IsProtected() const { return CConversions::ToBool(m_protection); }

bool CProfibusProcessChannel::IsRefused(const IXMLDOMDocument2Ptr& document) const
{
    // Whoever changes a protected channel must give up its protection.
    const bool staysProtected = CConversions::ToBool(CXMLUtilities::GetNodeValue(document, Protection.path));
    return staysProtected && IsProtected();
}

void CProfibusProcessChannel::TakeDocument(const _bstr_t& key, const IXMLDOMDocument2Ptr& document)
{
    m_documents[key] = document;
    Share(FrameApplicationTag, document, m_frameApplicationTag);
    Share(Protection, document, m_protection);
    if (key != DefaultDocument) {
        const IXMLDOMDocument2Ptr& defaultDocument = m_documents[DefaultDocument];
        const _bstr_t tag = CXMLUtilities::GetNodeValue(document, Tag.path);
        CXMLUtilities::SetNodeValue(defaultDocument, Tag.path, tag);
        WriteChannelProperty(m_dtm, m_channelId, DefaultDocument, Tag.name, tag);
        CXMLUtilities::SetNodeValue(defaultDocument, TypeNamePath, CXMLUtilities::GetNodeValue(document, TypeNamePath));
    }
    StoreProperties(key, document);
}

void CProfibusProcessChannel::Share(const SProperty& property, const IXMLDOMDocument2Ptr& document, _bstr_t& current)
{
    // A document that says nothing of it leaves it alone.
    if (!document->selectSingleNode(property.path))
        return;
    const _bstr_t value = CXMLUtilities::GetNodeValue(document, property.path);
    if (value == current)
        return;
    current = value;
    for (const auto& [key, other] : m_documents) {
        CXMLUtilities::SetNodeValue(other, property.path, value);
        WriteChannelProperty(m_dtm, m_channelId, key, property.name, value);
    }
}

void CProfibusProcessChannel::StoreProperties(const _bstr_t& key, const IXMLDOMDocument2Ptr& document)
{
    for (const SProperty& property : { Tag, Protection, FrameApplicationTag }) {
        if (!document->selectSingleNode(property.path))
            continue;
        _bstr_t value = CXMLUtilities::GetNodeValue(document, property.path);
        if (property.name == Protection.name)
            value = CConversions::ToString(CConversions::ToBool(value));
        WriteChannelProperty(m_dtm, m_channelId, key, property.name, value);
    }
}

void CProfibusProcessChannel::ApplyStoredProperties(const _bstr_t& key, const IXMLDOMDocument2Ptr& document) const
{
    CXMLUtilities::SetNodeValue(document, IdPath, m_channelId);
    for (const SProperty& property : { Tag, Protection, FrameApplicationTag }) {
        if (const auto value = ReadChannelProperty(m_dtm, m_channelId, key, property.name))
            CXMLUtilities::SetNodeValue(document, property.path, *value);
    }
}

_bstr_t CProfibusProcessChannel::GetDocumentText(const _bstr_t& key) const
{
    const IXMLDOMDocument2Ptr& document = m_documents.at(key);
    ApplyStoredProperties(key, document);
    return document->xml();
}

HRESULT CProfibusProcessChannel::SetParameterXML(BSTR document)
{
    if (m_channelId.empty())
        return ToChannelResult(ErrorCode::NotInitialized);
    HRESULT answer = ToChannelResult(ErrorCode::InvalidXmlFormat);
    LogFailureOf(m_dtm.GetTag(), HERE.NamedInLog(), [&] {
        const IXMLDOMDocument2Ptr parameters = LoadDocument(_bstr_t::FromBstr(document), false);
        if (IsRefused(parameters)) {
            answer = ToChannelResult(ErrorCode::ChannelProtected);
            return;
        }
        CXMLUtilities::SetNodeValue(parameters, IdPath, m_channelId);
        TakeDocument(DefaultDocument, parameters);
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
    return AnswerChannelCall(m_dtm, HERE, {}, isProtected, [&] { return IsProtected(); });
}

HRESULT CProfibusProcessChannel::GetChannelFlags(LONG* flags)
{
    if (flags == nullptr)
        return E_POINTER;
    *flags = CChannel::ProcessValue;
    return S_OK;
}

HRESULT CProfibusProcessChannel::GetChannelId(BSTR* id)
{
    return AnswerChannelCall(m_dtm, HERE, {}, id, [&] { return m_channelId; });
}

HRESULT CProfibusProcessChannel::SetChannelId(BSTR id)
{
    return RunChannelCall(m_dtm, HERE, {}, [&] {
        const _bstr_t newId = _bstr_t::FromBstr(id);
        if (newId == m_channelId)
            return;
        if (!m_channelId.empty()) {
            GetLogger().Log(LOG_LEVEL_WARNING, m_dtm.GetTag(), HERE, u"Channel ID ignored. Already set!", newId);
            return;
        }
        m_channelId = newId;
        for (const auto& [key, document] : m_documents) {
            CXMLUtilities::SetNodeValue(document, IdPath, m_channelId);
            StoreProperties(key, document);
        }
    });
}

HRESULT CProfibusProcessChannel::GetChannelTag(BSTR* tag)
{
    return AnswerChannelCall(m_dtm, HERE, {}, tag,
        [&] { return ReadChannelProperty(m_dtm, m_channelId, DefaultDocument, Tag.name).value(); });
}

HRESULT CProfibusProcessChannel::SetChannelTag(BSTR tag)
{
    const _bstr_t newTag = _bstr_t::FromBstr(tag);
    if (CStringUtilities::Contains(newTag, u"/"))
        return ToChannelResult(ErrorCode::InvalidTagCharacter);
    return RunChannelCall(m_dtm, HERE, {}, [&] {
        const IXMLDOMDocument2Ptr document = m_documents.at(DefaultDocument);
        CXMLUtilities::SetNodeValue(document, Tag.path, newTag);
        TakeDocument(DefaultDocument, document);
    });
}

HRESULT CProfibusProcessChannel::GetSupportedProtocolsXML(BSTR* protocols)
{
    return m_protocols.Answer(m_dtm, HERE, protocols);
}

HRESULT CProfibusProcessChannel::AddSupportedProtocol(BSTR protocolId, BSTR protocolName)
{
    return RunChannelCall(
        m_dtm, HERE, {}, [&] { m_protocols.Add(_bstr_t::FromBstr(protocolId), _bstr_t::FromBstr(protocolName)); });
}

HRESULT CProfibusProcessChannel::GetChannelPath(BSTR* path)
{
    return AnswerChannelCall(
        m_dtm, HERE, ECondition::FdtChannel, path, [&] { return CombineXPath(m_dtm.GetSystemTag(), m_channelId); });
}

HRESULT CProfibusProcessChannel::GetChannelParameters(BSTR, BSTR protocolId, BSTR* document)
{
    return AnswerChannelCall(m_dtm, HERE, ECondition::FdtChannel, document,
        [&] { return MakeChannelParameters(_bstr_t::FromBstr(protocolId)); });
}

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
        const IXMLDOMDocument2Ptr document = ChannelDocument::Create();
        ApplyStoredProperties(DefaultDocument, document);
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
    const CChannelDataSetLock lock(m_dtm, here);
    if (CXMLUtilities::GetNodeValue(document, IdPath) != m_channelId)
        throw CBaseException(here, ErrorCode::InvalidXmlFormat, text);
    if (!m_protocols.Contains(protocolId))
        throw CBaseException(here, ErrorCode::ProtocolNotSupported, protocolId);
    if (m_callback != nullptr && !m_callback->Callback_SetChannelParameters(m_channelId, protocolId, text))
        throw CBaseException(here, ErrorCode::ChannelParametersNotAccepted, m_channelId);
    TakeDocument(CStringUtilities::ToUpper(protocolId), document);
    m_dtm.SignalSaveRequest();
}

void CProfibusProcessChannel::SetProtocolDocument(const _bstr_t& protocolId, const _bstr_t& text)
{
    if (!m_protocols.Contains(protocolId))
        throw CBaseException(HERE, ErrorCode::ProtocolNotSupported, protocolId);
    TakeDocument(CStringUtilities::ToUpper(protocolId), LoadDocument(text, true));
}
