#include "OnlineParameterization/Alarms/SymptomTable.h"

#include "OnlineParameterization/Alarms/AlarmCodes.h"

#include <algorithm>
#include <iterator>

namespace {

using enum SSymptom::EForm;

struct SSymptomGroup {
    std::uint32_t alarms[5];
    SSymptom symptoms[6];
};

constexpr SSymptomGroup SymptomGroups[] = {
    { { 9, 31, 75 },
        { { "Max control effort [%]", Hundredths, 340, "10.00" }, { "Max EP drift [%]", Hundredths, 380, "20.00" },
            { "Max EP voltage [V]", Hundredths, 389, "20.00" }, { "EP lifetime [years]", Years, 390, "5.00", 391 },
            { "Max duty cycle (per stroke time) [%/s]", Hundredths, 410, "1.00" },
            { "Tolerance of min pulse", Plain, 413, "200" } } },
    { { 10, 30 },
        { { "Max piezo pulses", Plain, 381, "199953387", 382 }, { "Max cycles", Plain, 387, "10000000", 388 },
            { "Max cycles per 5 seconds", Plain, 377, "10" } } },
    { { 22, 23 },
        { { "Max friction [kPa]", Plain, 383, "100" }, { "Max friction [%]", Hundredths, 384, "20.00" },
            { "Min friction [kPa]", Plain, 385, "1" }, { "Min friction [%]", Hundredths, 386, "0.20" } } },
    { { 28, 29, 67 },
        { { "Max number of low cutoffs", Plain, 364, "100000", 365 },
            { "Max number of high cutoffs", Plain, 366, "100000", 367 } } },
    { { 33, 34, 59, 69 },
        { { "Max force [%]", Hundredths, 343, "20.00" },
            { "Max C+ C- sum drop for a stroketime [%]", Hundredths, 392, "2.00" },
            { "Max C+ drop for a stroketime [%]", Hundredths, 394, "3.00" },
            { "Max C- drop for a stroketime [%]", Hundredths, 396, "3.00" } } },
    { { 36 },
        { { "Max settling time in step response [s]", Hundredths, 374, "5.00" },
            { "Max dead time in step response[s]", Hundredths, 375, "0.50" },
            { "Max overshoot in step response[%]", Hundredths, 376, "0.00" } } },
    { { 39, 40 },
        { { "Max positioner supply pressure [kPa]", Plain, 368, "700" },
            { "Max actuator supply pressure [kPa]", Plain, 369, "700" },
            { "Min actuator supply pressure [kPa]", Plain, 370, "200" },
            { "Min positioner supply pressure [kPa]", Plain, 371, "200" } } },
    { { 45, 48, 49 },
        { { "Min available force [kPa]", Plain, 378, "50" }, { "Max opening force [%]", Hundredths, 345, "160.00" },
            { "Max closing force [%]", Hundredths, 409, "160.00" } } },
    { { 50, 51, 52, 74, 83 },
        { { "Max deviation of lower spring range [%]", Hundredths, 397, "10.00" },
            { "Max deviation of upper spring range [%]", Hundredths, 398, "10.00" },
            { "Max spring range deviation [%]", Hundredths, 399, "10.00" },
            { "Max friction at closed position", Hundredths, 402, "20.00" },
            { "Min failsafe position force [kPa]", Plain, 411, "10" } } },
    { { 53, 54, 55, 58, 62 },
        { { "Max deviation of lower travel range [%]", Hundredths, 400, "2.00" },
            { "Max deviation of upper travel range [%]", Hundredths, 401, "2.00" },
            { "Max travel span increase [%]", Hundredths, 339, "0.02" },
            { "Max travel span decrease [%]", Hundredths, 406, "2.00" }, { "Max force [kPa]", Plain, 412, "50" } } },
    { { 60, 65 },
        { { "Max accumulated travel [strokes]", Plain, 362, "1000000", 363 },
            { "Packing lifetime [years]", Years, 360, "5.00", 361 },
            { "Actuator maintenance period [years]", Years, 372, "5.00", 373 } } },
    { { 70, 71 },
        { { "Max low cutoff position deviation [%]", Hundredths, 403, "2.00" },
            { "Max high cutoff position deviation [%]", Hundredths, 404, "2.00" },
            { "Max deviation [%]", Hundredths, 342, "5.00" }, { "No movement tolerance [A/D counts]", Plain, 344, "2" },
            { "End position tolerance [%]", Hundredths, 379, "2.00" },
            { "Pressure tolerance [kPa]", Plain, 414, "30" } } },
    { { 76 }, { { "Max feedback linkage play [%]", Hundredths, 407, "1.00" } } },
    { { 82 },
        { { "Setpoint filter new coefficient [%]", Plain, 353, "33" },
            { "Setpoint filter old coefficient [%]", Plain, 354, "67" },
            { "Setpoint oscillation tolerance [%]", Hundredths, 355, "1.00" },
            { "Setpoint oscillations to detect", Plain, 356, "0" } } },
};

using namespace AlarmCode;

// The first row that an alarm is in counts.
constexpr struct {
    std::uint32_t first;
    std::uint32_t last;
    SAlarmStandard standard;
} AlarmStandards[] = {
    { 7, 7, { Failure, VeryHigh, "0" } },
    { 8, 8, { Failure, VeryHigh, "1" } },
    { 9, 9, { OutOfSpecification, Medium, "1" } },
    { 11, 12, { MaintenanceRequired, VeryHigh, "1" } },
    { 14, 14, { Failure, VeryHigh, "1" } },
    { 16, 16, { Failure, Medium, "1" } },
    { 17, 17, { Failure, VeryHigh, "1" } },
    { 18, 18, { Failure, Medium, "1" } },
    { 19, 19, { Failure, VeryHigh, "1" } },
    { 26, 26, { OutOfSpecification, Low, "1" } },
    { 38, 38, { OutOfSpecification, Medium, "1" } },
    { 39, 40, { OutOfSpecification, VeryHigh, "1" } },
    { 41, 44, { OutOfSpecification, Medium, "1" } },
    { 48, 49, { OutOfSpecification, VeryHigh, "1" } },
    { 50, 56, { OutOfSpecification, Medium, "1" } },
    { 57, 57, { MaintenanceRequired, Low, "1" } },
    { 58, 58, { Failure, VeryHigh, "1" } },
    { 61, 61, { Failure, VeryHigh, "1" } },
    { 69, 72, { Failure, VeryHigh, "1" } },
    { 73, 73, { Failure, Medium, "1" } },
    { 77, 77, { Failure, VeryHigh, "1" } },
    { 79, 80, { CheckFunction, Low, "1" } },
    { 84, 85, { Failure, Medium, "1" } },
    { 86, 86, { MaintenanceRequired, VeryHigh, "1" } },
    { 10, 83, { MaintenanceRequired, Medium, "1" } },
};

}

