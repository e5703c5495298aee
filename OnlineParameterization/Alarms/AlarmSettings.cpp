/*
 * Reads the settings of one alarm in two steps: a command names the alarm, and the record is
 * requested once the reply is finished. A nonzero m_alarm means that an answer is awaited, so Stop
 * makes late replies and parameters go unheeded.
 */
#include "OnlineParameterization/Alarms/AlarmSettings.h"

#include <utility>

CAlarmSettings::CAlarmSettings(CDeviceView& page)
    : CPagePart(page)
    , m_device(page.GetContext().device)
    , m_caller(page.GetContext().command, [this](const auto& reply) { OnReply(reply); })
{
}

void CAlarmSettings::Stop()
{
    m_caller.Drop();
    m_alarm = 0;
}

void CAlarmSettings::Read(std::uint32_t alarm)
{
    Stop();
    m_alarm = alarm;
    m_isReady = false;
    m_caller.Send(DeviceCommand::AskAlarmSettings, alarm);
}

void CAlarmSettings::OnReply(const CDeviceCommand::SReply& reply)
{
    if (m_alarm == 0 || !reply.IsFinished())
        return;
    m_isReady = true;
    m_device.RequestRead(Alarm);
}

void CAlarmSettings::OnParameter(std::uint32_t parameter)
{
    // The last one of the record. Somebody else may have asked for another alarm meanwhile.
    if (parameter != Acknowledgement || !m_isReady || m_alarm == 0 || m_device.GetValue(Alarm).toUInt() != m_alarm)
        return;
    // m_alarm is cleared before onRead runs, so onRead may itself call Read for another alarm.
    onRead(std::exchange(m_alarm, 0));
}

std::vector<CDeviceAccess::SEntry> CAlarmSettings::MakeRecord(std::uint32_t alarm, const SValues& values)
{
    const QString unchanged = QStringLiteral("99");
    // An empty priority is entered as 99, while isAcknowledged is always entered, as 0 or 1.
    const auto orUnchanged = [&](const QString& value) { return value.isEmpty() ? unchanged : value; };
    return { { Alarm, QString::number(alarm) }, { Category, orUnchanged(values.category) },
        { Priority, orUnchanged(values.priority) }, { IsOn, orUnchanged(values.isOn) },
        { Acknowledgement, QString::number(int(values.isAcknowledged)) } };
}
