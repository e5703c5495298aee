/*
 * Serves a channel's parameters, tag and protection to its callers. Two places hold them: the
 * repository of the DTM, under keys made of the channel's id, and the document in m_parameters.
 * Setters write to the repository, and FillDocument carries its values into a document before that
 * is given out, so the repository wins. Until the id is assigned, the parameter document can be
 * neither read nor set. The calls that name a protocol ask the callback, if there is one, before
 * they look at the supported protocols.
 */
#include "DTM/Framework/Channel/Channel.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Channel/ChannelDocument.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"

using namespace ChannelDocument;

// m_parameters starts as a fresh document, so OnIdentified finds one to write the id into and to
// read the first properties from.
CChannel::CChannel(std::uint32_t flags, CDTMBase& dtm, IChannelCommunicationHandler* handler,
    CChannelCallbackBase* callback, std::int32_t context)
    : CChannelBase(dtm, callback)
    , m_flags(flags)
    , m_handler(handler)
    , m_context(context)
    , m_parameters(Create())
{
}

void* CChannel::Find(REFIID iid)
{
    const bool isCommunication = iid == IFdtCommunication::Iid || iid == IFdtFunctionBlockData::Iid;
    const bool isTopology
        = iid == IFdtChannelSubTopology::Iid || iid == IFdtChannelSubTopology2::Iid || iid == IFdtChannelScan::Iid;
    // A channel with ModuleSlot alone offers IFdtCommunication but none of the sub-topology and
    // scan interfaces; with neither flag both groups are withheld.
    if ((isCommunication && (m_flags & (Communication | ModuleSlot)) == 0)
        || (isTopology && (m_flags & Communication) == 0))
        return nullptr;
    return ComObject::Find(iid);
}

_bstr_t CChannel::ReadProperty(const OLECHAR* name) const
{
    return m_dtm.GetPersistenceManager()
        .GetRepository()
        .GetItem(u"ChannelProperty::" + m_channelId + u"::" + name)
        .ToText();
}

void CChannel::WriteProperty(const OLECHAR* name, const _bstr_t& value)
{
    m_dtm.GetPersistenceManager().GetRepository().SetItem(
        u"ChannelProperty::" + m_channelId + u"::" + name, _variant_t(value));
}

void CChannel::StoreProperties(const IXMLDOMDocument2Ptr& document)
{
    // Everything is read and converted before the first write, so a failure up to there leaves the
    // stored values alone.
    const _bstr_t tag = CXMLUtilities::GetNodeValue(document, Tag.path);
    _bstr_t protection;
    _bstr_t frameApplicationTag;
    if ((m_flags & ProcessValue) != 0) {
        protection = CXMLUtilities::GetNodeValue(document, Protection.path);
        if (!protection.empty())
            protection = CConversions::ToString(CConversions::ToBool(protection));
        frameApplicationTag = CXMLUtilities::GetNodeValue(document, FrameApplicationTag.path);
    }
    // An empty tag is stored and thus clears the old one, whereas the empty texts below leave what
    // is stored.
    WriteProperty(Tag.name, tag);
    if (!protection.empty())
        WriteProperty(Protection.name, protection);
    if (!frameApplicationTag.empty())
        WriteProperty(FrameApplicationTag.name, frameApplicationTag);
}

void CChannel::FillDocument(const IXMLDOMDocument2Ptr& document) const
{
    CXMLUtilities::SetNodeValue(document, IdPath, m_channelId);
    CXMLUtilities::SetNodeValue(document, Tag.path, ReadProperty(Tag.name));
    if ((m_flags & ProcessValue) == 0)
        return;
    for (const SProperty& property : { Protection, FrameApplicationTag }) {
        // One that was never stored stays as the document has it.
        IgnoreFailureOf([&] { CXMLUtilities::SetNodeValue(document, property.path, ReadProperty(property.name)); });
    }
}

void CChannel::OnIdentified()
{
    // The keys of the stored properties contain the id, so it has to be known by now.
    CXMLUtilities::SetNodeValue(m_parameters, IdPath, m_channelId);
    StoreProperties(m_parameters);
}

HRESULT CChannel::SetParameterXML(BSTR document)
{
    if (m_channelId.empty())
        return ToChannelResult(ErrorCode::NotInitialized);
    VARIANT_BOOL isProtected = VARIANT_FALSE;
    // The stored protection decides, not the document that comes in: one that would lift the
    // protection is refused as well.
    IsChannelProtected(&isProtected);
    if (FromVariantBool(isProtected))
        return ToChannelResult(ErrorCode::ChannelProtected);
    const bool isTaken = LogFailureOf(m_dtm.GetTag(), HERE.NamedInLog(), [&] {
        const IXMLDOMDocument2Ptr parameters = Load(_bstr_t::FromBstr(document), false);
        StoreProperties(parameters);
        // Comes last, so that a document that fails to load or to be stored does not replace the
        // former one.
        m_parameters = parameters;
    });
    return isTaken ? S_OK : ToChannelResult(ErrorCode::InvalidXmlFormat);
}

