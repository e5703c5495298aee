#pragma once

#include "DTM/Foundation/LanguageSupport.h"
#include "DeviceModel/Parameters/CommonServices.h"
#include "DeviceModel/Parameters/ParameterFactory.h"
#include "DeviceModel/Parameters/VirtualMemory.h"

#include <gtest/gtest.h>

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
    void BroadcastNotification(std::int32_t, const _bstr_t&) override { }

    std::vector<std::string> TakeNotifications() { return std::exchange(notifications, {}); }

    CLookupService names;
    std::vector<std::string> log;
    std::vector<std::string> notifications;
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
