#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"

#include <atomic>
#include <vector>

class CParameterBase;
class ICommonServices;
class IDTMNotification;
class SourceLocation;

// The device model's way to the frame's audit trail. Events are XML texts (CAuditTrailEvent) and reach the frame inside
// a transaction. Any thread; failures are logged and end here.
class IAuditService {
public:
    virtual ~IAuditService() = default;

    // Off at first. What is logged while it is off is lost.
    virtual void Start() = 0;
    virtual void Stop() = 0;
    virtual bool IsStarted() const = 0;
    // These two are false when the frame refuses. A transaction inside another one is part of it.
    virtual bool StartTransaction() = 0;
    virtual bool StopTransaction() = 0;
    // A cached event waits until the edits that it belongs to are accepted or discarded.
    virtual void LogEvent(const _bstr_t& event, bool isCached) = 0;
    virtual void LogStandardEvent(const _bstr_t& event) = 0;
    // Empties the cache, whether the events could be sent or not.
    virtual void CommitCachedEvents() = 0;
    virtual void DiscardCachedEvents() = 0;
};

// The event of a changed value; that of an access code is masked.
_bstr_t MakeVariableEvent(const CParameterBase& parameter, const _bstr_t& before, const _bstr_t& after);

class CAuditService final : public IAuditService {
public:
    // Neither is owned.
    CAuditService(ICommonServices& commonServices, IDTMNotification& notification)
        : m_commonServices(commonServices)
        , m_notification(notification)
    {
    }

    void Start() override { m_isStarted = true; }
    void Stop() override { m_isStarted = false; }
    bool IsStarted() const override { return m_isStarted; }
    bool StartTransaction() override;
    bool StopTransaction() override;
    void LogEvent(const _bstr_t& event, bool isCached) override;
    void LogStandardEvent(const _bstr_t& event) override;
    void CommitCachedEvents() override;
    void DiscardCachedEvents() override { TakeCache(); }

private:
    bool SignalTransaction(bool start, const OLECHAR* failureText, const SourceLocation& here);
    void Send(const _bstr_t& event, const OLECHAR* failureText, const SourceLocation& here);
    void EnsureTransaction() const;
    template <class Body> void LogFailureAs(const OLECHAR* text, const SourceLocation& here, const Body& body) const;
    std::vector<_bstr_t> TakeCache();

    ICommonServices& m_commonServices;
    IDTMNotification& m_notification;
    std::atomic<bool> m_isStarted = false;
    Platform::Mutex m_turn; // of the threads that begin or end a transaction
    std::atomic<int> m_transactions = 0; // begun and not ended
    Platform::CriticalSection m_lock; // guards the cache
    std::vector<_bstr_t> m_cache;
};