HRESULT CChannel::GetParameterXML(BSTR* document)
{
    if (document == nullptr)
        return E_POINTER;
    *document = nullptr;
    if (m_channelId.empty())
        return ToChannelResult(ErrorCode::NotInitialized);
    return RunChannelCall(m_dtm, HERE, {}, [&] {
        // The values may have changed since, as SetChannelTag and TakeChannelParameters write to
        // the repository only.
        FillDocument(m_parameters);
        *document = m_parameters->xml().Copy();
    });
}

HRESULT CChannel::IsChannelProtected(VARIANT_BOOL* isProtected)
{
    // The flag is tested first: a channel without ProcessValue is answered false and nothing is
    // read.
    return AnswerChannelCall(m_dtm, HERE, {}, isProtected,
        [&] { return (m_flags & ProcessValue) != 0 && CConversions::ToBool(ReadProperty(Protection.name)); });
}

HRESULT CChannel::GetChannelFlags(LONG* flags)
{
    if (flags == nullptr)
        return E_POINTER;
    *flags = static_cast<LONG>(m_flags);
    return S_OK;
}

HRESULT CChannel::GetChannelTag(BSTR* tag)
{
    return AnswerChannelCall(m_dtm, HERE, {}, tag, [&] { return ReadProperty(Tag.name); });
}

HRESULT CChannel::SetChannelTag(BSTR tag)
{
    return RunChannelCall(m_dtm, HERE, {}, [&] { WriteProperty(Tag.name, _bstr_t::FromBstr(tag)); });
}

HRESULT CChannel::GetChannelParameters(BSTR, BSTR protocolId, BSTR* document)
{
    return AnswerChannelCall(m_dtm, HERE, ECondition::FdtChannel, document,
        [&] { return MakeChannelParameters(_bstr_t::FromBstr(protocolId)); });
}

_bstr_t CChannel::MakeChannelParameters(const _bstr_t& protocolId)
{
    if (m_callback != nullptr) {
        const _bstr_t answer = m_callback->Callback_GetChannelParameters(m_channelId, protocolId);
        // UNSUPPORTED ends it with an empty answer; an empty text from the callback leaves the
        // answer to the code below.
        if (CStringUtilities::IsEqual(answer, u"UNSUPPORTED", true))
            return {};
        if (!answer.empty())
            return answer;
    }
    if (m_protocols.Contains(protocolId)) {
        _bstr_t text;
        GetParameterXML(text.GetAddress());
        return text;
    }
    // The caller still gets a document with the channel's stored values. It is a fresh one, so
    // m_parameters keeps its content.
    const IXMLDOMDocument2Ptr document = Create();
    FillDocument(document);
    GetLogger().Log(LOG_LEVEL_WARNING, m_dtm.GetTag(), HERE_AS("CChannel::GetChannelParameters"),
        u"Protocol is not supported. Did you forget to call AddSupportedProtocol()?", protocolId);
    return document->xml();
}

HRESULT CChannel::SetChannelParameters(BSTR, BSTR protocolId, BSTR document, VARIANT_BOOL* result)
{
    const HRESULT answer = AnswerChannelCall(m_dtm, HERE, ECondition::FdtChannel, result, [&] {
        // Throws for each refusal, so true is reached only when everything was taken.
        TakeChannelParameters(_bstr_t::FromBstr(protocolId), _bstr_t::FromBstr(document));
        return true;
    });
    if (result != nullptr && !FromVariantBool(*result)) {
        RunChannelCall(m_dtm, HERE, {}, [&] {
            m_dtm.SignalError(CBaseException(HERE, ErrorCode::ChannelParametersNotAccepted, {}).GetErrorText());
        });
    }
    return answer;
}

void CChannel::TakeChannelParameters(const _bstr_t& protocolId, const _bstr_t& text)
{
    const CChannelDataSetLock lock(m_dtm, HERE_AS("CChannel::SetChannelParameters"));
    const IXMLDOMDocument2Ptr document = Load(text, true);
    // Checked before the callback, which thus never sees a document with another channel's id.
    if (CXMLUtilities::GetNodeValue(document, IdPath) != m_channelId)
        throw CBaseException(HERE_AS("CChannel::ValidateChannelParameters"), ErrorCode::InvalidXmlFormat, text);
    if (m_callback != nullptr && !m_callback->Callback_SetChannelParameters(m_channelId, protocolId, text))
        throw CBaseException(
            HERE_AS("CChannel::SetChannelParameters"), ErrorCode::ChannelParametersNotAccepted, m_channelId);
    // Comes behind the callback, which therefore also hears of protocols that are refused here;
    // without a callback this is the only check of the protocol.
    if (!m_protocols.Contains(protocolId))
        throw CBaseException(HERE_AS("CChannel::SetChannelParameters"), ErrorCode::ProtocolNotSupported, protocolId);
    // All checks are over: a document refused above has left the stored properties as they were
    // and asks for no saving.
    StoreProperties(document);
    m_dtm.SignalSaveRequest();
}
