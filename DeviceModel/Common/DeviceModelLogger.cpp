#include "DeviceModel/Common/DeviceModelLogger.h"

#include "DTM/Foundation/Failures/Logger.h"

CDeviceModelLogger::CDeviceModelLogger() { LogInfo(u"Device Model Logger created.", {}); }

CDeviceModelLogger::~CDeviceModelLogger()
{
    try {
        LogInfo(u"Device Model Logger terminated.", {});
    } catch (...) {
        // The end of the logger is no one's failure.
    }
}

void CDeviceModelLogger::Log(EDeviceModelLogLevel level, const _bstr_t& text, const _bstr_t& details)
{
    std::int32_t logLevel = LOG_LEVEL_TRACE;
    if (level == EDeviceModelLogLevel::Error)
        logLevel = LOG_LEVEL_ERROR;
    else if (level == EDeviceModelLogLevel::Warning)
        logLevel = LOG_LEVEL_WARNING;
    else if (level == EDeviceModelLogLevel::Information)
        logLevel = LOG_LEVEL_INFO;
    GetLogger().Log(logLevel, u">>DeviceModel<<", _bstr_t(), text, details);
}
