#pragma once

#include "DTM/Interfaces/DtmInterfaces.h"

#include "Platform/Threads/Waitable.h"

#include <cstdint>
#include <map>
#include <optional>

// Who wants to hear of which state changes. Observers are not owned; they are called in the order of registration.
class CStateTracker {
public:
    std::uint32_t RegisterTransition(EDtmState source, EDtmState target, IStateObserver* observer);
    // Hears of every change into the target state.
    std::uint32_t RegisterState(EDtmState target, IStateObserver* observer);
    void Unregister(std::uint32_t registrationId);
    void Clear();

    // An observer that fails is logged; the others are called all the same.
    void NotifyObservers(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText);

private:
    struct Entry {
        std::optional<EDtmState> source;
        EDtmState target;
        IStateObserver* observer;
    };

    std::uint32_t Register(const Entry& entry);
    // The observer of the first matching registration behind an id, which moves on to it; null at the end.
    IStateObserver* FindNext(std::uint32_t& registrationId, EDtmState previous, EDtmState current) const;

    mutable Platform::CriticalSection m_lock; // guards m_entries; never held during a call
    std::map<std::uint32_t, Entry> m_entries;
};
