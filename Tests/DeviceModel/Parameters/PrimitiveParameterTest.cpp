#include "DeviceModel/Common/Initializers.h"
#include "Tests/CapturedLog.h"
#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

#include <functional>

namespace {

using Texts = std::vector<std::string>;

class PrimitiveParameter : public CParameterTest {
protected:
    CNumericParameter& parameter = *factory.CreateNumericParameter(4, u"name", EFloat);
};

class ParameterFactory : public CParameterTest { };

TEST_F(PrimitiveParameter, TellsOfAttributeChangesOnceAsked)
{
    parameter.SetLabel(u"label");
    EXPECT_TRUE(services.notifications.empty());
    parameter.EnableChangeNotification(true);

    CRecordingOperations operations;
    const std::function<void()> telling[] = {
        [&] { parameter.SetLabel(u"label"); },
        [&] { parameter.SetHelp(u"help"); },
        [&] { parameter.SetHandling(HandlingRead); },
        [&] { parameter.SetVisible(false); },
        [&] { parameter.SetRefreshing(true); },
        [&] { parameter.SetUnit(u"unit"); },
        [&] { parameter.SetUnitParameter(nullptr); },
        [&] { parameter.SetPreEditAction(1, &operations); },
        [&] { parameter.SetPostEditAction(2, &operations); },
        [&] { parameter.SetRangeMin(0, 0); },
        [&] { parameter.SetRangeMax(1, 0); },
        [&] { parameter.SetDisplayFormat(u"%f"); },
        [&] { parameter.SetDefaultValue(1); },
    };
    for (std::size_t i = 0; i < std::size(telling); ++i) {
        telling[i]();
        EXPECT_EQ(services.TakeNotifications(), (Texts { "UI 110 4" })) << i;
    }
    parameter.SetPreReadAction(3);
    parameter.SetPostWriteAction(4);
    parameter.SetCyclicKind(1);
    parameter.AddDependentParameter(&parameter);
    parameter.AddRange(0, 1);
    EXPECT_TRUE(services.notifications.empty());
    EXPECT_EQ(parameter.GetPreReadAction(), 3);
    EXPECT_EQ(parameter.GetPostWriteAction(), 4);
    EXPECT_EQ(parameter.GetPreWriteAction(), 0);
}

TEST_F(PrimitiveParameter, TakesItsUnitFromAKeyOrAnotherValue)
{
    EXPECT_EQ(parameter.GetUnit(), u"");
    CEnumParameter* unit = factory.CreateEnumParameter(5, {}, EEnum16);
    unit->AddPossibleValue(1000, u"Kelvin", {});
    GetLanguageSupport().AddText(u"Kelvin", u"K");
    parameter.SetUnitParameter(unit);
    EXPECT_EQ(parameter.GetUnit(), u"##UNKNOWN_VALUE");
    unit->GetValueWrapper().SetUInt16(1000);
    EXPECT_EQ(parameter.GetUnit(), u"K");

    CStringParameter* text = factory.CreateStringParameter(6, {}, EAscii, 3);
    Enter(*text, u"bar");
    parameter.SetUnitParameter(text);
    EXPECT_EQ(parameter.GetUnit(), u"bar");
    parameter.SetUnit(u"Percent");
    EXPECT_EQ(parameter.GetUnit(), u"##Percent");
}

TEST_F(PrimitiveParameter, RunsItsEditActions)
{
    const CapturedLog log;
    CRecordingOperations first;
    CRecordingOperations second;
    EXPECT_TRUE(parameter.ExecutePreEditAction());
    parameter.SetPreEditAction(7, &first);
    parameter.SetPostEditAction(13, &second);
    EXPECT_TRUE(parameter.ExecutePreEditAction());
    EXPECT_FALSE(parameter.ExecutePostEditAction());
    EXPECT_TRUE(first.runs.empty());
    EXPECT_EQ(second.runs, (Texts { "7 UI", "13 UI" }));
    EXPECT_NE(log.Text().find("CPrimitiveParameter::ExecutePostEditAction"), std::string::npos) << log.Text();
}

TEST_F(ParameterFactory, PlacesValuesInTheOrderOfCreation)
{
    EXPECT_EQ(factory.CreateNumericParameter(1, u"none", EUInt40), nullptr);
    EXPECT_EQ(factory.CreateEnumParameter(1, u"none", EUInt8), nullptr);
    EXPECT_EQ(factory.CreateBitEnumParameter(1, u"none", EEnum8), nullptr);
    EXPECT_EQ(factory.CreateStringParameter(1, u"none", EDate, 4), nullptr);
    EXPECT_FALSE(store.HasParameter(1));

    factory.CreateNumericParameter(1, u"byte", EUInt8)->GetValueWrapper().SetUInt8(0x11);
    factory.CreateEnumParameter(2, u"word", EEnum16)->GetValueWrapper().SetUInt16(0x2222);
    factory.CreateBitEnumParameter(3, u"bits", EBitEnum24)->GetValueWrapper().SetUInt32(0x333333);
    factory.CreateTimeParameter(4, u"time", ETimeKind::DateAndTime);
    factory.CreateNumericParameter(5, u"long", EInt32)->GetValueWrapper().SetInt32(-1);
    EXPECT_EQ(GetStoredBytes(), "112222333333000000000000FFFFFFFF");
}

TEST_F(ParameterFactory, RegistersNames)
{
    factory.CreateNumericParameter(1, {}, EUInt8);
    factory.CreateEnumParameter(2, {}, EEnum8);
    factory.CreateStringParameter(3, u"octets", EOctetString, 2);
    factory.CreateStringParameter(4, u"text", EAscii, 2);
    factory.CreateCollection(5, u"collection");
    EXPECT_FALSE(services.names.HasID(1));
    EXPECT_TRUE(services.names.HasID(2));
    EXPECT_FALSE(services.names.HasName(u"octets"));
    EXPECT_EQ(services.names.GetIDForName(u"text"), 4u);
    EXPECT_EQ(services.names.GetNameForID(5), u"collection");
}

TEST(DataTypes, HaveNames)
{
    const struct {
        std::int32_t type;
        const OLECHAR* name;
    } cases[]
        = { { 10, u"EUInt8" }, { 25, u"EInt64" }, { 43, u"EIndex32" }, { 51, u"EDouble" }, { 83, u"EOctetString" },
              { 91, u"ETime" }, { 104, u"EFFValueArray" }, { 110, u"EBoolean" }, { 26, u"EUnknownValueType" },
              { 39, u"EUnknownValueType" }, { 105, u"EUnknownValueType" }, { 111, u"EUnknownValueType" } };
    for (const auto& row : cases)
        EXPECT_EQ(DataTypeToString(row.type), row.name) << row.type;
}

TEST_F(ParameterFactory, KeepsWhatAFailedInitializerCreated)
{
    class CFailing final : public CParameterInitializerBase {
    public:
        using CParameterInitializerBase::CParameterInitializerBase;
        void Initialize() override
        {
            CParameterFactory(m_store, m_commonServices).CreateNumericParameter(1, {}, EUInt8);
            throw _bstr_t(u"failed");
        }
    };
    CParameterInitializerCustom(std::make_unique<CFailing>(store, nullptr, nullptr)).Initialize();
    EXPECT_TRUE(store.HasParameter(1));
}

}
