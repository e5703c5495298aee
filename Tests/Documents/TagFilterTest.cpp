/*
 * Runs the XML tag filters over a table of documents and checks which frame calls two version
 * extenders allow. Each row names a filter method by member pointer. The loop applies it first
 * through the 1.2.1 extender, which must leave the text as it is, and then through the 1.2
 * extender, whose result is compared as XML with the expected document. Separate tests cover input
 * that is malformed or lacks parts, and permissions that depend on the DTM state. Extenders and
 * filters are built on the address of a TestStatus, so changing its state changes their later
 * answers.
 */
#include "DTM/Documents/FdtVersionExtender.h"
#include "DTM/Documents/XMLComparer.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "Tests/Documents/TestTools.h"

#include <gtest/gtest.h>

namespace {

using Filter = void (CXMLTagFilterBase::*)(_bstr_t&);

// One conversion: the method to call, its input, and the document expected from the older filter.
// The rows share their assertions, so the name is what identifies a failing one.
struct Case {
    const char* name;
    // Points to a member of the base class, so one row can be run on the filters that both
    // extenders hand out.
    Filter filter;
    const OLECHAR* before;
    const OLECHAR* after;
};

// Joins adjacent literals into one document, so the argument must itself consist of u"" literals.
// The attribute kept='1' stands on both sides of a row, so a filter that drops unrelated root
// attributes fails it.
#define FDT(content)                                                                                                   \
    u"<FDT xmlns:fdt='x-schema:FDTDataTypesSchema.xml' xmlns:appId='x-schema:FDTApplicationIdSchema.xml' "             \
    u"kept='1'>" content u"</FDT>"
// The attributes follow kept='2' directly, so the argument is either empty or begins with a space.
#define DEVICE_TYPE(attributes, content)                                                                               \
    FDT(u"<fdt:DtmDeviceType kept='2'" attributes u">" content u"</fdt:DtmDeviceType>")

constexpr Filter Parameter = &CXMLTagFilterBase::FilterParameterDocument;
constexpr Filter Information = &CXMLTagFilterBase::FilterInformationDocument;
constexpr Filter Functions = &CXMLTagFilterBase::FilterFunctionsDocument;

// A row gives the whole expected document, so it fails for content wrongly kept as well as for
// content wrongly removed. Of the icons a (oem), b (no state) and c (device) only b stays; with
// just a and c, the first one, a, stays. The classificationId 'controlValve' is dropped while
// 'valve' survives. A group with fdtIdentify becomes Functions with that label, but fdtObserve
// leaves its StandardFunction as it was.
constexpr Case Cases[] = {
    { "modified in device", Parameter, u"<FDT xmlns:fdt='f' fdt:modifiedInDevice='1' fdt:storageState='persistent'/>",
        u"<FDT xmlns:fdt='f' fdt:storageState='persistent'/>" },
    { "one bus information of one kind", Parameter,
        FDT(u"<DtmDevice><BusInformation fdt:busCategory='a'><fdt:BusRedundancy x='1'/><MasterSlaveBus busAddress='3'/>"
            u"<SlaveAddress slaveAddress='4'/></BusInformation><BusInformation b='2'/><BusInformation "
            u"b='3'/></DtmDevice>"),
        FDT(u"<DtmDevice><BusInformation><MasterSlaveBus busAddress='3'/></BusInformation></DtmDevice>") },
    { "numeric ranges only", Parameter,
        FDT(u"<fdt:LowerRange a='1'><fdt:StringData s='1'/></fdt:LowerRange><fdt:UpperRange a='2'><fdt:NumberData "
            u"n='1'/>"
            u"</fdt:UpperRange><fdt:LowerRawValue v='1'/><fdt:SemanticInformation s='1'/><fdt:ChannelInformation "
            u"c='1'/>"),
        FDT(u"<fdt:LowerRange a='1'/><fdt:UpperRange a='2'><fdt:NumberData n='1'/></fdt:UpperRange>") },
    { "device type", Parameter,
        DEVICE_TYPE(
            u" deviceTypeInformationPath='p' dtmDevTypeID='1' dtmDevTypeIDVersion='1' classificationId='controlValve'",
            u"<fdt:BusCategories><fdt:BusCategory busCategory='b'><fdt:PhysicalLayer "
            u"l='1'/></fdt:BusCategory></fdt:BusCategories>"
            u"<fdt:DtmDocuments d='1'/><fdt:DeviceBitmap d='1'/><fdt:DeviceBitmap d='2'/><fdt:ClassificationIds c='1'/>"
            u"<fdt:DataSetFormats d='1'/><fdt:DeviceTypeVariants d='1'/>"),
        DEVICE_TYPE(u"", u"<fdt:BusCategories><fdt:BusCategory busCategory='b'/></fdt:BusCategories>") },
    { "classification of FDT 1.2", Parameter, DEVICE_TYPE(u" classificationId='valve'", u""),
        DEVICE_TYPE(u" classificationId='valve'", u"") },
    { "the icon without a state", Parameter,
        DEVICE_TYPE(u"",
            u"<fdt:DeviceIcon deviceGraphicState='oem' path='a'/><fdt:DeviceIcon path='b'/>"
            u"<fdt:DeviceIcon deviceGraphicState='device' path='c'/>"),
        DEVICE_TYPE(u"", u"<fdt:DeviceIcon path='b'/>") },
    { "else the first icon", Parameter,
        DEVICE_TYPE(u"",
            u"<fdt:DeviceIcon deviceGraphicState='oem' path='a'/><fdt:DeviceIcon deviceGraphicState='device' "
            u"path='c'/>"),
        DEVICE_TYPE(u"", u"<fdt:DeviceIcon path='a'/>") },
    { "information", Information,
        FDT(u"<FDTVersion major='1' minor='2' release='1' build='0'/><DtmSchemaPaths a='1'/><DtmDeviceTypes>"
            u"<fdt:DtmDeviceType a='1' dtmDevTypeID='1'/><fdt:DtmDeviceType a='2' dtmDevTypeID='2'/></DtmDeviceTypes>"),
        FDT(u"<FDTVersion major='1' minor='2'/><DtmDeviceTypes><fdt:DtmDeviceType a='1'/><fdt:DtmDeviceType "
            u"a='2'/></DtmDeviceTypes>") },
    { "standard functions", Functions,
        u"<FDT xmlns:appId='a' defaultFunctionId='1'><StandardFunctions id='1' moduleId='1'>"
        u"<appId:ApplicationId applicationId='fdtIdentify'/>"
        u"<StandardFunction id='2' printableStandardFunction='true' resizableStandardFunction='false'>"
        u"<appId:ApplicationId applicationId='fdtCalibration'/></StandardFunction>"
        u"<StandardFunction id='3'><appId:ApplicationId "
        u"applicationId='fdtObserve'/></StandardFunction></StandardFunctions>"
        u"<Function id='4'><appId:FDTApplicationIds><appId:ApplicationId applicationId='fdtIdentify'/>"
        u"<appId:ApplicationId applicationId='fdtForce'/></appId:FDTApplicationIds></Function></FDT>",
        u"<FDT xmlns:appId='a'><Functions id='1' label='fdtIdentify'>"
        u"<Function id='2' label='fdtCalibration' printable='true' resizable='false'/>"
        u"<StandardFunction id='3'><appId:ApplicationId applicationId='fdtObserve'/></StandardFunction></Functions>"
        u"<Function id='4'><appId:FDTApplicationIds><appId:ApplicationId "
        u"applicationId='fdtForce'/></appId:FDTApplicationIds>"
        u"</Function></FDT>" },
    { "groups within groups", Functions,
        u"<FDT xmlns:appId='a'><StandardFunctions><appId:ApplicationId applicationId='fdtIdentify'/>"
        u"<StandardFunctions><appId:ApplicationId applicationId='fdtCalibration'/>"
        u"<StandardFunction id='1'><appId:ApplicationId applicationId='fdtIdentify'/></StandardFunction>"
        u"</StandardFunctions></StandardFunctions></FDT>",
        u"<FDT><Functions label='fdtIdentify'><Functions label='fdtCalibration'>"
        u"<Function id='1' label='fdtIdentify'/></Functions></Functions></FDT>" },
};

IXMLDOMDocument2Ptr Load(const _bstr_t& text)
{
    return GetXMLLoader().LoadFromString(text, false, GetNullNamespaceManager());
}

}

