/*
 * Puts a DTM, the control of its online window and a simulated positioner together, so that a test
 * starts with a working connection. A request goes in through the DTM's interfaces and at first
 * only tells whether it was accepted. Its outcome comes later as text in control->updates or
 * frame->calls, which Hears, Count and Finish search while the thread serves its messages. The
 * channel's own state is read and changed through positioner.Run. Both logs keep growing, so a
 * test has to empty them before a step that it wants to judge alone.
 */
#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Platform/Xml/Dom.h"
#include "Tests/DTMCore/DtmInFrame.h"

#include <algorithm>

// The DTM with its online control and the simulated positioner, everything in its place.
class ConnectedDtm : public DtmInFrame {
protected:
    // Data sources, the first argument of the IParameterAccess calls.
    static constexpr LONG Online = 2;
    static constexpr LONG Offline = 1;

    void SetUp() override
    {
        ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
        control->progId = u"Y6OnlineParameterization.UICtrl";
        ASSERT_TRUE(IsAccepted(
            [&](VARIANT_BOOL* answer) { return control->Init(nullptr, dtm.As<IDispatch>().Get(), nullptr, answer); }));
        ASSERT_TRUE(dtm.SetCommunication(positioner.GetCommunication()));
        // The calls made while setting up must not count in a test that searches the log.
        frame->TakeCalls();
    }
    void TearDown() override
    {
        // A handler may refer to locals of the test's body, which are gone by now.
        control->onUpdate = {};
        // GoogleTest runs TearDown even if an assertion in SetUp has failed, so the DTM may never
        // have been opened.
        if (!dtm)
            return;
        // The channel goes back first, then the control takes its leave, and the DTM goes last.
        dtm.ReleaseCommunication();
        VARIANT_BOOL answer = VARIANT_FALSE;
        control->PrepareToRelease(&answer);
        EXPECT_TRUE(dtm.Release());
        // Drops the reference that the channel keeps in events, before the wait for IsUnused.
        positioner.Run([](CPositionerChannel& channel) { channel.events.Reset(); });
        EXPECT_TRUE(ServeUntil(IsUnused));
    }

    ComPtr<IParameterAccess> GetAccess() const { return dtm.As<IParameterAccess>(); }
    // True means that the request was taken, not that it succeeded: a read that fails on the bus
    // is accepted too.
    bool Manage(LONG dataSource, LONG request, const _bstr_t& data) const
    {
        return IsAccepted([&](VARIANT_BOOL* answer) {
            return GetAccess()->ManageEditSession(dataSource, request, data.GetBSTR(), answer);
        });
    }
    // The id travels as decimal text. A successful read is answered by the update "100 " with the
    // same id behind it.
    bool Read(std::uint32_t parameterId) const
    {
        return Manage(Online, 4, _bstr_t::FromUtf8(std::to_string(parameterId)));
    }
    bool Write(std::uint32_t parameterId) const
    {
        return Manage(Online, 5, _bstr_t::FromUtf8(std::to_string(parameterId)));
    }
    // As a user interface stops the valve.
    void Abort() const
    {
        const auto command = ParameterId::CalibrationCommandRequest;
        // The value has to be entered first, as the write request names the parameter alone.
        EXPECT_EQ("", Enter(Online, command, u"255"));
        VARIANT_BOOL unused = VARIANT_FALSE;
        EXPECT_EQ(S_OK, GetAccess()->RequestParameterWrite(Online, nullptr, LONG(command), VARIANT_TRUE, &unused));
    }
    // Has the form of the entries that TakeRequests returns.
    static constexpr const char* AbortRecord = "WriteRequest 2/180";
    // Answers why it is refused.
    std::string Enter(LONG dataSource, std::uint32_t parameterId, const _bstr_t& value) const
    {
        // Stays an empty text if the value is taken. Nothing is sent yet; that needs a Write.
        _variant_t answer;
        EXPECT_EQ(S_OK,
            GetAccess()->SetEngineeringValue(dataSource, static_cast<LONG>(parameterId), value.GetBSTR(), &answer));
        return answer.ToText().ToUtf8();
    }
    std::string GetValue(LONG dataSource, std::uint32_t parameterId) const
    {
        LONG type = 0;
        const IXMLDOMDocument2Ptr description = CreateDomDocument();
        description->loadXML(ReadText([&](BSTR* text) {
            return GetAccess()->GetControlData(dataSource, static_cast<LONG>(parameterId), &type, text);
        }));
        // Takes the first value attribute in the document; "none" tells a missing attribute from
        // an empty one.
        const IXMLDOMNodePtr value = description->selectSingleNode(u"//@value");
        return value ? value->nodeValue().ToText().ToUtf8() : "none";
    }
    std::string GetItem(const _bstr_t& name) const
    {
        _variant_t value;
        dtm.As<IDTMBaseServices>()->GetItem(name.GetBSTR(), &value);
        return value.ToText().ToUtf8();
    }

