/*
 * Tests the device type object, which keeps its data in an fdt:DtmDeviceType element and reads and
 * writes its properties there. Most tests parse a small document, change it through the setters
 * and read it back through the getters or as XML. Parse clears the dirty flag first, so that a
 * later IsDirty speaks only of the test's own changes. Failures are compared by the short text
 * that FailureOf returns for them.
 */
#include "DTM/Documents/DeviceType.h"
#include "Tests/Documents/TestTools.h"

#include <gtest/gtest.h>

#include <fstream>

namespace {

// The root is there to declare the fdt prefix. The one attribute lets the tests see that data
// beside the version survives.
constexpr const OLECHAR* Empty
    = u"<Root xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:DtmDeviceType manufacturerId='26'/></Root>";

// Unlike Empty, the element has no manufacturerId, which ReadsWhatIsMissing relies on. The
// children are pasted in as markup, so they must be well formed.
_bstr_t WithChildren(const _bstr_t& children)
{
    return u"<Root xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:DtmDeviceType>" + children
        + u"</fdt:DtmDeviceType></Root>";
}

CDeviceType Parse(const _bstr_t& text)
{
    CDeviceType deviceType(text, nullptr);
    deviceType.ResetDirty();
    return deviceType;
}

}

TEST(DeviceType, IsUnusableWithoutAnElement)
{
    CDeviceType deviceType;
    EXPECT_TRUE(deviceType.IsDirty());
    // Without an element, reading, writing and adding all fail with the same number. Only the
    // comparison ends in a COM failure.
    EXPECT_EQ(FailureOf([&] { deviceType.WriteToXML(); }), "528");
    EXPECT_EQ(FailureOf([&] { deviceType.GetNode(); }), "528");
    EXPECT_EQ(FailureOf([&] { deviceType.GetDeviceIcon(EFdtDeviceGraphicState::Device); }), "528");
    EXPECT_EQ(FailureOf([&] { deviceType.SetDtmDevTypeID(u"1"); }), "528");
    EXPECT_EQ(FailureOf([&] { deviceType.AddBusCategory(u"1", {}, 0); }), "528");
    EXPECT_EQ(FailureOf([&] { deviceType.IsEqual(deviceType); }), "COM");
}

TEST(DeviceType, SurvivesTheDataSet)
{
    CDeviceType original = Parse(Empty);
    // The ampersand and the quotes must be escaped on writing and come back unchanged.
    original.SetVersionInfo(u"Y6 PA", u"A & B \"Ltd\"", u"1.0", u"2007-08-14");
    EXPECT_TRUE(original.IsDirty());
    // Only the element is stored; it must parse again without the document around it.
    CDeviceType restored;
    restored.ReadFromXML(original.WriteToXML());
    EXPECT_FALSE(restored.IsDirty());
    EXPECT_TRUE(restored.IsEqual(original));
    EXPECT_EQ(restored.GetVerInfo_Vendor(), u"A & B \"Ltd\"");
    EXPECT_EQ(restored.GetManufacturerId(), 26u);

    // A wrong root and broken XML are refused alike, and the object keeps what it had: the name
    // read below is still that of the good document.
    EXPECT_EQ(FailureOf([&] { restored.ReadFromXML(u"<Other/>"); }), "526");
    EXPECT_EQ(FailureOf([&] { restored.ReadFromXML(u"<Other"); }), "526");
    EXPECT_EQ(restored.GetVerInfo_Name(), u"Y6 PA");
}

TEST(DeviceType, CopiesShareTheElementAndNodesDoNot)
{
    CDeviceType first = Parse(Empty);
    CDeviceType second;
    // Both objects now refer to one element, so a change through the second shows in the first.
    // GetNode hands out a copy instead, so the change made to that node is lost on the object.
    first.CopyTo(second);
    second.SetSubDeviceType(u"positioner");
    EXPECT_EQ(first.GetSubDeviceType(), u"positioner");
    IXMLDOMElementPtr(first.GetNode())->setAttribute(u"subDeviceType", u"other");
    EXPECT_EQ(first.GetSubDeviceType(), u"positioner");
}

TEST(DeviceType, ReadsWhatIsMissing)
{
    CDeviceType deviceType = Parse(WithChildren(u""));
    // A missing version or date reads as empty, and no attempt is made to format the empty date.
    // The name is required, so its absence is a failure.
    EXPECT_EQ(deviceType.GetVerInfo_Version(), u"");
    EXPECT_EQ(deviceType.GetVerInfo_Date(true), u"");
    EXPECT_EQ(FailureOf([&] { deviceType.GetVerInfo_Name(); }), "558");
    EXPECT_EQ(FailureOf([&] { deviceType.GetManufacturerId(); }), "Input is empty");
    // The setter takes -1 without complaint; the value is refused only when it is read as a
    // number.
    deviceType.SetDtmDevTypeIDVersion(-1);
    EXPECT_EQ(FailureOf([&] { deviceType.GetDtmDevTypeIDVersion(); }), "Input format is not valid");
}

