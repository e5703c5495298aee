/*
 * Checks how a DTM's module configuration and its channels depend on each other, with the frame
 * and a control as witnesses. One test sets and lifts a channel assignment and waits for the
 * control to be told. The other changes the modules through the configuration interface and
 * follows the effect on the frame's calls, the bus master part and, after saving and reopening,
 * the channels.
 */
#include "Platform/Com/Channels.h"
#include "Frame/HostedControl.h"
#include "Tests/DTMCore/DtmInFrame.h"

#include <gmock/gmock.h>

namespace {

constexpr const OLECHAR* Dpv1 = u"036D1499-387B-11D4-86E1-00E0987270B9";

}

// The frame gives a channel a place in its own program: the modules are then no longer up to the user.
TEST_F(DtmInFrame, LocksItsModulesWhileAChannelIsAssigned)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    const ComPtr<CHostedControl> control = MakeObject<CHostedControl>();
    control->progId = u"Y6DPV0.UICtrl";
    ASSERT_TRUE(IsAccepted(
        [&](VARIANT_BOOL* answer) { return control->Init(nullptr, dtm.As<IDispatch>().Get(), nullptr, answer); }));
    {
        // These interfaces belong to the DTM and are released at the end of the block, ahead of
        // it.
        ComPtr<IFdtChannelCollection> channels;
        ASSERT_EQ(S_OK, dtm.As<IDtmChannel>()->GetChannels(channels.GetAddress()));
        ComPtr<IDispatch> first;
        ASSERT_EQ(S_OK, channels->get_Item(_variant_t(1), first.GetAddress()));
        const ComPtr<IFdtChannel> channel = first;
        const _bstr_t protocol = Dpv1;
        const std::string document = ReadText([&](BSTR* text) {
            return channel->GetChannelParameters(nullptr, protocol.GetBSTR(), text);
        }).ToUtf8();
        const std::string unassigned = "protectedByChannelAssignment=\"0\"";
        std::string assigned = document;
        ASSERT_NE(document.npos, document.find(unassigned));
        assigned.replace(document.find(unassigned), unassigned.size(), "protectedByChannelAssignment=\"1\"");
        // Assigning comes first, so that the unchanged document then has something to lift.
        for (const auto& [text, update] : { std::pair(assigned, "600 0"), std::pair(document, "600 1") }) {
            EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
                return channel->SetChannelParameters(
                    nullptr, protocol.GetBSTR(), _bstr_t::FromUtf8(text).GetBSTR(), answer);
            }));
            EXPECT_TRUE(ServeUntil([&] { return !control->updates.empty() && control->updates.back() == update; }));
        }
    }
    VARIANT_BOOL answer = VARIANT_FALSE;
    // Lets the control part from the DTM before that is asked to release.
    control->PrepareToRelease(&answer);
    EXPECT_TRUE(dtm.Release());
}

TEST_F(DtmInFrame, TakesTheModulesThatTheUserChooses)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    const auto getModules = [&] {
        return ReadText([&](BSTR* text) {
            return dtm.As<IBasicDTMProfibusDPV0Access>()->GetDPV0Configuration(text);
        }).ToUtf8();
    };
    const auto setModules = [&](const std::string& modules) {
        return IsAccepted([&](VARIANT_BOOL* answer) {
            return dtm.As<IBasicDTMProfibusDPV0Access>()->SetDPV0Configuration(
                _bstr_t::FromUtf8(modules).GetBSTR(), answer);
        });
    };
    const auto countChannels = [&] {
        ComPtr<IFdtChannelCollection> channels;
        LONG count = 0;
        EXPECT_EQ(S_OK, dtm.As<IDtmChannel>()->GetChannels(channels.GetAddress()));
        EXPECT_EQ(S_OK, channels->get_Count(&count));
        return count;
    };
    const auto getBusMasterPart = [&] {
        const std::string parameters = GetParameters(dtm.As<IDtmParameter>());
        const std::size_t start = parameters.find("busMasterConfigurationPart=");
        // Takes the attribute up to the closing bracket, including the slash of an empty element.
        // The document built from it further down relies on that slash to close MasterSlaveBus. A
        // missing attribute would make substr throw.
        return parameters.substr(start, parameters.find('>', start) - start);
    };
    const std::string given = getModules();
    const std::string givenPart = getBusMasterPart();
    EXPECT_EQ(3, countChannels());

    // Slot 1 appears twice, so the whole list is refused and the modules stay as they were.
    EXPECT_FALSE(setModules("<DPV0Configuration><SlotList><Slot slotID='1' selModuleID='1'/><Slot slotID='1'/>"
                            "</SlotList></DPV0Configuration>"));
    EXPECT_EQ(given, getModules());

    std::string chosen = given;
    const std::string selected = "selModuleID=\"4\"";
    ASSERT_NE(chosen.npos, chosen.find(selected));
    // Only the first slot with module 4 is changed, to module 1; the rest of the document stays as
    // the DTM gave it.
    chosen.replace(chosen.find(selected), selected.size(), "selModuleID=\"1\"");
    // Drops the calls made while opening, so that those seen below come from the new modules.
    frame->TakeCalls();
    EXPECT_TRUE(setModules(chosen));
    // The request to save is expected as the last call, after the message about the change.
    EXPECT_TRUE(ServeUntil([&] { return !frame->calls.empty() && frame->calls.back() == "SaveRequest FV 7"; }));
    EXPECT_THAT(frame->TakeCalls(), testing::Contains(testing::HasSubstr("Module configuration is changed")));
    // The same modules again are accepted, but the frame is neither told nor asked to save.
    EXPECT_TRUE(setModules(chosen));
    EXPECT_TRUE(frame->calls.empty()) << "nothing is new";

    const std::string part = getBusMasterPart();
    EXPECT_NE(givenPart, part);
    // The frame may have kept the part that it was given before.
    const _bstr_t former
        = u"<BusInformation><MasterSlaveBus busAddress='1' " + _bstr_t::FromUtf8(givenPart) + u"></BusInformation>";
    // The document is accepted for its tag, but the outdated part in it must not replace the one
    // that follows from the modules.
    EXPECT_TRUE(SetTag(dtm.As<IDtmParameter>(), u"FV 7", former.c_str()));
    EXPECT_EQ(part, getBusMasterPart());
    // Saved before the release, so that the second instance can show what the data set itself
    // holds.
    const ComPtr<IStream> dataSet = dtm.Save();
    EXPECT_TRUE(dtm.Release());
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId, dataSet));
    EXPECT_EQ(chosen, getModules());
    EXPECT_EQ(part, getBusMasterPart());
    // The three channels from the start have become one with the chosen modules.
    EXPECT_EQ(1, countChannels());
    EXPECT_TRUE(dtm.Release());
}
