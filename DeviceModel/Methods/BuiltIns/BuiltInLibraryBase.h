#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"

#include <cstdint>
#include <vector>

class CMethodEnvironment;
class CMethodPage;
class CMethodVariableVM;
class IVirtualMemory;
struct CWorkingCopy;

// What a run of a method gives its built-in functions.
struct CMethodRun {
    IVirtualMemory* store = nullptr;
    const CWorkingCopy* workingCopy = nullptr; // when the store is one
    const CMethodVariableVM* localVariables = nullptr;
    _bstr_t notificationTarget; // empty: every control
};

// The functions that the bodies of device methods call. A function that asks the user blocks its thread until there is
// an answer or an abort; a cancelled page throws cancel_exception. Abort, ClearAbort and SetResponse may come from any
// thread.
class CBuiltInLibraryBase {
public:
    using ParameterIds = std::vector<std::uint32_t>;

    // The title is a language key, the caption of every page.
    CBuiltInLibraryBase(const _bstr_t& title, CMethodEnvironment& environment);
    virtual ~CBuiltInLibraryBase() = default;
    CBuiltInLibraryBase(const CBuiltInLibraryBase&) = delete;
    CBuiltInLibraryBase& operator=(const CBuiltInLibraryBase&) = delete;

    void SetTitle(const _bstr_t& title) { m_title = title; }
    void SetRun(const CMethodRun& run) { m_run = run; }
    // After a run that finished: what becomes of a working copy. False when some of it was lost.
    virtual bool OnMethodEnd() { return true; }

    // Cancels the page that waits, else the next one.
    void Abort() { m_abort.Set(); }
    void ClearAbort() { m_abort.Reset(); }
    // False when no page waits for it. Throws when the text does not parse; the page then goes on waiting.
    bool SetResponse(const _bstr_t& response);

    // Throws cancel_exception when the control that the run was started from is no longer open: its user can neither
    // see nor cancel the run.
    void CheckControl() const;

    // The texts may name values, see ExpandMessage.
    void Acknowledge(const _bstr_t& message, const ParameterIds& parameterIds = {});
    // The same for what the user can no longer decide: false when he has not answered it in any way.
    bool Tell(const _bstr_t& message);
    // The user, an abort and the end of the control end it early.
    void Delay(std::uint32_t seconds, const _bstr_t& message, const ParameterIds& parameterIds = {});
    // The options are separated by semicolons and counted from 0; any other answer is thrown.
    std::uint32_t SelectFromList(const _bstr_t& prompt, const _bstr_t& options, const ParameterIds& parameterIds = {});
    // Lets the user enter a parameter of the run's store; false when it refused the value.
    bool GetDevVarValue(const _bstr_t& prompt, std::uint32_t parameterId, const ParameterIds& parameterIds = {});
    // Into the run's store; whole numbers lose their fraction. False for an id without a number; a value that the
    // parameter cannot hold is thrown.
    bool AssignValue(std::uint32_t parameterId, double value);
    bool AssignInteger(std::uint32_t parameterId, std::int32_t value) { return AssignValue(parameterId, value); }

protected:
    CMethodEnvironment& GetEnvironment() const { return m_environment; }
    const CMethodRun& GetRun() const { return m_run; }

private:
    class CShownPage;

    _bstr_t Expand(const _bstr_t& message, const ParameterIds& parameterIds) const;
    void Send(const CMethodPage& page) const;
    // Throws cancel_exception unless the user confirms it.
    void Ask(CMethodPage& page);
    // Until the user has answered it. False after an abort, and when no open control can show it.
    bool Show(CMethodPage& page);
    bool WaitForAnswer();
    // The deadline is a tick count.
    bool IsCanceledUntil(const CMethodPage& page, std::uint32_t deadline);

    _bstr_t m_title;
    CMethodEnvironment& m_environment;
    CMethodRun m_run;
    Platform::Event m_abort { Platform::EReset::Automatic };
    Platform::Event m_response { Platform::EReset::Automatic };
    Platform::CriticalSection m_lock; // guards the page and its answer
    CMethodPage* m_page = nullptr; // the one that the user may answer now
};