TEST(TagFilter, ConvertsForFramesOfTheOlderVersion)
{
    TestStatus status;
    CFdtVersionExtender_1_2 older(&status);
    CFdtVersionExtender_1_2_1 newer(&status);
    for (const Case& test : Cases) {
        SCOPED_TRACE(test.name);
        // The filters rewrite their argument in place, so each row starts from a fresh copy.
        _bstr_t text = test.before;
        (newer.GetTagFilter().*test.filter)(text);
        // Compares character by character, not just as XML. A mismatch does not end the row, so
        // the older filter would then start from the altered text and the next check would say
        // little.
        EXPECT_EQ(text, test.before);
        (older.GetTagFilter().*test.filter)(text);
        // Both sides are parsed first, so quoting and other details of serialisation do not
        // matter. The message shows the text that the filter produced.
        EXPECT_TRUE(CXMLComparer::IsEqual(Load(text), Load(test.after))) << text.ToUtf8();
    }
}

TEST(TagFilter, AlwaysLeavesADocument)
{
    TestStatus status;
    CXMLTagFilter_1_2 filter(&status);
    // Must exist before the first filter call, because it counts only what is logged after its
    // construction. The counts below add up over both calls.
    const LogRecord log;
    _bstr_t text = u"<FDT><DtmSchemaPaths>";
    filter.FilterInformationDocument(text);
    EXPECT_EQ(text, u"<FDT><DtmSchemaPaths>");
    EXPECT_EQ(log.Count("Level: 1, FIC-100"), 1u);

    // What is missing is reported, and the rest is converted all the same.
    text = u"<FDT><DtmSchemaPaths/></FDT>";
    filter.FilterInformationDocument(text);
    EXPECT_EQ(text.ToUtf8().find("DtmSchemaPaths"), std::string::npos);
    // One record comes from the malformed text and two more from this call, which makes 3.
    EXPECT_EQ(log.Count("Level: 1, FIC-100"), 3u);
    EXPECT_EQ(log.Count("Removed element \"DtmSchemaPaths\" from InformationDocument"), 1u);
}

