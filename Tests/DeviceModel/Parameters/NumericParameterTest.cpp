#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

#include <limits>

namespace {

class NumericParameter : public CParameterTest { };

constexpr double Infinity = std::numeric_limits<double>::infinity();

TEST_F(NumericParameter, TakesEnteredValues)
{
    const struct {
        EValueType type;
        std::vector<CNumericRange> ranges;
        double scalingFactor;
        const OLECHAR* text;
        const char* answer;
        double rawValue;
    } cases[] = {
        { EUInt8, { { 0, 100 } }, 1, u"42", "ok", 42 },
        { EUInt8, { { 0, 100 } }, 1, u"42.5", "ok", 43 },
        { EUInt8, { { 0, 100 } }, 1, u"100.4", "not in 0 to 100", 1 }, // the range counts before rounding
        { EUInt8, { { 0, 100 } }, 1, u"-0.4", "not in 0 to 100", 1 },
        { EUInt8, { { 0, 10 }, { 20, 30 } }, 1, u"25", "ok", 25 },
        { EUInt8, {}, 1, u"300", "not in 0 to 255", 1 },
        { EInt8, {}, 1, u"200", "not in -128 to 127", 1 },
        { EUInt24, {}, 1, u"16777216", "not in 0 to 1.67772e+07", 1 },
        { EInt16, {}, 1, u"-2.5", "ok", -3 },
        { EUInt16, {}, 0.1, u"25", "ok", 250 },
        { EFloat, {}, 1, u"1e39", "not in -3.40282e+38 to 3.40282e+38", 1 },
        { EDouble, {}, 1, u"-1e300", "ok", -1e300 },
        { EUInt8, {}, 1, u"abc", "##EDMERROR_INVALID_NUMBER_FORMAT", 1 },
        { EUInt8, {}, 1, u"", "##EDMERROR_INVALID_NUMBER_FORMAT", 1 },
        { EFloat, {}, 1, u"nan", "##EDMERROR_INVALID_NUMBER_FORMAT", 1 },
        { EFloat, {}, 1, u"inf", "##EDMERROR_INVALID_NUMBER_FORMAT", 1 },
        { EFloat, {}, 1, u"0x10", "##EDMERROR_INVALID_NUMBER_FORMAT", 1 },
        { EFloat, {}, 0, u"1", "##EDMERROR_INVALID_NUMBER_FORMAT", 1 },
    };
    std::uint32_t identifier = 0;
    for (const auto& row : cases) {
        SCOPED_TRACE(identifier);
        CNumericParameter* parameter = factory.CreateNumericParameter(identifier++, {}, row.type);
        parameter->GetValueWrapper().SetAsDouble(1);
        parameter->SetRange(row.ranges);
        parameter->SetScalingFactor(row.scalingFactor);
        EXPECT_EQ(Enter(*parameter, row.text), row.answer);
        EXPECT_EQ(parameter->GetValueWrapper().GetAsDouble(), row.rawValue);
    }
}

TEST_F(NumericParameter, ShowsValuesInItsFormat)
{
    const struct {
        EValueType type;
        const OLECHAR* format;
        double rawValue;
        const char* text;
    } cases[] = {
        { EUInt8, u"%u", 42, "42" },
        { EUInt32, u"%d", 7, "7" },
        { EUInt32, u"%d", 3000000000, "3000000000" },
        { EInt32, u"%d", -7, "-7" },
        { EUInt32, u"", 4294967295.0, "4294967295" },
        { EInt16, u"", -5, "-5" },
        { EInt16, u"%X", 255, "ff" },
        { EUInt16, u"%.1f", 12, "12.0" },
        { EUInt16, u"%s", 12, "%s" }, // a format can't read what is not there
        { EFloat, u"%.1F", 2.5, "2.5" },
        { EFloat, u"%d", -2.9, "-2" },
        { EFloat, u"%u", 2.9, "2" },
        { EFloat, u"%u", -5, "4294967291" },
        { EFloat, u"", 0.25, "0.25" },
        { EFloat, u"", -0.001, "0.00" },
        { EFloat, u"%.1f", -0.04, "0.0" },
        { EFloat, u"%g", 2000000000, "2E+09" },
        { EDouble, u"%d", 1e300, "2147483647" },
        { EFloat, u"", std::numeric_limits<double>::quiet_NaN(), "-/-" },
        { EFloat, u"%d", Infinity, ">>>" },
        { EDouble, u"", -Infinity, "<<<" },
    };
    std::uint32_t identifier = 0;
    for (const auto& row : cases) {
        SCOPED_TRACE(identifier);
        CNumericParameter* parameter = factory.CreateNumericParameter(identifier++, {}, row.type);
        parameter->SetDisplayFormat(row.format);
        parameter->GetValueWrapper().SetAsDouble(row.rawValue);
        EXPECT_EQ(Show(*parameter), row.text);
    }
}

TEST_F(NumericParameter, ScalesWhatItShows)
{
    CNumericParameter* parameter = factory.CreateNumericParameter(4, {}, EUInt16);
    parameter->GetValueWrapper().SetUInt16(250);
    parameter->SetScalingFactor(0.1);
    EXPECT_EQ(Show(*parameter), "25");
    parameter->SetOffset(-50);
    EXPECT_EQ(Show(*parameter), "20");
    EXPECT_EQ(Enter(*parameter, u"30"), "ok");
    EXPECT_EQ(parameter->GetValueWrapper().GetUInt16(), 350);
    parameter->SetRangeMin(100, 0);
    EXPECT_EQ(parameter->GetRangeMinText(), u"10");
    EXPECT_EQ(parameter->GetRangeMaxText(), u"65535");
    parameter->SetRangeMax(400, 0);
    EXPECT_EQ(parameter->GetRangeMaxText(), u"40");
    EXPECT_THROW(parameter->SetRangeMax(400, 1), std::exception);
}

TEST_F(NumericParameter, KnowsTheLimitsOfItsType)
{
    CNumericParameter* parameter = factory.CreateNumericParameter(4, {}, EInt24);
    EXPECT_EQ(parameter->GetRangeMinText(), u"-8388608");
    EXPECT_EQ(parameter->GetRangeMaxText(), u"8388607");
    EXPECT_FALSE(parameter->IsFullTypeRange());
    parameter->AddRange(-8388608, 8388607);
    EXPECT_TRUE(parameter->IsFullTypeRange());
    parameter->AddRange(0, 1);
    EXPECT_FALSE(parameter->IsFullTypeRange());
}

TEST_F(NumericParameter, AppliesADefaultThatItsRangeAllows)
{
    CNumericParameter* parameter = factory.CreateNumericParameter(4, {}, EUInt8);
    parameter->SetDefaultValue(12.7);
    parameter->ApplyDefault();
    EXPECT_EQ(Show(*parameter), "13");
    parameter->SetRange({ { 0, 20 } });
    parameter->SetDefaultValue(21);
    parameter->ApplyDefault();
    EXPECT_EQ(Show(*parameter), "13");
}

TEST_F(NumericParameter, FindsInvalidValues)
{
    CNumericParameter* real = factory.CreateNumericParameter(4, {}, EFloat);
    _bstr_t message;
    real->SetRangeMin(std::numeric_limits<double>::lowest(), 0);
    EXPECT_TRUE(real->ValidateValue(message));
    real->GetValueWrapper().SetFloat(std::numeric_limits<float>::infinity());
    EXPECT_FALSE(real->ValidateValue(message));
    EXPECT_EQ(message, u"not in -1.79769e+308 to 1.79769e+308");

    CNumericParameter* byte = factory.CreateNumericParameter(5, {}, EUInt8);
    byte->SetRange({ { 1, 2 } });
    EXPECT_FALSE(byte->ValidateValue(message));
    EXPECT_EQ(message, u"not in 1 to 2");
}

// Neither limit has an exact float.
TEST_F(NumericParameter, KeepsTheLimitsOfAFloatValid)
{
    CNumericParameter* parameter = factory.CreateNumericParameter(4, {}, EFloat);
    parameter->SetRange({ { -99999.99, 99.9 } });
    for (const OLECHAR* limit : { u"-99999.99", u"99.9" }) {
        _bstr_t message;
        EXPECT_EQ(Enter(*parameter, limit), "ok");
        EXPECT_TRUE(parameter->ValidateValue(message)) << message.ToUtf8();
    }
    EXPECT_EQ(Enter(*parameter, u"99.91"), "not in -100000 to 99.9");
}

TEST_F(NumericParameter, SharesOptionsUntilTheyChange)
{
    CSharedUntilChanged<CNumericOptions> options;
    options.Change().ranges = { { 0, 10 } };
    CNumericParameter* first = factory.CreateNumericParameter(4, {}, EUInt8);
    CNumericParameter* second = factory.CreateNumericParameter(5, {}, EUInt8);
    first->SetOptions(options);
    second->SetOptions(options);
    EXPECT_EQ(&first->GetOptions(), &second->GetOptions());
    first->SetRangeMax(20, 0);
    EXPECT_TRUE(first->IsInRange(15));
    EXPECT_FALSE(second->IsInRange(15));
    EXPECT_EQ(options->ranges.front().maximum, 10);
}

}