TEST(DeviceType, FormatsItsDate)
{
    CDeviceType deviceType = Parse(Empty);
    deviceType.SetVersionInfo(u"n", u"v", u"1", u"2007-08-14");
    EXPECT_EQ(deviceType.GetVerInfo_Date(false), u"2007-08-14");
    // The formatted date may differ from system to system, so only the day is looked for, along
    // with the absence of an unformatted date and time.
    const std::string formatted = deviceType.GetVerInfo_Date(true).ToUtf8();
    EXPECT_NE(formatted.find("14"), std::string::npos) << formatted;
    EXPECT_EQ(formatted.find("2007-08-14T"), std::string::npos);
    // Text that is no date is stored as it is and fails only when formatting is asked for.
    deviceType.SetVersionInfo(u"n", u"v", u"1", u"soon");
    EXPECT_EQ(FailureOf([&] { deviceType.GetVerInfo_Date(true); }), "COM");
}

// The frame's schema fixes the order of the children, however they come in.
TEST(DeviceType, KeepsTheOrderOfItsSchema)
{
    const FrameSchemas schemas;
    CDeviceType deviceType = Parse(Empty);
    // The calls are deliberately out of order, with icons and bitmaps interleaved, so each one has
    // to find its place among the children already there. Check returns an empty string when the
    // schema accepts the result.
    deviceType.AddCurrentDataSetFormat(u"1", {});
    deviceType.AddSupportedDataSetFormat(u"0", EFdtLevelOfSupport::Partial, u"old");
    deviceType.AddDeviceBitmap(EFdtDeviceGraphicState::Device, u"a.bmp");
    deviceType.AddDtmDocument(EFdtDocumentClassification::Help, 1033, EDtmDocumentKind::File, u"Help", u"a.chm", {});
    deviceType.AddDtmDocument(
        EFdtDocumentClassification::Miscellaneous, 0, EDtmDocumentKind::Executable, u"T", u"t", u"/x");
    deviceType.AddDeviceIcon(EFdtDeviceGraphicState::Oem, u"a.ico");
    deviceType.AddDeviceIcon(EFdtDeviceGraphicState::None, u"b.ico");
    deviceType.AddBusCategory(u"036D1499-387B-11D4-86E1-00E0987270B9", u"Profibus DPV1", 2);
    deviceType.SetVersionInfo(u"Y6 PA", u"v", u"1.0", u"2007-08-14");
    deviceType.AddDeviceBitmap(EFdtDeviceGraphicState::Oem, u"b.bmp");
    deviceType.SetDeviceTypeId(7);
    EXPECT_EQ(FrameSchemas::Check(deviceType.WriteToXML()), "");
}

TEST(DeviceType, FindsIcons)
{
    using enum EFdtDeviceGraphicState;
    CDeviceType deviceType = Parse(Empty);
    // Of two icons for the same state, the later one is found.
    deviceType.AddDeviceIcon(None, u"old.ico");
    deviceType.AddDeviceIcon(None, u"any.ico");
    // While no icon names a state, the one for None serves every request. Once the Device icon is
    // added, a request for Diagnosis finds nothing instead of falling back.
    EXPECT_EQ(deviceType.GetDeviceIcon(Diagnosis), u"any.ico");

    deviceType.AddDeviceIcon(Device, u"device.ico");
    EXPECT_EQ(deviceType.GetDeviceIcon(Device), u"device.ico");
    EXPECT_EQ(deviceType.GetDeviceIcon(Diagnosis), u"");
    EXPECT_EQ(deviceType.GetDeviceIcon(None), u"any.ico");

    // Bitmaps have no such fallback: the one for None is not offered for Device.
    deviceType.AddDeviceBitmap(None, u"any.bmp");
    EXPECT_EQ(deviceType.GetDeviceBitmap(None), u"any.bmp");
    EXPECT_EQ(deviceType.GetDeviceBitmap(Device), u"");
}

TEST(DeviceType, FindsDocuments)
{
    using enum EFdtDocumentClassification;
    CDeviceType deviceType = Parse(Empty);
    // Each search fills these four, so the expectations after it read the result of the last
    // successful find.
    EDtmDocumentKind kind {};
    _bstr_t label, reference, parameters;
    const auto find = [&](EFdtDocumentClassification classification, std::uint32_t language) {
        return deviceType.GetDtmDocument(classification, language, kind, label, reference, parameters);
    };

    deviceType.AddDtmDocument(OrderingInformation, 0, EDtmDocumentKind::Url, u"Order", u"http://order", {});
    EXPECT_TRUE(find(OrderingInformation, 1031)); // no document names a language
    EXPECT_EQ(kind, EDtmDocumentKind::Url);
    EXPECT_EQ(reference, u"http://order");

    deviceType.AddDtmDocument(Help, 1033, EDtmDocumentKind::Executable, u"Help", u"viewer", u"/help");
    // A Help document now names language 1033, so 1031 no longer matches. Language 0 asks for any
    // language and still finds it.
    EXPECT_FALSE(find(Help, 1031));
    EXPECT_TRUE(find(Help, 1033));
    EXPECT_EQ(parameters, u"/help");
    EXPECT_TRUE(find(Help, 0));

    // The kind 3 is outside the enumeration. The comparison with the text taken before shows that
    // the refused call leaves no half-built document element behind.
    const _bstr_t before = deviceType.WriteToXML();
    EXPECT_EQ(FailureOf([&] { deviceType.AddDtmDocument(Help, 0, EDtmDocumentKind(3), u"", u"", u""); }), "COM");
    EXPECT_EQ(deviceType.WriteToXML(), before);
}

