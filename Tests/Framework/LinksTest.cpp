/*
 * Exercises how a DTM reaches other DTMs through its frame: managing children below a channel,
 * asking a child for its protocols, writing a bus address into another DTM and listing linked
 * DTMs. The fixture gives the frame a second DTM to hand out and adds channel A. The frame answers
 * from fields such as text, answer, result, missing and dtm, and records its calls as strings. A
 * test sets these fields, makes a call and compares the records or the error code. Changed fields
 * keep their values until the test ends, so later steps build on earlier ones.
 */
#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Framework/Links/DTMProxy.h"
#include "DTM/Framework/Links/LinkedDTMListImpl.h"
#include "Platform/Fdt/Channel.h"
#include "Tests/FailureOf.h"
#include "Tests/Framework/FrameFixture.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using Calls = std::vector<std::string>;

// Written in upper case here and in lower case in the document below, so the matches in these
// tests hold only if the comparison ignores case.
constexpr const OLECHAR* Profibus = u"036D1499-387B-11D4-86E1-00E0987270B9";

// Another DTM of the project, of which only the parameter document matters.
class COtherDtm final : public ComObject<IDtmParameter> {
public:
    // The tests look for the name Pump, the tag P1, the bus category and the address 5; a
    // successful write replaces the whole text.
    _bstr_t document = u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
                       u"<fdt:DtmDeviceType><fdt:VersionInformation name='Pump'/><fdt:BusCategories><fdt:BusCategory "
                       u"busCategory='036d1499-387b-11d4-86e1-00e0987270b9'/></fdt:BusCategories></fdt:DtmDeviceType>"
                       u"<DtmDevice fdt:tag='P1'><BusInformation><MasterSlaveBus busAddress='5' "
                       u"busMasterConfigurationPart=''/></BusInformation></DtmDevice></FDT>";
    // Shapes the answer of SetParameters only; whether the document is stored depends on keeps.
    bool accepts = true;
    // When false, SetParameters can still answer VARIANT_TRUE while the old document remains,
    // which a caller notices only by reading it again.
    bool keeps = true;

    HRESULT GetParameters(BSTR, BSTR* out) override
    {
        *out = document.Copy();
        // The caller gets a copy of its own and has to free it, so later changes of document do
        // not reach it.
        return S_OK;
    }
    HRESULT SetParameters(BSTR, BSTR newDocument, VARIANT_BOOL* result) override
    {
        if (keeps)
            document = _bstr_t::FromBstr(newDocument);
        *result = accepts ? VARIANT_TRUE : VARIANT_FALSE;
        return S_OK;
    }
};

