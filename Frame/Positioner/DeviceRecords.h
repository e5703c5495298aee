#pragma once

#include "Frame/Bytes.h"

#include <span>
#include <string_view>

enum class EDeviceBlock : std::uint8_t {
    Physical,
    Positioner,
    Temperature,
    Transmitter,
    Output,
    FirstInput,
    SecondInput
};

enum class ERecordAccess : std::uint8_t { Read, Write, ReadWrite };

struct SDeviceRecord {
    EDeviceBlock block;
    std::uint8_t index; // from the start of the block
    ERecordAccess access;
    const char* value; // as it comes from the factory, for EncodeRecord
};

// What the positioner keeps beyond the parameters that every block begins with.
extern const std::span<const SDeviceRecord> DeviceRecords;

// The fields of a record: b, w, t and d for numbers of one to four bytes, f for a floating-point one, z for that many
// zero bytes, and s for a text of that length, which is the rest: "f0.5 b128", "s16 Y6 PA".
Bytes EncodeRecord(std::string_view fields);
