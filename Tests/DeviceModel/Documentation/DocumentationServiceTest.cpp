/*
 * Builds menus and parameter lists, lets the documentation service turn them into XML and compares
 * the result in a compact text form. The fixture ties function identifiers to controls and
 * registers one documentation for the offline store and one for the online store. Print then
 * fetches a document, loads it and describes its nested variable lists. Further tests cover
 * reading old values from the device before printing, ready-made documents, and what the frame is
 * told when something cannot be written.
 */
#include "DeviceModel/Documentation/DocumentationService.h"

#include "DTM/Documents/DeviceType.h"
#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Functions/FunctionManagerImpl.h"
#include "Tests/DeviceModel/UIDescription/UIFixture.h"

namespace {

using Ids = std::initializer_list<std::uint32_t>;

constexpr std::int32_t OfflineFunction = 2;
constexpr std::int32_t OnlineFunction = 3;
constexpr std::int32_t OtherFunction = 4;

// "list( variable=value unit lower..upper; )", in document order.
std::string Describe(const IXMLDOMNodePtr& list)
{
    const auto get = [](const IXMLDOMNodePtr& node, const OLECHAR* query) {
        return CXMLUtilities::GetNodeValue(node, query).ToUtf8();
    };
    std::string text = get(list, u"./@fdt:name") + "( ";
    // A nested DocumentVariables element is described by recursion, so the brackets in the text
    // mirror the nesting of views in the document. Any other element is taken as a variable.
    for (const IXMLDOMNodePtr& child : SelectNodes(list, u"./*")) {
        if (child->nodeName() == u"DocumentVariables") {
            text += Describe(child);
            continue;
        }
        text += get(child, u"./@fdt:name") + "=" + get(child, u"./@fdt:display");
        // Unit and ranges are added only where the document has them, so "##LEVEL=50 ##inch
        // 0..100; " carries both and "##unit=##inch; " carries neither.
        if (const std::string unit = get(child, u".//fdt:EnumeratorEntry/@name"); !unit.empty())
            text += " " + unit;
        for (const IXMLDOMNodePtr& range : SelectNodes(child, u".//fdt:Range"))
            text += " " + get(range, u"./fdt:LowerRange/fdt:NumberData/@number") + ".."
                + get(range, u"./fdt:UpperRange/fdt:NumberData/@number");
        text += "; ";
    }
    return text + ") ";
}

class Documentation : public CUITest {
protected:
    void SetUp() override
    {
        CUITest::SetUp();
        dtm->GetDeviceType().ReadFromXML(
            u"<Root xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:DtmDeviceType><fdt:VersionInformation "
            u"name='Valve' vendor='Maker' version='1.2' date='2026-01-02'/></fdt:DtmDeviceType></Root>");
        CFunctionManagerImpl& functions = dtm->GetFunctionManager();
        // The control names given here are the ones under which the tests create their menus. The
        // third function gets no control, which a later test needs.
        functions.AddStandardFunction(OfflineFunction, 10, u"Offline.Control", AvailableAlways, true);
        functions.AddStandardFunction(OnlineFunction, 12, u"Online.Control", AvailableAlways, true);
        functions.AddFunction(OtherFunction, u"other", AvailableAlways, false);
        // Labels are set to the parameter names so that the printed texts can be told apart. Level
        // and Fixed are not in the list: Level prints as ##LEVEL, and Fixed prints with a bare ##.
        for (CVirtualMemory* store : { &online, &offline }) {
            for (std::uint32_t parameterId : Ids { Unit, Value, Quality, Name, Hidden, Local, AccessCode, Flags, Mode })
                store->GetParameter(parameterId)->SetLabel(store->GetParameter(parameterId)->GetName());
        }
        service.SetUIService(&menus);
        // This one has a title of its own. The online one has none, and its document is titled
        // after the device type, "Valve 1.2".
        service.AddLayoutDocumentation(OfflineFunction, OfflineStoreId, u"Offline", u"unused");
        service.AddLayoutDocumentation(OnlineFunction, OnlineStoreId, {}, {});
    }
    // One view that shows these.
    void AddMenu(const OLECHAR* progId, Ids parameterIds)
    {
        // The root carries the name of the control, which connects the menu with the function to
        // be printed. Ending the view afterwards makes whatever a test adds next a neighbour of
        // it, not a child.
        menus.CreateRootItem(progId, false);
        menus.AddMenuItem(7, {}, u"view", true, -1);
        for (const std::uint32_t parameterId : parameterIds)
            menus.AddParameterControl(parameterId, true, false, false, -1);
        menus.EndSubMenu();
    }
    std::string Print(std::int32_t functionId, bool isOnline = false)
    {
        const _bstr_t xml = service.GetDocumentation(functionId, isOnline);
        // No document gives an empty text, whereas a document without variables gives "( ) ". The
        // tests tell the two apart this way.
        if (xml.empty())
            return {};
        const IXMLDOMDocument2Ptr document = CreateDomDocument();
        EXPECT_TRUE(document->loadXML(xml));
        return Describe(document->selectSingleNode(u"/FDT/DocumentVariables"));
    }

