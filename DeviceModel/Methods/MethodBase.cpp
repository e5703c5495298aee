#include "DeviceModel/Methods/MethodBase.h"

#include "DTM/Foundation/AtScopeEnd.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Methods/BuiltIns/BuiltInLibraryBase.h"
#include "DeviceModel/Methods/BuiltIns/WorkingCopy.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/MethodExceptions.h"
#include "DeviceModel/Methods/MethodVariableVM.h"
#include "DeviceModel/Methods/Operations.h"

#include <stdexcept>
#include <utility>

namespace {

constexpr std::size_t MaximumAbortMethods = 20;

}

CMethodBase::CMethodBase(CMethodEnvironment& environment, std::int32_t methodId, const _bstr_t& name,
    const _bstr_t& label, const _bstr_t& help, bool usesWorkingCopy, EMethodStore store)
    : m_environment(environment)
    , m_methodId(methodId)
    , m_name(name)
    , m_label(label)
    , m_help(help)
    , m_usesWorkingCopy(usesWorkingCopy)
    , m_store(store)
{
}

CMethodBase::~CMethodBase() = default;

void CMethodBase::Abort()
{
    const CAutoLock lock(m_lock);
    m_abort.Set();
    if (m_library != nullptr)
        m_library->Abort();
    if (m_activeMethod != nullptr)
        m_activeMethod->Abort();
}

void CMethodBase::ClearAbort()
{
    const CAutoLock lock(m_lock);
    m_abort.Reset();
    if (m_library != nullptr)
        m_library->ClearAbort();
}

IMethod* CMethodBase::GetActiveAbortMethod() const
{
    const CAutoLock lock(m_lock);
    return m_activeMethod;
}

bool CMethodBase::SetResponse(const _bstr_t& response)
{
    if (IMethod* activeMethod = GetActiveAbortMethod())
        return activeMethod->SetResponse(response);
    return m_library != nullptr && m_library->SetResponse(response);
}

void CMethodBase::SetLabel(const _bstr_t& key)
{
    m_label = key;
    if (m_library != nullptr)
        m_library->SetTitle(key);
}

void CMethodBase::SetStartScreenText(const _bstr_t& text)
{
    m_startScreenText = text;
    m_hasStartScreenText = true;
}

std::int32_t CMethodBase::AddAbortMethod(IMethod* method)
{
    const CAutoLock lock(m_lock);
    if (m_abortMethods.size() >= MaximumAbortMethods)
        return 3;
    m_abortMethods.push_back(method);
    return 0;
}

std::vector<IMethod*> CMethodBase::GetAbortMethods() const
{
    const CAutoLock lock(m_lock);
    return m_abortMethods;
}

IVirtualMemory& CMethodBase::GetLocalVariables() const { return *m_localVariables; }

void CMethodBase::ThrowAbort() { throw method_abort_exception(); }

void CMethodBase::Pause(std::uint32_t milliseconds)
{
    if (Platform::WaitForOne(m_abort, milliseconds) != Platform::WaitTimeout)
        ThrowAbort();
    if (m_library != nullptr)
        m_library->CheckControl();
}

_bstr_t CMethodBase::Execute(const _bstr_t& argument, const _bstr_t& notificationTarget, IMethod* caller)
{
    m_hasFinished = false;
    m_caller = caller;
    m_notificationTarget = caller != nullptr ? caller->GetNotificationTargetName() : notificationTarget;
    const CAtScopeEnd end([&] { EndRun(); });
    return Run(argument, std::exchange(m_isRunningAsAbortMethod, false));
}

void CMethodBase::EndRun()
{
    if (m_library != nullptr)
        m_library->SetRun({});
    m_localVariables.reset();
    {
        const CAutoLock lock(m_lock);
        m_abortMethods.clear();
    }
    if (m_caller == nullptr && !m_notificationTarget.empty())
        LogFailureOf(m_name, HERE,
            [&] { m_environment.controls.NotifyControl(m_notificationTarget, ControlUpdate::MethodFinished, {}); });
}

