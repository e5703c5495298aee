#include "DTMCore/Requests/DocumentationRequests.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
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

constexpr std::uint32_t LongestSilence = 500; // milliseconds until somebody looks why

struct SAnswer {
    Platform::Event isReady { Platform::EReset::Manual };
    _bstr_t document;
};

}

_bstr_t CDocumentationRequests::Get(const _bstr_t& functionCall)
{
    m_dtm.GetFunctionManager().CheckFunctionAvailable(GetFunctionIdFromFunctionCall(functionCall), true);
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