SParameterField SSymptom::MakeField(int field) const
{
    constexpr double FifthsOfASecond = 365.0 * 24 * 3600 * 5; // in a year
    constexpr double Word = 65535;
    constexpr double TwoWords = 4294967295;
    const double factor = form == Hundredths ? 0.01 : form == Years ? 1 / FifthsOfASecond : 1;
    return { .field = field,
        .parameter = word,
        .kind = SParameterField::Number,
        .standard = standard,
        .check = SParameterField::Range,
        .maximum = (upperWord != 0 ? TwoWords : Word) * factor,
        .factor = factor,
        .decimals = form == Plain ? 0 : 2,
        .isWhole = true,
        .upperWord = upperWord };
}

std::span<const SSymptom> GetSymptoms(std::uint32_t alarm)
{
    const auto* group = std::ranges::find_if(SymptomGroups, [&](const SSymptomGroup& candidate) {
        return alarm != 0 && std::ranges::find(candidate.alarms, alarm) != std::end(candidate.alarms);
    });
    if (group == std::end(SymptomGroups))
        return {};
    const auto* end = std::ranges::find(group->symptoms, None, &SSymptom::form);
    return { group->symptoms, end };
}

SAlarmStandard GetAlarmStandard(std::uint32_t alarm)
{
    const auto* row = std::ranges::find_if(
        AlarmStandards, [&](const auto& candidate) { return alarm >= candidate.first && alarm <= candidate.last; });
    return row != std::end(AlarmStandards) ? row->standard : SAlarmStandard {};
}
