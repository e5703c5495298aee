/*
 * Runs the UI manager of a DTM against two hosted controls and the test frame, and compares what
 * the controls have heard with what the frame was told or asked. Notifications and close requests
 * travel through the message queue of the test's thread, so the tests pump before they look;
 * registering and unregistering reach the frame's list of calls at once. The last test feeds a
 * user dialog with ready answers and reads the XML that it sends.
 */
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Threads/MessagePump.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/Controls/UserDialog.h"
#include "Frame/HostedControl.h"
#include "Tests/Framework/FrameFixture.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using Calls = std::vector<std::string>;

class UIManagerThreadsTest : public FrameFixture {
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        frame->calls.clear();
    }
    CUIManager& Manager() { return dtm->GetUIManager(); }
    // Until the condition holds, or the test has failed.
    template <class Condition> void Pump(const Condition& condition)
    {
        for (int i = 0; i < 5000 && !condition(); ++i) {
            PumpMessagesExceptInput();
            Platform::Sleep(1);
        }
        // Leaves just Pump when it fails, so the test itself goes on; the condition runs once more
        // here.
        ASSERT_TRUE(condition());
    }

    ComPtr<CHostedControl> firstControl = MakeObject<CHostedControl>();
    ComPtr<CHostedControl> secondControl = MakeObject<CHostedControl>();
    // Bound to the lists inside the controls, which therefore have to be declared first.
    const std::vector<std::string>& first = firstControl->updates;
    const std::vector<std::string>& second = secondControl->updates;
};

TEST_F(UIManagerThreadsTest, ReachesTheControlsThatItKnows)
{
    Manager().RegisterControl(u"Online", u"id 1", firstControl);
    Manager().RegisterControl(u"Online", u"id 2", secondControl);
    EXPECT_EQ(frame->TakeCalls(), (Calls { "OnFunctionChanged SYS", "OnFunctionChanged SYS" }));
    Manager().BroadcastNotification(1, u"a");
    Manager().NotifyControl(u"Online", 100, u"7");
    // Function names are compared with their case, so the 8 reaches neither control.
    Manager().NotifyControl(u"online", 100, u"8");
    Manager().BroadcastNotification(141, {});
    Pump([&] { return second.size() == 2; });
    EXPECT_EQ(first, (Calls { "1 a", "100 7", "141 " }));
    EXPECT_EQ(second, (Calls { "1 a", "141 " }));

    Manager().BroadcastNotification(2, u"too late for the first");
    // Ids, unlike function names, match without regard to case, and the frame hears the id as it
    // was registered.
    Manager().UnregisterControl(u"ID 1");
    EXPECT_EQ(frame->TakeCalls(), (Calls { "OnApplicationClosed id 1", "OnFunctionChanged SYS" }));
    // Counted after the control has gone: the 2 may or may not have reached it before, but nothing
    // may be added from here on.
    const std::size_t heardUntilThen = first.size();
    Manager().UnregisterControl(u"id 1");
    Manager().BroadcastNotification(3, {});
    Pump([&] { return second.back() == "3 "; });
    EXPECT_EQ(first.size(), heardUntilThen);
    EXPECT_TRUE(frame->calls.empty());
}

// A control that closes may still hear of a change; what it does then can need a thread that tells the others.
TEST_F(UIManagerThreadsTest, LetsOthersNotifyWhileAControlGoes)
{
    Manager().RegisterControl(u"Online", u"id 1", firstControl);
    bool isServed = false;
    firstControl->onUpdate = [&] {
        const auto other = Platform::Thread::Start([&] { Manager().BroadcastNotification(2, {}); });
        // Blocks the update until the worker has broadcast. If the manager held a lock during the
        // update that broadcasting needs as well, the wait would run out and isServed stay false.
        isServed = Platform::WaitForOne(*other, 5000) == 0;
    };
    Manager().BroadcastNotification(1, {});
    Platform::Sleep(10); // on its way to this thread
    Manager().UnregisterControl(u"id 1");
    // The update may also have been dropped on unregistering; then first is empty and there was
    // nothing to serve.
    EXPECT_TRUE(isServed || first.empty());
    // The control lives longer than isServed, which the lambda refers to.
    firstControl->onUpdate = {};
}

TEST_F(UIManagerThreadsTest, KnowsAControlOfOneFunction)
{
    // The name carries a function id, so the control counts for 7 but not for 6 or for a question
    // without an id.
    Manager().RegisterControl(u"Online.7=FunctionId", u"id 1", firstControl);
    EXPECT_TRUE(Manager().IsControlRegistered(u"Online", 7));
    EXPECT_FALSE(Manager().IsControlRegistered(u"Online", 6));
    EXPECT_FALSE(Manager().IsControlRegistered(u"Online"));
    Manager().RegisterControl(u"Offline", u"id 2", secondControl);
    EXPECT_TRUE(Manager().IsControlRegistered(u"Offline", 6));
}

