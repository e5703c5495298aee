#pragma once

#include "DeviceModel/Common/Method.h"
#include "Platform/Threads/Waitable.h"

#include <cstdint>
#include <memory>

class CMethodEnvironment;
class CMethodStore;

// A run that is to take place later, unless it is cancelled before its turn.
struct SMethodRequest {
    _bstr_t methodName;
    _bstr_t notificationTarget;
    std::uint32_t cancelCount = 0; // when it was requested
    bool hasBegun = false; // and has told its control of its end
};

class COperations final : public IOperations {
public:
    // Makes the environment's method store, and owns it.
    explicit COperations(CMethodEnvironment& environment);
    ~COperations() override;

    bool RunMethod(std::int32_t methodId, const _bstr_t& notificationTarget) override;
    bool RunMethodByName(const _bstr_t& methodName, const _bstr_t& notificationTarget) override;
    bool CancelMethod() override; // also those that were requested before
    SMethodRequest RequestMethod(const _bstr_t& methodName, const _bstr_t& notificationTarget) const;
    void RunRequested(SMethodRequest& request);
    bool SetMethodResponse(const _bstr_t& response) override;
    bool HasNoPendingAbortMethods() const override;
    IMethod* GetMethod(std::int32_t methodId) const override;
    IMethod* GetMethodByName(const _bstr_t& methodName) const override;
    bool IsMethodRunning() const override { return GetRunningMethod() != nullptr; }

private:
    IMethod* GetRunningMethod() const;
    // Null when the run is dropped.
    IMethod* BeginRun(std::int32_t methodId, const _bstr_t& notificationTarget);
    bool Run(IMethod& method, const _bstr_t& notificationTarget);
    void EndRun();
    std::int32_t GetMethodId(const _bstr_t& methodName) const;

    CMethodEnvironment& m_environment;
    const std::unique_ptr<CMethodStore> m_methods;
    mutable Platform::CriticalSection m_lock; // guards the two below; never held while a method runs
    IMethod* m_running = nullptr;
    std::uint32_t m_cancelCount = 0;
};
