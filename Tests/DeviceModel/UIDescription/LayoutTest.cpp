#include "DeviceModel/UIDescription/LayoutBuilder.h"
#include "DeviceModel/UIDescription/LayoutDescriptionWriter.h"
#include "DeviceModel/UIDescription/UIService.h"
#include "Tests/DeviceModel/UIDescription/UIFixture.h"
#include "Tests/TemporaryFolder.h"

#include <fstream>

namespace {

class Layout : public CUITest {
protected:
    _bstr_t WriteFile(const std::string& text)
    {
        std::ofstream(m_folder.Path() / "layout.xml") << text;
        return m_folder / u"layout.xml";
    }

    IXMLDOMDocument2Ptr document = CreateDomDocument();
    CLayoutDescriptionWriter writer { document };

private:
    TemporaryFolder m_folder;
};

TEST_F(Layout, WritesPages)
{
    EXPECT_FALSE(writer.SetGroupType(1));
    writer.AddGenericView(7, EViewLayout::SingleColumn, false, 0);
    writer.AddStaticTextControl(1, {}, u"<Valve>");
    writer.SetOverwriteSize(0, 120);
    writer.AddComboBoxControl(2, u"choice", u"Pick");
    EXPECT_TRUE(writer.AddChoiceToComboBox(u"one", u"0"));
    EXPECT_TRUE(writer.AddChoiceToComboBox(u"two", u"1"));
    writer.SetOverwriteLabelLines(2);
    writer.AddTextControl(3, {}, u"Text", -1);
    writer.AddPackedAsciiControl(4, u"8", {}, 12);
    writer.AddGenericView(8, EViewLayout::AsPlaced, true, 5);
    writer.AddButtonControl(5, u"ok", u"OK", 9);
    EXPECT_TRUE(writer.SetGroupType(1));
    EXPECT_FALSE(writer.AddChoiceToComboBox(u"no", u"2"));
    EXPECT_FALSE(writer.AddBitEnumeratorToBitEnumerated(u"no", 1, {}));
    EXPECT_EQ(document->xml(),
        uR"(<UILayoutDescription><ApplicationArea>)"
        uR"(<GenericView layoutManager="SingleColumnLayout" viewId="7">)"
        uR"(<FdtStaticTextControl controlId="1" label="&lt;Valve&gt;"><OverwriteSize controlHeight="120"/>)"
        uR"(</FdtStaticTextControl>)"
        uR"(<FdtComboBoxControl controlId="2" label="Pick" tag="choice"><ChoiceCollection>)"
        uR"(<Choice caption="one" tag="0"/><Choice caption="two" tag="1"/></ChoiceCollection>)"
        uR"(<OverwriteLabelLines labelLines="2"/></FdtComboBoxControl>)"
        uR"(<FdtTextControl controlId="3" label="Text" tag=""/>)"
        uR"(<FdtPackedAsciiControl controlId="4" label="" tag="8" stringLength="12"/></GenericView>)"
        uR"(<GenericView layoutManager="DummyLayout" autoSizeLables="1" helpContextId="5" viewId="8">)"
        uR"(<FdtButtonControl controlId="5" label="OK" tag="ok" actionId="9" groupType="1"/></GenericView>)"
        uR"(</ApplicationArea></UILayoutDescription>)");
}

TEST_F(Layout, OffersAnInputForWhatCanBeEntered)
{
    writer.AddGenericView(1, EViewLayout::SingleColumn, false, 0);
    for (const std::uint32_t parameterId : { Level, Unit, Name, Flags, Octets, Since, Picture, Group })
        CLayoutBuilder::BuildInputControlXml({}, *online.GetParameter(parameterId), writer, parameterId);
    CLayoutBuilder::BuildInputControlXml(u"mine", *online.GetParameter(Value), writer, 9);
    EXPECT_THAT(Select(document->xml(), u"//GenericView/*"),
        ElementsAre(R"(<FdtNumericControl controlId="1" label="##LEVEL" tag="1"/>)",
            R"(<FdtComboBoxControl controlId="2" label="##" tag="2"><ChoiceCollection/></FdtComboBoxControl>)",
            R"(<FdtTextControl controlId="6" label="##" tag="6"/>)",
            R"(<FdtBitEnumeratedControl controlId="30" label="##" tag="30"><BitEnumeratorList>)"
            R"(<BitEnumerator label="##warm" value="1" tooltip="##" status="ok"/>)"
            R"(<BitEnumerator label="##hot" value="128" tooltip="##too hot" status="ok"/>)"
            R"(</BitEnumeratorList></FdtBitEnumeratedControl>)",
            R"(<FdtNumericControl controlId="9" label="mine" tag="3"/>)"));
}

TEST_F(Layout, ComesFromAFile)
{
    CUIService service(GetEnvironment(),
        WriteFile("<Layouts><UILayoutDescription progId='A' title='{TITLE}' mark='{' more='a{TITLE}'/>"
                  "<UILayoutDescription progId='A' title='second'/><UILayoutDescription title='for others'/>"
                  "</Layouts>"));
    GetLanguageSupport().AddText(u"TITLE", u"Valve");
    EXPECT_EQ(service.GetLayoutDescription(observer, u"A", OnlineStoreId),
        uR"(<UILayoutDescription progId="A" title="Valve" mark="{" more="a{TITLE}"/>)");
    for (const OLECHAR* progId : { u"B", u"' or @progId='A" })
        EXPECT_EQ(service.GetLayoutDescription(observer, progId, OnlineStoreId),
            uR"(<UILayoutDescription title="for others"/>)");
    EXPECT_EQ(service.GetLayoutDescription(observer, u"A", OnlineStoreId, 1), u"<UILayoutDescription />");

    CUIService strict(GetEnvironment(), WriteFile("<UILayoutDescription progId='A'/>"));
    EXPECT_EQ(strict.GetLayoutDescription(observer, u"B", OnlineStoreId), u"<UILayoutDescription />");
}

TEST_F(Layout, StaysEmptyWithoutItsFile)
{
    CUIService service(GetEnvironment(), WriteFile("<UILayoutDescription>"));
    EXPECT_THAT(frame->TakeCalls(),
        ElementsAre("OnErrorMessage SYS|Error Loading UI Description! DTM's User Interfaces won't work!"));
    services.log.clear();
    std::int32_t parameterClass = 0;
    EXPECT_EQ(service.GetLayoutDescription(observer, u"A", OnlineStoreId), u"<UILayoutDescription />");
    EXPECT_EQ(service.GetViewData(OnlineStoreId, u"<ListOfControls/>"), u"<ViewData />");
    EXPECT_EQ(service.GetViewData(observer, u"A", OnlineStoreId, 1), u"<ViewData />");
    EXPECT_EQ(service.GetParameterDescription(OnlineStoreId, Level), u"<ControlData />");
    EXPECT_EQ(service.GetParameterDescription(OnlineStoreId, Level, parameterClass), u"<ControlData />");
    EXPECT_EQ(parameterClass, 5);
    EXPECT_EQ(services.log.size(), 5U);
}

}