TEST_F(UIManagerThreadsTest, ShutsDownUnderANotificationAndALateControl)
{
    Manager().RegisterControl(u"Online", u"closes", firstControl);
    Manager().RegisterControl(u"Online", u"stays", secondControl);
    // The first control unregisters from within the request, while Shutdown still has the second
    // one to ask; that one ignores its request.
    frame->onCall = [&](const std::string& call) {
        if (call == "CloseActiveXControlRequest closes")
            Manager().UnregisterControl(u"closes");
    };
    // On its way to this thread, which is about to wait.
    Manager().BroadcastNotification(1, u"a");
    Platform::Sleep(10);
    frame->calls.clear();
    Manager().Shutdown();
    EXPECT_EQ(frame->TakeCalls(),
        (Calls {
            "CloseActiveXControlRequest closes", "OnApplicationClosed closes", "CloseActiveXControlRequest stays" }));
    Manager().Shutdown();
    Manager().BroadcastNotification(1, u"b");
    // Shutdown merely asks: a control counts until it unregisters.
    EXPECT_TRUE(Manager().HasControls());
    Manager().UnregisterControl(u"stays");
    EXPECT_FALSE(Manager().HasControls());
    EXPECT_EQ(frame->TakeCalls(), Calls { "OnApplicationClosed stays" });
    EXPECT_LE(second.size(), 1u);
}

TEST_F(UIManagerThreadsTest, LetsGoOfAControlThatOutlivesTheDtm)
{
    Manager().RegisterControl(u"Online", u"id 1", firstControl);
    dtm->Terminate();
    PumpMessagesExceptInput();
    // Release returns the number of references left, so the pair reads the count: 1 is the one
    // held by firstControl.
    firstControl->AddRef();
    EXPECT_EQ(firstControl->Release(), 1u);
}

TEST_F(UIManagerThreadsTest, AsksForAControlToCloseOnceTheCallerIsBack)
{
    // The ids need not be registered; the request is queued until this thread pumps.
    EXPECT_TRUE(Manager().RequestClose(u"id 1"));
    EXPECT_TRUE(Manager().RequestClose(u"id 2"));
    EXPECT_TRUE(frame->calls.empty());
    Pump([&] { return frame->calls.size() == 2; });
    EXPECT_EQ(frame->TakeCalls(), (Calls { "CloseActiveXControlRequest id 1", "CloseActiveXControlRequest id 2" }));

    // One that nobody waits for any more.
    EXPECT_TRUE(Manager().RequestClose(u"id 3"));
    dtm->Terminate();
    PumpMessagesExceptInput();
    EXPECT_TRUE(frame->calls.empty());
}

using UserDialogTest = FrameFixture;

TEST_F(UserDialogTest, ShowsMessagesAndReadsTheAnswer)
{
    struct Case {
        const OLECHAR* answer;
        std::int32_t expected;
    };
    frame->calls.clear();
    CUserDialog dialog(dtm.get());
    for (const Case& each :
        { Case { u"<FDT resultMessage='buttonYes'/>", FdtAnswerYes }, { u"<FDT resultMessage='nobutton'/>", 0 },
            { u"<FDT resultMessage='ButtonOk'/>", 0 }, { u"<FDT/>", 0 }, { u"", 0 } }) {
        frame->text = each.answer;
        EXPECT_EQ(dialog.ShowDialog(FdtMessageQuestion, u"Mode", u"Go on?", FdtButtonsYesNo, 6), each.expected);
    }
    EXPECT_THAT(frame->TakeCalls().front(),
        testing::AllOf(testing::StartsWith("UserDialog SYS|"), testing::HasSubstr("messageType=\"messageQuestion\""),
            testing::HasSubstr("messageButtons=\"buttonsYesNo\""), testing::HasSubstr("messageDefault=\"buttonNo\"")));

    // The type 7 is sent as messageInformation, and without buttons given the dialog falls back to
    // buttonOk. Title and text land in XML attributes, hence the escapes.
    dialog.ShowDialog(7, u"P & T", u"p < 3 \"bar\"");
    EXPECT_THAT(frame->TakeCalls().front(),
        testing::AllOf(testing::HasSubstr("messageType=\"messageInformation\""),
            testing::HasSubstr("messageButtons=\"buttonsOk\" messageDefault=\"buttonOk\" title=\"P &amp; T\""),
            testing::HasSubstr("fdt:string=\"p &lt; 3 &quot;bar&quot;\"")));
}

}
