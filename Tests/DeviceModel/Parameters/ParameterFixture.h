#pragma once

#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Parameters/ParameterFactory.h"
#include "DeviceModel/Parameters/VirtualMemory.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>
#include <vector>

// Notes what a store reports: "<level>: <text> <details>" to the log, "<target> <kind> <data>" to the controls.
class CRecordingServices final : public ICommonServices, public IDeviceModelLogger, public IUINotification {
public:
    IDeviceModelLogger& GetLogger() override { return *this; }
    INameLookup& GetLookupService() override { return names; }
    void Log(EDeviceModelLogLevel level, const _bstr_t& text, const _bstr_t& details) override
    {
        log.push_back(std::to_string(int(level)) + ": " + text.ToUtf8() + " " + details.ToUtf8());
    }
    void NotifyControl(const _bstr_t& progId, std::int32_t kind, const _bstr_t& data) override
    {
        notifications.push_back(progId.ToUtf8() + " " + std::to_string(kind) + " " + data.ToUtf8());
    }
    void BroadcastNotification(std::int32_t kind, const _bstr_t& data) override { NotifyControl(u"all", kind, data); }

    std::vector<std::string> TakeNotifications() { return std::exchange(notifications, {}); }

    CLookupService names;
    std::vector<std::string> log;
    std::vector<std::string> notifications;
};

// Runs no method, but notes which ones it should; 13 fails.
class CRecordingOperations final : public IOperations {
public:
    bool RunMethod(std::int32_t methodId, const _bstr_t& target) override
    {
        runs.push_back(std::to_string(methodId) + " " + target.ToUtf8());
        if (methodId == 13)
            throw std::runtime_error("failed");
        return true;
    }
    bool RunMethodByName(const _bstr_t&, const _bstr_t&) override { return false; }
    bool CancelMethod() override { return false; }
    bool SetMethodResponse(const _bstr_t&) override { return false; }
    bool HasNoPendingAbortMethods() const override { return true; }
    IMethod* GetMethod(std::int32_t) const override { return nullptr; }
    IMethod* GetMethodByName(const _bstr_t&) const override { return nullptr; }
    bool IsMethodRunning() const override { return false; }

    std::vector<std::string> runs;
};

// A store that tells one control, "UI".
class CParameterTest : public testing::Test {
protected:
    CParameterTest()
    {
        store.SetNotificationSink(&services);
        store.AddNotificationTarget(u"UI");
        GetLanguageSupport().AddText(u"EDMERROR_ENGINEERING_VALUE_OUT_OF_RANGE", u"not in %g to %g");
        GetLanguageSupport().AddText(u"EDMERROR_ENGINEERING_VALUE_STRING_LENGTH_EXCEEDED", u"longer than %d");
        GetLanguageSupport().AddText(u"EDMERROR_INVALID_CHARACTER", u"unknown: %s");
        GetLanguageSupport().AddText(u"PARAMETER_ID_NOT_FOUND", u"no %d");
        GetLanguageSupport().AddText(u"PARAMETER_ID_DUPLICATE", u"again %d");
    }
    ~CParameterTest() override { GetLanguageSupport().Clear(); }

    // "ok", or why the text was refused.
    static std::string Enter(CParameterBase& parameter, const _bstr_t& text)
    {
        _bstr_t errorText;
        return parameter.SetFromEngineeringValue(text, errorText) ? "ok" : errorText.ToUtf8();
    }
    static std::string Show(const CParameterBase& parameter) { return parameter.GetDisplayValue().ToUtf8(); }
    std::string GetStoredBytes() { return store.GetBuffer(true).ToText().ToUtf8(); }

    CRecordingServices services;
    CVirtualMemory store { nullptr, services, u"OnlineParameters", true };
    CParameterFactory factory { store, &services };
};
