/*
 * Tests the information document, which starts from a template and is then filled with versions,
 * schema paths and device types. LoadTemplate has to come first, since the other calls work on the
 * elements it brings. Device types are copied on the way in but handed out as live views of the
 * document. The tests build their device types with MakeDeviceType and compare the result by
 * schema, text or failure number.
 */
#include "DTM/Documents/DTMInformationDocumentImpl.h"
#include "Tests/Documents/TestTools.h"

#include <gtest/gtest.h>

namespace {

// Holds one device type with a name and no other version data, and an FDT version of zeros to be
// overwritten.
constexpr const OLECHAR* Template
    = u"<FDT xmlns='x-schema:DTMInformationSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmInfo>"
      u"<fdt:VersionInformation name='DTM'/><FDTVersion major='0' minor='0'/><DtmDeviceTypes>"
      u"<fdt:DtmDeviceType dtmDevTypeID='1'><fdt:VersionInformation name='Y6 PA'/></fdt:DtmDeviceType>"
      u"</DtmDeviceTypes></DtmInfo></FDT>";

// Vendor, version and date are the same for each device type made here, so two of them differ only
// in id and name.
CDeviceType MakeDeviceType(const _bstr_t& id, const _bstr_t& name)
{
    CDeviceType deviceType(u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'/>", nullptr);
    deviceType.SetDtmDevTypeID(id);
    deviceType.SetVersionInfo(name, u"v", u"1", u"2007-08-14");
    return deviceType;
}

}

TEST(InformationDocument, IsBuiltInTheOrderOfItsSchema)
{
    const FrameSchemas schemas;
    TestStatus status;
    CDTMInformationDocumentImpl document;
    document.SetOwner(&status);
    document.LoadTemplate(Template);
    document.SetVersionInformation(u"Y6 DTM", u"v", u"2.0", u"2007-08-14");
    document.SetFdtVersion(1, 2, 1, 0);
    document.AddSchemaPath(u"AB-1", u"A");
    document.AddSchemaPath(u"AB-2", u"B");
    document.AddDeviceType(MakeDeviceType(u"2", u"Y6 FF"));
    EXPECT_EQ(FrameSchemas::Check(document.GetXML()), "");
    // The index counts from zero, and the path added last is expected in front.
    EXPECT_EQ(document.GetDocument()->selectSingleNode(u"//DtmSchemaPath[0]/@fdt:path")->text(), u"B");

    std::uint32_t major = 9, minor = 9, release = 9, build = 9;
    document.GetFdtVersion(major, minor, release, build);
    EXPECT_EQ(major * 1000 + minor * 100 + release * 10 + build, 1210u);
    // The owner's status is consulted on each call. Under FDT 1.2 the release reads as 0, though
    // the document was given 1.
    status.version = EFdtVersion::Fdt_1_2;
    document.GetFdtVersion(major, minor, release, build);
    EXPECT_EQ(major * 1000 + minor * 100 + release * 10 + build, 1200u);
}

TEST(InformationDocument, HandsOutItsDeviceTypes)
{
    const std::unique_ptr<CDTMInformationDocument> document = CDTMInformationDocument::Create();
    document->LoadTemplate(Template);
    CDeviceType added = MakeDeviceType(u"2", u"Y6 FF");
    document->AddDeviceType(added);
    added.SetDtmDevTypeID(u"3"); // the document holds a copy
    ASSERT_EQ(document->GetDeviceTypeCount(), 2);

    CDeviceType deviceType;
    // Indexes run from 0 to 1 here; one past the end and a negative one return false instead of
    // failing.
    EXPECT_FALSE(document->GetDeviceType(2, deviceType));
    EXPECT_FALSE(document->GetDeviceType(-1, deviceType));
    ASSERT_TRUE(document->GetDeviceType(1, deviceType));
    EXPECT_EQ(deviceType.GetDtmDevTypeID(), u"2");
    // Written through the object handed out, and found in the document without being added again.
    deviceType.SetSubDeviceType(u"in place");
    EXPECT_NE(document->GetXML().ToUtf8().find("in place"), std::string::npos);

    // The template's entry has no vendor or date, yet it matches, so id and name decide. Either
    // one alone is not enough, as the next two lines show.
    EXPECT_TRUE(document->ContainsDeviceType(MakeDeviceType(u"1", u"Y6 PA")));
    EXPECT_FALSE(document->ContainsDeviceType(MakeDeviceType(u"1", u"Y6 FF")));
    EXPECT_FALSE(document->ContainsDeviceType(MakeDeviceType(u"3", u"Y6 FF")));
}

TEST(InformationDocument, NeedsATemplate)
{
    CDTMInformationDocumentImpl document;
    EXPECT_EQ(FailureOf([&] { document.GetXML(); }), "528");
    EXPECT_EQ(FailureOf([&] { document.GetDeviceTypeCount(); }), "549");
    EXPECT_EQ(FailureOf([&] { document.SetFdtVersion(1, 2, 1, 0); }), "551");
    // Well formed, so it loads, but it lacks the elements that the next two calls add to.
    document.LoadTemplate(u"<FDT/>");
    EXPECT_EQ(FailureOf([&] { document.AddSchemaPath(u"AB-1", u"A"); }), "526");
    EXPECT_EQ(FailureOf([&] { document.AddDeviceType(MakeDeviceType(u"1", u"n")); }), "549");
    // A failed load drops the former template too, so the document is back in its unloaded state.
    EXPECT_EQ(FailureOf([&] { document.LoadTemplate(u"<FDT"); }), "526");
    EXPECT_EQ(FailureOf([&] { document.GetXML(); }), "528");
}
