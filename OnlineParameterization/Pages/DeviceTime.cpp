#include "OnlineParameterization/Pages/DeviceTime.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/ViewFactory.h"

using namespace ParameterId;

bool SetDeviceTime(const SPageContext& context)
{
    if (!context.device.IsReady() || context.device.IsTransferring()) // it would come late, and be wrong
        return false;
    const QDateTime now = context.controller.GetClock().GetLocalTime();
    const QDate date = now.date();
    const QTime time = now.time();
    std::uint32_t parameter = HostYear;
    for (const int part : { date.year() % 100, date.month(), date.day(), time.hour(), time.minute(), time.second() })
        context.device.Enter(parameter++, QString::number(part));
    context.device.RequestWrite(HostYear); // they are one record
    return true;
}
