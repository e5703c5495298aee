/*
 * Brings answers to the thread that asked for them. Post copies a matching answer straight into
 * the waiting thread's record, or else stores it for a later Wait or Take. The waiter's slot is
 * filled and emptied only under the lock, so its content tells whether an answer was delivered.
 * SetActive(false) ends a wait through the stop event.
 */
#include "DTM/Foundation/Threads/ResponseQueue.h"

#include "DTM/Foundation/Threads/AutoLock.h"

#include <algorithm>

// The one thread that waits; on its stack.
struct CResponseQueue::Waiter {
    CCommunicationRequest& wanted;
    Platform::Event answered { Platform::EReset::Manual };
};

CCommunicationRequest::CCommunicationRequest(
    ERequestKind kind, const _bstr_t& reference, const _bstr_t& request, bool flag)
    : m_request(request)
    , m_reference(reference)
    , m_kind(kind)
    , m_flag(flag)
{
}

void CCommunicationRequest::SetResponse(const _bstr_t& response)
{
    m_response = response;
    m_isFailed = false;
    m_isCompleted = true;
}

void CCommunicationRequest::SetAborted()
{
    m_response = {};
    m_isFailed = true;
    m_isCompleted = true;
}

bool CCommunicationRequest::Matches(const CCommunicationRequest& wanted) const
{
    // Without a definite kind the reference alone decides, and an empty one accepts any record.
    if (wanted.m_kind == ERequestKind::Any)
        return wanted.m_reference.empty() || wanted.m_reference == m_reference;
    return wanted.m_kind == m_kind || (!wanted.m_reference.empty() && wanted.m_reference == m_reference);
}

void CResponseQueue::SetActive(bool isActive)
{
    const CAutoLock lock(m_lock);
    m_isActive = isActive;
    if (isActive)
        m_stopEvent.Reset();
    else
        m_stopEvent.Set();
}

bool CResponseQueue::Post(std::unique_ptr<CCommunicationRequest> record)
{
    const CAutoLock lock(m_lock);
    if (!record || !m_isActive)
        return false;
    if (m_waiter != nullptr && record->Matches(m_waiter->wanted)) {
        // The waiter's stack is still there: Wait must take the lock again before it can return.
        m_waiter->wanted = *record;
        m_waiter->answered.Set();
        m_waiter = nullptr;
    } else {
        m_records.push_back(std::move(record));
    }
    return true;
}

EWaitResult CResponseQueue::Wait(CCommunicationRequest& wanted, std::uint32_t milliseconds)
{
    CAutoLock lock(m_lock);
    // Looking for a stored answer and entering the waiter happen under one lock, so no answer can
    // slip in between.
    if (Take(wanted))
        return EWaitResult::Found;
    if (m_waiter != nullptr)
        return EWaitResult::Occupied;
    Waiter waiter { wanted };
    m_waiter = &waiter;
    lock.Unlock();

    Platform::Waitable* const events[] = { &m_stopEvent, &waiter.answered };
    const std::uint32_t result = Platform::WaitForAny(events, milliseconds);

    // An answer may have come after the wait was over: the slot tells.
    const CAutoLock endLock(m_lock);
    if (m_waiter != &waiter)
        return EWaitResult::Found;
    m_waiter = nullptr;
    // Deactivation outweighs a timeout, and a failed wait counts as stopped.
    return m_isActive && result == Platform::WaitTimeout ? EWaitResult::Timeout : EWaitResult::Stopped;
}

bool CResponseQueue::Take(CCommunicationRequest& wanted)
{
    const CAutoLock lock(m_lock);
    const auto found = std::ranges::find_if(m_records, [&](const auto& record) { return record->Matches(wanted); });
    if (found == m_records.end())
        return false;
    wanted = **found;
    m_records.erase(found);
    return true;
}

void CResponseQueue::Remove(const _bstr_t& reference)
{
    // The kind Any makes Matches go by the reference; the copied answer is thrown away.
    CCommunicationRequest removed(ERequestKind::Any, reference, {}, false);
    Take(removed);
}

void CResponseQueue::Clear()
{
    const CAutoLock lock(m_lock);
    m_records.clear();
}
