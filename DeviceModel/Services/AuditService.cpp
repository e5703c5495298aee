/*
 * Brings audit events to the frame one after another by means of a queue of steps. Starting or
 * stopping a transaction and sending an event each become a step, and HandOver lets one thread at
 * a time run them. The transaction state and its count are touched only inside steps and so need
 * no lock. Cached events wait in a separate list until CommitCachedEvents sends them the same way.
 */
#include "DeviceModel/Services/AuditService.h"

#include "DTM/Documents/AuditTrailEvent.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/AccessCodes.h"
#include "DeviceModel/Parameters/ParameterBase.h"

#include <mutex>
#include <utility>

template <class Body>
void CAuditService::LogFailureAs(const OLECHAR* text, const SourceLocation& here, const Body& body) const
{
    const CBaseException failure = CaptureFailure(here, body);
    if (failure.HasError())
        m_commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, text, failure.Format(u"%s %m %d"));
}

_bstr_t MakeVariableEvent(const CParameterBase& parameter, const _bstr_t& before, const _bstr_t& after)
{
    // Both values are masked, so the event tells that the code was changed but neither the old nor
    // the new one.
    const bool isSecret = IsAccessCode(parameter.GetIdentifier());
    CAuditTrailEvent event;
    event.InitVariableEvent(parameter.GetName(), isSecret ? AccessCodeMask : before, isSecret ? AccessCodeMask : after);
    return event.GetXML();
}

void CAuditService::HandOver(std::function<void()> step)
{
    std::unique_lock lock(m_lock);
    m_steps.push_back(std::move(step));
    // Another thread, or this one further up its stack, is already in the loop below and will run
    // the step. The caller returns before it is done.
    if (m_sender != 0)
        return;
    m_sender = Platform::GetCurrentThreadId();
    while (!m_steps.empty()) {
        const std::function<void()> next = std::move(m_steps.front());
        m_steps.pop_front();
        lock.unlock();
        // Nothing may escape from here, or m_sender would stay set and later steps would wait
        // forever.
        LogFailureOf({}, HERE, next);
        if (m_urgentWork)
            LogFailureOf({}, HERE, m_urgentWork);
        lock.lock();
    }
    // The lock is held from the test for an empty queue to this line, so no step can slip in
    // between and be left behind.
    m_sender = 0;
}

bool CAuditService::IsWaitingForCaller() const { return m_sender == Platform::GetCurrentThreadId(); }

// False when the frame refuses and also when the call fails.
bool CAuditService::SignalTransaction(bool start, const OLECHAR* failureText, const SourceLocation& here)
{
    bool isAccepted = false;
    LogFailureAs(failureText, here, [&] { isAccepted = m_notification.SignalAuditTrailTransaction(start); });
    return isAccepted;
}

bool CAuditService::StartTransaction()
{
    if (!m_isStarted)
        return false;
    // True is returned once the step is queued, and says nothing of the frame's consent, which is
    // asked for with the first event.
    HandOver([this] {
        ++m_count;
        if (m_transaction == ETransaction::Refused)
            m_transaction = ETransaction::None; // this one may be welcome
    });
    return true;
}

void CAuditService::StopTransaction()
{
    // Does not ask whether the service is on, so a transaction begun before Stop still ends. Call
    // it only after a StartTransaction that returned true, or the count drops below zero.
    HandOver([this] {
        // With two nested transactions the count goes 2, 1, 0 and the frame hears only of the last
        // stop. If it does not accept that, the state stays Open and the next stop to reach 0
        // tries again.
        if (--m_count == 0 && m_transaction == ETransaction::Open
            && SignalTransaction(false, u"Fail to stop audit transaction.", HERE))
            m_transaction = ETransaction::None;
    });
}

void CAuditService::SignalEvent(const _bstr_t& event)
{
    if (m_count == 0)
        throw CBaseException(HERE, ErrorCode::NotSpecified, GetLanguageText(u"AUDIT_TRAIL_NOT_STARTED"));
    // After a refusal, events are dropped without asking again until another StartTransaction
    // resets the state.
    if (m_transaction == ETransaction::None)
        m_transaction = SignalTransaction(true, u"Fail to start audit transaction.", HERE) ? ETransaction::Open
                                                                                           : ETransaction::Refused;
    if (m_transaction == ETransaction::Open)
        m_notification.SignalAuditTrailEvent(event);
}

void CAuditService::LogEvent(const _bstr_t& event, bool isCached)
{
    if (!isCached)
        return Send(event, u"Fail to log audit event.", HERE);
    const CAutoLock lock(m_lock);
    m_cache.push_back(event);
}

void CAuditService::LogStandardEvent(const _bstr_t& event) { Send(event, u"Fail to log standard audit event.", HERE); }

void CAuditService::Send(const _bstr_t& event, const OLECHAR* failureText, const SourceLocation& here)
{
    if (!m_isStarted) {
        m_commonServices.GetLogger().Log(
            EDeviceModelLogLevel::Error, u"Fail to log audit trail event: service not started yet.", event);
        return;
    }
    // The step may run after this call has returned, so event and location are copied. The failure
    // text is kept as a pointer and must therefore be a literal or live as long.
    HandOver([this, event, failureText, here] { LogFailureAs(failureText, here, [&] { SignalEvent(event); }); });
}

std::vector<_bstr_t> CAuditService::TakeCache()
{
    const CAutoLock lock(m_lock);
    return std::exchange(m_cache, {});
}

void CAuditService::CommitCachedEvents()
{
    constexpr const OLECHAR* Discarded
        = u"Fail to commit cached audit trail event: service not started yet. They are discarded.";
    // Taken out in one go, so that no lock is held while sending and events cached meanwhile wait
    // for the next commit.
    const std::vector<_bstr_t> events = TakeCache();
    if (!m_isStarted) {
        m_commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, Discarded, {});
        return;
    }
    for (const _bstr_t& event : events)
        Send(event, Discarded, HERE);
}
