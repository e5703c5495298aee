/*
 * Fills menu builders with CMenuInitializer and compares the resulting trees with fixed numbers.
 * The recursive Count adds up what an item and its descendants hold, so a row lost from or added
 * to a tree changes a total. Another test pins the order of elements on chosen pages, and the last
 * one reads the menu tables directly, without a builder. FindMenuItem is used on a builder only
 * after Initialize has filled it.
 */
#include "DTMSpecific/Menus/MenuTables.h"
#include "DTMSpecific/Menus/MenuInitializer.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "Tests/DeviceModel/UIDescription/UIFixture.h"

using namespace ParameterId;

namespace {

using CMenuTablesTest = CUITest;

struct SCounts {
    int items = 0;
    int parameters = 0;
    int readOnly = 0;
    int methods = 0;
    int captions = 0;

    bool operator==(const SCounts&) const = default;
};

// Counts the item itself and then everything below it. The access check covers the children at
// every depth, but not the item the walk starts from.
void Count(const CMenuItemBase& item, SCounts& counts)
{
    ++counts.items;
    for (const CViewElement& element : item.GetElements()) {
        // A comparison adds 0 or 1. The read-only total is independent of the kind, so it may
        // overlap with the other totals.
        counts.parameters += element.kind == EViewElement::Parameter;
        counts.readOnly += element.isReadOnly;
        counts.methods += element.kind == EViewElement::MethodButton;
        counts.captions += element.kind == EViewElement::Caption;
    }
    for (const auto& child : item.GetChildren()) {
        EXPECT_TRUE(child->IsOpenTo(UserObserver)) << child->GetId();
        Count(*child, counts);
    }
}

SCounts Count(const IMenuBuilder& menus, std::int32_t topItem)
{
    SCounts counts;
    Count(*menus.FindMenuItem(topItem), counts);
    return counts;
}

TEST_F(CMenuTablesTest, FillBothControls)
{
    CMenuInitializer(menus).Initialize();
    EXPECT_EQ(Count(menus, 1005168), (SCounts { 97, 470, 44, 4, 21 }));
    EXPECT_EQ(Count(menus, 1010167), (SCounts { 36, 180, 2, 0, 0 }));
    EXPECT_THAT(services.log, IsEmpty());

    // Of later device models too.
    CMenuBuilder other(GetEnvironment());
    CMenuInitializer(other).Initialize();
    // This compares addresses: both builders must hand out the same item object, not two equal
    // ones.
    EXPECT_EQ(other.FindMenuItem(1005168), menus.FindMenuItem(1005168));
    EXPECT_EQ(Select(other.GetLayoutDescription(observer, u"Y6OfflineParameterization.UICtrl", OfflineStoreId),
                  u"//NavigationArea/Entry/Entry/@label")
                  .size(),
        8u);
}

TEST_F(CMenuTablesTest, KeepTheOrderOfThePages)
{
    CMenuInitializer(menus).Initialize();
    const auto list = [&](std::int32_t item) {
        std::vector<std::uint32_t> parameterIds;
        for (const CViewElement& element : menus.FindMenuItem(item)->GetElements())
            parameterIds.push_back(element.identifier);
        return parameterIds;
    };
    EXPECT_THAT(list(1005079),
        ElementsAre(
            Trans1ValveType, ActuatorFunction, Func1CheckBack, PhysDiagnosis, 0, 0, Trans1SelfCalibrationStatus));
    const std::vector<std::uint32_t> table = list(1010093);
    // Stops the test on a wrong size, because the lines below read six elements and the last one
    // without a check.
    ASSERT_EQ(table.size(), 68u);
    EXPECT_THAT(std::vector(table.begin(), table.begin() + 6), ElementsAre(59, 49, 621, 54, 623, 622));
    EXPECT_EQ(table.back(), 684u);
    EXPECT_EQ(services.names.GetNameForID(1010093), u"Offline menu: Tab_s_input_table");
}

// Groups that several pages show have one number; anything else with the same number would hide one of them.
TEST_F(CMenuTablesTest, NumberDifferentPagesDifferently)
{
    std::map<std::int32_t, std::u16string> names;
    for (const SMenuTree& tree : GetMenuTables())
        for (const SMenuRow& row : tree.rows)
            EXPECT_EQ(names.emplace(row.id, row.name).first->second, row.name) << row.id;
}

}
