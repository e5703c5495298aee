/*
 * Tests what the DTM does on request through its COM interfaces: items set and read by name,
 * printing, user methods, identification. A request is sent, and the test then looks at what the
 * frame recorded in its calls and the control in its updates. Much of this arrives later, so the
 * tests wait with Hears or ServeUntil before they count or compare. Several tests slow the
 * simulated positioner's bus to hold work in the queue, or end the connection to see what becomes
 * of work under way.
 */
#include "Tests/DTMCore/ConnectedDtm.h"

#include <gmock/gmock.h>

using namespace ParameterId;
using testing::HasSubstr;

using ServicesThreads = ConnectedDtm;

TEST_F(ServicesThreads, AnswersAndObeysByName)
{
    // A failed HRESULT is kept apart from a call that succeeds and answers no. The HRESULT is
    // looked at first, as the answer means nothing after a failure.
    const auto set = [&](const _bstr_t& name, const _variant_t& value) {
        VARIANT_BOOL isAccepted = VARIANT_FALSE;
        const HRESULT result = dtm.As<IDTMBaseServices>()->SetItem(name.GetBSTR(), value, &isAccepted);
        return FAILED(result) ? "failed" : isAccepted == VARIANT_TRUE ? "accepted" : "refused";
    };
    // The rows share one DTM and run in order, so an earlier row shows in later ones: the empty
    // tag is refused, and PDTag still reads the "FV" of the first row. For DeviceNodeId, 15 is
    // refused, 16 accepted and 256 fails, and it reads "1" after each of them.
    const struct {
        const OLECHAR* name;
        _variant_t value;
        const char* outcome;
        const OLECHAR* shownBy; // an item that tells of it
        const char* shown;
    } cases[] = {
        { u"PDTag", u"FV", "accepted", u"PDTag", "FV" },
        { u"PDTag", u"", "refused", u"PDTag", "FV" },
        { u"DeviceNodeId", u"15", "refused", u"DeviceNodeId", "1" },
        { u"DeviceNodeId", u"16", "accepted", u"DeviceNodeId", "1" },
        { u"DeviceNodeId", u"256", "failed", u"DeviceNodeId", "1" },
        { u"MaxNumberOfWorkerQueueItems", u"many", "failed", u"CyclicTimeInterval", "10000" },
        { u"ShowHelp", std::int32_t { 1300 }, "refused", u"VFDTag", "" },
        { u"Another", u"1", "failed", u"Another", "" },
    };
    for (const auto& [name, value, outcome, shownBy, shown] : cases) {
        SCOPED_TRACE(_bstr_t(name).ToUtf8() + " " + value.ToText().ToUtf8());
        EXPECT_STREQ(outcome, set(name, value));
        EXPECT_EQ(shown, GetItem(shownBy));
    }
    // Private dialogs are not enabled while the table runs, so one of its rows must have left this
    // message. Once they are enabled, the dialog item is still answered with "refused", though its
    // text reaches the frame.
    EXPECT_THAT(frame->TakeCalls(), testing::Contains(HasSubstr("This action needs private dialogs enabled")));
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrivateDialogEnabled(VARIANT_TRUE, answer); }));
    EXPECT_STREQ("refused", set(u"HealthInformationDialog", u"All is well"));
    EXPECT_THAT(frame->TakeCalls(), testing::Contains(HasSubstr("All is well")));
    EXPECT_THAT(GetItem(u"AlarmInformationPath"), HasSubstr("\\XML\\AlarmInformation.xml"));

    // With a limit of 0 the read is turned down, while the entry and the write below still go
    // through.
    EXPECT_STREQ("accepted", set(u"MaxNumberOfWorkerQueueItems", u"0"));
    EXPECT_FALSE(Read(Trans1Deadband));
    // What a user enters is not refused because old reads wait.
    EXPECT_EQ("", Enter(Online, Trans1Deadband, u"2"));
    EXPECT_TRUE(Write(Trans1Deadband));
    EXPECT_TRUE(Hears("106 " + std::to_string(Trans1Deadband)));

    // Nothing is printed any more once the DTM leaves the device, and whoever asks is told.
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(300); });
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrepareToReleaseCommunication(answer); }));
    // Neither state needs to hold at once on the slowed bus, so both are polled. The std::string
    // makes this a comparison of characters; two plain pointers would compare addresses.
    EXPECT_TRUE(ServeUntil([&] { return set(u"PrintRequest", u"2") == std::string("refused"); }));
    EXPECT_TRUE(ServeUntil([&] { return dtm.ReleaseCommunication(); }));
}

