/*
 * Checks a communication channel of a DTM from outside, through its COM interfaces. Make creates
 * the channel, names it C1 and registers PROFIBUS; requests then end in CTestHandler, which writes
 * them down, and questions about parameters and children in CTestCallback, whose answers a test
 * can change. The frame from FrameFixture records what the channel tells it. A refusal mostly
 * comes back as S_OK with a false result, so the tests look at the result, the recorded calls and
 * the log, not just at the HRESULT.
 */
#include "DTM/Framework/Channel/Channel.h"
#include "DTM/Documents/DtmDeviceList.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Links/DTMProxy.h"
#include "Tests/CapturedLog.h"

#include "Tests/Framework/FrameFixture.h"

#include <gmock/gmock.h>

#include <string>

namespace {

// Written in lower case while Make registers the same identifier in upper case, so the tests also
// show that the channel compares protocols without regard to case.
constexpr const OLECHAR* Profibus = u"036d1499-387b-11d4-86e1-00e0987270b9";

// A child whose device speaks PROFIBUS.
class CChildDtm final : public ComObject<IDtmParameter> {
public:
    explicit CChildDtm(const _bstr_t& communicationType)
        : m_type(communicationType)
    {
    }
    // Describes a device with one bus category. An empty type leaves out the entry altogether,
    // which is a case of its own in ChecksItsChildren. Copy hands the caller a string of its own,
    // which the caller has to free, as usual for a BSTR that is returned.
    HRESULT GetParameters(BSTR, BSTR* document) override
    {
        const _bstr_t entry
            = m_type.empty() ? _bstr_t() : u"<fdt:CommunicationTypeEntry communicationType='" + m_type + u"'/>";
        *document = (u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
                     u"<fdt:DtmDeviceType><fdt:BusCategories><fdt:BusCategory "
                     u"busCategory='036D1499-387B-11D4-86E1-00E0987270B9'>"
            + entry + u"</fdt:BusCategory></fdt:BusCategories></fdt:DtmDeviceType></FDT>")
                        .Copy();
        return S_OK;
    }
    HRESULT SetParameters(BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }

private:
    const _bstr_t m_type;
};

// Stands at the end of the path that a request takes through the channel.
class CTestHandler final : public IChannelCommunicationHandler {
public:
    std::vector<std::string> calls;

    bool ConnectRequest(const ComPtr<IFdtCommunicationEvents>&, const _bstr_t& id, const _bstr_t& protocol,
        const _bstr_t& request, std::int32_t context) override
    {
        return Note("Connect", id + u"|" + protocol + u"|" + request, context);
    }
    bool DisconnectRequest(const _bstr_t& id, const _bstr_t& request, std::int32_t context) override
    {
        return Note("Disconnect", id + u"|" + request, context);
    }
    bool TransactionRequest(const _bstr_t& id, const _bstr_t& request, std::int32_t context) override
    {
        return Note("Transaction", id + u"|" + request, context);
    }
    bool SubTopologyScanRequest(const _bstr_t& id, std::int32_t context) override { return Note("Scan", id, context); }
    bool ChannelScanRequest(const _bstr_t& id, const _bstr_t& request, std::int32_t context) override
    {
        return Note("ChannelScan", id + u"|" + request, context);
    }
    bool CancelAction(const _bstr_t& id, std::int32_t context) override { return Note("Cancel", id, context); }
    void Abort(const _bstr_t& reference, std::int32_t context) override { Note("Abort", reference, context); }

private:
    // Makes one line of a call, such as "Transaction id|<R/> 42", where 42 is the context given to
    // CreateChannel. As it returns true each time, a refusal seen by a test comes from the channel
    // and not from here.
    bool Note(const std::string& call, const _bstr_t& arguments, std::int32_t context)
    {
        calls.push_back(call + " " + arguments.ToUtf8() + " " + std::to_string(context));
        return true;
    }
};

class CTestCallback final : public CChannelCallbackBase {
public:
    // While this is empty, the channel answers with parameters that it builds itself.
    _bstr_t document;
    bool accepts = true;
    std::vector<std::string> children;

