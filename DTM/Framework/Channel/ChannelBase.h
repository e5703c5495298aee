#pragma once

#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Framework/Channel/ChannelCallback.h"
#include "DTM/Framework/Channel/ChannelFrames.h"
#include "DTM/Framework/Channel/ChannelProtocols.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Channel.h"

// What all channels of a DTM have in common: who they are, where they are and which protocols they speak.
template <class... Interfaces>
class CChannelBase : public ComObject<IChannelConfiguration, IFdtChannel, Interfaces...> {
public:
    HRESULT GetChannelId(BSTR* id) override
    {
        return AnswerChannelCall(m_dtm, HERE_AS("CChannel::GetChannelId"), {}, id, [&] { return m_channelId; });
    }
    HRESULT SetChannelId(BSTR id) override
    {
        const SourceLocation here = HERE_AS("CChannel::SetChannelId");
        return RunChannelCall(m_dtm, here, {}, [&] {
            const _bstr_t newId = _bstr_t::FromBstr(id);
            if (newId == m_channelId)
                return;
            if (!m_channelId.empty()) {
                GetLogger().Log(LOG_LEVEL_WARNING, m_dtm.GetTag(), here, u"Channel ID ignored. Already set!", newId);
                return;
            }
            m_channelId = newId;
            OnIdentified();
        });
    }
    HRESULT GetSupportedProtocolsXML(BSTR* protocols) override
    {
        return m_protocols.Answer(m_dtm, HERE_AS("CChannel::GetSupportedProtocolsXML"), protocols);
    }
    HRESULT AddSupportedProtocol(BSTR protocolId, BSTR protocolName) override
    {
        return RunChannelCall(m_dtm, HERE_AS("CChannel::AddSupportedProtocol"), {},
            [&] { m_protocols.Add(_bstr_t::FromBstr(protocolId), _bstr_t::FromBstr(protocolName)); });
    }
    HRESULT Reserved1(BSTR, BSTR, BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT Reserved2(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }

    HRESULT GetChannelPath(BSTR* path) override
    {
        return AnswerChannelCall(m_dtm, HERE_AS("CChannel::GetChannelPath"), ECondition::FdtChannel, path,
            [&] { return CombineXPath(m_dtm.GetSystemTag(), m_channelId); });
    }

protected:
    // The frame may keep a channel longer than the DTM, so it keeps the object that the DTM is part of. The callback is
    // part of it too, or null.
    CChannelBase(CDTMBase& dtm, CChannelCallbackBase* callback)
        : m_dtm(dtm)
        , m_callback(callback)
        , m_dtmObject(dtm.GetOuterObject())
    {
    }

    // The channel has its id now.
    virtual void OnIdentified() = 0;

    CDTMBase& m_dtm;
    CChannelCallbackBase* const m_callback;
    _bstr_t m_channelId;
    CChannelProtocols m_protocols;

private:
    const ComPtr<IUnknown> m_dtmObject;
};
