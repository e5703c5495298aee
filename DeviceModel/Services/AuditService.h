#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"

#include <atomic>
#include <cstdint>
#include <deque>
#include <functional>
#include <vector>

class CParameterBase;
class ICommonServices;
class IDTMNotification;
class SourceLocation;

// The device model's way to the frame's audit trail. Events are XML texts (CAuditTrailEvent) and reach the frame inside
// a transaction. Any thread; failures are logged and end here. Nobody waits for another thread: what is logged while
// one hands over its events, or from inside the frame's answer to it, goes out behind them on that thread.
class IAuditService {
public:
    virtual ~IAuditService() = default;

    // Off at first. What is logged while it is off is lost.
    virtual void Start() = 0;
    virtual void Stop() = 0;
    virtual bool IsStarted() const = 0;
    // The frame hears of a transaction with its first event, and gets none that it refuses. One inside another is part
    // of it. False while the service is off.
    virtual bool StartTransaction() = 0;
    virtual void StopTransaction() = 0;
    // A cached event waits until the edits that it belongs to are accepted or discarded.
    virtual void LogEvent(const _bstr_t& event, bool isCached) = 0;
    virtual void LogStandardEvent(const _bstr_t& event) = 0;
    // Empties the cache, whether the events could be sent or not.
    virtual void CommitCachedEvents() = 0;
    virtual void DiscardCachedEvents() = 0;
    // The frame is calling from inside its answer to this thread, which has more to hand over afterwards.
    virtual bool IsWaitingForCaller() const = 0;
    // What a thread that hands over many events does between two of them.
    virtual void SetUrgentWork(std::function<void()> work) = 0;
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
    void StopTransaction() override;
    void LogEvent(const _bstr_t& event, bool isCached) override;
    void LogStandardEvent(const _bstr_t& event) override;
    void CommitCachedEvents() override;
    void DiscardCachedEvents() override { TakeCache(); }
    bool IsWaitingForCaller() const override;
    void SetUrgentWork(std::function<void()> work) override { m_urgentWork = std::move(work); }

private:
    enum class ETransaction { None, Open, Refused };

    // Does this step at the frame and all that come meanwhile, unless another call is doing so already.
    void HandOver(std::function<void()> step);
    bool SignalTransaction(bool start, const OLECHAR* failureText, const SourceLocation& here);
    void SignalEvent(const _bstr_t& event);
    void Send(const _bstr_t& event, const OLECHAR* failureText, const SourceLocation& here);
    template <class Body> void LogFailureAs(const OLECHAR* text, const SourceLocation& here, const Body& body) const;
    std::vector<_bstr_t> TakeCache();

    ICommonServices& m_commonServices;
    IDTMNotification& m_notification;
    std::atomic<bool> m_isStarted = false;
    std::function<void()> m_urgentWork;
    std::atomic<std::uint32_t> m_sender = 0; // the thread that hands over; 0: none
    Platform::CriticalSection m_lock; // guards the steps and the cache; not held while the frame is called
    std::deque<std::function<void()>> m_steps; // that wait
    std::vector<_bstr_t> m_cache;
    // Both changed by steps alone:
    ETransaction m_transaction = ETransaction::None; // at the frame
    int m_count = 0; // of transactions begun and not ended
};
