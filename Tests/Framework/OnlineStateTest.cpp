/*
 * Walks a DTM through a session of states and compares what the frame hears under FDT 1.2 and
 * under FDT 1.2.1. One table holds the expected call per step for both versions. The record of the
 * frame is cleared before a step is entered, so that only the calls of that step count. A second
 * test looks for the error of an abort in the document that the newer version sends.
 */
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "Tests/Framework/FrameFixture.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

struct Step {
    EDtmState state;
    const char* fdt12; // what a frame of that version hears, "" for nothing
    const char* fdt121;
};

// The order matters, as a row is entered from the state of the row before it, and the first one
// from Running. The return from GoingOffline to Online is news for 1.2.1 only.
constexpr Step Session[] = {
    { EDtmState::Configured, "", "" },
    { EDtmState::CommunicationSet, "", "" },
    { EDtmState::GoingOnline, "", "communicationSet>goingOnline" },
    { EDtmState::CommunicationSet, "", "goingOnline>communicationSet" },
    { EDtmState::GoingOnline, "", "communicationSet>goingOnline" },
    { EDtmState::Online, "OnOnlineStateChanged SYS|-1", "goingOnline>online" },
    { EDtmState::GoingOffline, "", "online>goingOffline" },
    { EDtmState::Online, "", "goingOffline>online" },
    { EDtmState::CommunicationSet, "OnOnlineStateChanged SYS|0", "online>communicationSet" },
    { EDtmState::Configured, "", "" },
    { EDtmState::Zombie, "", "" },
};

using OnlineStateTest = FrameFixture;

TEST_F(OnlineStateTest, IsToldToTheFrameInTheFormOfItsVersion)
{
    for (const EFdtVersion version : { EFdtVersion::Fdt_1_2, EFdtVersion::Fdt_1_2_1 }) {
        dtm->SetFdtVersion(version);
        Enter(EDtmState::Running);
        for (const Step& step : Session) {
            frame->calls.clear();
            Enter(step.state);
            std::string heard = frame->calls.empty() ? "" : frame->calls.front();
            if (version == EFdtVersion::Fdt_1_2_1 && !heard.empty()) {
                const std::string start = "OnStateChanged SYS|";
                ASSERT_EQ(heard.substr(0, start.size()), start);
                CXMLNodeSelection states;
                // Selects the attributes in document order, so the state left comes first and the
                // one entered second. Joined they read like the table, for example
                // "goingOnline>online".
                states.Load(_bstr_t::FromUtf8(heard.substr(start.size())),
                    u"//DtmStateTransition/*/@fdt:dtmStateMachine", false, GetNullNamespaceManager());
                states.NextNode();
                heard = states.GetNode()->nodeValue().ToText().ToUtf8() + ">";
                states.NextNode();
                heard += states.GetNode()->nodeValue().ToText().ToUtf8();
            }
            EXPECT_EQ(heard, version == EFdtVersion::Fdt_1_2 ? step.fdt12 : step.fdt121);
        }
    }
}

TEST_F(OnlineStateTest, CarriesTheErrorOfAnAbort)
{
    dtm->SetFdtVersion(EFdtVersion::Fdt_1_2_1);
    Enter(EDtmState::Online);
    frame->calls.clear();
    dtm->SetState(
        EDtmState::CommunicationSet, false, BuildCommunicationErrorDocument(FdtErrorAbort, u"V7", {}, {}, {}));
    ASSERT_EQ(frame->calls.size(), 1u);
    // [^>]* keeps the match within the one tag, so the attribute has to belong to
    // CommunicationError itself.
    EXPECT_THAT(frame->calls[0],
        testing::ContainsRegex(
            "<CurrentState .*<CommunicationError [^>]*communicationError=\"abort\".*</DtmStateTransition>"));
}

}