// Supplies the path that the DTM puts into its calls to the frame in place of the channel id A.
class CTestChannel final : public ComObject<IFdtChannel> {
public:
    HRESULT GetChannelPath(BSTR* path) override
    {
        *path = _bstr_t(u"path of A").Copy();
        return S_OK;
    }
    HRESULT GetChannelParameters(BSTR, BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT SetChannelParameters(BSTR, BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
};

class LinksTest : public FrameFixture {
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        Enter(EDtmState::Configured);
        dtm->AddChannel(u"A", MakeObject<CTestChannel>());
        frame->dtm = other;
        // Removes what the set-up itself may have caused, so that a test compares its own calls
        // only.
        frame->calls.clear();
    }

    ComPtr<COtherDtm> other = MakeObject<COtherDtm>();
};

TEST_F(LinksTest, ChildrenAreManagedThroughTheFrame)
{
    frame->text = u"<FDT><DtmSystemTag systemTag='S1'/><DtmSystemTag systemTag='S2'/></FDT>";
    std::vector<_bstr_t> children = { u"S0" };
    // The tags found are appended: S0 stays in front of S1 and S2.
    dtm->GetChildren(u"A", children);
    EXPECT_EQ(children, (std::vector<_bstr_t> { u"S0", u"S1", u"S2" }));
    EXPECT_EQ(frame->calls, Calls { "GetChildNodes SYS|path of A" });
    // An empty answer means no further children, not a failure, and the three entries from before
    // remain.
    frame->text = u"";
    EXPECT_NO_THROW(dtm->GetChildren(u"A", children));
    EXPECT_EQ(children.size(), 3u);
    frame->TakeCalls();
    // For CreateChild the frame's text is the system tag of the new child.
    frame->text = u"S3";
    EXPECT_EQ(dtm->CreateChild(u"A", u"pump"), u"S3");
    dtm->DeleteChild(u"A", u"S3");
    EXPECT_EQ(frame->TakeCalls(), (Calls { "CreateChild pump|path of A", "DeleteChild S3|path of A" }));

    frame->text = u"";
    // A refusal comes with S_OK, hence hr=0 in the texts. The E_FAIL set further down is
    // 0x80004005, which reads -2147467259 as a signed number.
    frame->answer = VARIANT_FALSE;
    EXPECT_EQ(FailureOf([&] { dtm->CreateChild(u"A", u"pump"); }),
        Failure(ErrorCode::FrameCallFailed, "IFdtTopology::CreateChild hr=0"));
    EXPECT_EQ(FailureOf([&] { dtm->DeleteChild(u"A", u"S3"); }),
        Failure(ErrorCode::FrameCallFailed, "IFdtTopology::DeleteChild hr=0"));
    frame->result = E_FAIL;
    EXPECT_EQ(FailureOf([&] { dtm->GetChildren(u"A", children); }),
        Failure(ErrorCode::FrameCallFailed, "IFdtTopology::GetChildren hr=-2147467259"));
    // The frame would still answer E_FAIL here, so this code shows that an unknown channel takes
    // precedence over the call to the frame.
    EXPECT_EQ(FailureOf([&] { dtm->GetChildren(u"B", children); }).first, ErrorCode::ChannelNotFound);
    frame->missing = { IFdtTopology::Iid };
    EXPECT_EQ(FailureOf([&] { dtm->GetChildren(u"A", children); }),
        Failure(ErrorCode::InterfaceNotSupported, "IFdtTopology"));
}

TEST_F(LinksTest, AChildTellsTheProtocolsThatItRequires)
{
    // Each question fetches the child and gives it back, so two questions leave two pairs of
    // calls, whatever the answer was.
    EXPECT_TRUE(dtm->IsProtocolRequired(u"S1", Profibus));
    EXPECT_FALSE(dtm->IsProtocolRequired(u"S1", u"HART"));
    EXPECT_EQ(frame->TakeCalls(),
        (Calls { "GetDtmForSystemTag S1", "ReleaseDtmForSystemTag S1", "GetDtmForSystemTag S1",
            "ReleaseDtmForSystemTag S1" }));
    // Without a child the answer is no instead of an exception, and no release follows because
    // nothing was obtained.
    frame->dtm = nullptr;
    EXPECT_FALSE(dtm->IsProtocolRequired(u"S1", Profibus));
    EXPECT_EQ(frame->TakeCalls(), Calls { "GetDtmForSystemTag S1" });
}

TEST_F(LinksTest, AnAddressIsWrittenOnlyWhenTheOtherDtmKeepsIt)
{
    CMasterSlaveBusInfo address;
    address.SetBusAddress(9);
    // Yields the error code of a write through a fresh proxy, or 0 when nothing was thrown.
    const auto write = [&] { return FailureOf([&] { CDTMProxy(dtm.get(), u"S1").SetBusInformation(address); }).first; };
    EXPECT_EQ(write(), 0);
    EXPECT_EQ(frame->TakeCalls(), (Calls { "GetDtmForSystemTag S1", "ReleaseDtmForSystemTag S1" }));
    // A new value is needed: the document already holds 9, so only 10 can reveal that an accepted
    // write was not kept.
    address.SetBusAddress(10);
    other->keeps = false;
    EXPECT_EQ(write(), ErrorCode::ParametersNotAccepted);
    other->accepts = false;
    EXPECT_EQ(write(), ErrorCode::ParametersNotAccepted);
    // The frame object is found as a DTM but offers no parameter interface, which is a different
    // failure from finding none.
    frame->dtm = frame;
    EXPECT_EQ(write(), ErrorCode::InterfaceNotSupported);
    frame->dtm = nullptr;
    EXPECT_EQ(write(), ErrorCode::DtmNotFound);
}

TEST_F(LinksTest, ANewAddressLeavesTheRestOfTheOtherDtmsInformation)
{
    // The attribute own and the element Part must survive when the address goes from 5 to 9, so
    // the existing element has to be edited and not replaced by the new one.
    other->document
        = u"<FDT><DtmDevice><BusInformation><MasterSlaveBus busAddress='5' "
          u"busMasterConfigurationPart='0A' own='1'><Part/></MasterSlaveBus></BusInformation></DtmDevice></FDT>";
    CMasterSlaveBusInfo address;
    address.SetBusAddress(9);
    CDTMProxy(dtm.get(), u"S1").SetBusInformation(address);
    EXPECT_THAT(other->document.ToUtf8(),
        testing::HasSubstr("<MasterSlaveBus busAddress=\"9\" busMasterConfigurationPart=\"0A\" own=\"1\"><Part/>"));
}

TEST_F(LinksTest, LinkedDtmsAreListedWithTheirAddress)
{
    CLinkedDTMListImpl list;
    // The container services have to be set before the first Refresh, because the list reaches the
    // frame through them.
    EXPECT_EQ(FailureOf([&] { list.Refresh(u"SYS", u"path", Profibus); }).first, ErrorCode::NotInitialized);
    list.SetContainerServices(dtm.get());
    frame->text = u"<FDT><DtmSystemTag systemTag='S1'/></FDT>";
    list.Refresh(u"SYS", u"path", Profibus);
    ASSERT_EQ(list.GetCount(), 1u);
    EXPECT_EQ(list.GetAt(0).GetTag(), u"P1");
    EXPECT_EQ(list.GetAt(0).GetDeviceTypeName(), u"Pump");
    // With one entry only index 0 is valid; an index equal to the count is already refused.
    EXPECT_EQ(FailureOf([&] { list.GetAt(1); }).first, ErrorCode::InvalidIndex);

    CMasterSlaveBusInfo address;
    address.SetBusAddress(9);
    list.GetAt(0).SetBusInformation(address.GetXML());
    EXPECT_THAT(list.GetAt(0).GetBusInformation().ToUtf8(), testing::HasSubstr("busAddress='9'"));
    EXPECT_EQ(FailureOf([&] { list.Refresh(u"SYS", u"path", u"Ethernet"); }).first, ErrorCode::ProtocolNotSupported);
    // The frame still names S1 but has no DTM for it. Such a tag is left out without an exception,
    // and the old entry goes too, since Refresh builds the list anew.
    frame->dtm = nullptr;
    list.Refresh(u"SYS", u"path", Profibus);
    EXPECT_EQ(list.GetCount(), 0u);
}

}
