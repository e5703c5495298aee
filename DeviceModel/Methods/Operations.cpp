#include "DeviceModel/Methods/Operations.h"

#include "DTM/Foundation/AtScopeEnd.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Common/Method.h"
#include "DeviceModel/Methods/BuiltIns/MethodPage.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/MethodStore.h"

COperations::COperations(CMethodEnvironment& environment)
    : m_environment(environment)
    , m_methods(std::make_unique<CMethodStore>(environment.commonServices))
{
    environment.methodStore = m_methods.get();
}

COperations::~COperations() { m_environment.methodStore = nullptr; }

IMethod* COperations::GetRunningMethod() const
{
    const CAutoLock lock(m_lock);
    return m_running;
}

IMethod* COperations::BeginRun(std::int32_t methodId, const _bstr_t& notificationTarget)
{
    const CAutoLock lock(m_lock);
    if (m_running == nullptr) {
        m_running = m_methods->GetMethod(methodId);
        return m_running;
    }
    IDeviceModelLogger& logger = m_environment.commonServices.GetLogger();
    if (notificationTarget.empty())
        logger.Log(EDeviceModelLogLevel::Warning,
            u"Possible endless recursion in Method Layer. The Method is not executed!",
            u"There is a method call while another method is running. This is probably an Action which is calling "
            u"another action");
    else
        logger.Log(EDeviceModelLogLevel::Error, u"Possible Corruption in Method Layer.",
            u"There is a method call while another method is running. The Method is not executed!");
    return nullptr;
}

void COperations::EndRun()
{
    const CAutoLock lock(m_lock);
    // An abort that came after the last page must not cancel the next run.
    m_running->ClearAbort();
    m_running = nullptr;
}

bool COperations::RunMethod(std::int32_t methodId, const _bstr_t& notificationTarget)
{
    IMethod* method = BeginRun(methodId, notificationTarget);
    return method != nullptr ? Run(*method, notificationTarget) : !notificationTarget.empty();
}

bool COperations::Run(IMethod& method, const _bstr_t& notificationTarget)
{
    const CAtScopeEnd end([&] { EndRun(); });
    method.Execute({}, notificationTarget, nullptr);
    return method.HasFinished();
}

SMethodRequest COperations::RequestMethod(const _bstr_t& methodName, const _bstr_t& notificationTarget) const
{
    const CAutoLock lock(m_lock);
    return { methodName, notificationTarget, m_cancelCount };
}

void COperations::RunRequested(SMethodRequest& request)
{
    const std::int32_t methodId = GetMethodId(request.methodName);
    IMethod* method = nullptr;
    {
        const CAutoLock lock(m_lock);
        if (request.cancelCount == m_cancelCount)
            method = BeginRun(methodId, request.notificationTarget);
    }
    request.hasBegun = method != nullptr;
    if (request.hasBegun)
        Run(*method, request.notificationTarget);
}

bool COperations::RunMethodByName(const _bstr_t& methodName, const _bstr_t& notificationTarget)
{
    return RunMethod(GetMethodId(methodName), notificationTarget);
}

bool COperations::CancelMethod()
{
    // Under the lock, so that the abort reaches the run that it is meant for or none.
    const CAutoLock lock(m_lock);
    ++m_cancelCount;
    if (m_running == nullptr) {
        m_environment.commonServices.GetLogger().Log(EDeviceModelLogLevel::Warning, u"Corruption in Method Layer",
            u"There is a cancel but no method is running.");
        return false;
    }
    m_running->Abort();
    return true;
}

bool COperations::SetMethodResponse(const _bstr_t& response)
{
    // The store keeps the method alive; one that has ended meanwhile drops the answer.
    IMethod* method = GetRunningMethod();
    if (method == nullptr) {
        // Without the answer itself: it may hold an access code.
        m_environment.commonServices.GetLogger().Log(
            EDeviceModelLogLevel::Error, u"There was a response for a method which is not running", {});
        return false;
    }
    // The latest page stays to be seen while the method waits for the device, and so does its button.
    if (!method->SetResponse(response) && CMethodPage::IsCancel(response))
        CancelMethod();
    return true;
}

bool COperations::HasNoPendingAbortMethods() const
{
    const IMethod* method = GetRunningMethod();
    return method == nullptr || !method->HasAbortMethods();
}

IMethod* COperations::GetMethod(std::int32_t methodId) const { return m_methods->GetMethod(methodId); }
IMethod* COperations::GetMethodByName(const _bstr_t& methodName) const { return GetMethod(GetMethodId(methodName)); }

std::int32_t COperations::GetMethodId(const _bstr_t& methodName) const
{
    return static_cast<std::int32_t>(m_environment.commonServices.GetLookupService().GetIDForName(methodName));
}
