/*
 * Keeps observers by registration id and calls those that match a change of state. Registering,
 * unregistering and clearing take the lock; NotifyObservers takes it only inside FindNext, anew
 * for each search, and calls the observer after its release. Between calls the walk holds an id
 * rather than an iterator, so an entry erased meanwhile cannot leave it dangling.
 */
#include "DTM/Framework/State/StateTracker.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/IdGenerator.h"

#include <mutex>

std::uint32_t CStateTracker::RegisterTransition(EDtmState source, EDtmState target, IStateObserver* observer)
{
    return Register({ source, target, observer });
}

std::uint32_t CStateTracker::RegisterState(EDtmState target, IStateObserver* observer)
{
    return Register({ std::nullopt, target, observer });
}

std::uint32_t CStateTracker::Register(const Entry& entry)
{
    const std::uint32_t registrationId = CIdGenerator::GetId();
    const std::lock_guard lock(m_lock);
    m_entries.emplace(registrationId, entry);
    return registrationId;
}

void CStateTracker::Unregister(std::uint32_t registrationId)
{
    const std::lock_guard lock(m_lock);
    m_entries.erase(registrationId);
}

void CStateTracker::Clear()
{
    const std::lock_guard lock(m_lock);
    m_entries.clear();
}

void CStateTracker::NotifyObservers(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText)
{
    std::uint32_t registrationId = 0;
    while (IStateObserver* observer = FindNext(registrationId, previous, current))
        LogFailureOf({}, HERE, [&] { observer->OnStateChanged(previous, current, accompanyingText); });
}

IStateObserver* CStateTracker::FindNext(std::uint32_t& registrationId, EDtmState previous, EDtmState current) const
{
    const std::lock_guard lock(m_lock);
    // Strictly behind the id: the 0 that NotifyObservers starts with lies before ids from 1 on,
    // and after a hit on 7 the search resumes at 8 or above.
    for (auto it = m_entries.upper_bound(registrationId); it != m_entries.end(); ++it) {
        const Entry& entry = it->second;
        // Without a source, value_or yields previous itself, so that comparison cannot fail and
        // the target alone decides.
        if (entry.observer == nullptr || entry.target != current || entry.source.value_or(previous) != previous)
            continue;
        registrationId = it->first;
        return entry.observer;
    }
    return nullptr;
}
