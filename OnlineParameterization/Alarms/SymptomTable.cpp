/*
 * Looks up two constant tables by alarm number: the limits in the device that raise an alarm, and
 * the settings that an alarm has usually. GetSymptoms hands out a view of the rows of one group,
 * and MakeField turns such a row into the description of a number field, whose field number the
 * caller gives. GetAlarmStandard answers separately from a table of number ranges. The tables are
 * constant and live as long as the program, so the views and texts handed out stay valid and the
 * calls need no order.
 */
#include "OnlineParameterization/Alarms/SymptomTable.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/Alarms/AlarmCodes.h"

#include <algorithm>
#include <iterator>

using namespace ParameterId;

namespace {

using enum SSymptom::EForm;

// Alarms that share a set of limits. Both arrays have a fixed size, and places left out are filled
// with defaults: 0 as an alarm, form None as a symptom. GetSymptoms relies on both to tell the
// used places from the free ones.
struct SSymptomGroup {
    std::uint32_t alarms[5];
    SSymptom symptoms[6];
};

// An alarm belongs in one group alone, since the search stops at the first that has it. The
// standard texts are in the unit shown, with two decimals for Hundredths and Years and none for
// Plain. A limit whose standard goes beyond one word needs the upper word too: 100000 is more than
// 65535.
constexpr SSymptomGroup SymptomGroups[] = {
    { { 9, 31, 75 },
        { { "Max control effort [%]", Hundredths, SymptomLimits1_0 + 1, "10.00" },
            { "Max EP drift [%]", Hundredths, SymptomLimits1_0 + 41, "20.00" },
            { "Max EP voltage [V]", Hundredths, SymptomLimits1_0 + 50, "20.00" },
            { "EP lifetime [years]", Years, SymptomLimits1_0 + 51, "5.00", SymptomLimits1_0 + 52 },
            { "Max duty cycle (per stroke time) [%/s]", Hundredths, SymptomLimits2_0 + 11, "1.00" },
            { "Tolerance of min pulse", Plain, SymptomLimits2_0 + 14, "200" } } },
    { { 10, 30 },
        { { "Max piezo pulses", Plain, SymptomLimits1_0 + 42, "199953387", SymptomLimits1_0 + 43 },
            { "Max cycles", Plain, SymptomLimits1_0 + 48, "10000000", SymptomLimits1_0 + 49 },
            { "Max cycles per 5 seconds", Plain, SymptomLimits1_0 + 38, "10" } } },
    { { 22, 23 },
        { { "Max friction [kPa]", Plain, SymptomLimits1_0 + 44, "100" },
            { "Max friction [%]", Hundredths, SymptomLimits1_0 + 45, "20.00" },
            { "Min friction [kPa]", Plain, SymptomLimits1_0 + 46, "1" },
            { "Min friction [%]", Hundredths, SymptomLimits1_0 + 47, "0.20" } } },
    { { 28, 29, 67 },
        { { "Max number of low cutoffs", Plain, SymptomLimits1_0 + 25, "100000", SymptomLimits1_0 + 26 },
            { "Max number of high cutoffs", Plain, SymptomLimits1_0 + 27, "100000", SymptomLimits1_0 + 28 } } },
    { { 33, 34, 59, 69 },
        { { "Max force [%]", Hundredths, SymptomLimits1_0 + 4, "20.00" },
            { "Max C+ C- sum drop for a stroketime [%]", Hundredths, SymptomLimits1_0 + 53, "2.00" },
            { "Max C+ drop for a stroketime [%]", Hundredths, SymptomLimits1_0 + 55, "3.00" },
            { "Max C- drop for a stroketime [%]", Hundredths, SymptomLimits1_0 + 57, "3.00" } } },
    { { 36 },
        { { "Max settling time in step response [s]", Hundredths, SymptomLimits1_0 + 35, "5.00" },
            { "Max dead time in step response[s]", Hundredths, SymptomLimits1_0 + 36, "0.50" },
            { "Max overshoot in step response[%]", Hundredths, SymptomLimits1_0 + 37, "0.00" } } },
    { { 39, 40 },
        { { "Max positioner supply pressure [kPa]", Plain, SymptomLimits1_0 + 29, "700" },
            { "Max actuator supply pressure [kPa]", Plain, SymptomLimits1_0 + 30, "700" },
            { "Min actuator supply pressure [kPa]", Plain, SymptomLimits1_0 + 31, "200" },
            { "Min positioner supply pressure [kPa]", Plain, SymptomLimits1_0 + 32, "200" } } },
    { { 45, 48, 49 },
        { { "Min available force [kPa]", Plain, SymptomLimits1_0 + 39, "50" },
            { "Max opening force [%]", Hundredths, SymptomLimits1_0 + 6, "160.00" },
            { "Max closing force [%]", Hundredths, SymptomLimits2_0 + 10, "160.00" } } },
    { { 50, 51, 52, 74, 83 },
        { { "Max deviation of lower spring range [%]", Hundredths, SymptomLimits1_0 + 58, "10.00" },
            { "Max deviation of upper spring range [%]", Hundredths, SymptomLimits1_0 + 59, "10.00" },
            { "Max spring range deviation [%]", Hundredths, SymptomLimits2_0, "10.00" },
            { "Max friction at closed position", Hundredths, SymptomLimits2_0 + 3, "20.00" },
            { "Min failsafe position force [kPa]", Plain, SymptomLimits2_0 + 12, "10" } } },
    { { 53, 54, 55, 58, 62 },
        { { "Max deviation of lower travel range [%]", Hundredths, SymptomLimits2_0 + 1, "2.00" },
            { "Max deviation of upper travel range [%]", Hundredths, SymptomLimits2_0 + 2, "2.00" },
            { "Max travel span increase [%]", Hundredths, SymptomLimits1_0, "0.02" },
            { "Max travel span decrease [%]", Hundredths, SymptomLimits2_0 + 7, "2.00" },
            { "Max force [kPa]", Plain, SymptomLimits2_0 + 13, "50" } } },
    { { 60, 65 },
        { { "Max accumulated travel [strokes]", Plain, SymptomLimits1_0 + 23, "1000000", SymptomLimits1_0 + 24 },
            { "Packing lifetime [years]", Years, SymptomLimits1_0 + 21, "5.00", SymptomLimits1_0 + 22 },
            { "Actuator maintenance period [years]", Years, SymptomLimits1_0 + 33, "5.00", SymptomLimits1_0 + 34 } } },
    { { 70, 71 },
        { { "Max low cutoff position deviation [%]", Hundredths, SymptomLimits2_0 + 4, "2.00" },
            { "Max high cutoff position deviation [%]", Hundredths, SymptomLimits2_0 + 5, "2.00" },
            { "Max deviation [%]", Hundredths, SymptomLimits1_0 + 3, "5.00" },
            { "No movement tolerance [A/D counts]", Plain, SymptomLimits1_0 + 5, "2" },
            { "End position tolerance [%]", Hundredths, SymptomLimits1_0 + 40, "2.00" },
            { "Pressure tolerance [kPa]", Plain, SymptomLimits2_0 + 15, "30" } } },
    { { 76 }, { { "Max feedback linkage play [%]", Hundredths, SymptomLimits2_0 + 8, "1.00" } } },
    { { 82 },
        { { "Setpoint filter new coefficient [%]", Plain, SymptomLimits1_0 + 14, "33" },
            { "Setpoint filter old coefficient [%]", Plain, SymptomLimits1_0 + 15, "67" },
            { "Setpoint oscillation tolerance [%]", Hundredths, SymptomLimits1_0 + 16, "1.00" },
            { "Setpoint oscillations to detect", Plain, SymptomLimits1_0 + 17, "0" } } },
};

using namespace AlarmCode;

// The first row that an alarm is in counts.
constexpr struct {
    // Both ends belong to the range. The last row, 10 to 83, takes what the rows above leave over,
    // so it has to stay at the end: 39 finds OutOfSpecification in its own row, while 45 falls
    // through to MaintenanceRequired. Numbers below 7 and above 86 have no row.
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

// Describes the limit in the unit that the user sees, while the device keeps a whole count of
// small steps. A Hundredths limit with the standard "10.00" is 1000 in the device.
SParameterField SSymptom::MakeField(int field) const
{
    // Years are kept as a count of fifths of a second, 157680000 to a year of 365 days. The
    // standard of 5.00 years is thus 788400000, which fits two words but not one.
    constexpr double FifthsOfASecond = 365.0 * 24 * 3600 * 5; // in a year
    constexpr double Word = 65535;
    constexpr double TwoWords = 4294967295;
    const double factor = form == Hundredths ? 0.01 : form == Years ? 1 / FifthsOfASecond : 1;
    // The maximum is the largest count that the words can hold, times the factor: 655.35 for
    // Hundredths in one word, about 27.24 for Years in two.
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
        // Free places in the array hold 0, so without the first test alarm 0 would find the first
        // group.
        return alarm != 0 && std::ranges::find(candidate.alarms, alarm) != std::end(candidate.alarms);
    });
    if (group == std::end(SymptomGroups))
        return {};
    // The first symptom of form None ends the list, so a used row must not follow a free one.
    // Alarm 76 gets one symptom; for alarm 9, whose six places are full, the search runs to the
    // end of the array.
    const auto* end = std::ranges::find(group->symptoms, None, &SSymptom::form);
    return { group->symptoms, end };
}

SAlarmStandard GetAlarmStandard(std::uint32_t alarm)
{
    const auto* row = std::ranges::find_if(
        AlarmStandards, [&](const auto& candidate) { return alarm >= candidate.first && alarm <= candidate.last; });
    // The three texts are null when no row fits, so a caller has to test them before use.
    return row != std::end(AlarmStandards) ? row->standard : SAlarmStandard {};
}
