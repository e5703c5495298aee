/*
 * Checks how a parameter document is created, loaded, filled from its DTM and read back. Some
 * tests use a document without an owner. Those on the fixture pair it with a small DTM whose
 * channels answer just the path, flags and protocols, and GetParameters then brings the document
 * up to date with that owner. Results are read by XPath or checked against the schemas of the
 * frame.
 */
#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Documents/DeviceType.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DTM/Framework/Object/DTMParameterDocumentImpl.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Threads/Apartment.h"
#include "Tests/Documents/TestTools.h"

#include <gtest/gtest.h>

namespace {

// A channel as far as the document asks for it.
class TestChannel final : public ComObject<IFdtChannel, IChannelConfiguration> {
public:
    TestChannel(const _bstr_t& path, LONG modes, const _bstr_t& protocols)
        : m_path(path)
        , m_modes(modes)
        , m_protocols(protocols)
    {
    }

    HRESULT GetChannelPath(BSTR* path) override { return Return(m_path, path); }
    HRESULT GetChannelParameters(BSTR, BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT SetChannelParameters(BSTR, BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }

    HRESULT SetParameterXML(BSTR) override { return E_NOTIMPL; }
    HRESULT GetParameterXML(BSTR*) override { return E_NOTIMPL; }
    HRESULT IsChannelProtected(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetChannelFlags(LONG* flags) override
    {
        *flags = m_modes;
        return S_OK;
    }
    HRESULT GetChannelId(BSTR*) override { return E_NOTIMPL; }
    HRESULT SetChannelId(BSTR) override { return S_OK; }
    HRESULT GetChannelTag(BSTR*) override { return E_NOTIMPL; }
    HRESULT SetChannelTag(BSTR) override { return E_NOTIMPL; }
    HRESULT GetSupportedProtocolsXML(BSTR* protocols) override { return Return(m_protocols, protocols); }
    HRESULT AddSupportedProtocol(BSTR, BSTR) override { return E_NOTIMPL; }
    HRESULT Reserved1(BSTR, BSTR, BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT Reserved2(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }

private:
    // Hands out a copy, since by COM convention the caller frees the string it receives, while the
    // member stays with the channel.
    static HRESULT Return(const _bstr_t& text, BSTR* result)
    {
        *result = text.Copy();
        return S_OK;
    }

    _bstr_t m_path;
    LONG m_modes;
    _bstr_t m_protocols;
};

class TestDtm final : public CDTMBase {
public:
    // Gives the DTM a device type, because the document takes its version information from there:
    // FollowsItsOwner finds the name "Y6 PA" again.
    TestDtm()
    {
        EXPECT_TRUE(Initialize(nullptr, nullptr));
        GetDeviceType().ReadFromXML(u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
                                    u"<fdt:VersionInformation name='Y6 PA'/></fdt:DtmDeviceType>");
    }
    // Called here because virtual calls made during Terminate still reach the overrides of this
    // class. From the destructor of the base they no longer would.
    ~TestDtm() override { Terminate(); }

    _bstr_t Callback_GetTag() const override { return u"FIC-100"; }
    // Counts the calls, so that a test can tell one fill for each GetParameters from none or
    // several.
    void Callback_FillParameters(CDTMParameterDocumentImpl&) override { ++fills; }

    int fills = 0;
};

class FilledParameterDocument : public testing::Test {
protected:
    struct Apartment {
        Apartment() { CoInitialize(); }
        ~Apartment() { CoUninitialize(); }
    };

    // Has to stay the first member. Members are built in this order and destroyed in reverse, so
    // COM is up before the DTM and the document exist and goes down after both are gone.
    Apartment apartment;
    TestDtm dtm;
    CDTMParameterDocumentImpl document;
};

// Answers "none" for a node that is missing, which keeps it apart from a node that is there with
// empty text.
std::string TextOf(const CDTMParameterDocumentImpl& document, const _bstr_t& query)
{
    const IXMLDOMNodePtr node = document.GetDocument()->selectSingleNode(query);
    return node ? node->text().ToUtf8() : "none";
}

CMasterSlaveBusInfo MakeBusInformation(std::uint8_t address)
{
    CMasterSlaveBusInfo information;
    information.SetBusAddress(address);
    return information;
}

constexpr const OLECHAR* Protocols
    = u"<FDT xmlns='x-schema:DTMProtocolsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
      u"<fdt:BusCategories><fdt:BusCategory busCategory='AB-1'/></fdt:BusCategories></FDT>";

}

TEST(ParameterDocument, StartsFromItsTemplate)
{
    CDTMParameterDocumentImpl document;
    // Before Initialize there is no document to work on: the text is empty, and reading the tag or
    // setting bus information fails instead of creating one.
    EXPECT_EQ(document.GetXML(), u"");
    EXPECT_EQ(FailureOf([&] { document.GetTag(); }), "551");
    EXPECT_EQ(FailureOf([&] { document.SetBusInformation(MakeBusInformation(1)); }), "COM");

    // With no text given, the document comes from the template and has all the setters below need.
    document.Initialize(nullptr, {});
    EXPECT_EQ(document.GetDataSetState(), 0);
    EXPECT_FALSE(document.GetModifiedInDevice());
    EXPECT_FALSE(document.HasExportedVariables());
    document.SetDataSetState(2);
    document.SetTag(u"TIC-1");
    document.SetModifiedInDevice(true);
    EXPECT_EQ(document.GetDataSetState(), 2);
    EXPECT_EQ(document.GetTag(), u"TIC-1");
    EXPECT_TRUE(document.GetModifiedInDevice());
    EXPECT_EQ(document.GetParameters(), document.GetXML()); // nobody to fill it from

    // A text that can't be parsed doesn't bring back the earlier document. The one with the tag
    // TIC-1 is gone as well, and the XML is empty as at the start.
    EXPECT_EQ(FailureOf([&] { document.LoadXML(u"<FDT"); }), "526");
    EXPECT_EQ(document.GetXML(), u"");
}

// What looks like a key in the document of another DTM is its data.
TEST(ParameterDocument, LeavesDocumentsOfOthersAsTheyAre)
{
    const _bstr_t foreign = u"<FDT xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmDevice fdt:tag='{FIC-100}'/></FDT>";
    CDTMParameterDocumentImpl document;
    // The same text goes in by three ways. LoadXML and Initialize keep the tag "{FIC-100}" as it
    // is, and only LoadTemplate takes the braces for a key and turns it into "##FIC-100".
    document.LoadXML(foreign);
    EXPECT_EQ(document.GetTag(), u"{FIC-100}");
    document.Initialize(nullptr, foreign);
    EXPECT_EQ(document.GetTag(), u"{FIC-100}");
    document.LoadTemplate(foreign);
    EXPECT_EQ(document.GetTag(), u"##FIC-100");
}

TEST(ParameterDocument, HoldsOneBusInformation)
{
    const FrameSchemas schemas;
    CDTMParameterDocumentImpl document;
    document.Initialize(nullptr,
        u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
        u"fdt:storageState='persistent' fdt:dataSetState='default'><fdt:DtmDeviceType><fdt:VersionInformation "
        u"name='n'/>"
        u"</fdt:DtmDeviceType><DtmDevice fdt:tag=''><fdt:ChannelReferences><fdt:ChannelReference idref='1'/>"
        u"</fdt:ChannelReferences></DtmDevice></FDT>");
    // The second call has to replace what the first one wrote. Address 5 is gone, 6 is read back,
    // and the document with its channel references still fits the schema.
    document.SetBusInformation(MakeBusInformation(5));
    document.SetBusInformation(MakeBusInformation(6));
    EXPECT_EQ(FrameSchemas::Check(document.GetXML()), "");

    CMasterSlaveBusInfo read;
    document.WriteToTarget(read);
    EXPECT_EQ(read.GetBusAddress(), 6);
}

TEST_F(FilledParameterDocument, FollowsItsOwner)
{
    const FrameSchemas schemas;
    // Both values go into one attribute: state 1 together with the modification in the device is
    // expected as "validModified" below.
    dtm.SetDataSetState(1);
    dtm.SetIsModifiedInDevice(true);
    // The id of a reference is the part of the path behind the slash, so "tag/In'1" becomes
    // "In'1". The apostrophe is there because it would end a string literal in a query that is put
    // together carelessly. Flags of 5 lead to two channel modes, flags of 0 to none.
    dtm.AddChannel(u"1", MakeObject<TestChannel>(u"tag/In'1", 5, Protocols));
    dtm.AddChannel(u"2", MakeObject<TestChannel>(u"Out", 0, u""));

    document.Initialize(&dtm, {});
    document.SetBusInformation(MakeBusInformation(5));
    // A second pass fills the document that the first one has filled already. It must still fit
    // the schema, and the owner is asked once per pass.
    for (int pass = 1; pass <= 2; ++pass) {
        const _bstr_t text = document.GetParameters();
        EXPECT_EQ(FrameSchemas::Check(text), "");
        EXPECT_EQ(dtm.fills, pass);
    }
    EXPECT_EQ(TextOf(document, u"/FDT/DtmDevice/@fdt:tag"), "FIC-100");
    EXPECT_EQ(TextOf(document, u"/FDT/@fdt:storageState"), "transient");
    EXPECT_EQ(TextOf(document, u"/FDT/@fdt:dataSetState"), "validModified");
    EXPECT_EQ(TextOf(document, u"/FDT/@fdt:modifiedInDevice"), "none"); // only for newer frames
    EXPECT_EQ(TextOf(document, u"//fdt:VersionInformation/@name"), "Y6 PA");
    // The indexes of these queries count from zero: [0] is the channel added first, [1] the
    // second.
    EXPECT_EQ(TextOf(document, u"//fdt:ChannelReference[0]/@idref"), "In'1");
    EXPECT_EQ(TextOf(document, u"//fdt:ChannelReference[0]//fdt:BusCategory/@busCategory"), "AB-1");
    EXPECT_EQ(TextOf(document, u"//fdt:ChannelMode[0]/@channelMode"), "communication");
    EXPECT_EQ(TextOf(document, u"//fdt:ChannelMode[1]/@channelMode"), "processValue");
    EXPECT_EQ(TextOf(document, u"//fdt:ChannelReference[1]/@idref"), "Out");
    // A channel with neither modes nor protocols gets its reference but no ChannelInformation
    // below it.
    EXPECT_EQ(TextOf(document, u"//fdt:ChannelReference[1]/fdt:ChannelInformation"), "none");

    // Version and channels change after Initialize, so GetParameters has to ask the owner afresh.
    // With no channel left, the whole ChannelReferences element has to go, not just its entries.
    dtm.SetFdtVersion(EFdtVersion::Fdt_1_2_1);
    dtm.RemoveAllChannels();
    document.GetParameters();
    EXPECT_EQ(TextOf(document, u"/FDT/@fdt:modifiedInDevice"), "1");
    EXPECT_EQ(TextOf(document, u"//fdt:ChannelReferences"), "none");
}

TEST_F(FilledParameterDocument, ReferencesWhatTheTopologyLacks)
{
    dtm.AddChannel(u"1", MakeObject<TestChannel>(u"In'1", 0, u""));
    dtm.AddChannel(u"2", MakeObject<TestChannel>(u"Out", 0, u""));
    dtm.AddChannel(u"3", MakeObject<TestChannel>(u"x/Out", 0, u""));
    // The ids are "In'1", "Out" and again "Out", as "x/" is cut off. The topology has the first
    // already, and the double one counts once, which leaves a single reference below DtmDevice.
    document.Initialize(&dtm,
        u"<FDT xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmDevice/><InternalTopology>"
        u"<fdt:ChannelReference idref=\"In'1\"/></InternalTopology></FDT>");
    document.GetParameters();
    EXPECT_EQ(document.GetDocument()->selectNodes(u"//DtmDevice//fdt:ChannelReference")->length(), 1);
    EXPECT_EQ(TextOf(document, u"//DtmDevice//fdt:ChannelReference/@idref"), "Out");
}