TEST(DeviceType, HoldsOneCurrentDataSetFormat)
{
    CDeviceType deviceType = Parse(Empty);
    deviceType.AddSupportedDataSetFormat(u"1", EFdtLevelOfSupport::Full, {});
    // Adding a supported format does not count as a change, and it does not become the current
    // one.
    EXPECT_FALSE(deviceType.IsDirty());
    EXPECT_EQ(deviceType.GetCurrentDataSetFormat(), u"");
    deviceType.AddCurrentDataSetFormat(u"1", u"first");
    // The second call replaces the first instead of adding to it. Its empty description must also
    // clear the old one, or "first" would remain beside format 2.
    deviceType.AddCurrentDataSetFormat(u"2", {});
    EXPECT_EQ(deviceType.GetCurrentDataSetFormat(), u"2");
    const IXMLDOMNodePtr node = deviceType.GetNode();
    EXPECT_EQ(node->selectNodes(u".//fdt:Current")->length(), 1);
    EXPECT_EQ(node->selectSingleNode(u".//fdt:Current/@description")->text(), u"");
}

TEST(DeviceType, ExtractsItsProtocols)
{
    const FrameSchemas schemas;
    CDeviceType deviceType
        = Parse(WithChildren(u"<fdt:BusCategories><fdt:BusCategory busCategory='AB-1'/></fdt:BusCategories>"));
    // Protocols are compared without regard to case but as a whole, so AB-1 is not found by a
    // longer name that starts with it.
    EXPECT_TRUE(deviceType.HasProtocol(u"ab-1"));
    EXPECT_FALSE(deviceType.HasProtocol(u"ab-12"));
    // The only category is a required one, so there is nothing to extract as supported, and that
    // is a failure, not an empty document.
    EXPECT_EQ(FailureOf([&] { deviceType.ExtractSupportedProtocols(); }), "536");

    // A bus category that names no use is required, and stays marked as such.
    const _bstr_t required = deviceType.ExtractRequiredProtocols();
    EXPECT_NE(required.ToUtf8().find("communicationType=\"required\""), std::string::npos);
    // Extracting twice gives the same text, and marking the category does not make the object
    // dirty.
    EXPECT_EQ(deviceType.ExtractRequiredProtocols(), required);
    EXPECT_FALSE(deviceType.IsDirty());

    // The use 2 makes AB-2 a supported protocol, so the extract holds it and leaves out the
    // required AB-1.
    deviceType.AddBusCategory(u"AB-2", {}, 2);
    EXPECT_EQ(FrameSchemas::Check(deviceType.ExtractSupportedProtocols()), "");
    const std::string supported = deviceType.ExtractSupportedProtocols().ToUtf8();
    EXPECT_NE(supported.find("AB-2"), std::string::npos);
    EXPECT_EQ(supported.find("AB-1"), std::string::npos);
    EXPECT_EQ(FailureOf([] { Parse(WithChildren(u"")).ExtractRequiredProtocols(); }), "536");
}

TEST(DeviceType, TakesItsInformationFromAFile)
{
    const TemporaryFolder folder;
    // The zero byte is written as a character of its own because a string literal would end at it.
    // The text read back stops there, without "rest".
    std::ofstream(folder.Path() / "device.gsd") << "#Profibus_DP\nModel_Name = \"Y6\"\n" << '\0' << "rest";
    std::ofstream(folder.Path() / "empty.gsd");
    // Declared before the device type that gets its address, so it is destroyed after it. Its
    // version is changed further down.
    TestStatus status;
    CDeviceType deviceType(Empty, &status);
    deviceType.ResetDirty();
    deviceType.SetDeviceTypeInformationFromFile(folder / u"missing.gsd");
    // A missing file is passed over silently and changes nothing.
    EXPECT_FALSE(deviceType.IsDirty());

    deviceType.SetDeviceTypeInformationFromFile(folder / u"device.gsd");
    // Goes through the written XML, so quotes and line breaks in the file must survive being
    // stored.
    CDeviceType restored(deviceType.WriteToXML(), nullptr);
    EXPECT_EQ(restored.GetDeviceTypeInformation(), u"#Profibus_DP\nModel_Name = \"Y6\"\n");
    EXPECT_EQ(restored.GetDeviceTypeInformationPath(), folder / u"device.gsd");

    status.version = EFdtVersion::Fdt_1_2;
    deviceType.SetDeviceTypeInformationFromFile(folder / u"empty.gsd");
    // The empty file replaces neither the path nor the text of the former one.
    EXPECT_EQ(deviceType.GetDeviceTypeInformationPath(), folder / u"device.gsd");
    EXPECT_EQ(deviceType.GetDeviceTypeInformation(), restored.GetDeviceTypeInformation());
}
