#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>

enum class EDeviceModelLogLevel : std::int32_t { Error = 0, Warning = 1, Information = 2, Trace = 3 };

// The device model's way to the log. Any thread.
class IDeviceModelLogger {
public:
    virtual ~IDeviceModelLogger() = default;

    virtual void Log(EDeviceModelLogLevel level, const _bstr_t& text, const _bstr_t& details) = 0;
    void LogInfo(const _bstr_t& text, const _bstr_t& details) { Log(EDeviceModelLogLevel::Information, text, details); }
};

class CDeviceModelLogger final : public IDeviceModelLogger {
public:
    CDeviceModelLogger();
    ~CDeviceModelLogger() override;

    void Log(EDeviceModelLogLevel level, const _bstr_t& text, const _bstr_t& details) override;
};
