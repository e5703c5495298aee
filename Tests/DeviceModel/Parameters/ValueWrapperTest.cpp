/*
 * Checks what a CValueWrapper accepts, what it refuses and when it reports a change. The first
 * test walks a table of types and setters, each row in a memory of its own with a byte on either
 * side of the value. The second stores four values and reads them back through getters of other
 * types. The third hangs a counting checker on a parameter and sets equal and different floats.
 */
#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

#include <cmath>
#include <functional>
#include <limits>
#include <stdexcept>

namespace {

class ValueWrapper : public CParameterTest { };

using Setter = std::function<void(CValueWrapper&)>;

// Number is named at each call, because deducing it from a setter for std::uint8_t and from the
// int literal 255 would give two different types.
template <class Number> Setter Set(void (CValueWrapper::*setter)(Number), Number value)
{
    return [=](CValueWrapper& wrapper) { (wrapper.*setter)(value); };
}

TEST_F(ValueWrapper, ConvertsWhatItsTypeCanHold)
{
    constexpr const char* unchanged = nullptr;
    // Some refusals throw and others are silent, yet both must leave the old value: 256 by
    // SetUInt32 throws for EUInt8, while -1 by SetInt8 is just ignored. SetAsDouble drops the
    // fraction, so 7.9 becomes 7, and 1e39 throws because a float ends near 3.4e38.
    const struct {
        EValueType type;
        Setter set;
        const char* expected; // as text, from 1
        bool throws = false;
    } cases[] = {
        { EUInt8, Set<std::uint8_t>(&CValueWrapper::SetUInt8, 255), "255" },
        { EUInt8, Set<std::int8_t>(&CValueWrapper::SetInt8, -1), unchanged },
        { EUInt8, Set<std::uint32_t>(&CValueWrapper::SetUInt32, 255), "255" },
        { EUInt8, Set<std::uint32_t>(&CValueWrapper::SetUInt32, 256), unchanged, true },
        { EUInt8, Set<std::uint16_t>(&CValueWrapper::SetUInt16, 2), unchanged, true },
        { EInt8, Set<std::int32_t>(&CValueWrapper::SetInt32, -5), "-5" },
        { EInt8, Set<std::int32_t>(&CValueWrapper::SetInt32, 128), unchanged },
        { EInt8, Set<std::int32_t>(&CValueWrapper::SetInt32, -129), unchanged },
        { EUInt16, Set<std::uint16_t>(&CValueWrapper::SetUInt16, 65534), "65534" },
        { EInt16, Set<std::int16_t>(&CValueWrapper::SetInt16, -2), "-2" },
        { EUInt24, Set<std::uint8_t>(&CValueWrapper::SetUInt8, 7), "7" },
        { EUInt24, Set<std::uint32_t>(&CValueWrapper::SetUInt32, 16777215), "16777215" },
        { EUInt24, Set<std::uint32_t>(&CValueWrapper::SetUInt32, 16777216), unchanged, true },
        { EInt24, Set<std::int32_t>(&CValueWrapper::SetInt32, -8388608), "-8388608" },
        { EInt24, Set<std::int32_t>(&CValueWrapper::SetInt32, -8388609), unchanged, true },
        { EUInt32, Set<std::uint32_t>(&CValueWrapper::SetUInt32, 0xFFFFFFFF), "4294967295" },
        { EInt32, Set<std::int32_t>(&CValueWrapper::SetInt32, -2147483647), "-2147483647" },
        { EFloat, Set<float>(&CValueWrapper::SetFloat, 0.5f), "0.5" },
        { EFloat, Set<double>(&CValueWrapper::SetDouble, 0.5), unchanged, true },
        { EDouble, Set<std::int16_t>(&CValueWrapper::SetInt16, -3), "-3" },
        { EDouble, Set<double>(&CValueWrapper::SetDouble, 0.1), "0.100000000000000006" },
        { EEnum8, Set<std::uint8_t>(&CValueWrapper::SetUInt8, 8), "8" },
        { EBitEnum32, Set<std::uint32_t>(&CValueWrapper::SetUInt32, 0x80000000), "2147483648" },
        { EUInt16, Set<double>(&CValueWrapper::SetAsDouble, 7.9), "7" },
        { EUInt16, Set<double>(&CValueWrapper::SetAsDouble, 65536), unchanged, true },
        { EInt32, Set<double>(&CValueWrapper::SetAsDouble, std::nan("")), unchanged, true },
        { EFloat, Set<double>(&CValueWrapper::SetAsDouble, 1e39), unchanged, true },
    };
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        SCOPED_TRACE(i);
        CVirtualMemory memory { nullptr, services, u"Values", false };
        // The order of creation puts the tested value between two single bytes. A write that is
        // wider than its type would show in one of them.
        CValueWrapper before { memory, 0, EUInt8 };
        CValueWrapper value { memory, 1, cases[i].type };
        CValueWrapper after { memory, 2, EUInt8 };
        // One fits each type in the table and differs from zero, so a refused set can't be
        // mistaken for one that wrote zero.
        value.SetAsDouble(1);
        if (cases[i].throws)
            EXPECT_THROW(cases[i].set(value), std::exception);
        else
            cases[i].set(value);
        EXPECT_EQ(value.ToText().ToUtf8(), cases[i].expected == unchanged ? "1" : cases[i].expected);
        EXPECT_EQ(before.GetUInt8() + after.GetUInt8(), 0);
    }
}

