#pragma once

#include "Frame/Positioner/DeviceRecords.h"

#include <map>
#include <utility>

// What a device answers to a read or write: the error code of the DPV1 services.
enum class EDpv1Error : std::uint8_t {
    None = 0,
    InvalidIndex = 0xB0,
    WrongLength = 0xB1,
    InvalidSlot = 0xB2,
    AccessDenied = 0xB6,
    InvalidRange = 0xB7,
    Busy = 0xC2
};

// Where a number lies: the record and the offset in it.
struct SDevicePlace {
    EDeviceBlock block;
    std::uint8_t index; // from the start of the block
    std::size_t offset = 0;
};

// The records of a PROFIBUS PA valve positioner, by slot and index, with the directory that tells where its blocks lie.
class CDeviceMemory {
public:
    using Address = std::pair<std::uint8_t, std::uint8_t>; // slot and index

    // A positioner as it comes from the factory; the type is what it says of itself.
    explicit CDeviceMemory(const char* deviceType = "Y6 PA");

    static Address Locate(EDeviceBlock block, std::uint8_t index);

    EDpv1Error Read(std::uint8_t slot, std::uint8_t index, Bytes& record) const;
    // As the bus does it: a record keeps its length, and some can't be written.
    EDpv1Error Write(std::uint8_t slot, std::uint8_t index, const Bytes& record);
    // As the device itself changes a record; one that it does not have yet is there afterwards.
    void Set(std::uint8_t slot, std::uint8_t index, const Bytes& record, bool isWritable = false);

    // Numbers that the device works with; both throw std::out_of_range for a place that it does not have.
    template <class Number> Number Get(const SDevicePlace& place) const
    {
        return GetNumber<Number>(m_records.at(Locate(place.block, place.index)).bytes, place.offset);
    }
    template <class Number> void Put(const SDevicePlace& place, Number value)
    {
        PutNumber(m_records.at(Locate(place.block, place.index)).bytes, place.offset, value);
    }

private:
    struct SRecord {
        Bytes bytes;
        bool isReadable = true;
        bool isWritable = false;
    };
    void AddDirectory();
    void AddBlock(EDeviceBlock block);

    std::map<Address, SRecord> m_records;
};

// How many kPa the unit has in which the positioner takes and tells pressures.
double GetPressureUnit(const CDeviceMemory& memory);