    // Whether the control or the frame comes to hear it; both are told later.
    bool Hears(const std::string& text) const
    {
        // True at once if the text is already in a log from an earlier step.
        return ServeUntil([&] { return Count(text) > 0; });
    }
    // Compares whole texts, so "151" does not find "151 3".
    std::ptrdiff_t Count(const std::string& text) const
    {
        return std::ranges::count(control->updates, text) + std::ranges::count(frame->calls, text);
    }
    std::ptrdiff_t CountAll(const std::vector<std::string>& texts) const
    {
        std::ptrdiff_t count = 0;
        for (const std::string& text : texts)
            count += Count(text);
        return count;
    }
    // The id names this invocation, the 12 the function that is called.
    bool Identify(const _bstr_t& id = u"7") const
    {
        const _bstr_t call = MakeFunctionCall(u"12");
        return IsAccepted(
            [&](VARIANT_BOOL* answer) { return dtm->InvokeFunctionRequest(id.GetBSTR(), call.GetBSTR(), answer); });
    }
    bool Upload(const _bstr_t& id) const
    {
        return IsAccepted([&](VARIANT_BOOL* answer) {
            return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
        });
    }
    bool Download(const _bstr_t& id) const
    {
        return IsAccepted([&](VARIANT_BOOL* answer) {
            return dtm.As<IDtmOnlineParameter>()->DownloadRequest(id.GetBSTR(), nullptr, answer);
        });
    }
    bool Cancel(const _bstr_t& id) const
    {
        return IsAccepted(
            [&](VARIANT_BOOL* answer) { return dtm.As<IDtmOnlineParameter>()->CancelAction(id.GetBSTR(), answer); });
    }
    bool StartMethod(const _bstr_t& name) const
    {
        return IsAccepted([&](VARIANT_BOOL* answer) {
            return dtm.As<IMethodInteraction>()->StartMethod(control->progId.GetBSTR(), name.GetBSTR(), answer);
        });
    }
    std::string Print(const _bstr_t& functionId) const
    {
        const _bstr_t call = MakeFunctionCall(functionId);
        return ReadText([&](BSTR* text) {
            return dtm.As<IDtmDocumentation>()->GetDocumentation(call.GetBSTR(), text);
        }).ToUtf8();
    }
    // Everything that was requested so far has been done.
    bool Finish() const
    {
        // Sends a note after the earlier requests and waits until the frame's log holds one more
        // of it. With two notes from former calls, it waits for the third. The former count is
        // taken after Manage has returned, which relies on the note reaching the log only while
        // ServeUntil serves.
        const auto count = [&] {
            return std::ranges::count_if(
                frame->calls, [](const std::string& call) { return call.find("All is done") != call.npos; });
        };
        return Manage(Online, 11, u"All is done") && ServeUntil([&, before = count()] { return count() > before; });
    }
    // The fault stays in force for each such request until SetFault is called with an empty name
    // and EBusFault::None.
    void SetFault(const std::string& request, EBusFault fault) const
    {
        positioner.Run([&](CPositionerChannel& channel) {
            channel.faultyRequest = request;
            channel.fault = fault;
        });
    }
    // Empties the channel's list, so an entry is returned once. Reading the local right after Run
    // relies on Run having finished the function by then.
    std::vector<std::string> TakeRequests() const
    {
        std::vector<std::string> requests;
        positioner.Run([&](CPositionerChannel& channel) { requests = std::exchange(channel.requests, {}); });
        return requests;
    }

    // Members of this class are destroyed before dtm, which belongs to the base class. TearDown
    // must therefore have taken the channel and the control from the DTM already.
    CSimulatedPositioner positioner;
    const ComPtr<CHostedControl> control = MakeObject<CHostedControl>();
};
