#include "DTMCore/Requests/DocumentationRequests.h"

#include "DTM/Foundation/AutoFlag.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Threads/MessagePump.h"
#include "DTM/Framework/Functions/FunctionManagerImpl.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DTMCore/Device/CommandQueue.h"
#include "DTMCore/Device/DeviceIdentity.h"
#include "DTMSpecific/Controls.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/DeviceModelBase.h"
#include "DeviceModel/Documentation/DocumentationService.h"
#include "DeviceModel/Services/IdentificationService.h"

#include <memory>
#include <utility>

namespace {

constexpr std::chrono::seconds LongestKeeping { 10 }; // a document is as old as its values may be
constexpr std::uint32_t LongestSilence = 500; // milliseconds until somebody looks why

struct SAnswer {
    Platform::Event isReady { Platform::EReset::Manual };
    _bstr_t document;
};

}

CDocumentationRequests::~CDocumentationRequests()
{
    m_frameThread->Detach();
    m_frameThread->PostClose();
}

bool CDocumentationRequests::Print(std::int32_t functionId)
{
    if (m_printedFunction.exchange(functionId) == functionId)
        return true;
    m_requests.Start();
    const auto prepare = [this, functionId, end = MakeRequestEnd([this] { m_printedFunction = 0; })] {
        if (functionId == OnlineFunction) {
            m_dtm.SignalProgress(GetLanguageText(u"DOCUMENTATION_READING"), 0, true);
            const CAtScopeEnd hide([this] { m_dtm.SignalProgress({}, 100, false); });
            const _bstr_t document = Build(m_dtm.GetFunctionManager().MakeFunctionCall(functionId, false, 0, 0));
            const CAutoLock lock(m_lock);
            m_document = document;
            m_documentTime = std::chrono::steady_clock::now();
        }
        m_printedFunction = 0; // the user may press again as soon as the frame prints
        m_frameThread->PostText(CConversions::ToString(functionId));
    };
    return m_requests.Push({ .run = prepare, .isUrgent = true, .isPatient = true });
}

// Not from the device's thread, which would wait for the user's choice of a printer.
void CDocumentationRequests::OnDecoupledMessage(const _bstr_t& functionId)
{
    const ComPtr<IUnknown> dtm = m_dtm.GetOuterObject(); // the frame may let go of it meanwhile
    if (CConversions::ToInt(functionId, 10) != OnlineFunction)
        ForgetDocument(); // of a print that was given up
    const CAutoFlag printing(m_isFramePrinting);
    m_model.GetDocumentationService()->RequestPrinting(CConversions::ToInt(functionId, 10));
}

void CDocumentationRequests::ForgetDocument()
{
    const CAutoLock lock(m_lock);
    m_document = {};
}

_bstr_t CDocumentationRequests::Get(const _bstr_t& functionCall)
{
    const std::int32_t functionId = GetFunctionIdFromFunctionCall(functionCall);
    m_dtm.GetFunctionManager().CheckFunctionAvailable(functionId, true);
    if (functionId == OnlineFunction) {
        const CAutoLock lock(m_lock);
        const _bstr_t document = std::exchange(m_document, {});
        const bool isOld = std::chrono::steady_clock::now() - m_documentTime >= LongestKeeping;
        if (!document.empty() && (m_isFramePrinting || !isOld))
            return document;
    }
    if (m_requests.IsWaitingForCaller())
        throw CBaseException(HERE, ErrorCode::DtmBusy, {});
    m_requests.Start();
    // The frame may ask again while it waits here, so each request has an answer of its own.
    const auto answer = std::make_shared<SAnswer>();
    auto build = [this, functionCall, answer, end = MakeRequestEnd([answer] { answer->isReady.Set(); })] {
        answer->document = Build(functionCall);
    };
    if (!m_requests.Push({ .run = std::move(build), .isUrgent = true }))
        throw CBaseException(HERE, ErrorCode::DtmBusy, {});
    while (!WaitForSingleObjectWithMessageLoop(answer->isReady, LongestSilence)) {
        // A user who is asked for something could not answer while this thread drops all input.
        if (m_requests.IsAskingUser())
            throw CBaseException(HERE, ErrorCode::DtmBusy, {});
    }
    return answer->document;
}

_bstr_t CDocumentationRequests::Build(const _bstr_t& functionCall)
{
    bool isOnline = false;
    if (!m_identity.HasDevice())
        m_model.GetCommunicationService()->ForgetReadValues(); // of an earlier connection
    if (GetFunctionIdFromFunctionCall(functionCall) == OnlineFunction) {
        const EDeviceIdentity identity = m_identity.Get();
        isOnline = identity == EDeviceIdentity::Unknown ? m_model.GetIdentificationService()->ReadIdentificationData()
                                                        : identity == EDeviceIdentity::Confirmed;
    }
    return m_model.GetDocumentationService()->GetDocumentationForFunctionCall(functionCall, isOnline);
}
