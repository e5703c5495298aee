#pragma once

#include "Platform/Text/Bstr.h"

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

// A growable byte array whose numbers are read and written at offsets. Every access is checked against the bytes in
// use; a failure is a standard exception and leaves the buffer as it was.
class CBinaryBuffer {
public:
    CBinaryBuffer() = default;
    explicit CBinaryBuffer(std::size_t capacity) { EnsureSize(capacity); }

    std::size_t GetSize() const { return m_size; }
    std::size_t GetCapacity() const { return m_bytes.size(); }
    // Bytes past the size are zero. Never shrinks.
    void EnsureSize(std::size_t capacity);
    void Clear() { Assign({}); }
    // Numbers and appended blocks are then stored in the reversed order of the host's.
    void SetReversed(bool isReversed) { m_isReversed = isReversed; }

    void Assign(std::span<const std::uint8_t> bytes);
    // Two hexadecimal digits a byte, without separators.
    void AssignFromText(const _bstr_t& text);
    _bstr_t ToText() const;

    std::span<const std::uint8_t> GetBytes() const { return { m_bytes.data(), m_size }; }
    // Exactly these bytes; throws when they are not all in use.
    std::span<const std::uint8_t> GetBytes(std::size_t offset, std::size_t length) const;
    std::span<std::uint8_t> GetBytes(std::size_t offset, std::size_t length);
    std::uint8_t& operator[](std::size_t index);
    std::uint8_t operator[](std::size_t index) const;
    // Copies what there is and answers how much that was; throws for an offset without a byte.
    std::size_t Read(std::size_t offset, std::span<std::uint8_t> destination) const;
    // Grows the buffer as needed.
    void Write(std::size_t offset, std::span<const std::uint8_t> bytes);
    // Answers the offset of what was appended, as the typed forms do.
    std::size_t Append(std::span<const std::uint8_t> bytes);
    std::size_t AppendZeros(std::size_t length);

    // The low bytes of a number, at most eight.
    std::uint64_t ReadNumber(std::size_t offset, std::size_t width) const;
    void WriteNumber(std::uint64_t value, std::size_t offset, std::size_t width);

    std::uint16_t ReadUInt16(std::size_t offset) const { return static_cast<std::uint16_t>(ReadNumber(offset, 2)); }
    std::int16_t ReadInt16(std::size_t offset) const { return static_cast<std::int16_t>(ReadNumber(offset, 2)); }
    std::uint32_t ReadUInt24(std::size_t offset) const { return static_cast<std::uint32_t>(ReadNumber(offset, 3)); }
    std::int32_t ReadInt24(std::size_t offset) const;
    std::uint32_t ReadUInt32(std::size_t offset) const { return static_cast<std::uint32_t>(ReadNumber(offset, 4)); }
    std::int32_t ReadInt32(std::size_t offset) const { return static_cast<std::int32_t>(ReadNumber(offset, 4)); }
    float ReadFloat(std::size_t offset) const { return std::bit_cast<float>(ReadUInt32(offset)); }
    double ReadDouble(std::size_t offset) const { return std::bit_cast<double>(ReadNumber(offset, 8)); }

    void WriteUInt16(std::uint16_t value, std::size_t offset) { WriteNumber(value, offset, 2); }
    void WriteInt16(std::int16_t value, std::size_t offset) { WriteUInt16(static_cast<std::uint16_t>(value), offset); }
    // The 24-bit forms throw std::range_error for a value that is too large.
    void WriteUInt24(std::uint32_t value, std::size_t offset);
    void WriteInt24(std::int32_t value, std::size_t offset);
    void WriteUInt32(std::uint32_t value, std::size_t offset) { WriteNumber(value, offset, 4); }
    void WriteInt32(std::int32_t value, std::size_t offset) { WriteUInt32(static_cast<std::uint32_t>(value), offset); }
    void WriteFloat(float value, std::size_t offset) { WriteUInt32(std::bit_cast<std::uint32_t>(value), offset); }
    void WriteDouble(double value, std::size_t offset) { WriteNumber(std::bit_cast<std::uint64_t>(value), offset, 8); }

    std::size_t AppendUInt16(std::uint16_t value) { return AppendNumber(value, 2); }
    std::size_t AppendUInt24(std::uint32_t value);
    std::size_t AppendUInt32(std::uint32_t value) { return AppendNumber(value, 4); }
    std::size_t AppendDouble(double value) { return AppendNumber(std::bit_cast<std::uint64_t>(value), 8); }

    // By the bytes in use.
    friend bool operator==(const CBinaryBuffer& left, const CBinaryBuffer& right);

private:
    std::size_t AppendNumber(std::uint64_t value, std::size_t width);

    std::vector<std::uint8_t> m_bytes; // as many as the capacity
    std::size_t m_size = 0;
    bool m_isReversed = false;
};
