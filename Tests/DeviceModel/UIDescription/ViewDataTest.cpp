/*
 * Checks the XML that tells controls what to show: the description builder makes one ControlData
 * element for a parameter, and the view builder collects these for the controls of a view or of a
 * list. A description combines the fixed properties of a parameter with its present value, state
 * and age. The tests go from single parameters to whole views and end with what a caller gets when
 * the request fails.
 */
#include "DeviceModel/UIDescription/ParameterDescriptionBuilder.h"
#include "DeviceModel/UIDescription/ViewBuilder.h"
#include "Tests/CapturedLog.h"
#include "Tests/DeviceModel/UIDescription/UIFixture.h"

#include <chrono>
#include <thread>

namespace {

class ViewData : public CUITest {
protected:
    std::string Describe(const IVirtualMemory& store, std::uint32_t parameterId)
    {
        return descriptions.GetParameterDescription(store, parameterId, true).ToUtf8();
    }
    // One attribute, from a description of its own.
    std::vector<std::string> Get(const IVirtualMemory& store, std::uint32_t parameterId, const _bstr_t& attribute)
    {
        return Select(descriptions.GetParameterDescription(store, parameterId, true), u"/ControlData/@" + attribute);
    }

    CParameterDescriptionBuilder descriptions;
    // The operations let a tag name a method. A view builder made without them, as in a later
    // test, leaves such a control out.
    CViewBuilder views { &operations };
};

TEST_F(ViewData, DescribesEveryKindOfParameter)
{
    SetValue(online, Mode, u"16");
    SetValue(online, Name, u"A");
    online.GetPrimitiveParameter(Level).SetHelp(u"HELP");
    online.GetPrimitiveParameter(Level).SetRefreshing(true);
    GetNumber(Level).AddRange(5, 500);
    // The range appears twice, as attributes and as a validator. Attributes such as the tooltip
    // and refreshing are there because this test sets them; Mode below has neither.
    EXPECT_EQ(Describe(online, Level),
        R"(<ControlData tag="1" name="level" label="##LEVEL" value="0" unit="##mm" dynamic="0" available="1" )"
        R"(enabled="1" modified="0" parameterID="1" tooltip="##HELP" refreshing="1" )"
        R"(handling="ParameterHandlingBoth" visible="1" valueType="EUInt16" min="5" max="500" )"
        R"(editFormat="%u">)"
        R"(<Validator type="numericRange" min="5" max="500"/></ControlData>)");
    // The value 16 belongs to the second choice, hence selectedIndex 1, counted from 0. The label
    // is just "##" because the parameter has no language key.
    EXPECT_EQ(Describe(online, Mode),
        R"(<ControlData tag="31" name="mode" label="##" value="16" unit="" dynamic="0" available="1" enabled="1" )"
        R"(modified="0" parameterID="31" handling="ParameterHandlingBoth" visible="1" valueType="EEnum8" )"
        R"(selectedIndex="1"><ChoiceCollection><Choice caption="##auto" tag="4"/>)"
        R"(<Choice caption="##manual" tag="16"/></ChoiceCollection></ControlData>)");
    // Here the bit has the state that SetValueState gave it, unlike in a layout.
    EXPECT_THAT(Select(Describe(online, Flags).c_str(), u"//BitEnumerator"),
        ElementsAre(R"(<BitEnumerator label="##warm" value="1" tooltip="" status="ok"/>)",
            R"(<BitEnumerator label="##hot" value="128" tooltip="##too hot" status="warning"/>)"));
    EXPECT_THAT(Get(online, Name, u"stringLength"), ElementsAre("3"));
    EXPECT_THAT(Get(online, Name, u"value"), ElementsAre("A"));
    // Four octets are entered as eight characters, two for each.
    EXPECT_THAT(Get(online, Octets, u"stringLength"), ElementsAre("8"));
    EXPECT_THAT(Get(online, Fixed, u"enabled"), ElementsAre("0"));
    EXPECT_THAT(Get(online, Hidden, u"visible"), ElementsAre("0"));
    EXPECT_EQ(Describe(online, Picture),
        R"(<ControlData tag="34" name="" label="" value="" unit="" dynamic="0" available="1" enabled="1" )"
        R"(modified="0" imagePath="C:\valve.png"/>)");
    // A collection has no value of its own; the element has an empty tag and defaults.
    EXPECT_EQ(Describe(online, Group),
        R"(<ControlData tag="" name="" label="" value="" unit="" dynamic="0" available="1" enabled="1" modified="0"/>)");
    // An unknown parameter gives an empty element instead of an exception, and the log gets a
    // single entry.
    EXPECT_EQ(Describe(online, 4711), "<ControlData/>");
    EXPECT_THAT(services.log, ElementsAre(testing::StartsWith("0: Access violation!")));
}

TEST_F(ViewData, ValidatesScaledNumbersAsFloating)
{
    // One row for each combination of a parameter and its display format.
    struct SCase {
        std::uint32_t parameterId;
        const OLECHAR* displayFormat;
        const char* type;
    };
    // Level is an unsigned integer, yet "%.1f" shows it with a decimal, so its limits have to be
    // compared as floating numbers. With "%u" the same parameter is validated as a whole number.
    for (const SCase& row : std::vector<SCase> { { Level, u"%.1f", "numericRange_double" },
             { Level, u"%u", "numericRange" }, { Value, u"%g", "numericRange_double" } }) {
        GetNumber(row.parameterId).SetDisplayFormat(row.displayFormat);
        EXPECT_THAT(Select(Describe(online, row.parameterId).c_str(), u"//Validator/@type"), ElementsAre(row.type));
    }
    // Without an edit format of its own the parameter uses "%u"; an explicit one takes its place.
    EXPECT_THAT(Get(online, Level, u"editFormat"), ElementsAre("%u"));
    GetNumber(Level).SetEditFormat(u"%5u");
    EXPECT_THAT(Get(online, Level, u"editFormat"), ElementsAre("%5u"));
}

TEST_F(ViewData, TellsWhatIsEditedAndWhatIsOutdated)
{
    SetValue(offline, Level, u"7");
    EXPECT_THAT(Get(offline, Level, u"modified"), ElementsAre("1"));
    // A parameter that is not being refreshed has no such attribute at all, rather than one with
    // "0".
    EXPECT_THAT(Get(offline, Level, u"refreshing"), IsEmpty());

    // The clock counts seconds.
    descriptions.SetValidityPeriod(0);
    // With a period of 0 a value is outdated as soon as its time stamp lies in an earlier second.
    // The loop waits for the next second, because within the same one the value would still count
    // as fresh.
    while (CParameterBase::GetCurrentTimeStamp() == online.GetParameter(Level)->GetTimeStamp())
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_THAT(Get(online, Level, u"available"), ElementsAre("0"));
    // Age matters for online values alone; what is stored offline does not expire.
    EXPECT_THAT(Get(offline, Level, u"available"), ElementsAre("1"));
    descriptions.SetValidityPeriod(1000);
    EXPECT_THAT(Get(online, Level, u"available"), ElementsAre("1"));
}

TEST_F(ViewData, ClassifiesParameters)
{
    const std::vector<std::pair<std::uint32_t, EParameterClass>> classes = { { Level, EParameterClass::Number },
        { Value, EParameterClass::Number }, { Octets, EParameterClass::Text }, { Mode, EParameterClass::Selection },
        { Flags, EParameterClass::BitSelection }, { Since, EParameterClass::Time }, { Picture, EParameterClass::Other },
        { Group, EParameterClass::Collection } };
    for (const auto& [parameterId, parameterClass] : classes)
        EXPECT_EQ(descriptions.ClassifyParameter(online, parameterId), parameterClass) << parameterId;
    // Asking for the class of an unknown parameter throws, whereas its description is merely
    // empty.
    EXPECT_THROW(descriptions.ClassifyParameter(online, 4711), CBaseException);
}

TEST_F(ViewData, HoldsWhatTheControlsOfAViewAreBoundTo)
{
    // Looks like a language key on purpose: a value has to reach the control unchanged, braces
    // included.
    SetValue(online, Name, u"{X}");
    // View 1 is there to be ignored. In view 2 the controls without a tag or with an empty one are
    // bound to nothing, 4711 is unknown, and "calibrate" is the name of a method and not a number.
    const _bstr_t layout = u"<UILayoutDescription><ApplicationArea><GenericView viewId='1'><C tag='2'/></GenericView>"
                           u"<GenericView viewId='2'><C label='caption'/><C tag=''/><C tag='6' enabled='0'/>"
                           u"<C tag='4711'/><C tag='calibrate'/><C tag='1'/></GenericView></ApplicationArea>"
                           u"</UILayoutDescription>";
    const _bstr_t data = views.GetViewData(descriptions, online, layout, 2);
    EXPECT_THAT(Select(data, u"/ViewData/ControlData/@tag"), ElementsAre("6", "calibrate", "1"));
    // The "0" comes from the layout, which disables the control although the parameter itself can
    // be edited. The second one is Level's; the method's element has no such attribute.
    EXPECT_THAT(Select(data, u"/ViewData/ControlData/@enabled"), ElementsAre("0", "1"));
    EXPECT_THAT(Select(data, u"//ControlData[@tag='6']/@value"), ElementsAre("{X}")) << "no language key";
    EXPECT_THAT(Select(data, u"//ControlData[@onlineMethod='1']"),
        ElementsAre(R"(<ControlData tag="calibrate" label="##Title" name="" tooltip="##how to calibrate" )"
                    R"(onlineMethod="1"/>)"));
    // The four are 6, 4711, calibrate and 1. The unknown parameter keeps its place as an empty
    // element, which has no tag and is thus missing from the tags above.
    EXPECT_THAT(Select(data, u"/ViewData/ControlData"), testing::SizeIs(4)) << "the unknown parameter's is empty";
    EXPECT_EQ(views.GetViewData(descriptions, online, layout, 3), u"<ViewData/>");
    EXPECT_THAT(
        Select(CViewBuilder(nullptr).GetViewData(descriptions, online, layout, 2), u"/ViewData/ControlData/@tag"),
        ElementsAre("6", "1"));
}

TEST_F(ViewData, TellsOfActionsBeforeAnEdit)
{
    const auto getFlag = [&](const _bstr_t& controls) {
        return Select(
            views.GetViewDataForControls(descriptions, online, u"<ListOfControls>" + controls + u"</ListOfControls>"),
            u"/ViewData/@preEditActionFlag");
    };
    // Level has no action before an edit here, and an unknown parameter cannot have one.
    EXPECT_THAT(getFlag(u"<Control tag='1'/><Control tag='4711'/>"), ElementsAre("0"));
    // One control with an action is enough for the flag; Mode has it from the fixture.
    EXPECT_THAT(getFlag(u"<Control tag='1'/><Control tag='31'/><Control tag=''/>"), ElementsAre("1"));
}

TEST_F(ViewData, AnswersAFailureWithTheLatestData)
{
    const CapturedLog log(u"LOG_LEVEL_ERROR");
    const auto ask = [&](const _bstr_t& list) { return views.GetViewDataForControls(descriptions, online, list); };
    // Nothing has been answered yet, so the broken list gets the bare "<ViewData />". The blank
    // tells it from the regular empty answer "<ViewData/>".
    EXPECT_EQ(ask(u"<ListOfControls>"), u"<ViewData />");
    const _bstr_t answer = ask(u"<ListOfControls><Control tag='1'/></ListOfControls>");
    // After a success the view builder repeats its latest answer, so the controls keep their data
    // when a request fails.
    EXPECT_EQ(ask(u"<ListOfControls><Control tag='no such method'/></ListOfControls>"), answer);
    EXPECT_THAT(log.Text(), testing::HasSubstr("Error in GetViewData()"));
}

}
