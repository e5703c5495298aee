#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>

class IMethod;

// Starts, cancels and answers device methods; one runs at a time. RunMethod blocks its thread for the whole run, the
// others come from other threads meanwhile.
class IOperations {
public:
    virtual ~IOperations() = default;

    // The target is the ProgID of the control that hears of the run. True also when the request was dropped because
    // another method runs; a failure that the run does not handle itself is thrown.
    virtual bool RunMethod(std::int32_t methodId, const _bstr_t& notificationTarget) = 0;
    virtual bool RunMethodByName(const _bstr_t& methodName, const _bstr_t& notificationTarget) = 0;
    // These two are true when a method was running.
    virtual bool CancelMethod() = 0;
    virtual bool SetMethodResponse(const _bstr_t& response) = 0;
    // False only while the running method has abort methods.
    virtual bool HasNoPendingAbortMethods() const = 0;
    // Null for an id without a method. An unknown name is thrown.
    virtual IMethod* GetMethod(std::int32_t methodId) const = 0;
    virtual IMethod* GetMethodByName(const _bstr_t& methodName) const = 0;
    virtual bool IsMethodRunning() const = 0;
};