TEST_F(ValueWrapper, ReadsAtLeastAsWideAsItsType)
{
    CValueWrapper byte { store, 1, EUInt8 };
    CValueWrapper word { store, 2, EInt16 };
    CValueWrapper number { store, 3, EUInt32 };
    CValueWrapper real { store, 4, EFloat };
    byte.SetUInt8(200);
    word.SetInt16(-2);
    number.SetUInt32(0xFFFFFFFF);
    real.SetFloat(0.25f);
    // 200 has its top bit set; taken as signed it would come out as -56.
    EXPECT_EQ(byte.GetInt32(), 200);
    EXPECT_EQ(byte.GetUInt16(), 200);
    EXPECT_EQ(word.GetInt32(), -2);
    EXPECT_EQ(number.GetAsDouble(), 4294967295.0);
    EXPECT_EQ(real.GetAsDouble(), 0.25);
    // -2 would fit into eight bits, but the stored type decides, not the value.
    EXPECT_THROW(word.GetInt8(), std::exception);
    EXPECT_THROW(word.GetUInt16(), std::exception);
    EXPECT_THROW(number.GetFloat(), std::exception);
    EXPECT_THROW(number.GetTimeDays(), std::exception);
    EXPECT_THROW(number.SetText(u"1"), std::exception);
}

TEST_F(ValueWrapper, ReportsOnlyChanges)
{
    CNumericParameter* real = factory.CreateNumericParameter(4, {}, EFloat);
    class CCounter final : public IValueChecker {
    public:
        explicit CCounter(int& count)
            : m_count(count)
        {
        }
        // The count is at least 1 after the increment, so each value is accepted.
        bool Check(const CPrimitiveParameter&, _bstr_t&) override { return ++m_count != 0; }

    private:
        int& m_count;
    };
    int changes = 0;
    real->SetValueChecker(std::make_unique<CCounter>(changes));
    CValueWrapper& value = real->GetValueWrapper();
    // The value is 0 from the start, so this set changes nothing and the checker isn't asked.
    value.SetFloat(0.0f);
    EXPECT_EQ(changes, 0);
    value.SetFloat(1.5f);
    value.SetFloat(1.5f);
    EXPECT_EQ(changes, 1);
    // NaN is unequal even to itself, so both calls count as changes: 1 + 2 = 3.
    value.SetFloat(std::nanf(""));
    value.SetFloat(std::nanf(""));
    EXPECT_EQ(changes, 3);
}

}
