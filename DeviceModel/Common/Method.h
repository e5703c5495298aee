#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>

// A procedure of the device description that runs against the device model and may ask the user. Owned by the method
// store. Abort, SetResponse and HasAbortMethods may come from any thread, everything else from the thread of the run.
class IMethod {
public:
    virtual ~IMethod() = default;

    // Answers what the body answered, or the empty text when it did not finish. The caller is null for a run of its
    // own.
    virtual _bstr_t Execute(const _bstr_t& argument, const _bstr_t& notificationTarget, IMethod* caller) = 0;
    // Whether the latest run came to its end, rather than to an abort, a cancel or a failure.
    virtual bool HasFinished() const = 0;
    // Cancels the page that waits for the user, else the next one. Returns at once.
    virtual void Abort() = 0;
    // Takes back an abort that came too late.
    virtual void ClearAbort() = 0;
    virtual IMethod* GetCaller() const = 0;
    // The method that this one runs at present, or null.
    virtual IMethod* GetActiveAbortMethod() const = 0;
    // The user's answer to the page that is shown. False when none waits for it.
    virtual bool SetResponse(const _bstr_t& response) = 0;
    virtual std::int32_t GetMethodId() const = 0;
    // Language keys.
    virtual _bstr_t GetName() const = 0;
    virtual _bstr_t GetLabel() const = 0;
    virtual void SetLabel(const _bstr_t& key) = 0;
    virtual _bstr_t GetHelp() const = 0;
    virtual void SetHelp(const _bstr_t& key) = 0;
    // Runs when the present run does not finish. Not owned, for the present run only. 0 when added, 3 when the list is
    // full.
    virtual std::int32_t AddAbortMethod(IMethod* method) = 0;
    virtual bool HasAbortMethods() const = 0;
    // The ProgID of the control that hears of the run, or empty.
    virtual _bstr_t GetNotificationTargetName() const = 0;
    virtual bool IsRunningAsAbortMethod() const = 0;
    // For the next run.
    virtual void SetRunningAsAbortMethod(bool isAbortMethod) = 0;
    virtual bool HasStartScreenText() const = 0;
    virtual _bstr_t GetStartScreenText() const = 0;
    virtual void SetStartScreenText(const _bstr_t& text) = 0;
    virtual void SetStartScreenTitle(const _bstr_t& title) = 0;
    virtual _bstr_t GetStartScreenTitle() const = 0;
    virtual bool HasStartScreenTitle() const = 0;
    virtual void SetShowStartScreen(bool show) = 0;
    virtual bool GetShowStartScreen() const = 0;
};

// Starts, cancels and answers device methods; one runs at a time. RunMethod blocks its thread for the whole run, the
// others come from other threads meanwhile.
class IOperations {
public:
    virtual ~IOperations() = default;

    // The target is the ProgID of the control that hears of the run. False when the method did not come to its end:
    // what an action was to prepare must not happen then. So it is for an action, which has no target, when there is no
    // such method or another one runs. A failure that the run does not handle itself is thrown.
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
