#include "Frame/Positioner/DeviceAlarms.h"

#include <algorithm>

namespace {

using enum EDeviceBlock;

constexpr std::uint8_t FirstRecord = 156; // how many, the ids and the categories
constexpr std::uint8_t SecondRecord = 157; // the urgencies and the states, the part's number and whether more follow
constexpr std::uint8_t Request = 158;
constexpr std::uint8_t Settings = 159; // id, whether it is on, category, urgency, acknowledgement
constexpr std::uint8_t Latest = 160; // and how many
constexpr std::uint8_t Health = 192; // of each part of the device, with the alarm that it suffers from
constexpr std::uint8_t Enables = 212;
constexpr std::uint8_t Unchanged = 99;

// Those that are a failure from the start on.
constexpr std::uint8_t Failures[] = { 7, 8, 9, 39, 45, 53, 69, 83 };

enum EPart : std::uint8_t { PositionerPart, ControlPart, ValvePart, ActuatorPart };

// Each from the end of the one before.
constexpr struct {
    std::uint8_t lastAlarm;
    EPart part;
} Parts[] = { { 8, ControlPart }, { 21, PositionerPart }, { 30, ValvePart }, { 35, ActuatorPart }, { 38, ControlPart },
    { 44, PositionerPart }, { 52, ActuatorPart }, { 69, ValvePart }, { 255, PositionerPart } };

void Put(CDeviceMemory& memory, std::uint8_t record, std::size_t offset, std::size_t value)
{
    memory.Put({ Positioner, record, offset }, static_cast<std::uint8_t>(value));
}

// Where the bits of 32 alarms lie, and the one of this alarm; none for those that can't be switched off.
SDevicePlace GetEnablePlace(std::uint8_t id) { return { Positioner, static_cast<std::uint8_t>(Enables + id / 32) }; }
std::uint32_t GetEnableBit(std::uint8_t id)
{
    constexpr std::uint8_t LastSwitched = 86;
    return id <= LastSwitched ? 1U << id % 32 : 0;
}

bool IsOn(const CDeviceMemory& memory, std::uint8_t id)
{
    const std::uint32_t bit = GetEnableBit(id);
    return bit == 0 || (memory.Get<std::uint32_t>(GetEnablePlace(id)) & bit) != 0;
}

}

bool CDeviceAlarms::Raise(std::uint8_t id)
{
    const auto known = std::ranges::find(m_alarms, id, &SDeviceAlarm::id);
    if (known != m_alarms.end() && known->IsActive())
        return false;
    if (known != m_alarms.end())
        m_alarms.erase(known);
    const SSettings settings = GetSettings(id);
    m_alarms.push_back({ id, settings.category, settings.urgency, SDeviceAlarm::Active });
    return true;
}

bool CDeviceAlarms::Clear(std::uint8_t id)
{
    const auto known = std::ranges::find(m_alarms, id, &SDeviceAlarm::id);
    if (known == m_alarms.end() || !known->IsActive())
        return false;
    if (known->state == SDeviceAlarm::ActiveAcknowledged)
        m_alarms.erase(known);
    else
        known->state = SDeviceAlarm::GoneUnseen;
    return true;
}

void CDeviceAlarms::Acknowledge(std::uint8_t id)
{
    const auto known = std::ranges::find(m_alarms, id, &SDeviceAlarm::id);
    if (known == m_alarms.end())
        return;
    if (known->state == SDeviceAlarm::Active)
        known->state = SDeviceAlarm::ActiveAcknowledged;
    else if (known->state == SDeviceAlarm::GoneUnseen)
        m_alarms.erase(known);
}

void CDeviceAlarms::Report(CDeviceMemory& memory) const
{
    constexpr std::size_t PartSize = 5;
    std::vector<SDeviceAlarm> alarms = m_alarms;
    std::erase_if(alarms, [&](const SDeviceAlarm& alarm) { return !IsOn(memory, alarm.id); });
    const std::size_t part = memory.Get<std::uint8_t>({ Positioner, Request });
    for (std::size_t i = 0; i < PartSize; ++i) {
        const std::size_t index = part * PartSize + i;
        const SDeviceAlarm alarm = index < alarms.size() ? alarms[index] : SDeviceAlarm { .state = 0 };
        Put(memory, FirstRecord, 1 + i, alarm.id);
        Put(memory, FirstRecord, 1 + PartSize + i, alarm.category);
        Put(memory, SecondRecord, i, alarm.urgency);
        Put(memory, SecondRecord, PartSize + i, alarm.state);
    }
    Put(memory, FirstRecord, 0, alarms.size());
    Put(memory, SecondRecord, 2 * PartSize, part);
    Put(memory, SecondRecord, 2 * PartSize + 1, (part + 1) * PartSize < alarms.size());
    Put(memory, Latest, 0, alarms.empty() ? 0 : alarms.back().id);
    Put(memory, Latest, 1, alarms.size());
    ReportHealth(memory, alarms);
}

// The worst alarm of a part tells how bad it is, in hundredths of a percent.
void CDeviceAlarms::ReportHealth(CDeviceMemory& memory, const std::vector<SDeviceAlarm>& alarms)
{
    struct SHealth {
        std::uint16_t value = 0;
        std::uint16_t cause = 0;
    } health[4];
    for (const SDeviceAlarm& alarm : alarms) {
        const auto* part = std::ranges::find_if(Parts, [&](const auto& row) { return alarm.id <= row.lastAlarm; });
        const auto value = static_cast<std::uint16_t>(2500 * (1 + std::min<int>(alarm.urgency, 3)));
        if (alarm.IsActive() && value > health[part->part].value)
            health[part->part] = { value, alarm.id };
    }
    for (std::size_t part = 0; part < std::size(health); ++part) {
        memory.Put({ Positioner, Health, 4 * part }, health[part].value);
        memory.Put({ Positioner, Health, 4 * part + 2 }, health[part].cause);
    }
}

CDeviceAlarms::SSettings CDeviceAlarms::GetSettings(std::uint8_t id) const
{
    const auto changed = m_settings.find(id);
    if (changed != m_settings.end())
        return changed->second;
    return std::ranges::count(Failures, id) != 0 ? SSettings { 3, 3 } : SSettings {};
}

void CDeviceAlarms::Store(CDeviceMemory& memory)
{
    const auto get = [&](std::size_t offset) { return memory.Get<std::uint8_t>({ Positioner, Settings, offset }); };
    const std::uint8_t id = get(0);
    if (get(1) != Unchanged) {
        const SDevicePlace place = GetEnablePlace(id);
        const std::uint32_t bit = GetEnableBit(id);
        if (bit != 0) {
            const auto others = memory.Get<std::uint32_t>(place) & ~bit;
            memory.Put(place, get(1) != 0 ? others | bit : others);
        }
    }
    SSettings settings = GetSettings(id);
    if (get(2) != Unchanged)
        settings.category = get(2);
    if (get(3) != Unchanged)
        settings.urgency = get(3);
    m_settings[id] = settings;
    const auto known = std::ranges::find(m_alarms, id, &SDeviceAlarm::id);
    if (known != m_alarms.end()) {
        known->category = settings.category;
        known->urgency = settings.urgency;
    }
    if (get(4) == 1)
        Acknowledge(id);
}

void CDeviceAlarms::LoadSettings(CDeviceMemory& memory, std::uint8_t id) const
{
    const SSettings settings = GetSettings(id);
    const std::uint8_t fields[] = { id, IsOn(memory, id), settings.category, settings.urgency, 0 };
    for (std::size_t i = 0; i < std::size(fields); ++i)
        Put(memory, Settings, i, fields[i]);
}