    _bstr_t Callback_GetChannelParameters(const _bstr_t&, const _bstr_t&) override { return document; }
    bool Callback_SetChannelParameters(const _bstr_t&, const _bstr_t&, const _bstr_t&) override { return accepts; }
    void Callback_OnChildChanged(const _bstr_t& channelId, CDTMProxy&, bool isAdded) override
    {
        children.push_back(channelId.ToUtf8() + (isAdded ? " added" : " removed"));
    }
    void Callback_SetChildrenAddresses(const _bstr_t&, CDtmDeviceList& devices) override
    {
        // Changes the node of the first device in place, so the new address appears in the
        // document that the channel returns. With an empty list, at() throws.
        IXMLDOMElementPtr(devices.devices.at(0).node)->setAttribute(u"a", u"5");
    }
};

class ChannelTest : public FrameFixture {
protected:
    void SetUp() override
    {
        // The base comes first because it provides the DTM whose state is changed next. The
        // channel takes requests in this state and refuses them in Running.
        FrameFixture::SetUp();
        Enter(EDtmState::CommunicationSet);
    }
    ComPtr<IFdtChannel> Make(std::uint32_t flags)
    {
        // The channel gets the addresses of the fixture's handler and callback, so what a test
        // changes in them later takes effect at once.
        ComPtr<IFdtChannel> channel = dtm->CreateChannel(flags, dtm.get(), &handler, &callback, 42);
        // This gives the channel its identity. Without it the configuration calls fail, and an id
        // set afterwards is ignored.
        dtm->AddChannel(u"C1", channel);
        ComPtr<IChannelConfiguration>(channel)->AddSupportedProtocol(
            _bstr_t(u"036D1499-387B-11D4-86E1-00E0987270B9").GetBSTR(), _bstr_t(u"PROFIBUS").GetBSTR());
        return channel;
    }
    // Takes the getter as a member pointer, so one helper serves the text properties of several
    // interfaces. The answer is returned even if the check of the HRESULT fails.
    template <class Interface> static std::string TextOf(Interface& object, HRESULT (Interface::*method)(BSTR*))
    {
        _bstr_t answer;
        EXPECT_EQ(S_OK, (object.*method)(answer.GetAddress()));
        return answer.ToUtf8();
    }
    static std::string ParametersOf(const ComPtr<IFdtChannel>& channel, const OLECHAR* protocol = Profibus)
    {
        _bstr_t answer;
        EXPECT_EQ(S_OK, channel->GetChannelParameters(nullptr, _bstr_t(protocol).GetBSTR(), answer.GetAddress()));
        return answer.ToUtf8();
    }
    // The attributes go in as raw text, so the caller writes the prefix and the quotes:
    // fdt:tag='Flow'.
    static _bstr_t MakeDocument(const _bstr_t& id, const _bstr_t& attributes)
    {
        return u"<FDT xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><FDTBasicChannel fdt:id='" + id + u"' " + attributes
            + u"/></FDT>";
    }

    CTestHandler handler;
    CTestCallback callback;
};

}

TEST_F(ChannelTest, OffersWhatItsFlagsAllow)
{
    const struct {
        std::uint32_t flags;
        bool hasCommunication;
        bool hasTopology;
    } cases[] = { { 1, true, true }, { 2, true, false }, { 4, false, false }, { 6, true, false } };
    for (const auto& [flags, hasCommunication, hasTopology] : cases) {
        // Converting the ComPtr asks the object for the interface and gives null if it is not
        // offered. Flag 1 brings communication and topology, flag 2 communication alone. Flag 4
        // adds neither, so 6 = 2 + 4 offers the same as 2.
        const ComPtr<IFdtChannel> channel = Make(flags);
        EXPECT_TRUE(ComPtr<IChannelConfiguration>(channel));
        EXPECT_EQ(hasCommunication, bool(ComPtr<IFdtCommunication>(channel))) << flags;
        EXPECT_EQ(hasCommunication, bool(ComPtr<IFdtFunctionBlockData>(channel))) << flags;
        EXPECT_EQ(hasTopology, bool(ComPtr<IFdtChannelSubTopology>(channel))) << flags;
        EXPECT_EQ(hasTopology, bool(ComPtr<IFdtChannelSubTopology2>(channel))) << flags;
        EXPECT_EQ(hasTopology, bool(ComPtr<IFdtChannelScan>(channel))) << flags;
    }
}

