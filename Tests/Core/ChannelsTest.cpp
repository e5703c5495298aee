/*
 * Checks that a channel's assignment flag reaches a user interface control. The test opens the
 * DTM, attaches a control, changes the flag in the channel's own parameter document and sends it
 * back, then sends the original, waiting each time for the control's update.
 */
#include "Platform/Com/Channels.h"
#include "Frame/HostedControl.h"
#include "Tests/Core/DtmInFrame.h"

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
        // The inner block lets go of the collection and the channel before the DTM is released.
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
        // Without a match, the replace below would throw for its position.
        ASSERT_NE(document.npos, document.find(unassigned));
        assigned.replace(document.find(unassigned), unassigned.size(), "protectedByChannelAssignment=\"1\"");
        // The order matters: the original document can only lift an assignment that the first pass
        // has made.
        for (const auto& [text, update] : { std::pair(assigned, "600 0"), std::pair(document, "600 1") }) {
            EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
                return channel->SetChannelParameters(
                    nullptr, protocol.GetBSTR(), _bstr_t::FromUtf8(text).GetBSTR(), answer);
            }));
            // The update may come by way of messages, so they are served until it is the latest
            // one.
            EXPECT_TRUE(ServeUntil([&] { return !control->updates.empty() && control->updates.back() == update; }));
        }
    }
    VARIANT_BOOL answer = VARIANT_FALSE;
    // The control holds on to the DTM and so has to finish first.
    control->PrepareToRelease(&answer);
    EXPECT_TRUE(dtm.Release());
}