    // Built together with the fixture, before SetUp runs, so the objects it refers to must already
    // exist by then.
    CDocumentationService service { *dtm, services, parameters, communication };
};

TEST_F(Documentation, FollowsTheViewsOfAControl)
{
    // Three kinds of range: 0 to 100 is printed with Level, while the open range of Value and the
    // 0 to 255 of Quality leave no trace in the expected text.
    GetNumber(Level, OfflineStoreId).SetRange({ { 0, 100 } });
    GetNumber(Value, OfflineStoreId).SetRange({ {} });
    GetNumber(Quality, OfflineStoreId).SetRange({ { 0, 255 } });
    SetValue(offline, Level, u"50");
    SetValue(offline, Unit, u"1");
    SetValue(offline, Value, u"2.5");
    SetValue(offline, Mode, u"16");
    SetValue(offline, Flags, u"10");
    SetValue(offline, AccessCode, u"1234");

    AddMenu(u"Offline.Control", { Level, Unit, Value });
    menus.BeginSubMenu(u"inner", u"inner", true);
    menus.EndSubMenu();
    menus.AddMenuItem(8, {}, u"special", true, -1);
    // One choice of Mode is the value 4, which is also the identifier of Quality.
    for (const std::uint32_t parameterId : Ids { Mode, Flags, Hidden, Picture, AccessCode, Quality, Quality })
        menus.AddParameterControl(parameterId, true, false, false, -1);
    menus.AddLabelButtonControl(u"calibrate", true);
    menus.EndSubMenu();

    // Hidden and Picture are on the view but not in the text. The access code appears as
    // asterisks, the flags 10 as 0x0A, and Quality, placed twice, is printed twice. The empty view
    // "inner" still gets its brackets.
    EXPECT_EQ(Print(OfflineFunction),
        "( view( ##LEVEL=50 ##inch 0..100; ##unit=##inch; ##value=2.50; ) inner( ) "
        "special( ##mode=##manual; ##flags=0x0A; ##code=****; ##quality=0; ##quality=0; ) ) ");
    EXPECT_THAT(Select(service.GetDocumentation(OfflineFunction, false), u"/FDT/@title"), ElementsAre("Offline"));
    EXPECT_THAT(Select(service.GetDocumentation(OnlineFunction, false), u"/FDT/@title | //fdt:VersionInformation/@*"),
        ElementsAre("Valve 1.2", "Valve", "Maker", "1.2", "2026-01-02"));
}

TEST_F(Documentation, BringsOldOnlineValuesFromTheDeviceFirst)
{
    for (const OLECHAR* progId : { u"Offline.Control", u"Online.Control" })
        AddMenu(progId, { Level, Name, Fixed, Local, Picture });
    menus.AddMenuItem(8, {}, u"later", true, -1);
    menus.AddParameterControl(Value, true, false, false, -1);
    menus.EndSubMenu();
    // Makes Level, Value, Local and Picture 11 units old and Name 5, and puts Fixed in the future.
    // Later, with everything read once, Level and Value are fetched again but Name and Fixed are
    // not, so the age limit lies between 5 and 11.
    const auto age = [&] {
        const std::int64_t now = CParameterBase::GetCurrentTimeStamp();
        for (const std::uint32_t parameterId : Ids { Level, Value, Local, Picture })
            online.GetParameter(parameterId)->RenewTimeStamp(now - 11);
        online.GetParameter(Name)->RenewTimeStamp(now - 5);
        online.GetParameter(Fixed)->RenewTimeStamp(now + 1000);
    };
    age();

    // None of these three prints may cause a transfer: the first has no communication, the second
    // does not ask for online values, and the third documents the offline store.
    Print(OnlineFunction, true); // without communication
    Enter(EDtmState::Online);
    frame->calls.clear();
    Print(OnlineFunction, false);
    Print(OfflineFunction, true);
    EXPECT_THAT(communication.TakeTransfers(), IsEmpty());

    const std::string values = "( view( ##LEVEL=258 ##inch; ##name=AB; ##=7; ##local=0; ) later( ##value=1.00; ) ) ";
    // This first print reads Name and Fixed as well, although their time stamps are recent,
    // because nothing has come from the device yet. Local and Picture are not read in spite of
    // their age.
    EXPECT_EQ(values, Print(OnlineFunction, true));
    // The unit of Level comes before it.
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("read 12", "read 10", "read 16", "read 20", "read 14"));
    age();
    EXPECT_EQ(values, Print(OnlineFunction, true));
    // Now age alone decides: the unit, Level and Value are read again.
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("read 12", "read 10", "read 14"));

    age();
    // The second of them fails.
    communication.hasAccess = false;
    const std::string old = " (##DOCUMENTATION_OLD)";
    // After the failure no further read is tried, so 14 is missing from the transfers. The
    // document is still written, with the old values marked: Level and Value carry the note, Name
    // and Fixed do not.
    EXPECT_EQ(
        "( view( ##LEVEL=258" + old + " ##inch; ##name=AB; ##=7; ##local=0; ) later( ##value=1.00" + old + "; ) ) ",
        Print(OnlineFunction, true));
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("read 12", "read 10"));
    EXPECT_THAT(frame->TakeCalls(),
        ElementsAre("OnErrorMessage SYS|COMMUNICATION_SERVICE_ERROR_READING_PARAM ##LEVEL",
            "OnErrorMessage SYS|##ERROR_UPLOAD_PRINT"));

    // Nobody may take the values of an earlier device for those of this one.
    communication.ForgetReadValues();
    const std::string mark = " (##DOCUMENTATION_NOT_READ)";
    // The values are still printed, but those that belong to the device are marked as not read.
    // Local has no mark.
    EXPECT_EQ(Print(OnlineFunction, false),
        "( view( ##LEVEL=258" + mark + " ##inch; ##name=AB" + mark + "; ##=7" + mark
            + "; ##local=0; ) later( ##value=1.00" + mark + "; ) ) ");
}

