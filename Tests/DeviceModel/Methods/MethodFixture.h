#pragma once

#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/MethodExceptions.h"
#include "DeviceModel/Methods/MethodStore.h"
#include "DeviceModel/Methods/MethodVariableVM.h"
#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Methods/ProfibusMethodBase.h"
#include "DeviceModel/Parameters/Parameters.h"
#include "Frame/HostedControl.h"
#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

#include <functional>
#include <mutex>
#include <utility>

inline IXMLDOMDocument2Ptr LoadPage(const _bstr_t& xml)
{
    return GetXMLLoader().LoadFromString(xml, false, GetNullNamespaceManager());
}

// Notes whom a method tells what, as "<target> <kind>", and does as the test says when a page is shown.
class CUser final : public IUINotification {
public:
    void NotifyControl(const _bstr_t& progId, std::int32_t kind, const _bstr_t& data) override
    {
        notifications.push_back(progId.ToUtf8() + " " + std::to_string(kind));
        if (kind != 5000)
            return;
        {
            const std::lock_guard lock(m_pagesLock);
            pages.push_back(data);
        }
        if (onPage)
            onPage(data);
    }
    void BroadcastNotification(std::int32_t kind, const _bstr_t& data) override { NotifyControl(u"all", kind, data); }

    bool IsControlOpen(const _bstr_t&) const override { return isOpen; }
    Platform::Waitable* GetControlClosed() override { return &controlClosed; }
    // While the method runs on another thread.
    _bstr_t GetLatestPage() const
    {
        const std::lock_guard lock(m_pagesLock);
        return pages.back();
    }

    bool isOpen = true;
    Platform::Event controlClosed { Platform::EReset::Automatic };
    std::function<void(const _bstr_t& page)> onPage;
    std::vector<std::string> notifications;
    std::vector<_bstr_t> pages;

private:
    mutable std::mutex m_pagesLock;
};

// A method whose body belongs to the test.
class CTestMethod final : public CPROFIBUSMethodBase {
public:
    using Body = std::function<_bstr_t(CTestMethod& method, const _bstr_t& argument)>;

    CTestMethod(CMethodEnvironment& environment, std::int32_t methodId, const _bstr_t& name, Body methodBody,
        bool usesWorkingCopy = false)
        : CPROFIBUSMethodBase(environment, methodId, name, u"Title", {}, usesWorkingCopy)
        , body(std::move(methodBody))
    {
    }

    using CMethodBase::GetLocalVariables;
    using CMethodBase::GetStore;
    using CMethodBase::Pause;
    using CMethodBase::RunSubMethod;
    using CMethodBase::ThrowAbort;
    CPROFIBUSBuiltInLibrary& BuiltIns() { return m_builtIns; }

    Body body;

private:
    _bstr_t DoExecute(const _bstr_t& argument, IMethod*) override { return body(*this, argument); }
};

// A device model's stores with a method layer on them. The user presses "ok" until the test says otherwise.
class CMethodTest : public testing::Test {
protected:
    CMethodTest()
    {
        parameters.AddVirtualMemory(online, OnlineStoreId);
        parameters.AddVirtualMemory(offline, OfflineStoreId);
        parameters.SelectVirtualMemory(OnlineStoreId);
        user.onPage = [this](const _bstr_t& page) { Answer(page, u"ok"); };
    }

    CTestMethod& AddMethod(std::int32_t methodId, CTestMethod::Body body, bool usesWorkingCopy = false)
    {
        auto method = std::make_unique<CTestMethod>(
            environment, methodId, u"method" + CConversions::ToString(methodId), std::move(body), usesWorkingCopy);
        CTestMethod& added = *method;
        environment.GetMethodStore().AddMethod(methodId, std::move(method));
        return added;
    }
    void Answer(const _bstr_t& page, const _bstr_t& button, const _bstr_t& value = {})
    {
        operations.SetMethodResponse(AnswerPage(page, button, value));
    }

    CRecordingServices services;
    CVirtualMemory online { nullptr, services, u"OnlineParameters", true };
    CVirtualMemory offline { nullptr, services, u"OfflineParameters", false };
    CParameters parameters;
    CUser user;
    CMethodEnvironment environment { user, parameters, nullptr, services, nullptr };
    COperations operations { environment };
};
