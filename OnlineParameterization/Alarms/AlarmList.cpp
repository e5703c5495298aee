#include "OnlineParameterization/Alarms/AlarmList.h"

#include "DTM/Foundation/TimeLimits.h"
#include "DTMSpecific/Parameters/ParameterIds.h"

#include <algorithm>

using namespace std::chrono_literals;
using namespace ParameterId;

namespace {

constexpr std::uint32_t AlarmsInRecord = 5;
constexpr int MostRecords = 52; // for 255 alarms
constexpr auto UntilRecord = 1s; // that the device needs to put it there
constexpr auto UntilNextPoll = 10s;

}

CAlarmList::CAlarmList(CDeviceView& page)
    : CPagePart(page)
    , m_timer(page)
    , m_silence(page)
{
}

void CAlarmList::OnLeave() { m_missing.clear(); }

int CAlarmList::GetValue(std::uint32_t parameter) const { return GetContext().device.GetValue(parameter).toInt(); }

void CAlarmList::Poll()
{
    m_next.clear();
    Begin(0);
}

void CAlarmList::PollWhenSeen()
{
    if (GetPage().isVisible())
        Poll();
    else
        m_timer.CallOnce(UntilRecord, [this] { PollWhenSeen(); });
}

void CAlarmList::Begin(int record)
{
    m_record = record;
    m_silence.CallOnce(TimeLimit::Silence, [this] { OnSilence(); });
    Request();
}

void CAlarmList::Request()
{
    m_missing.clear();
    const CDeviceAccess& device = GetContext().device;
    if (!device.IsReady() || device.IsTransferring()) // else the requests would pile up until its end
        return m_timer.CallOnce(UntilRecord, [this] { Request(); });
    m_timer.CallOnce(UntilRecord, [this] { Read(); });
    // Whoever sees the page may ask.
    device.Enter(AlarmRequest, QString::number(m_record));
    device.RequestWrite(AlarmRequest);
}

void CAlarmList::Read()
{
    for (std::uint32_t parameter = NoOfAlarms; parameter <= MoreAlarms; ++parameter)
        m_missing.insert(parameter);
    // Each comes with a record of the device: the number with the priorities and states, the count with the ids and
    // categories. The number first: when it is the new one, so are the alarms that come after it.
    GetContext().device.RequestRead(RecordNumber);
    GetContext().device.RequestRead(NoOfAlarms);
}

void CAlarmList::OnParameter(std::uint32_t parameter)
{
    if (m_missing.erase(parameter) != 0 && m_missing.empty())
        TakeRecord();
}

// What the device has there is from an earlier reading, even if its number is the same.
void CAlarmList::OnWriteFailed(std::uint32_t parameter)
{
    if (parameter != AlarmRequest || !IsPolling())
        return;
    m_missing.clear();
    m_timer.CallOnce(UntilRecord, [this] { Request(); });
}

void CAlarmList::TakeRecord()
{
    if (GetValue(RecordNumber) != m_record)
        return m_timer.CallOnce(UntilRecord, [this] { Read(); }); // the one before
    for (std::uint32_t slot = 0; slot < AlarmsInRecord; ++slot) {
        const auto id = std::uint32_t(GetValue(AlarmId1 + slot));
        if (id == 0)
            continue;
        // The list may have moved on between two records.
        std::erase_if(m_next, [=](const SAlarm& alarm) { return alarm.id == id; });
        m_next.push_back(
            { id, GetValue(AlarmPriority1 + slot), GetValue(AlarmUrgency1 + slot), GetValue(AlarmState1 + slot) });
    }
    if (GetValue(MoreAlarms) != 0 && m_record + 1 < MostRecords)
        Begin(m_record + 1);
    else
        End();
}

void CAlarmList::End()
{
    m_silence.Stop();
    m_timer.CallOnce(UntilNextPoll, [this] { PollWhenSeen(); });
    m_alarms.swap(m_next);
    m_state = EState::Current;
    onChange();
}

void CAlarmList::Update(const SAlarm& alarm) { std::ranges::replace(m_alarms, alarm.id, alarm, &SAlarm::id); }

void CAlarmList::OnSilence()
{
    m_state = EState::Failing;
    PollWhenSeen();
    onChange();
}
