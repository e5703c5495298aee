#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

#include <stdexcept>

namespace {

class ListedValueParameter : public CParameterTest { };

TEST_F(ListedValueParameter, AcceptsListedValuesOfAnEnumeration)
{
    CEnumParameter* parameter = factory.CreateEnumParameter(4, u"mode", EEnum8);
    parameter->ApplyDefault();
    EXPECT_EQ(Enter(*parameter, u"0"), "##ENUMPARAMETER_VALUE_NOT_DEFINED");
    parameter->AddPossibleValue(8, u"auto", u"auto_help");
    parameter->AddPossibleValue(16, u"manual", {});
    parameter->AddPossibleValue(32, u"UNKNOWN_VALUE", {});
    parameter->ApplyDefault();
    EXPECT_EQ(Show(*parameter), "8");

    const struct {
        const OLECHAR* text;
        const char* answer;
    } cases[] = {
        { u"16", "ok" },
        { u"3", "##ENUMPARAMETER_VALUE_NOT_DEFINED" },
        { u"32", "##ENUMPARAMETER_VALUE_NOT_DEFINED" },
        { u"", "##ENUMPARAMETER_EMPTY_STRING" },
        { u"x", "##ENUMPARAMETER_INVALID_VALUE" },
        { u"-1", "##ENUMPARAMETER_INVALID_VALUE" },
        { u"1.5", "##ENUMPARAMETER_INVALID_VALUE" },
        { u"264", "##ENUMPARAMETER_INVALID_VALUE" },
    };
    for (const auto& row : cases) {
        EXPECT_EQ(Enter(*parameter, row.text), row.answer) << _bstr_t(row.text).ToUtf8();
        EXPECT_EQ(Show(*parameter), "16");
    }
    EXPECT_EQ(parameter->GetCurrentValueLabel(), u"manual");
    EXPECT_EQ(parameter->GetCurrentValueIndex(), 1u);
    EXPECT_EQ(parameter->GetValueHelp(8), u"auto_help");

    parameter->GetValueWrapper().SetUInt8(5); // as a device may answer
    EXPECT_EQ(parameter->GetCurrentValueLabel(), u"UNKNOWN_VALUE");
    EXPECT_EQ(parameter->GetCurrentValueHelp(), u"UNKNOWN_VALUE");
    EXPECT_EQ(parameter->GetCurrentValueIndex(), 0u);
    EXPECT_FALSE(parameter->IsPossibleValue(5));
    parameter->SetDefaultValue(16);
    parameter->ApplyDefault();
    EXPECT_EQ(Show(*parameter), "16");
}

TEST_F(ListedValueParameter, AcceptsAllBitsOfABitEnumeration)
{
    CBitEnumParameter* parameter = factory.CreateBitEnumParameter(4, u"status", EBitEnum8);
    for (const std::uint32_t mask : { 1, 2, 128 })
        parameter->AddPossibleValue(mask, u"label", {});
    const struct {
        const OLECHAR* text;
        const char* answer;
    } cases[] = {
        { u"131", "ok" },
        { u"4", "ok" },
        { u"256", "##ENUMPARAMETER_INVALID_VALUE" },
        { u"-1", "##ENUMPARAMETER_INVALID_VALUE" },
        { u"", "##ENUMPARAMETER_EMPTY_STRING" },
    };
    for (const auto& row : cases)
        EXPECT_EQ(Enter(*parameter, row.text), row.answer) << _bstr_t(row.text).ToUtf8();
    EXPECT_EQ(Show(*parameter), "4");
    parameter->ApplyDefault();
    EXPECT_EQ(Show(*parameter), "0");

    parameter->SetValueState(2, BitWarning);
    parameter->SetValueState(4, BitWarning);
    EXPECT_EQ(parameter->GetValueState(1), BitOk);
    EXPECT_EQ(parameter->GetValueState(2), BitWarning);
    EXPECT_EQ(parameter->GetValueState(4), BitError);
    EXPECT_EQ(parameter->GetValueAt(2), 128u);
    EXPECT_THROW(parameter->GetValueAt(3), std::runtime_error);
    std::uint32_t mask = 0;
    EXPECT_FALSE(parameter->GetPossibleValueAt(3, mask));
}

// The two stores of a device share the lists of its description; an updater changes one of them.
TEST_F(ListedValueParameter, SharesItsListUntilItChanges)
{
    const CSharedUntilChanged values(CPossibleEnumValues { { 8, u"auto", {} } });
    CEnumParameter* first = factory.CreateEnumParameter(4, {}, EEnum8);
    CEnumParameter* second = factory.CreateEnumParameter(5, {}, EEnum8);
    first->SetPossibleValues(values);
    second->SetPossibleValues(values);
    EXPECT_EQ(&first->GetPossibleValues(), &second->GetPossibleValues());
    first->AddPossibleValue(16, u"manual", {});
    EXPECT_EQ(first->GetPossibleValueCount(), 2u);
    EXPECT_EQ(second->GetPossibleValueCount(), 1u);
    second->ClearPossibleValues();
    second->AddPossibleValue(3, u"constant", {});
    EXPECT_TRUE(first->IsPossibleValue(8));
    EXPECT_FALSE(second->IsPossibleValue(8));
    EXPECT_EQ(values->size(), 1u);
}

}
