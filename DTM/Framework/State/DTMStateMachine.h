#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Framework/State/StateTracker.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "Platform/Threads/Waitable.h"

#include <deque>

_bstr_t StateName(EDtmState state);
_bstr_t ConditionName(ECondition condition);
// GoingOffline, Online, GoingOnline or CommunicationSet.
bool IsCommunicationSetState(EDtmState state);
// The failure of a call that the state does not allow (525).
CBaseException MakeRefusal(const SourceLocation& here, const _bstr_t& callName, EDtmState state);

// The life of one DTM as FDT prescribes it: which state follows which, and which calls each state allows. Any thread.
class CDTMStateMachine {
public:
    EDtmState GetState() const;
    // Throws 518 for a change that the life cycle does not know, unless forced. The observers hear of the changes in
    // the order they were made, on the thread that changes the state; one that comes while they are being told of
    // another is told after it, by the thread that is telling.
    void SetState(EDtmState state, bool force, const _bstr_t& accompanyingText);
    // The two steps of SetState, for a caller that holds a lock during the first.
    void ChangeState(EDtmState state, bool force, const _bstr_t& accompanyingText);
    void DeliverChanges();
    bool IsConditionAllowed(ECondition condition) const;
    bool IsTransitionAllowed(EDtmState state) const;
    bool IsCommunicationSet() const { return IsCommunicationSetState(GetState()); }
    CStateTracker& GetTracker() { return m_tracker; }

private:
    struct Change {
        EDtmState previous;
        EDtmState current;
        _bstr_t accompanyingText;
    };

    mutable Platform::CriticalSection m_lock; // guards all but the tracker; not held while observers run
    EDtmState m_state = EDtmState::Up;
    std::deque<Change> m_undelivered;
    bool m_isDelivering = false;
    CStateTracker m_tracker;
};
