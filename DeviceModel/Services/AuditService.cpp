#include "DeviceModel/Services/AuditService.h"

#include "DTM/Documents/AuditTrailEvent.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Threads/Turn.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/AccessCodes.h"
#include "DeviceModel/Parameters/ParameterBase.h"

template <class Body>
void CAuditService::LogFailureAs(const OLECHAR* text, const SourceLocation& here, const Body& body) const
{
    const CBaseException failure = CaptureFailure(here, body);
    if (failure.HasError())
        m_commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, text, failure.Format(u"%s %m %d"));
}

_bstr_t MakeVariableEvent(const CParameterBase& parameter, const _bstr_t& before, const _bstr_t& after)
{
    const bool isSecret = IsAccessCode(parameter.GetIdentifier());
    CAuditTrailEvent event;
    event.InitVariableEvent(parameter.GetName(), isSecret ? AccessCodeMask : before, isSecret ? AccessCodeMask : after);
    return event.GetXML();
}

bool CAuditService::SignalTransaction(bool start, const OLECHAR* failureText, const SourceLocation& here)
{
    bool isAccepted = false;
    if (m_isStarted)
        LogFailureAs(failureText, here, [&] { isAccepted = m_notification.SignalAuditTrailTransaction(start); });
    return isAccepted;
}

bool CAuditService::StartTransaction()
{
    const CTurn turn(m_turn);
    const bool isInside = m_transactions > 0;
    if (!isInside && !SignalTransaction(true, u"Fail to start audit transaction.", HERE))
        return false;
    ++m_transactions;
    return true;
}

bool CAuditService::StopTransaction()
{
    const CTurn turn(m_turn);
    if (m_transactions > 1) {
        --m_transactions;
        return true;
    }
    if (!SignalTransaction(false, u"Fail to stop audit transaction.", HERE))
        return false;
    m_transactions = 0;
    return true;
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
    LogFailureAs(failureText, here, [&] {
        EnsureTransaction();
        m_notification.SignalAuditTrailEvent(event);
    });
}

void CAuditService::EnsureTransaction() const
{
    if (m_transactions == 0)
        throw CBaseException(HERE, ErrorCode::NotSpecified, GetLanguageText(u"AUDIT_TRAIL_NOT_STARTED"));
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
    const std::vector<_bstr_t> events = TakeCache();
    if (!m_isStarted) {
        m_commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, Discarded, {});
        return;
    }
    LogFailureAs(Discarded, HERE, [&] {
        EnsureTransaction();
        for (const _bstr_t& event : events)
            m_notification.SignalAuditTrailEvent(event);
    });
}
