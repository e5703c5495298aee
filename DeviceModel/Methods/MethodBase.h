#pragma once

#include "DeviceModel/Common/Method.h"
#include "DeviceModel/Parameters/BinaryBuffer.h"
#include "Platform/Threads/Waitable.h"

#include <memory>
#include <vector>

class CBuiltInLibraryBase;
class CMethodEnvironment;
class CMethodVariableVM;
class IVirtualMemory;

// The store whose values a method works on.
enum class EMethodStore : std::int32_t { Offline = 0, Online = 1, Selected = 2 };

// Everything of a device method but its body: its stores, start page, abort methods and end.
class CMethodBase : public IMethod {
public:
    // With a working copy, each run works on a copy of the store; what becomes of it is up to the built-in library.
    CMethodBase(CMethodEnvironment& environment, std::int32_t methodId, const _bstr_t& name, const _bstr_t& label,
        const _bstr_t& help, bool usesWorkingCopy, EMethodStore store);
    ~CMethodBase() override;

    _bstr_t Execute(const _bstr_t& argument, const _bstr_t& notificationTarget, IMethod* caller) override;
    bool HasFinished() const override { return m_hasFinished; }
    void Abort() override;
    void ClearAbort() override;
    IMethod* GetCaller() const override { return m_caller; }
    IMethod* GetActiveAbortMethod() const override;
    bool SetResponse(const _bstr_t& response) override;
    std::int32_t GetMethodId() const override { return m_methodId; }
    _bstr_t GetName() const override { return m_name; }
    _bstr_t GetLabel() const override { return m_label; }
    void SetLabel(const _bstr_t& key) override;
    _bstr_t GetHelp() const override { return m_help; }
    void SetHelp(const _bstr_t& key) override { m_help = key; }
    std::int32_t AddAbortMethod(IMethod* method) override;
    bool HasAbortMethods() const override { return !GetAbortMethods().empty(); }
    _bstr_t GetNotificationTargetName() const override { return m_notificationTarget; }
    bool IsRunningAsAbortMethod() const override { return m_isRunningAsAbortMethod; }
    void SetRunningAsAbortMethod(bool isAbortMethod) override { m_isRunningAsAbortMethod = isAbortMethod; }
    bool HasStartScreenText() const override { return m_hasStartScreenText; }
    _bstr_t GetStartScreenText() const override { return m_startScreenText; }
    void SetStartScreenText(const _bstr_t& text) override;
    void SetStartScreenTitle(const _bstr_t& title) override { m_startScreenTitle = title; }
    _bstr_t GetStartScreenTitle() const override { return m_startScreenTitle; }
    bool HasStartScreenTitle() const override { return !m_startScreenTitle.empty(); }
    void SetShowStartScreen(bool show) override { m_showStartScreen = show; }
    bool GetShowStartScreen() const override { return m_showStartScreen; }

protected:
    // The body. Whatever it throws ends the run, with its abort methods.
    virtual _bstr_t DoExecute(const _bstr_t& argument, IMethod* caller) = 0;

    // For the body.
    CMethodEnvironment& GetEnvironment() const { return m_environment; }
    IVirtualMemory& GetStore() const { return *m_runStore; }
    IVirtualMemory& GetLocalVariables() const;
    [[noreturn]] static void ThrowAbort();
    // Waits for the device without a page of its own. Throws as soon as the method is aborted, and when the control
    // that it was started from has closed meanwhile.
    void Pause(std::uint32_t milliseconds);
    // The other method shows its pages to the same control, and an abort of this one reaches it. Whether it did its
    // work is up to its HasFinished.
    _bstr_t RunSubMethod(IMethod& method, const _bstr_t& argument);

    // Not owned. A method without built-in functions needs none.
    void SetBuiltInLibrary(CBuiltInLibraryBase* library) { m_library = library; }

private:
    _bstr_t Run(const _bstr_t& argument, bool isAbortMethod);
    IVirtualMemory& GetDeviceStore() const;
    void CreateWorkingCopy(IVirtualMemory& deviceStore);
    // False when it did not finish.
    bool RunBody(const _bstr_t& argument, bool isAbortMethod, _bstr_t& result);
    void ShowStartScreen();
    void RunAbortMethods();
    void EndRun();
    std::vector<IMethod*> GetAbortMethods() const;
    void BeginSubMethod(IMethod& method);
    void EndSubMethod();

    CMethodEnvironment& m_environment;
    const std::int32_t m_methodId;
    const _bstr_t m_name;
    _bstr_t m_label;
    _bstr_t m_help;
    const bool m_usesWorkingCopy;
    const EMethodStore m_store;
    CBuiltInLibraryBase* m_library = nullptr;

    // Of the present run.
    bool m_hasFinished = false;
    IMethod* m_caller = nullptr;
    _bstr_t m_notificationTarget;
    IVirtualMemory* m_runStore = nullptr;
    std::unique_ptr<IVirtualMemory> m_workingCopy; // until the next run
    CBinaryBuffer m_formerValues; // of the working copy
    std::unique_ptr<CMethodVariableVM> m_localVariables;
    Platform::Event m_abort { Platform::EReset::Manual };

    mutable Platform::CriticalSection m_lock; // guards the two below, and the way of an abort to the active method
    IMethod* m_activeMethod = nullptr;
    std::vector<IMethod*> m_abortMethods;

    bool m_isRunningAsAbortMethod = false;
    bool m_hasStartScreenText = false;
    _bstr_t m_startScreenText;
    _bstr_t m_startScreenTitle = u"METHOD_START";
    bool m_showStartScreen = true;
};
