#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"

#include <cstdint>
#include <vector>

class IParameters;
class IUINotification;

// What the observe service works with; not owned.
struct CObserveEnvironment {
    IParameters* parameters = nullptr;
    IUINotification* controls = nullptr;
};

// The parameters that the observe view shows. Any thread.
class IObserveService {
public:
    virtual ~IObserveService() = default;

    // Both tell the controls when the list has changed.
    virtual void AddObservedParameter(std::uint32_t parameterId) = 0;
    virtual void RemoveObservedParameter(std::uint32_t parameterId) = 0;
    // The list as an ObserveUIParams document, in the order of adding; empty after a failure.
    virtual _bstr_t GetObserveUIParams() const = 0;
};

class CObserveService final : public IObserveService {
public:
    explicit CObserveService(const CObserveEnvironment& environment)
        : m_environment(environment)
    {
    }

    void AddObservedParameter(std::uint32_t parameterId) override;
    void RemoveObservedParameter(std::uint32_t parameterId) override;
    _bstr_t GetObserveUIParams() const override;

private:
    void NotifyListChanged() const;

    const CObserveEnvironment m_environment;
    mutable Platform::CriticalSection m_lock; // guards the list
    std::vector<std::uint32_t> m_observed;
};
