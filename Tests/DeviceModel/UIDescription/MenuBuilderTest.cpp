/*
 * Builds small menus by hand and compares the layout XML that comes out of them. A root item
 * belongs to one control name; items, sub menus and controls then go into whatever is open, and
 * EndSubMenu closes the innermost one, so the order of the calls is the shape of the menu. The
 * layout is asked for with a user, a control name and a data source, and optionally a view. The
 * user's level decides what appears. The tests read the answer through XPath queries.
 */
#include "DTM/Documents/BrandingManager.h"
#include "Tests/DeviceModel/UIDescription/UIFixture.h"

namespace {

constexpr const OLECHAR* Online = u"Online.Control";

class MenuBuilder : public CUITest {
protected:
    _bstr_t GetView(std::int32_t viewId) { return menus.GetLayoutDescription(observer, Online, OnlineStoreId, viewId); }
    // Yields the elements directly below the view asked for. An empty layout holds view "0"
    // instead, so that the list is then empty and not an error.
    std::vector<std::string> GetControls(std::int32_t viewId)
    {
        return Select(GetView(viewId), u"//GenericView[@viewId='" + CConversions::ToString(viewId) + u"']/*");
    }
    // Leaves the item open on purpose: the controls that a test adds next belong to it until the
    // test calls EndSubMenu.
    void BeginView(std::int32_t viewId) { menus.AddMenuItem(viewId, {}, u"view", true, -1); }
    // A help number of -1 stands for none; the control then has no helpContextID attribute.
    void AddParameter(std::uint32_t parameterId, bool isReadOnly = false, bool autoSize = false, int help = -1)
    {
        menus.AddParameterControl(parameterId, true, isReadOnly, autoSize, help);
    }
};

TEST_F(MenuBuilder, ShowsEachControlItsNavigation)
{
    GetLanguageSupport().AddText(u"VALVE", u"Valve");
    menus.CreateRootItem(Online, false);
    menus.AddMenuItem(10, u"valve menu", u"{VALVE}", true, -1);
    // A sub menu is opened without a view ID. The builder gives it one of its own, 1000001 in the
    // expected layout.
    menus.BeginSubMenu(u"inner", {}, true);
    menus.EndSubMenu();
    menus.AddMenuItem(11, u"service menu", u"service", true, -1);
    // Applies to item 11, which is open at this point. Item 12 lies inside it and disappears
    // together with it for an observer.
    menus.AddUserLevels(UserMaintenance);
    menus.AddMenuItem(12, u"below", u"below", true, -1);
    menus.EndSubMenu();
    menus.EndSubMenu();
    menus.AddMenuItem(13, u"hidden", u"hidden", false, -1);
    menus.AddMenuItem(14, u"in hidden", u"in hidden", true, -1);
    // Three calls close 14, 13 and 10 in this order. The root itself is not closed; the next
    // CreateRootItem simply starts another menu.
    menus.EndSubMenu();
    menus.EndSubMenu();
    menus.EndSubMenu();
    menus.CreateRootItem(u"Other.Control", true);
    menus.AddMenuItem(20, u"other", u"other", true, -1);
    menus.EndSubMenu();

    // "{VALVE}" is a language key and shows as "Valve", while a text without braces stays as it
    // is. No view was asked for, so the application area has just the empty view 0.
    EXPECT_THAT(Select(menus.GetLayoutDescription(observer, Online, OnlineStoreId), u"/UILayoutDescription"),
        ElementsAre(
            R"(<UILayoutDescription progId="Online.Control"><NavigationArea hide="0">)"
            R"(<Entry label="Valve" assignedApplicationViewId="10" tag="RootItem">)"
            R"(<Entry label="inner" assignedApplicationViewId="1000001"/></Entry></NavigationArea>)"
            R"(<ApplicationArea enableIconTooltip="1"><GenericView viewId="0" layoutManager="SingleColumnLayout"/>)"
            R"(</ApplicationArea></UILayoutDescription>)"));
    const _bstr_t other = menus.GetLayoutDescription(observer, u"Other.Control", OfflineStoreId);
    EXPECT_THAT(Select(other, u"//Entry/@label"), ElementsAre("other"));
    EXPECT_THAT(Select(other, u"//NavigationArea/@hide"), ElementsAre("1"));
    // A control name that nobody has registered gives a layout without entries, whereas the data
    // source 3 below throws.
    EXPECT_THAT(
        Select(menus.GetLayoutDescription(observer, u"No.Control", OnlineStoreId), u"//@progId | //Entry"), IsEmpty());
    EXPECT_THROW(menus.GetLayoutDescription(observer, Online, 3), std::exception);

    CUserInfo maintenance;
    maintenance.LoadFromXML(
        u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation userLevel='maintenance'/></FDT>");
    // The higher level brings back 11 and 12. Item 13 was added as invisible, so it and its child
    // 14 stay away for this user too.
    EXPECT_THAT(Select(menus.GetLayoutDescription(maintenance, Online, OnlineStoreId), u"//Entry/@label"),
        ElementsAre("Valve", "inner", "service", "below"));

    // The generated number has a name in the name service, but no menu item can be found by it.
    EXPECT_EQ(services.names.GetNameForID(1000001), u"MenuItem1000001");
    EXPECT_EQ(menus.FindMenuItem(1000001), nullptr);
    EXPECT_EQ(menus.FindMenuItem(12)->GetLabel(), u"below");
    // The search by name respects the user's level: an observer gets null for item 11, just as for
    // a name that does not exist.
    EXPECT_EQ(menus.FindMenuItemByName(UserMaintenance, Online, u"service menu"), menus.FindMenuItem(11));
    EXPECT_EQ(menus.FindMenuItemByName(UserObserver, Online, u"service menu"), nullptr);
    EXPECT_EQ(menus.FindMenuItemByName(UserObserver, Online, u"no name"), nullptr);
}

TEST_F(MenuBuilder, ChoosesTheControlOfEachParameter)
{
    GetNumber(Level).SetEditFormat(u"%5u");
    menus.CreateRootItem(Online, false);
    BeginView(1);
    AddParameter(Level, true, true, 3);
    AddParameter(Unit, true);
    AddParameter(Mode, true, false, 4);
    AddParameter(Flags, false, false, 5);
    AddParameter(Name, false, true, 6);
    AddParameter(Octets, true, false, 7);
    AddParameter(Since);
    AddParameter(Picture);
    // Neither a hidden parameter nor the unknown 4711 leaves a control behind, and neither stops
    // the ones that follow.
    AddParameter(Hidden);
    AddParameter(4711);
    // Member 1 of the group is Level, so this becomes a second numeric control with tag 1.
    menus.AddCollectionMemberControl(Group, { { .value = 1 } }, true, true);
    menus.AddCaptionControl(u"{VALVE}", true);
    menus.AddStaticTextControl(u"static", true);
    menus.AddStaticTextControl(u"hidden", false);
    menus.AddImage(u"a.png");
    menus.AddFloatBarControl(Value, false, true);
    // Name holds text and gets no bar; the expected list has the one for Value alone.
    menus.AddFloatBarControl(Name, false, true);
    menus.AddLabelButtonControl(u"calibrate", true);
    menus.AddCustomDialogControl(77);
    menus.EndSubMenu();
    // Display kind 2 makes Mode an option control where Unit gets a combo box. The bit 0x80 has
    // the status "ok" although the fixture sets it to a warning: the layout is fixed, and the
    // present state comes with the view data.
    EXPECT_THAT(GetControls(1),
        ElementsAre(R"(<FdtNumericControl tag="1" helpContextID="3" enabled="0" editFormat="%5u"/>)",
            R"(<FdtCustomComboBoxControl tag="2" enabled="0"/>)",
            R"(<FdtOptionControl tag="31" helpContextID="4" enabled="0"><ChoiceCollection>)"
            R"(<Choice caption="##auto" tag="4"/><Choice caption="##manual" tag="16"/></ChoiceCollection>)"
            R"(</FdtOptionControl>)",
            R"(<FdtBitEnumeratedControl tag="30"><BitEnumeratorList>)"
            R"(<BitEnumerator label="##warm" value="1" tooltip="" status="ok"/>)"
            R"(<BitEnumerator label="##hot" value="128" tooltip="##too hot" status="ok"/></BitEnumeratorList>)"
            R"(</FdtBitEnumeratedControl>)",
            R"(<FdtTextControl tag="6" helpContextID="6" autoSize="1" stringLength="3"/>)",
            R"(<FdtTextControl tag="32" enabled="0"/>)", R"(<FdtTextControl tag="33"/>)",
            R"(<FdtImageControl tag="34" imagePath="C:\valve.png"/>)",
            R"(<FdtNumericControl tag="1" enabled="0" editFormat="%5u"/>)", R"(<FdtCaptionControl label="##VALVE"/>)",
            R"(<FdtStaticTextControl label="static"/>)", R"(<FdtImageControl tag="" imagePath="a.png"/>)",
            R"(<FdtFloatBarControl tag="3" horizontalBar="0"/>)",
            R"(<FdtLabelButtonControl tag="calibrate" buttonText="##METHOD_START" actionId="500"/>)",
            R"(<FdtCustomDialogControl tag="77"/>)"));
}

TEST_F(MenuBuilder, PlacesControlsInTwoColumns)
{
    menus.CreateRootItem(Online, false);
    menus.AddMenuItem(1, {}, {}, true, 9);
    AddParameter(Level);
    menus.AddNewColumn();
    AddParameter(Hidden); // takes a place all the same
    AddParameter(Unit);
    menus.AddNewRow();
    AddParameter(Value);
    menus.SetVerticalDivider(false);
    menus.EndSubMenu();
    const _bstr_t layout = GetView(1);
    // The "0" comes from SetVerticalDivider(false), the "9" is the help number of the menu item.
    EXPECT_THAT(Select(layout, u"//GenericView[@viewId='1']/@*"), ElementsAre("1", "DoubleColumnLayout", "0", "9"));
    // Three locations for four parameters, as Hidden has no control: Level starts a row in column
    // 0, Unit stands in column 1 without a new row, Value starts the next row in column 0.
    EXPECT_THAT(Select(layout, u"//Location/@newRow"), ElementsAre("1", "0", "1"));
    EXPECT_THAT(Select(layout, u"//Location/@column"), ElementsAre("0", "1", "0"));
}

TEST_F(MenuBuilder, AnswersWhatItCannotShowWithAnEmptyLayout)
{
    menus.CreateRootItem(Online, false);
    BeginView(1);
    // One button whose method does not exist costs the whole view, not just the button.
    menus.AddLabelButtonControl(u"no such method", true);
    menus.EndSubMenu();
    BeginView(2);
    menus.AddUserLevels(UserMaintenance);
    menus.EndSubMenu();
    const _bstr_t empty = GetView(4711);
    EXPECT_THAT(Select(empty, u"//GenericView/@viewId"), ElementsAre("0"));
    // An unknown view, one that fails and one above the user's level give the same text, so the
    // caller cannot tell them apart.
    EXPECT_EQ(GetView(1), empty);
    EXPECT_EQ(GetView(2), empty);
}

TEST_F(MenuBuilder, ShowsTheDeviceWhereAMenuItemHasNothingElse)
{
    CBrandingManager branding;
    menus.SetBrandingManager(&branding);
    menus.CreateRootItem(Online, false);
    BeginView(1);
    menus.EndSubMenu();
    // With a branding manager set, a view without controls gets an image. Its tag is empty, which
    // is why the view data below has nothing to describe.
    EXPECT_THAT(GetControls(1), ElementsAre(R"(<FdtImageControl tag="" imagePath=""/>)"));
    // The picture is bound to no data.
    EXPECT_EQ(menus.GetViewData(observer, Online, OnlineStoreId, 1), u"<ViewData/>");
}

}