TEST_F(ChannelTest, KeepsItsIdentity)
{
    const CapturedLog log;
    const ComPtr<IChannelConfiguration> unnamed = dtm->CreateChannel(4, dtm.get(), nullptr, nullptr, 0);
    _bstr_t text;
    // The cast is needed because the literal is unsigned while HRESULT is signed. Setting
    // parameters fails as well, though the document names an id: a channel does not take its
    // identity from there.
    EXPECT_EQ(static_cast<HRESULT>(0x80040210), unnamed->GetParameterXML(text.GetAddress()));
    EXPECT_EQ(static_cast<HRESULT>(0x80040210), unnamed->SetParameterXML(MakeDocument(u"C1", {}).GetBSTR()));
    EXPECT_EQ(static_cast<HRESULT>(0x80040210), unnamed->GetSupportedProtocolsXML(text.GetAddress()));

    const ComPtr<IFdtChannel> channel = Make(4);
    const ComPtr<IChannelConfiguration> configuration = channel;
    EXPECT_EQ("SYS/C1", TextOf(*channel, &IFdtChannel::GetChannelPath));
    EXPECT_EQ("CHANNEL_TAG", TextOf(*configuration, &IChannelConfiguration::GetChannelTag));
    // The call succeeds although the id is ignored; the log is the one place that tells.
    EXPECT_EQ(S_OK, configuration->SetChannelId(_bstr_t(u"C2").GetBSTR()));
    EXPECT_EQ("C1", TextOf(*configuration, &IChannelConfiguration::GetChannelId));
    EXPECT_THAT(log.Text(), testing::HasSubstr("Channel ID ignored. Already set!"));

    configuration->SetChannelTag(_bstr_t(u"Flow").GetBSTR());
    EXPECT_THAT(TextOf(*configuration, &IChannelConfiguration::GetParameterXML),
        testing::AllOf(testing::HasSubstr("fdt:tag=\"Flow\""), testing::HasSubstr("fdt:id=\"C1\"")));

    const auto set = [&](const _bstr_t& attributes) {
        return configuration->SetParameterXML(MakeDocument(u"C1", attributes).GetBSTR());
    };
    // What is refused changes nothing.
    EXPECT_EQ(static_cast<HRESULT>(0x8004020E), set(u"fdt:tag='a/b'"));
    // The tag is valid here but the other attribute is no boolean. The tag must not be taken over
    // on its own, which the next check proves.
    EXPECT_EQ(static_cast<HRESULT>(0x8004020E), set(u"fdt:tag='new' protectedByChannelAssignment='yes'"));
    EXPECT_EQ("Flow", TextOf(*configuration, &IChannelConfiguration::GetChannelTag));
    // This has to be the last change, because from here on the protection refuses new parameters,
    // with an error code of its own.
    EXPECT_EQ(S_OK, set(u"fdt:tag='Level' protectedByChannelAssignment='true'"));
    EXPECT_EQ(static_cast<HRESULT>(0x80040241), set(u"fdt:tag='other'"));
    EXPECT_EQ("Level", TextOf(*configuration, &IChannelConfiguration::GetChannelTag));
}

