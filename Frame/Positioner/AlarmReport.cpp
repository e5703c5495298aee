/*
 * Writes one part of five alarms into the device's records, with unused places set to 0. The part
 * comes from the request record: with 7 alarms, part 1 shows the alarms at index 5 and 6 and three
 * empty ones.
 */
#include "Frame/Positioner/AlarmReport.h"

void PutAlarmReport(CDeviceMemory& memory, std::span<const SDeviceAlarm> alarms)
{
    using enum EDeviceBlock;
    // Byte 0 is the count, 1 to 5 are the ids, 6 to 10 the priorities.
    constexpr std::uint8_t FirstRecord = 156; // how many, the ids and the priorities
    constexpr std::uint8_t SecondRecord
        = 157; // the urgencies and the states, the part's number and whether more follow
    constexpr std::uint8_t Request = 158;
    constexpr std::uint8_t Latest = 160; // and how many
    constexpr std::size_t PartSize = 5;

    const auto put = [&](std::uint8_t record, std::size_t offset, std::size_t value) {
        memory.Put({ Positioner, record, offset }, static_cast<std::uint8_t>(value));
    };
    const std::size_t part = memory.Get<std::uint8_t>({ Positioner, Request });
    for (std::size_t i = 0; i < PartSize; ++i) {
        const std::size_t index = part * PartSize + i;
        const SDeviceAlarm alarm = index < alarms.size() ? alarms[index] : SDeviceAlarm();
        put(FirstRecord, 1 + i, alarm.id);
        put(FirstRecord, 1 + PartSize + i, alarm.priority);
        put(SecondRecord, i, alarm.urgency);
        put(SecondRecord, PartSize + i, alarm.state);
    }
    put(FirstRecord, 0, alarms.size());
    put(SecondRecord, 2 * PartSize, part);
    // With 7 alarms, part 0 gives 1 as 5 < 7, part 1 gives 0.
    put(SecondRecord, 2 * PartSize + 1, (part + 1) * PartSize < alarms.size());
    // back() must not be called on an empty span.
    put(Latest, 0, alarms.empty() ? 0 : alarms.back().id);
    put(Latest, 1, alarms.size());
}