TEST(VersionExtender, TellsWhichCallsTheFrameAccepts)
{
    TestStatus status;
    const CFdtVersionExtender_1_2 older(&status);
    const CFdtVersionExtender_1_2_1 newer(&status);
    // Sets the state that both extenders read through their pointer, then adds up the calls newer
    // allows. The older one has to allow each call in each state tried here.
    const auto countAllowed = [&](EDtmState state) {
        status.state = state;
        int count = 0;
        for (int call = 0; call < 30; ++call) {
            EXPECT_TRUE(older.IsFrameCallAllowed(EFrameCall(call)));
            count += newer.IsFrameCallAllowed(EFrameCall(call));
        }
        return count;
    };
    EXPECT_EQ(countAllowed(EDtmState::Up), 0);
    EXPECT_EQ(countAllowed(EDtmState::Destroyed), 0);
    EXPECT_EQ(countAllowed(EDtmState::ExistingCreated), 2);
    EXPECT_EQ(countAllowed(EDtmState::NewEnabled), 3);
    EXPECT_EQ(countAllowed(EDtmState::Online), 29);
    EXPECT_EQ(countAllowed(EDtmState::Zombie), 1);
    // The state is still Zombie from the last count. Exactly one call is allowed there, and this
    // line tells which one it is.
    EXPECT_TRUE(newer.IsFrameCallAllowed(EFrameCall::OnPreparedToRelease));
    EXPECT_EQ(newer.GetConditionName(EFrameCall::FdtTopology), u"IFdtTopology");
    // The values 30 and -1 lie just outside the range 0 to 29 counted above and get the
    // placeholder text.
    EXPECT_EQ(newer.GetConditionName(EFrameCall(30)), u"? Unknown Condition ?");
    EXPECT_EQ(newer.GetConditionName(EFrameCall(-1)), u"? Unknown Condition ?");
}