TEST_F(ChannelTest, TakesParametersOrTellsTheFrame)
{
    const ComPtr<IFdtChannel> channel = Make(1);
    // Passes a document to the channel and checks what holds for either result: the call returns
    // S_OK, the lock on the data is released, and the frame hears of it, as a request to save or
    // as an error message. Earlier calls are dropped first so that they cannot satisfy the check.
    const auto set = [&](const _bstr_t& document, const OLECHAR* protocol = Profibus) {
        frame->TakeCalls();
        // Starts as true, so a refusal counts only if the channel really writes it.
        VARIANT_BOOL result = VARIANT_TRUE;
        EXPECT_EQ(
            S_OK, channel->SetChannelParameters(nullptr, _bstr_t(protocol).GetBSTR(), document.GetBSTR(), &result));
        EXPECT_FALSE(dtm->GetPersistenceManager().IsLocked());
        const bool isTaken = result == VARIANT_TRUE;
        const std::string told = isTaken ? "SaveRequest SYS" : "OnErrorMessage SYS|Channel parameters not accepted";
        EXPECT_THAT(frame->TakeCalls(), testing::Contains(told));
        return isTaken;
    };
    const _bstr_t good = MakeDocument(u"C1", u"fdt:tag='Flow'");
    EXPECT_FALSE(set(MakeDocument(u"C2", u"fdt:tag='Flow'")));
    EXPECT_FALSE(set(MakeDocument(u"C1", u"fdt:tag='a/b'")));
    EXPECT_FALSE(set(good, u"HART"));
    callback.accepts = false;
    EXPECT_FALSE(set(good));
    callback.accepts = true;
    // Now the callback agrees but the frame says no, which is enough for a refusal.
    frame->answer = VARIANT_FALSE;
    EXPECT_FALSE(set(good));
    frame->answer = VARIANT_TRUE;
    // None of the refused documents has left a trace: the tag is still the default.
    EXPECT_THAT(ParametersOf(channel), testing::HasSubstr("CHANNEL_TAG"));
    EXPECT_TRUE(set(good));
    EXPECT_THAT(ParametersOf(channel), testing::HasSubstr("Flow"));

    const CapturedLog log;
    // Reading is more lenient than writing: an unregistered protocol still gets its answer, with a
    // hint in the log.
    EXPECT_THAT(ParametersOf(channel, u"HART"), testing::HasSubstr("Flow"));
    EXPECT_THAT(log.Text(), testing::HasSubstr("Did you forget to call AddSupportedProtocol()?"));
    callback.document = u"<Own/>";
    EXPECT_EQ("<Own/>", ParametersOf(channel));
    // This word from the callback is not passed on as a document; the caller gets S_OK and an
    // empty text.
    callback.document = u"unsupported";
    EXPECT_EQ("", ParametersOf(channel));
}

TEST_F(ChannelTest, OutlivesADtmThatEndsWhileTheFrameSaves)
{
    const ComPtr<IFdtChannel> channel = Make(1);
    // Ends the DTM in the middle of SetChannelParameters, while the channel waits for the frame to
    // answer. The channel itself is kept alive by the pointer above and must still return in good
    // order.
    frame->onCall = [&](const std::string& call) {
        if (call == "SaveRequest SYS")
            dtm->Terminate();
    };
    VARIANT_BOOL result = VARIANT_FALSE;
    EXPECT_EQ(S_OK,
        channel->SetChannelParameters(
            nullptr, _bstr_t(Profibus).GetBSTR(), MakeDocument(u"C1", u"fdt:tag='Flow'").GetBSTR(), &result));
    // Taken away so that a later request to save cannot end the DTM a second time.
    frame->onCall = nullptr;
    EXPECT_EQ(EDtmState::Zombie, dtm->GetState());
}

