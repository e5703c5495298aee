#include "DTM/Documents/FdtVersionExtender.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Threads/Decouplers.h"
#include "DTM/Framework/Object/DTMBaseImpl.h"

namespace {

// What the frame answers to a call that takes one text; false when the call fails.
template <class Interface>
bool Ask(const ComPtr<Interface>& frame, HRESULT (Interface::*call)(BSTR, VARIANT_BOOL*), const _bstr_t& argument)
{
    VARIANT_BOOL answer = VARIANT_FALSE;
    return frame && SUCCEEDED((frame.Get()->*call)(argument.GetBSTR(), &answer)) && FromVariantBool(answer);
}

bool ChangeLock(CDTMBaseImpl& dtm, const SourceLocation& here, EFrameCall call,
    HRESULT (IFdtContainer::*change)(BSTR, VARIANT_BOOL*), const OLECHAR* doneText, const OLECHAR* failedText)
{
    const _bstr_t systemTag = dtm.GetSystemTag();
    bool isDone = false;
    LogFailureOf(dtm.GetTag(), here, [&] {
        dtm.VerifyCondition(call);
        isDone = Ask(dtm.GetFrameInterface(), change, systemTag);
    });
    if (isDone)
        GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, dtm.GetTag(), here, doneText, systemTag);
    else
        GetLogger().Log(LOG_LEVEL_WARNING, dtm.GetTag(), here, failedText, {});
    return isDone;
}

}

void CDTMBaseImpl::SetFdtVersion(EFdtVersion version)
{
    if (m_versionExtender && m_versionExtender->GetFdtVersion() == version)
        return;
    const auto log = [&](std::int32_t level, const _bstr_t& text) { GetLogger().Log(level, GetTag(), HERE, text, {}); };
    if (version == EFdtVersion::Fdt_1_2_1) {
        m_versionExtender = std::make_unique<CFdtVersionExtender_1_2_1>(this);
    } else {
        if (version != EFdtVersion::Fdt_1_2)
            log(LOG_LEVEL_WARNING, u"Unknown Fdt Version, fall back to 1.2");
        m_versionExtender = std::make_unique<CFdtVersionExtender_1_2>(this);
    }
    log(LOG_LEVEL_LIBRARY_TRACE,
        u"Running in " + FdtVersionToString(static_cast<std::int32_t>(m_versionExtender->GetFdtVersion())));
}

bool CDTMBaseImpl::OpenActiveXRequest(const _bstr_t& functionCall)
{
    bool isOpened = false;
    LogFailureOf(GetTag(), HERE, [&] {
        VerifyCondition(EFrameCall::FdtActiveX);
        const ComPtr<IFdtActiveX> frame = GetFrameInterface();
        VARIANT_BOOL answer = VARIANT_FALSE;
        isOpened = frame
            && SUCCEEDED(frame->OpenActiveXControlRequest(GetSystemTag().GetBSTR(), functionCall.GetBSTR(), &answer))
            && FromVariantBool(answer);
    });
    return isOpened;
}

bool CDTMBaseImpl::CloseActiveXRequest(const _bstr_t& invokeId, bool asynchronous)
{
    bool isClosed = false;
    LogFailureOf(GetTag(), HERE, [&] {
        VerifyCondition(EFrameCall::FdtActiveX);
        if (asynchronous) {
            isClosed = m_decoupler != nullptr && m_decoupler->PostText(invokeId);
            return;
        }
        const ComPtr<IFdtActiveX> frame = GetFrameInterface();
        if (!frame)
            return;
        VARIANT_BOOL answer = VARIANT_FALSE;
        const HRESULT result = frame->CloseActiveXControlRequest(invokeId.GetBSTR(), &answer);
        isClosed = SUCCEEDED(result) && FromVariantBool(answer);
        if (!isClosed)
            GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), HERE, u"IFdtActiveX::CloseActiveXControlRequest failed!",
                CConversions::ToString(result));
    });
    return isClosed;
}

bool CDTMBaseImpl::LockDataSet()
{
    return ChangeLock(*this, HERE, EFrameCall::LockDataSet, &IFdtContainer::LockDataSet,
        u"DataSet was successfully locked", u"Cannot lock DTM dataset");
}

bool CDTMBaseImpl::UnlockDataSet()
{
    return ChangeLock(*this, HERE, EFrameCall::UnlockDataSet, &IFdtContainer::UnlockDataSet,
        u"DataSet was successfully unlocked", u"UnlockDataSet failed!");
}

ComPtr<IUnknown> CDTMBaseImpl::GetDTMForSystemTag(const _bstr_t& systemTag)
{
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, GetTag(), HERE, {}, {});
    ++s_borrowedDtms;
    ComPtr<IUnknown> dtm;
    // Whatever fails means that there is no such DTM.
    IgnoreFailureOf([&] {
        VerifyCondition(EFrameCall::FdtTopology);
        const ComPtr<IFdtTopology> frame = GetFrameInterface();
        if (frame && FAILED(frame->GetDtmForSystemTag(systemTag.GetBSTR(), dtm.GetAddress()))) {
            dtm.Reset();
            GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), HERE, u"SystemTag not found!", {});
        }
    });
    return dtm;
}

bool CDTMBaseImpl::ReleaseDTMForSystemTag(const _bstr_t& systemTag)
{
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, GetTag(), HERE, {}, {});
    --s_borrowedDtms;
    bool isReleased = false;
    IgnoreFailureOf([&] {
        VerifyCondition(EFrameCall::FdtTopology);
        isReleased = Ask(ComPtr<IFdtTopology>(GetFrameInterface()), &IFdtTopology::ReleaseDtmForSystemTag, systemTag);
    });
    if (!isReleased)
        GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), HERE, u"ReleaseDTMForSystemTag failed!", {});
    return isReleased;
}

_bstr_t CDTMBaseImpl::UserDialog(const _bstr_t& userMessage)
{
    _bstr_t answer;
    LogFailureOf(GetTag(), HERE, [&] {
        VerifyCondition(EFrameCall::FdtDialog);
        const ComPtr<IFdtDialog> frame = GetFrameInterface();
        _bstr_t document;
        if (frame
            && SUCCEEDED(frame->UserDialog(GetSystemTag().GetBSTR(), userMessage.GetBSTR(), document.GetAddress())))
            answer = document;
        else
            GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), HERE, u"UserDialog failed!", {});
    });
    return answer;
}
