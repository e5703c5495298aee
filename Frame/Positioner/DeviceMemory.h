#pragma once

#include "Frame/Bytes.h"

#include <cstdint>
#include <map>
#include <utility>

// What a device answers to a read or write: the error code of the DPV1 services.
enum class EDpv1Error : std::uint8_t {
    None = 0,
    InvalidIndex = 0xB0,
    WrongLength = 0xB1,
    InvalidSlot = 0xB2,
    AccessDenied = 0xB6,
    Busy = 0xC2
};

// The records of a PROFIBUS PA valve positioner, by slot and index, with the directory that tells where its blocks lie.
class CDeviceMemory {
public:
    // A positioner as it comes from the factory; the type is what it says of itself.
    explicit CDeviceMemory(const char* deviceType = "Y6 PA");

    EDpv1Error Read(std::uint8_t slot, std::uint8_t index, Bytes& record) const;
    // As the bus does it: a record keeps its length, and some can't be written.
    EDpv1Error Write(std::uint8_t slot, std::uint8_t index, const Bytes& record);
    // As the device itself changes a record; one that it does not have yet is there afterwards.
    void Set(std::uint8_t slot, std::uint8_t index, const Bytes& record, bool isWritable = false);

private:
    struct SRecord {
        Bytes bytes;
        bool isWritable = false;
    };
    std::map<std::pair<std::uint8_t, std::uint8_t>, SRecord> m_records;
};
