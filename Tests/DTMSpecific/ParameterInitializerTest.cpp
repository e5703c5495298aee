/*
 * Checks the store that CParameterInitializer builds from the parameter descriptions: types,
 * layout in the buffer, first values, limits, units, collections, actions and texts. Most tests
 * use the store that the fixture has already filled, and compare it with fixed totals or with the
 * descriptions themselves. Two tests build a store of their own, because they must change
 * something before the initializer runs: a default text, or a store that fails halfway.
 */
#include "DTM/Foundation/Paths.h"
#include "DTMSpecific/Parameters/ParameterDescriptions.h"
#include "Tests/CapturedLog.h"
#include "Tests/DTMSpecific/ParameterStoreFixture.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

using namespace ParameterId;
using testing::ElementsAre;

namespace {

class ParameterInitializer : public CParameterStoreTest {
protected:
    // Counts the described parameters whose created object meets the condition. It goes by the
    // descriptions, so collections or other extras in the store don't count.
    template <class Condition> std::size_t Count(Condition condition) const
    {
        return std::size_t(std::ranges::count_if(GetParameterDescriptions(),
            [&](const SParameterDescription& description) { return condition(Get(description.id)); }));
    }
    // Gives the offset in bytes of a value inside the store's buffer, by subtracting the start of
    // the buffer from the address of the raw data. This holds only while the parameter keeps its
    // data in that same buffer.
    std::size_t GetPlace(std::uint32_t id) const
    {
        return std::size_t(Get(id).GetRawData().data() - std::as_const(store.GetBuffer(false)).GetBytes().data());
    }
};

TEST_F(ParameterInitializer, CreatesAllParametersOfTheDevice)
{
    std::map<EValueType, int> types;
    std::size_t entries = 0;
    for (const SParameterDescription& description : GetParameterDescriptions()) {
        ++types[Get(description.id).GetDataType()];
        if (IsEnumType(description.type) || IsBitEnumType(description.type))
            entries += static_cast<CListedValueParameter&>(Get(description.id)).GetPossibleValueCount();
    }
    // The counts add up to 812 parameters. A parameter that changes its type moves from one count
    // to another, so two entries differ then.
    const std::map<EValueType, int> expected = { { EUInt8, 86 }, { EUInt16, 174 }, { EUInt32, 14 }, { EInt8, 1 },
        { EInt16, 75 }, { EFloat, 176 }, { EEnum8, 188 }, { EEnum16, 25 }, { EBitEnum8, 7 }, { EBitEnum16, 28 },
        { EBitEnum24, 2 }, { EBitEnum32, 2 }, { EAscii, 26 }, { ETime, 8 } };
    EXPECT_EQ(types, expected);
    // Sums the listed values of all enum and bit enum parameters, so a single entry lost from any
    // list is noticed.
    EXPECT_EQ(entries, 1291U);

    using Parameter = const CPrimitiveParameter&;
    // Handling is compared for equality. Of the 812 parameters, 380 and 5 match these two values,
    // and the other 427 have neither.
    EXPECT_EQ(Count([](Parameter parameter) { return parameter.GetHandling() == HandlingRead; }), 380U);
    EXPECT_EQ(Count([](Parameter parameter) { return parameter.GetHandling() == HandlingWrite; }), 5U);
    EXPECT_EQ(Count([](Parameter parameter) { return parameter.IsRefreshing(); }), 269U);
    EXPECT_EQ(Count([](Parameter parameter) { return parameter.GetCyclicKind() != 0; }), 13U);
    EXPECT_EQ(Count([](Parameter parameter) { return !parameter.IsVisible(); }), 69U);
    EXPECT_EQ(Count([](Parameter parameter) { return parameter.GetUnitKey() == u"Percent"; }), 89U);
    EXPECT_EQ(Count([](Parameter parameter) { return parameter.GetUnitKey() == u"sec"; }), 10U);
    EXPECT_EQ(store.GetParameterIdsWithUpdaters().size(), 21U);
}

// Saved projects and the working copies of methods rely on these places.
TEST_F(ParameterInitializer, KeepsThePlaceOfEachValue)
{
    EXPECT_EQ(GetPlace(PhysBlkReserve), 0U);
    EXPECT_EQ(GetPlace(WriteProtectPw), 522U);
    // Distances between values narrow down a shift: if only this one is wrong, the size changed
    // between these two parameters and not before them.
    EXPECT_EQ(GetPlace(StepTestParamsStartPointSs) - GetPlace(NoOfAlarms), 31U);
    EXPECT_EQ(GetPlace(PositionerCharacteristics) - GetPlace(StepTestParamsStartPointSs), 53U);
    EXPECT_EQ(GetPlace(TestResults0) - GetPlace(PositionerCharacteristics), 133U);
    EXPECT_EQ(GetPlace(Trans2BlkObject) - GetPlace(TestResults0), 318U);

    // Adds up the sizes in the order of the descriptions. Each value must start exactly where the
    // one before it ends, with no gap or padding, and the last must end at the end of the buffer.
    // Inserting or reordering a description therefore moves everything behind it.
    std::size_t place = 0;
    for (const SParameterDescription& description : GetParameterDescriptions()) {
        EXPECT_EQ(GetPlace(description.id), place) << description.texts->name;
        place += Get(description.id).GetSize();
    }
    EXPECT_EQ(place, store.GetBuffer(false).GetSize());
}

TEST_F(ParameterInitializer, GivesEachParameterItsFirstValue)
{
    // The suffix F matters for 1e15: a float can't hold that number exactly, so the stored value
    // read back as a double equals 1e15F but not 1e15.
    const std::pair<std::uint32_t, double> values[] = { { PhysTargetMode, 8 }, { PhysBlkClass, 250 },
        { PhysBlkObject, 1 }, { PhysWriteLocking, 2457 }, { PhysDiagnosis, 0 }, { Trans1TabActualNumber, 33 },
        { Trans1RatedTravelValue, 90 }, { Trans1Deadband, 0.5F }, { Trans1TotalValveTravelLimit, 1e15F },
        { SetpointModeCode, 1 }, { LeverLength, 50 }, { DevEnOutput, 1 }, { TempMin, 0 }, { AlarmBasicSettingsId, 0 },
        { Trans3CalPointHi, 20 }, { Func2AOOutStatusQuality, 0 }, { Func1InChannel, 314 }, { Func2OutUnit, 1001 },
        { GetTableY(20), 100 }, { GetTableX(21), 55 }, { GetTableX(30), 95 }, { GetTableY(32), 100 },
        { Func1OutChannel, 313 }, { Func3BlkProfileRev, 768 } };
    for (const auto& [id, value] : values)
        EXPECT_EQ(GetValue(id), value) << id;
}

TEST_F(ParameterInitializer, LimitsNumbers)
{
    // The limits belong to the range: 0.2 is accepted as the lowest value, while 0.1 is refused
    // with a text that names both limits.
    EXPECT_EQ(Enter(Get(Trans1Deadband), u"0.2"), "ok");
    EXPECT_EQ(Show(Get(Trans1Deadband)), "0.2");
    EXPECT_EQ(Enter(Get(Trans1Deadband), u"0.1"), "not in 0.2 to 20");
    EXPECT_EQ(Enter(Get(WriteProtectPw), u"10000"), "not in 0 to 9999");
    EXPECT_EQ(Enter(Get(HostYear), u"256"), "not in 0 to 255");
    EXPECT_EQ(Enter(Get(Func3HiHiLim), u"-0.5"), "not in 0 to 120");
}

TEST_F(ParameterInitializer, TakesDefaultTextsInTheCurrentLanguage)
{
    // The text has to exist before the initializer runs, as it is looked up while the parameters
    // are created. The fixture's store was filled earlier, hence the second store.
    GetLanguageSupport().AddText(u"phys_device_id_Default", u"POSITIONER");
    CVirtualMemory other(nullptr, services, u"OfflineParameters", false);
    CParameterInitializer(other, nullptr, &operations).Initialize();
    // Looks at the first ten characters only, the length of POSITIONER, so what follows in the
    // field plays no part.
    EXPECT_EQ(Show(other.GetPrimitiveParameter(PhysDeviceId)).substr(0, 10), "POSITIONER");
    // A different default text must not change the layout: both stores are equally large.
    EXPECT_EQ(store.GetBuffer(false).GetSize(), other.GetBuffer(false).GetSize());
}

TEST_F(ParameterInitializer, LinksUnitsAndDependents)
{
    GetLanguageSupport().AddText(u"unit_1211", u"mA");
    // The value of the unit parameter selects the text: 1211 leads to the key unit_1211 and so to
    // mA. The unit then shows on another parameter, which is linked to this one.
    Set(Func3OutUnit, 1211);
    EXPECT_EQ(Get(Trans3PrimaryValue).GetUnit(), u"mA");

    const std::pair<std::uint32_t, std::size_t> counts[] = { { Func1PvUnit, 9 }, { Func1OutUnit, 3 },
        { Func2OutUnit, 10 }, { Func3OutUnit, 20 }, { Trans1TargetMode, 415 }, { Func1TargetMode, 14 } };
    for (const auto& [id, count] : counts)
        EXPECT_EQ(Get(id).GetDependentParameters().size(), count) << id;
    std::vector<std::uint32_t> first;
    // Takes the dependents at places 12 to 16. Their order counts too: the same five identifiers
    // follow 59 at the start of menu page 1010093.
    for (const CPrimitiveParameter* parameter :
        std::span(Get(Trans1TargetMode).GetDependentParameters()).subspan(12, 5))
        first.push_back(parameter->GetIdentifier());
    EXPECT_THAT(first, ElementsAre(49, 621, 54, 623, 622));
}

TEST_F(ParameterInitializer, GathersRecordsInCollections)
{
    std::size_t members = 0;
    // Covers 22 collections with consecutive identifiers. The cast is unchecked, so each
    // identifier in this range must belong to a standard collection.
    for (std::uint32_t id = 41000; id <= 41021; ++id)
        members += static_cast<CStandardCollectionParameter*>(store.GetParameter(id))->GetMemberCount();
    EXPECT_EQ(members, 246U);
    // Follows a path of a single key from the collection to one member and returns the identifier
    // of the parameter found there.
    const auto getMember = [&](std::uint32_t collection, std::int32_t key) {
        const IndexReference path[] = { { key } };
        return ResolveParameterReference(store, collection, path)->GetIdentifier();
    };
    EXPECT_EQ(getMember(41001, 24), RecordNumber);
    EXPECT_EQ(getMember(41005, 49), PstParamsPauseTime);
    EXPECT_EQ(getMember(41013, 61), PositionerPressureUnitsIndex);
    EXPECT_EQ(getMember(41021, 228), SymptomLimits2_0 + 24);
}

TEST_F(ParameterInitializer, SetsActions)
{
    EXPECT_EQ(Count([](const CPrimitiveParameter& parameter) { return parameter.GetPostEditAction() != 0; }), 33U);
    EXPECT_EQ(Get(Func3SimulateStatus).GetPostEditAction(), 20036);
    EXPECT_EQ(Get(Trans2MeasValueStatusLimit).GetPostEditAction(), 20019);
    // The fixture gave its operations to the initializer, so running the action leaves an entry
    // there with the action's number and the target UI.
    EXPECT_TRUE(Get(Trans2MeasValueStatusQuality).ExecutePostEditAction());
    EXPECT_THAT(operations.runs, ElementsAre("20029 UI"));
    EXPECT_EQ(Count([](const CPrimitiveParameter& parameter) { return parameter.GetPreReadAction() != 0; }), 33U);
    // The low digits of these action numbers repeat the parameter's own identifier: 0x26D is 621
    // and 0x2AD is 685.
    EXPECT_EQ(Get(621).GetPreReadAction(), 0x0A00026D);
    EXPECT_EQ(Get(685).GetPreWriteAction(), 0x0F0002AD);
}

TEST_F(ParameterInitializer, ReportsAttributesOnlyAfterIt)
{
    // Creating the parameters must leave no notifications behind, although it sets many
    // attributes. Afterwards each changed label reports once, which gives 812 for the 812
    // parameters.
    EXPECT_THAT(services.TakeNotifications(), ElementsAre());
    for (const SParameterDescription& description : GetParameterDescriptions())
        Get(description.id).SetLabel(u"other");
    EXPECT_EQ(services.TakeNotifications().size(), 812U);
    EXPECT_EQ(services.names.GetIDForName(u"__test_results_62"), 324U);
}

TEST_F(ParameterInitializer, HasAllItsTexts)
{
    CLanguageSupportImpl texts;
    texts.SetLanguageFromFile(MakeAbsolutePath(u"NLS\\Language.xml"), u"1031", false);
    // Collects the keys instead of failing on the first one, so one run lists each missing text
    // once, in sorted order.
    std::set<std::string> missing;
    const auto check = [&](const _bstr_t& key) {
        // An empty key means that there is no text to look for, for example no unit, and is not
        // reported.
        if (!key.empty() && !texts.HasText(key))
            missing.insert(key.ToUtf8());
    };
    for (const SParameterDescription& description : GetParameterDescriptions()) {
        for (const _bstr_t& key : { description.texts->label, description.texts->help, description.texts->unit })
            check(key);
        for (const CPossibleEnumValue& value : *description.values) {
            check(value.label);
            check(value.help);
        }
        // The key of a default text is the parameter's name with _Default added, as in
        // phys_device_id_Default.
        if (description.details->hasDefaultText) {
            check(description.texts->name + u"_Default");
            // The translated default must fit into the parameter: its length may reach the
            // described length but not exceed it.
            EXPECT_LE(texts.GetText(description.texts->name + u"_Default").length(), description.details->length);
        }
    }
    EXPECT_THAT(missing, ElementsAre());
}

TEST_F(ParameterInitializer, KeepsWhatItCreatedBeforeAFailure)
{
    class CSmallStore final : public CVirtualMemory {
    public:
        using CVirtualMemory::CVirtualMemory;
        // Throws in the middle of the initialization. PhysTagDesc itself is never added, since the
        // exception comes before the call to the base class.
        void AddParameter(std::unique_ptr<CParameterBase> parameter, std::uint32_t id) override
        {
            if (id == PhysTagDesc)
                throw std::runtime_error("full");
            CVirtualMemory::AddParameter(std::move(parameter), id);
        }
    };
    const CapturedLog log;
    CSmallStore small(nullptr, services, u"WorkingVM", false);
    small.SetNotificationSink(&services);
    small.AddNotificationTarget(u"UI");
    // The exception must not leave Initialize; it ends up in the log with the name of the method
    // and its message.
    CParameterInitializer(small, nullptr, nullptr).Initialize();
    EXPECT_THAT(log.Text(),
        testing::AllOf(testing::HasSubstr("CParameterInitializer::Initialize"), testing::HasSubstr("full")));
    // Notifications have to work even after the failure, so a parameter created before it reports
    // its new label.
    small.GetParameter(PhysStRev)->SetLabel(u"other");
    EXPECT_THAT(services.TakeNotifications(), ElementsAre("UI 110 16"));
    EXPECT_FALSE(small.HasParameter(PhysStrategy));
}

}