TEST_F(Documentation, ListsParametersInSections)
{
    // The identifier 9 was not registered as a function and is accepted all the same. It can be
    // used once, and parameter lists and layouts share the identifiers.
    ASSERT_TRUE(service.AddDocumentation(9, u"Sections", {}));
    EXPECT_FALSE(service.AddDocumentation(9, u"again", {}));
    EXPECT_FALSE(service.AddLayoutDocumentation(9, OnlineStoreId, u"again", {}));
    EXPECT_TRUE(service.AddParameter(Local, 9, 0));
    EXPECT_TRUE(service.AddParameter(Name, 9, 0));
    // Section 0 exists without being added. As long as it is the only one, its parameters stand
    // directly in the root, without a section name.
    EXPECT_EQ(Print(9), "( ##local=0; ##name=; ) ");
    service.SetRootSectionName(u"root", 9);
    EXPECT_EQ(Print(9), "root( ##local=0; ##name=; ) ");
    service.SetRootSectionName({}, 9);

    EXPECT_TRUE(service.AddSection(5, u"five", 9));
    EXPECT_FALSE(service.AddSection(5, u"again", 9));
    EXPECT_TRUE(service.AddSection(3, u"three", 9));
    EXPECT_TRUE(service.AddParameter(Local, 9, 5));
    EXPECT_TRUE(service.AddParameter(Quality, 9, 5));
    EXPECT_TRUE(service.AddParameter(Local, 9, 5));
    // With further sections present, section 0 appears as General. The sections follow the order
    // in which they were added, 5 before 3, not their numbers, and one without parameters is still
    // printed.
    EXPECT_EQ(Print(9), "( General( ##local=0; ##name=; ) five( ##local=0; ##quality=0; ##local=0; ) three( ) ) ");

    // Removes both entries of Local in section 5, which leaves Quality alone.
    EXPECT_TRUE(service.RemoveParameter(Local, 9, 5));
    EXPECT_TRUE(service.RemoveSection(0, 9));
    EXPECT_FALSE(service.RemoveSection(0, 9));
    service.SetRootSectionName(u"gone", 9);
    EXPECT_TRUE(service.RemoveSection(3, 9));
    // A single remaining section becomes the root itself and prints under its own name, so the
    // root name "gone" does not appear.
    EXPECT_EQ(Print(9), "five( ##quality=0; ) ");

    // An unknown section is accepted here, yet the parameter cannot be removed from it afterwards
    // and never shows up in print. An unknown documentation is refused.
    EXPECT_TRUE(service.AddParameter(Local, 9, 4711));
    EXPECT_FALSE(service.RemoveParameter(Local, 9, 4711));
    EXPECT_FALSE(service.AddParameter(Local, 4711, 0));
    EXPECT_FALSE(service.AddSection(1, {}, 4711));
    EXPECT_TRUE(service.RemoveSection(5, 9));
    EXPECT_EQ(Print(9), "( ) ");
}

