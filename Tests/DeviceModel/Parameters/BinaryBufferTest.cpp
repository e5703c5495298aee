#include "DeviceModel/Parameters/BinaryBuffer.h"

#include <gtest/gtest.h>

#include <limits>
#include <stdexcept>

namespace {

CBinaryBuffer MakeBuffer(const OLECHAR* digits)
{
    CBinaryBuffer buffer;
    buffer.AssignFromText(digits);
    return buffer;
}

TEST(BinaryBuffer, StoresNumbersInEitherByteOrder)
{
    CBinaryBuffer buffer;
    EXPECT_EQ(buffer.AppendUInt16(0x1234), 0u);
    EXPECT_EQ(buffer.AppendUInt24(0x56789A), 2u);
    EXPECT_EQ(buffer.AppendUInt32(0xBCDEF012), 5u);
    EXPECT_EQ(buffer.AppendDouble(-2.5), 9u);
    EXPECT_EQ(buffer.Append(std::vector<std::uint8_t> { 1, 2, 3 }), 17u);
    EXPECT_EQ(buffer.ToText(), u"34129A785612F0DEBC00000000000004C0010203");
    EXPECT_EQ(buffer.ReadDouble(9), -2.5);

    CBinaryBuffer reversed;
    reversed.SetReversed(true);
    reversed.WriteUInt16(0x1234, 0);
    reversed.WriteInt24(-2, 2);
    reversed.Append(std::vector<std::uint8_t> { 1, 2, 3 });
    EXPECT_EQ(reversed.ToText(), u"1234FFFFFE030201");
    EXPECT_EQ(reversed.ReadUInt16(0), 0x1234);
    EXPECT_EQ(reversed.ReadInt24(2), -2);
}

TEST(BinaryBuffer, Limits24BitNumbers)
{
    CBinaryBuffer buffer = MakeBuffer(u"FFFFFF000080");
    EXPECT_EQ(buffer.ReadInt24(0), -1);
    EXPECT_EQ(buffer.ReadUInt24(0), 16777215u);
    EXPECT_EQ(buffer.ReadInt24(3), -8388608);
    EXPECT_THROW(buffer.WriteInt24(8388608, 0), std::range_error);
    EXPECT_THROW(buffer.WriteUInt24(16777216, 0), std::range_error);
    EXPECT_THROW(buffer.AppendUInt24(16777216), std::range_error);
    EXPECT_EQ(buffer.ToText(), u"FFFFFF000080");
}

TEST(BinaryBuffer, RefusesAccessBeyondItsBytes)
{
    CBinaryBuffer buffer = MakeBuffer(u"01020304");
    buffer.EnsureSize(100); // allocated is not in use
    std::vector<std::uint8_t> destination(4);
    EXPECT_EQ(buffer.Read(2, destination), 2u);
    EXPECT_EQ(destination, (std::vector<std::uint8_t> { 3, 4, 0, 0 }));
    EXPECT_THROW(buffer.Read(4, {}), std::runtime_error);
    EXPECT_THROW(buffer[4], std::invalid_argument);
    EXPECT_THROW(buffer.ReadUInt32(1), std::runtime_error);
    constexpr std::size_t huge = std::numeric_limits<std::size_t>::max();
    EXPECT_THROW(buffer.GetBytes(4, huge), std::runtime_error);
    EXPECT_THROW(buffer.GetBytes(huge, 4), std::runtime_error);
    EXPECT_THROW(buffer.Write(huge, destination), std::bad_alloc);
    EXPECT_THROW(buffer.EnsureSize(huge), std::bad_alloc);
    EXPECT_EQ(buffer.ToText(), u"01020304");
}

TEST(BinaryBuffer, CopiesItsBytesAndComparesThoseInUse)
{
    CBinaryBuffer buffer(100);
    EXPECT_EQ(buffer.GetSize(), 0u);
    EXPECT_EQ(buffer, CBinaryBuffer());
    buffer.WriteUInt16(7, 3);
    EXPECT_EQ(buffer.ToText(), u"0000000700");

    CBinaryBuffer copy = MakeBuffer(u"FF");
    copy = buffer;
    EXPECT_EQ(copy, buffer);
    EXPECT_EQ(copy.GetCapacity(), 100u);
    const CBinaryBuffer& same = copy;
    copy = same;
    EXPECT_EQ(copy, buffer);
    copy[0] = 1;
    EXPECT_NE(copy, buffer);

    copy.AssignFromText(u"0AFF");
    copy.AppendZeros(1); // not what the longer contents left behind
    EXPECT_EQ(copy.ToText(), u"0AFF00");
    EXPECT_THROW(copy.AssignFromText(u"0AF"), std::invalid_argument);
    EXPECT_EQ(copy.ToText(), u"0AFF00");
    copy.Clear();
    EXPECT_EQ(copy.ToText(), u"");
    EXPECT_EQ(copy.GetCapacity(), 0u);
}

}
