#pragma once

#include "DevicePages/ParameterFields.h"

// A limit that makes the device raise an alarm, as it keeps it: in one word or two.
struct SSymptom {
    enum EForm { None, Plain, Hundredths, Years };

    const char* label = nullptr;
    EForm form = None;
    std::uint32_t word = 0;
    const char* standard = "";
    std::uint32_t upperWord = 0; // 0: one is enough

    SParameterField MakeField(int field) const;
};

// Empty for most alarms. Several alarms share the same limits.
std::span<const SSymptom> GetSymptoms(std::uint32_t alarm);

// How an alarm is set up usually, as texts of the fields. None for those that nobody knows.
struct SAlarmStandard {
    const char* category = nullptr;
    const char* priority = nullptr;
    const char* isOn = nullptr;
};
SAlarmStandard GetAlarmStandard(std::uint32_t alarm);