_bstr_t CMethodBase::Run(const _bstr_t& argument, bool isAbortMethod)
{
    IVirtualMemory& deviceStore = GetDeviceStore();
    m_runStore = &deviceStore;
    if (m_usesWorkingCopy)
        CreateWorkingCopy(deviceStore);
    m_localVariables = std::make_unique<CMethodVariableVM>(m_environment.commonServices, u"MethodLocalVariables");
    const CWorkingCopy workingCopy { *m_runStore, m_formerValues, deviceStore };
    if (m_library != nullptr)
        m_library->SetRun(
            { m_runStore, m_usesWorkingCopy ? &workingCopy : nullptr, m_localVariables.get(), m_notificationTarget });

    _bstr_t result;
    bool isFinished = RunBody(argument, isAbortMethod, result);
    // The abort has done its work, or came too late.
    ClearAbort();
    if (!isFinished)
        RunAbortMethods();
    else if (m_library != nullptr)
        isFinished = m_library->OnMethodEnd();
    m_hasFinished = isFinished;
    return isFinished ? result : _bstr_t();
}

IVirtualMemory& CMethodBase::GetDeviceStore() const
{
    IParameters& parameters = m_environment.parameters;
    if (m_store != EMethodStore::Selected)
        return parameters.GetVirtualMemory(m_store == EMethodStore::Online ? OnlineStoreId : OfflineStoreId);
    IVirtualMemory* selected = parameters.GetSelectedVirtualMemory();
    if (selected == nullptr)
        throw std::runtime_error("No parameter store is selected");
    return *selected;
}

void CMethodBase::CreateWorkingCopy(IVirtualMemory& deviceStore)
{
    auto copy
        = std::make_unique<CVirtualMemory>(nullptr, m_environment.commonServices, u"WorkingVM", deviceStore.IsOnline());
    // Without services: the names of the parameters are registered already.
    CParameterInitializerCustom(m_environment.createParameterInitializer(*copy, nullptr, m_environment.operations))
        .Initialize();
    {
        // Without what a user has entered and not applied yet.
        const CAutoLock lock(*m_environment.parameters.GetLock());
        copy->GetBuffer(false) = deviceStore.GetBuffer(false);
    }
    copy->RunUpdaters();
    m_formerValues = copy->GetBuffer(false);
    copy->AddNotificationTarget(m_notificationTarget);
    copy->SetNotificationSink(&m_environment.controls);
    m_workingCopy = std::move(copy);
    m_runStore = m_workingCopy.get();
}

bool CMethodBase::RunBody(const _bstr_t& argument, bool isAbortMethod, _bstr_t& result)
{
    try {
        if (m_showStartScreen && !m_notificationTarget.empty() && !isAbortMethod)
            ShowStartScreen();
        result = DoExecute(argument, m_caller);
        return true;
    } catch (const cancel_exception&) {
    } catch (const method_abort_exception&) {
    } catch (const CBuiltInAbortException&) {
        // The transfer has been logged.
    } catch (...) {
        LogCurrentException(u"The method " + m_name + u" has failed.", HERE);
    }
    return false;
}

void CMethodBase::ShowStartScreen()
{
    if (m_library == nullptr)
        return;
    const _bstr_t help = GetLanguageText(m_help.empty() ? _bstr_t(u"METHOD_START_NO_HELP_AVAILABLE") : m_help);
    m_library->Acknowledge(help + u"\n\n" + GetLanguageText(u"METHOD_START_SCREEN_NOTE"));
}

_bstr_t CMethodBase::RunSubMethod(IMethod& method, const _bstr_t& argument)
{
    BeginSubMethod(method);
    const CAtScopeEnd end([&] { EndSubMethod(); });
    return method.Execute(argument, {}, this);
}

void CMethodBase::BeginSubMethod(IMethod& method)
{
    const CAutoLock lock(m_lock);
    m_activeMethod = &method;
    // One that came before reaches the other method's pages too.
    if (Platform::WaitForOne(m_abort, 0) != Platform::WaitTimeout)
        method.Abort();
}

void CMethodBase::EndSubMethod()
{
    const CAutoLock lock(m_lock);
    m_activeMethod->ClearAbort();
    m_activeMethod = nullptr;
}

void CMethodBase::RunAbortMethods()
{
    const CBaseException failure = CaptureFailure(HERE, [&] {
        for (IMethod* method : GetAbortMethods()) {
            method->SetRunningAsAbortMethod(true);
            RunSubMethod(*method, {});
        }
    });
    if (failure.HasError())
        m_environment.commonServices.GetLogger().Log(EDeviceModelLogLevel::Error,
            u"There is an exception while processing abort method list.", failure.GetErrorText());
}
