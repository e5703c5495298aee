#include "DTM/Framework/Object/DTMBase.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Framework/Channel/Channel.h"

#include <utility>

CDTMBase::CDTMBase() = default;

CDTMBase::~CDTMBase()
{
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, HERE, {}, {});
    CloseDecoupler();
}

void CDTMBase::CloseDecoupler()
{
    if (!m_decoupler)
        return;
    m_decoupler->Detach();
    m_decoupler->PostClose();
}

bool CDTMBase::Initialize(const void* module, const ComPtr<IUnknown>& outerObject)
{
    bool isInitialized = false;
    LogFailureOf(GetLogTag(), HERE, [&] {
        m_outerObject = outerObject;
        m_decoupler = CMessageDecoupler::Create(*this);
        Callback_ConfigureLogging();
        InitializeFramework(module);
        isInitialized = true;

        _bstr_t language = GetLanguageSupport().GetLanguage();
        if (language.empty())
            language = u"1033";
        Callback_SetLanguage(language);
        SetLanguage(language);
    });
    if (!isInitialized) {
        Terminate();
        CloseDecoupler();
        m_outerObject.Reset();
    }
    Trace(HERE);
    return isInitialized;
}

void CDTMBase::Terminate()
{
    Trace(HERE);
    LogFailureOf(GetLogTag(), HERE, [&] { TerminateFramework(); });
}

void CDTMBase::AsynchronousReleaseDTM()
{
    Trace(HERE);
    // A control that the frame closes later cannot do it any more.
    LogFailureOf(GetLogTag(), HERE, [&] { GetPersistenceManager().GiveLockBack(); });
    SignalPreparedToRelease();
    Terminate();
    // Without the frame's own reference this ends the object.
    const ComPtr<IUnknown> outerObject = std::exchange(m_outerObject, nullptr);
}

void CDTMBase::OnDecoupledMessage(const _bstr_t& invokeId)
{
    // The frame may release the DTM while it closes the control.
    const ComPtr<IUnknown> outerObject = m_outerObject;
    CloseActiveXRequest(invokeId, false);
}

void CDTMBase::LoadFrameSchemas()
{
    const _bstr_t path = GetSchemaPath();
    if (!path.empty())
        GetXMLLoader().LoadSchemaFolder(path, true);
}

bool CDTMBase::Callback_InvokeFunctionRequest(std::int32_t, const _bstr_t&, const _bstr_t&, bool& isHandled)
{
    isHandled = false;
    return false;
}

_bstr_t CDTMBase::GetLogTag() const noexcept
{
    try {
        return GetTag();
    } catch (...) {
        return u"_tag_not_available";
    }
}

void CDTMBase::Trace(const SourceLocation& here, const _bstr_t& remark, const _bstr_t& details) const
{
    if (GetLogger().IsLogged(LOG_LEVEL_LIBRARY_TRACE))
        GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, GetLogTag(), here, remark, details);
}

void CDTMBase::LogFailure(const CBaseException& failure) const
{
    GetLogger().Log(
        LOG_LEVEL_ERROR, GetLogTag(), failure.GetSource(), failure.GetErrorText(), failure.GetDescription());
}

HRESULT CDTMBase::AnswerFailure(const CBaseException& failure) const
{
    LogFailure(failure);
    return failure.SetComErrorInfo(GUID_NULL, GUID_NULL);
}

void CDTMBase::SignalErrorCode(const SourceLocation& here, std::uint16_t errorCode)
{
    SignalError(CBaseException(here, errorCode, {}).GetErrorText());
}

HRESULT ReturnText(const _bstr_t& text, BSTR* result) noexcept
{
    try {
        *result = text.Copy();
        return S_OK;
    } catch (...) {
        return E_OUTOFMEMORY;
    }
}

void CDTMBase::AddChannel(const _bstr_t& channelId, const ComPtr<IUnknown>& channel)
{
    const ComPtr<IChannelDictionary> channels = GetChannelCollection();
    if (!channels)
        return;
    if (const ComPtr<IChannelConfiguration> configuration = channel)
        CheckResult(configuration->SetChannelId(channelId.GetBSTR()));
    CheckResult(channels->Add(channelId.GetBSTR(), channel.Get()));
}

void CDTMBase::RemoveAllChannels()
{
    if (const ComPtr<IChannelDictionary> channels = GetChannelCollection())
        CheckResult(channels->RemoveAll());
}

ComPtr<IFdtChannel> CDTMBase::CreateChannel(std::uint32_t flags, CDTMBase* dtm, IChannelCommunicationHandler* handler,
    CChannelCallbackBase* callback, std::int32_t context)
{
    return dtm != nullptr ? MakeObject<CChannel>(flags, *dtm, handler, callback, context) : nullptr;
}