TEST_F(ChannelTest, HandsRequestsOn)
{
    const _bstr_t id = u"id";
    const _bstr_t request = u"<R/>";
    // Makes each request once and collects a sign for each result, in the order of the calls.
    // Abort has no result and adds no sign.
    const auto callAll = [&](const ComPtr<IFdtChannel>& channel) {
        const ComPtr<IFdtCommunication> communication = channel;
        const ComPtr<IFdtChannelScan> scan = channel;
        std::string accepted;
        const auto call = [&](auto& object, auto method, auto... arguments) {
            // 7 is neither VARIANT_TRUE, which is -1, nor VARIANT_FALSE, so a plus proves that the
            // channel wrote the answer.
            VARIANT_BOOL result = 7;
            EXPECT_EQ(S_OK, (object.*method)(arguments..., &result));
            accepted += result == VARIANT_TRUE ? '+' : '-';
        };
        call(*communication, &IFdtCommunication::ConnectRequest, nullptr, id.GetBSTR(), _bstr_t(Profibus).GetBSTR(),
            request.GetBSTR());
        // Passes the id as the protocol, which is not registered, so this request is refused
        // before it reaches the handler.
        call(*communication, &IFdtCommunication::ConnectRequest, nullptr, id.GetBSTR(), id.GetBSTR(), nullptr);
        call(*communication, &IFdtCommunication::TransactionRequest, id.GetBSTR(), request.GetBSTR());
        call(*communication, &IFdtCommunication::DisconnectRequest, id.GetBSTR(), request.GetBSTR());
        call(*communication, &IFdtCommunication::SequenceBegin, id.GetBSTR());
        call(*ComPtr<IFdtChannelSubTopology>(channel), &IFdtChannelSubTopology::ScanRequest, id.GetBSTR());
        call(*scan, &IFdtChannelScan::ScanRequest, id.GetBSTR(), request.GetBSTR());
        call(*scan, &IFdtChannelScan::CancelAction, id.GetBSTR());
        EXPECT_EQ(S_OK, communication->Abort(id.GetBSTR()));
        return accepted;
    };
    const ComPtr<IFdtChannel> channel = Make(1);
    // The minus signs are the connection with the unknown protocol and SequenceBegin. The six plus
    // signs and Abort make the seven calls that the handler has noted.
    EXPECT_EQ("+-++-+++", callAll(channel));
    // The exchange also empties the list, on which the check for Running below depends.
    EXPECT_THAT(std::exchange(handler.calls, {}),
        testing::ElementsAre("Connect id|036d1499-387b-11d4-86e1-00e0987270b9|<R/> 42", "Transaction id|<R/> 42",
            "Disconnect id|<R/> 42", "Scan id 42", "ChannelScan id|<R/> 42", "Cancel id 42", "Abort id 42"));
    Enter(EDtmState::Running);
    // In this state Abort does not reach the handler either, though it still returns S_OK.
    EXPECT_EQ("--------", callAll(channel));
    EXPECT_TRUE(handler.calls.empty());

    Enter(EDtmState::CommunicationSet);
    const CapturedLog log;
    // A channel without handler, callback or name must refuse politely: the calls return S_OK with
    // a false result, and the log gives the reason.
    EXPECT_EQ("--------", callAll(dtm->CreateChannel(1, dtm.get(), nullptr, nullptr, 0)));
    EXPECT_THAT(log.Text(), testing::HasSubstr("Class is not initialized"));
}

TEST_F(ChannelTest, ChecksItsChildren)
{
    const ComPtr<IFdtChannelSubTopology> channel = Make(1);
    const _bstr_t child = u"CHILD";
    const auto isAccepted = [&](const _bstr_t& communicationType) {
        // The frame hands out this child when the channel asks for the DTM behind the tag.
        frame->dtm = ComPtr<IDtmParameter>(MakeObject<CChildDtm>(communicationType));
        VARIANT_BOOL result = VARIANT_FALSE;
        EXPECT_EQ(S_OK, channel->ValidateAddChild(child.GetBSTR(), &result));
        // The child must be given back whether it is accepted or not, and as the last thing the
        // channel does with the frame.
        EXPECT_EQ("ReleaseDtmForSystemTag CHILD", frame->TakeCalls().back());
        return result == VARIANT_TRUE;
    };
    EXPECT_TRUE(isAccepted(u"required"));
    EXPECT_TRUE(isAccepted({}));
    // A child that just offers the bus, and does not require it, cannot be placed below this
    // channel. One that says nothing about it is accepted.
    EXPECT_FALSE(isAccepted(u"supported"));

    channel->OnAddChild(child.GetBSTR());
    channel->OnRemoveChild(child.GetBSTR());
    EXPECT_THAT(callback.children, testing::ElementsAre("C1 added", "C1 removed"));

    _bstr_t devices;
    ComPtr<IFdtChannelSubTopology2>(channel)->SetChildrenAddresses(
        _bstr_t(u"<FDT><DeviceList><Device a='4'/></DeviceList></FDT>").GetBSTR(), devices.GetAddress());
    // The callback turned address 4 into 5, so the answer comes from the changed list and is not
    // the document passed in.
    EXPECT_THAT(devices.ToUtf8(), testing::HasSubstr("<Device a=\"5\"/>"));
    ComPtr<IFdtFunctionBlockData>(channel)->GetFunctionBlockData(nullptr, devices.GetAddress());
    // Validate throws if a document does not fit its schema, so this checks the form of the answer
    // and not its content.
    EXPECT_NO_THROW(GetXMLLoader().Validate(u"fail-safe data", devices, false));
}