TEST_F(Documentation, MayComeReadyFromAUserInterface)
{
    // Builds the function call document with which a frame asks for documentation, with the
    // identifier as text so that faulty ones can be tried too.
    const auto call = [](const OLECHAR* functionId) {
        return u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' xmlns:func='x-schema:DTMFunctionsSchema.xml'>"
               u"<FDTFunctionCall func:functionId='"
            + _bstr_t(functionId) + u"'/></FDT>";
    };
    // The first registration stays until it is removed. A registered text takes precedence over
    // the layout documentation that the fixture added for the same function.
    EXPECT_TRUE(service.RegisterFunctionDocumentation(OnlineFunction, u"<First/>"));
    EXPECT_FALSE(service.RegisterFunctionDocumentation(OnlineFunction, u"<Second/>"));
    EXPECT_EQ(service.GetDocumentationForFunctionCall(call(u"3"), true), u"<First/>");
    EXPECT_THAT(services.log, IsEmpty());
    EXPECT_TRUE(service.UnregisterFunctionDocumentation(OnlineFunction));
    EXPECT_FALSE(service.UnregisterFunctionDocumentation(OnlineFunction));
    // Text that is not well-formed XML is returned unchanged; the failed check just leaves an
    // entry in the log.
    EXPECT_TRUE(service.RegisterFunctionDocumentation(OnlineFunction, u"<Third"));
    EXPECT_EQ(service.GetDocumentation(OnlineFunction, false), u"<Third");
    EXPECT_THAT(services.log, ElementsAre("0: Failed to validate user documentation XML "));

    // An unknown function, an identifier with a stray letter, an empty one, a document without a
    // call and broken XML all give an empty answer, and the frame gets no message.
    for (const _bstr_t& text : { call(u"4711"), call(u"3x"), call({}), _bstr_t(u"<FDT/>"), _bstr_t(u"<FDT") })
        EXPECT_EQ(service.GetDocumentationForFunctionCall(text, false), u"") << text;
    EXPECT_THAT(frame->TakeCalls(), IsEmpty());
}

TEST_F(Documentation, TellsTheFrameWhatCannotBeWritten)
{
    service.AddLayoutDocumentation(OtherFunction, OnlineStoreId, {}, {}); // has no control
    EXPECT_EQ(Print(OtherFunction), "");
    // Without a UI service there are no menus to follow, so even a function with a control gives
    // no document.
    service.SetUIService(nullptr);
    EXPECT_EQ(Print(OnlineFunction), "");
    EXPECT_THAT(frame->TakeCalls(),
        testing::Each(std::string("OnErrorMessage SYS|##DOCUMENTATION_SERVICE_CONSTRUCTING_ERROR")));
}

TEST_F(Documentation, IsAskedForByAFrameThatIsToPrint)
{
    Enter(EDtmState::Configured);
    // Entering the state may itself call the frame, and those calls must not count below.
    frame->calls.clear();
    // This function has no documentation here, so the request ends in the log, with the function
    // number 4, and does not reach the frame.
    service.RequestPrinting(OtherFunction);
    EXPECT_THAT(frame->TakeCalls(), IsEmpty());
    EXPECT_THAT(services.log, ElementsAre("0: Error requesting printing. 4"));
    service.RequestPrinting(OfflineFunction);
    EXPECT_THAT(frame->TakeCalls(),
        ElementsAre(testing::AllOf(testing::StartsWith("OnPrint SYS|"), testing::HasSubstr("functionId=\"2\""))));
}

}