// While a method waits for its user, the frame's thread must not wait for the method.
TEST_F(ServicesThreads, PrintsNothingWhileAMethodAsksTheUser)
{
    // Shows that printing works beforehand, so that the empty result further down can only come
    // from the waiting method.
    EXPECT_THAT(Print(u"2"), HasSubstr("DocumentVariable"));
    ASSERT_TRUE(StartMethod(u"mode_method"));
    EXPECT_TRUE(ServeUntil([&] { return !control->updates.empty() && control->updates.back().starts_with("5000"); }));
    EXPECT_EQ("", Print(u"2"));
    // The end of the connection ends the method too.
    EXPECT_TRUE(dtm.ReleaseCommunication());
    EXPECT_TRUE(Hears("5001 "));
    // Hears is content with one message; the count shows that the end is not told twice.
    EXPECT_EQ(1, Count("5001 "));
    EXPECT_FALSE(StartMethod(u"mode_method")) << "nobody runs it";
}

TEST_F(ServicesThreads, RunsNoMethodThatWasCancelledBeforeItsTurn)
{
    // At 100 ms a telegram, the read and what precedes it keep the queue busy long enough for the
    // cancel to overtake the method.
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(100); });
    EXPECT_TRUE(Read(Trans1Deadband)); // and all that goes before the first one
    ASSERT_TRUE(StartMethod(u"mode_method"));
    EXPECT_TRUE(
        IsAccepted([&](VARIANT_BOOL* answer) { return dtm.As<IMethodInteraction>()->CancelMethod(0, answer); }));
    EXPECT_TRUE(Hears("5001 "));
    // The remaining work runs without delay. Then "5001 " must have come once and "5000" never:
    // the end is told although the user was never asked.
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = {}; });
    EXPECT_TRUE(Finish());
    EXPECT_EQ(1, Count("5001 "));
    EXPECT_THAT(control->updates, testing::Not(testing::Contains(testing::StartsWith("5000"))));
}

TEST_F(ServicesThreads, IdentifiesNothingWithoutAConnection)
{
    EXPECT_TRUE(dtm.ReleaseCommunication());
    EXPECT_TRUE(Identify());
    // The request itself is accepted, and the failure comes with the end: 0 is VARIANT_FALSE,
    // where a success would give -1.
    EXPECT_TRUE(Hears("OnInvokedFunctionFinished 7|0"));
}

TEST_F(ServicesThreads, LeavesTheUserInAMethodWhenTheDeviceIsExchanged)
{
    // Gets the first check of the device over with, so that its messages come before those of the
    // method.
    EXPECT_TRUE(Read(Trans1Deadband));
    ASSERT_TRUE(Finish());
    ASSERT_TRUE(StartMethod(u"mode_method"));
    const auto isAsked = [&] { return !control->updates.empty() && control->updates.back().starts_with("5000"); };
    ASSERT_TRUE(ServeUntil(isAsked));
    // Cuts off "5000 ", which is five characters, and leaves the page. The answer is made before
    // the connection breaks and handed in afterwards.
    const _bstr_t answer = AnswerPage(_bstr_t::FromUtf8(control->updates.back().substr(5)), u"ok");
    positioner.Run([](CPositionerChannel& channel) {
        channel.device = CDeviceMemory("Another");
        channel.AbortConnection();
    });
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* isDone) {
        return dtm.As<IMethodInteraction>()->SetMethodResponse(answer.GetBSTR(), isDone);
    }));
    EXPECT_TRUE(Hears("151 2"));
    // What remains can be compared as an exact sequence. The second check, from "150 " to "151 2",
    // must begin after "5001 ", so the method's end comes before the new device is looked at.
    std::erase_if(control->updates,
        [](const std::string& update) { return update != "5001 " && update != "150 " && !update.starts_with("151 "); });
    // The first check was before the method.
    EXPECT_THAT(control->updates, testing::ElementsAre("150 ", "151 1", "5001 ", "150 ", "151 2"));
}
