#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"

#include <cstdint>
#include <list>
#include <memory>

enum class ERequestKind : std::int32_t { Connect = 0, Disconnect = 1, Transaction = 2, Any = 3 };

// One request to the frame's communication channel, and its answer.
class CCommunicationRequest {
public:
    CCommunicationRequest() = default;
    CCommunicationRequest(ERequestKind kind, const _bstr_t& reference, const _bstr_t& request, bool flag);

    void SetResponse(const _bstr_t& response);
    void SetAborted();
    void SetReference(const _bstr_t& reference) { m_reference = reference; }
    void SetKind(ERequestKind kind) { m_kind = kind; }

    const _bstr_t& GetRequest() const { return m_request; }
    const _bstr_t& GetResponse() const { return m_response; }
    const _bstr_t& GetReference() const { return m_reference; }
    bool IsFailed() const { return m_isFailed; }
    bool IsCompleted() const { return m_isCompleted; }
    ERequestKind GetKind() const { return m_kind; }
    bool GetFlag() const { return m_flag; }

    // Whether this answer is one that the wanted record asks for: by reference, else by kind.
    bool Matches(const CCommunicationRequest& wanted) const;

private:
    _bstr_t m_request;
    _bstr_t m_response;
    _bstr_t m_reference; // the invoke id; empty: none
    bool m_isFailed = false; // ended without an answer
    bool m_isCompleted = false;
    ERequestKind m_kind = ERequestKind::Any;
    bool m_flag = false; // the communication provider's own
};

enum class EWaitResult : std::int32_t {
    Timeout = 0,
    Stopped = 1,
    Occupied = 2, // another thread is waiting
    Found = 3
};

// Answers that wait for the thread that asked. One thread waits at a time; the others may be any.
class CResponseQueue {
public:
    // Inactive, answers are dropped and a waiter is released.
    void SetActive(bool isActive);
    // False when the answer was dropped.
    bool Post(std::unique_ptr<CCommunicationRequest> record);
    // Copies the answer into the wanted record. Does not dispatch messages.
    EWaitResult Wait(CCommunicationRequest& wanted, std::uint32_t milliseconds);
    bool Take(CCommunicationRequest& wanted);
    // The first one with the reference; with an empty reference the first of all.
    void Remove(const _bstr_t& reference);
    void Clear();

private:
    struct Waiter;

    Platform::Event m_stopEvent { Platform::EReset::Manual };
    Platform::CriticalSection m_lock; // guards all below; never held while waiting
    std::list<std::unique_ptr<CCommunicationRequest>> m_records; // in the order of arrival
    bool m_isActive = true;
    Waiter* m_waiter = nullptr;
};
