#include "OnlineParameterization/Pages/DeviceTime.h"

#include "OnlineParameterization/ViewFactory.h"

bool SetDeviceTime(const SPageContext& context)
{
    constexpr std::uint32_t FirstOfTime = 333;
    if (!context.device.IsReady() || context.device.IsTransferring()) // it would come late, and be wrong
        return false;
    const QDateTime now = context.controller.GetClock().GetLocalTime();
    const QDate date = now.date();
    const QTime time = now.time();
    std::uint32_t parameter = FirstOfTime;
    for (const int part : { date.year() % 100, date.month(), date.day(), time.hour(), time.minute(), time.second() })
        context.device.Enter(parameter++, QString::number(part));
    context.device.RequestWrite(FirstOfTime); // they are one record
    return true;
}
