#include "DeviceModel/Parameters/BinaryBuffer.h"

#include "DTM/Foundation/Text/Conversions.h"

#include <algorithm>
#include <array>
#include <limits>
#include <new>
#include <stdexcept>
#include <utility>

static_assert(std::endian::native == std::endian::little, "stored values have their least significant byte first");

namespace {

class CNoMemory final : public std::bad_alloc {
public:
    const char* what() const noexcept override { return "No memory at CBinaryBuffer::EnsureSize"; }
};

std::size_t EndOf(std::size_t offset, std::size_t length)
{
    if (length > std::numeric_limits<std::size_t>::max() - offset)
        throw CNoMemory();
    return offset + length;
}

constexpr std::int32_t MaximumInt24 = 0x7FFFFF;
constexpr std::uint32_t MaximumUInt24 = 0xFFFFFF;

void CheckUInt24(std::uint32_t value)
{
    if (value > MaximumUInt24)
        throw std::range_error("Value is too large for UInt24");
}

}

void CBinaryBuffer::EnsureSize(std::size_t capacity)
{
    if (capacity <= m_bytes.size())
        return;
    try {
        m_bytes.resize(capacity);
    } catch (const std::exception&) {
        throw CNoMemory();
    }
}

void CBinaryBuffer::Assign(std::span<const std::uint8_t> bytes)
{
    if (bytes.empty()) {
        std::vector<std::uint8_t>().swap(m_bytes);
    } else {
        EnsureSize(bytes.size());
        const auto end = std::copy(bytes.begin(), bytes.end(), m_bytes.begin());
        std::fill(end, m_bytes.end(), std::uint8_t(0));
    }
    m_size = bytes.size();
}

void CBinaryBuffer::AssignFromText(const _bstr_t& text) { Assign(CConversions::to_byte_array(text)); }

_bstr_t CBinaryBuffer::ToText() const
{
    return m_size == 0 ? _bstr_t() : CConversions::ToHexString(m_bytes.data(), m_size);
}

std::span<const std::uint8_t> CBinaryBuffer::GetBytes(std::size_t offset, std::size_t length) const
{
    if (offset > m_size || length > m_size - offset)
        throw std::runtime_error("Invalid index at CBinaryBuffer::Read");
    return { m_bytes.data() + offset, length };
}

std::span<std::uint8_t> CBinaryBuffer::GetBytes(std::size_t offset, std::size_t length)
{
    const auto bytes = std::as_const(*this).GetBytes(offset, length);
    return { m_bytes.data() + offset, bytes.size() };
}

std::uint8_t& CBinaryBuffer::operator[](std::size_t index)
{
    if (index >= m_size)
        throw std::invalid_argument("Invalid index at CBinaryBuffer::operator[]");
    return m_bytes[index];
}

std::uint8_t CBinaryBuffer::operator[](std::size_t index) const { return const_cast<CBinaryBuffer&>(*this)[index]; }

std::size_t CBinaryBuffer::Read(std::size_t offset, std::span<std::uint8_t> destination) const
{
    if (offset >= m_size)
        throw std::runtime_error("Invalid index at CBinaryBuffer::Read");
    const auto bytes = GetBytes(offset, std::min(destination.size(), m_size - offset));
    std::copy(bytes.begin(), bytes.end(), destination.begin());
    return bytes.size();
}

void CBinaryBuffer::Write(std::size_t offset, std::span<const std::uint8_t> bytes)
{
    const std::size_t end = EndOf(offset, bytes.size());
    EnsureSize(end);
    std::copy(bytes.begin(), bytes.end(), m_bytes.begin() + static_cast<std::ptrdiff_t>(offset));
    m_size = std::max(m_size, end);
}

std::size_t CBinaryBuffer::Append(std::span<const std::uint8_t> bytes)
{
    const std::size_t offset = m_size;
    Write(offset, bytes);
    if (m_isReversed)
        std::ranges::reverse(GetBytes(offset, bytes.size()));
    return offset;
}

std::size_t CBinaryBuffer::AppendZeros(std::size_t length)
{
    const std::size_t offset = m_size;
    EnsureSize(EndOf(offset, length));
    m_size += length;
    return offset;
}

std::uint64_t CBinaryBuffer::ReadNumber(std::size_t offset, std::size_t width) const
{
    const auto bytes = GetBytes(offset, width);
    std::uint64_t value = 0;
    if (m_isReversed) {
        for (const std::uint8_t byte : bytes)
            value = value << 8 | byte;
    } else {
        for (std::size_t i = width; i > 0; --i)
            value = value << 8 | bytes[i - 1];
    }
    return value;
}

void CBinaryBuffer::WriteNumber(std::uint64_t value, std::size_t offset, std::size_t width)
{
    auto bytes = std::bit_cast<std::array<std::uint8_t, sizeof(value)>>(value);
    const auto used = std::span(bytes).first(width);
    if (m_isReversed)
        std::ranges::reverse(used);
    Write(offset, used);
}

std::int32_t CBinaryBuffer::ReadInt24(std::size_t offset) const
{
    const auto value = static_cast<std::int32_t>(ReadUInt24(offset));
    return value > MaximumInt24 ? value - 0x1000000 : value;
}

void CBinaryBuffer::WriteUInt24(std::uint32_t value, std::size_t offset)
{
    CheckUInt24(value);
    WriteNumber(value, offset, 3);
}

void CBinaryBuffer::WriteInt24(std::int32_t value, std::size_t offset)
{
    if (value > MaximumInt24)
        throw std::range_error("Value is too large for Int24");
    WriteNumber(static_cast<std::uint32_t>(value), offset, 3);
}

std::size_t CBinaryBuffer::AppendUInt24(std::uint32_t value)
{
    CheckUInt24(value);
    return AppendNumber(value, 3);
}

std::size_t CBinaryBuffer::AppendNumber(std::uint64_t value, std::size_t width)
{
    const std::size_t offset = m_size;
    WriteNumber(value, offset, width);
    return offset;
}

bool operator==(const CBinaryBuffer& left, const CBinaryBuffer& right)
{
    return std::ranges::equal(left.GetBytes(), right.GetBytes());
}
