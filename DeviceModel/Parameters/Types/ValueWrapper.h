#pragma once

#include "DeviceModel/Parameters/Types/DataTypes.h"
#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <span>

class CBinaryBuffer;
class IVirtualMemory;
struct SValueForm;

// What a number of the type can hold; enumerations are numbers here.
struct SValueLimits {
    double minimum;
    double maximum;
};
SValueLimits GetValueLimits(EValueType type);

// Reads and writes one value at its place in the buffers of a store: the working copy while there is one, else the
// committed values. A setter that changes the value reports it to the store. An operation that does not fit the
// value's type throws, and so does every access to a value that the buffer does not hold whole.
class CValueWrapper {
public:
    // Reserves the value's place, all zeros, at the end of the store's buffer. Enumerations are numbers here.
    // Only strings need a size.
    CValueWrapper(IVirtualMemory& store, std::uint32_t parameterId, EValueType type, std::uint32_t size = 0);

    bool IsNumeric() const;
    std::uint32_t GetSize() const { return m_size; }

    // The committed bytes, also while there is a working copy.
    std::span<const std::uint8_t> GetRawData() const;
    // Writes both working copy and committed values, and reports nothing. Needs exactly the bytes of the value.
    void SetRawData(std::span<const std::uint8_t> bytes);
    // By the committed bytes.
    bool IsEqual(const CValueWrapper& other) const;
    bool IsEqualToBuffer(const CBinaryBuffer& buffer) const;
    // To the value's place.
    void CopyToBuffer(CBinaryBuffer& buffer) const;
    // False after an edit that is not committed yet.
    bool IsUnchanged() const;

    _bstr_t ToText() const;
    void SetText(const _bstr_t& text); // strings only

    std::uint8_t GetUInt8() const;
    std::int8_t GetInt8() const;
    std::uint16_t GetUInt16() const;
    std::int16_t GetInt16() const;
    std::uint32_t GetUInt32() const;
    std::int32_t GetInt32() const;
    float GetFloat() const;
    double GetAsDouble() const; // of every number

    // A negative value leaves an unsigned number as it is; one that is too large is thrown as std::range_error.
    void SetUInt8(std::uint8_t value);
    void SetInt8(std::int8_t value);
    void SetUInt16(std::uint16_t value);
    void SetInt16(std::int16_t value);
    void SetUInt32(std::uint32_t value);
    void SetInt32(std::int32_t value);
    void SetFloat(float value);
    void SetDouble(double value);

    // Whatever the number's type: truncated toward zero. Throws std::range_error beyond the limits of the type.
    void SetAsDouble(double value);
    double GetMinimum() const;
    double GetMaximum() const;

    // The two fields of a time. Their setters always write and report.
    std::uint32_t GetTimeMilliseconds() const;
    void SetTimeMilliseconds(std::uint32_t value);
    std::uint16_t GetTimeDays() const;
    void SetTimeDays(std::uint16_t value);

private:
    const SValueForm& GetForm() const;
    std::uint64_t ReadBits(std::uint32_t position, std::uint32_t size) const;
    void WriteBits(std::uint64_t bits, std::uint32_t position, std::uint32_t size);
    std::int64_t ReadInteger() const;
    double ReadReal() const;
    template <class Number> Number Get(std::uint32_t access) const;
    template <class Number> void Set(std::uint32_t access, Number value);
    void StoreInteger(std::int64_t value);
    void StoreReal(double value);

    IVirtualMemory& m_store;
    std::uint32_t m_parameterId;
    std::uint32_t m_size;
    std::uint32_t m_offset; // in the buffers of the store, for its whole life
    std::uint8_t m_form; // of its type
};
