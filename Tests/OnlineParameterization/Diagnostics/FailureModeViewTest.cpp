/*
 * Checks page 1601, which switches the failure mode of the simulated positioner, and the mark that
 * other pages show for it. The tests press buttons, change the device behind the page's back or
 * let requests fail, and then wait for the text that has to follow. Time limits run on the
 * control's clock, which the tests advance themselves, while SetBusTime and SetFault shape what
 * happens to the requests. A fault stays set until another SetFault replaces it, so the order of
 * these calls matters.
 */
#include "DTM/Foundation/TimeLimits.h"
#include "Tests/OnlineParameterization/Pages/OpenedPages.h"

namespace {

constexpr auto LongestChange = TimeLimit::Order + TimeLimit::Beginning;

struct FailureModeThreads : OpenedPages {
    // Clicks the first enabled button with the caption and doesn't wait for one, so the page must
    // already offer it.
    void Press(const QWidget& page, const char* caption)
    {
        for (CButton* button : FindFields<CButton>(page)) {
            if (button->text() == QString::fromLatin1(caption) && button->isEnabled())
                return button->click();
        }
        ADD_FAILURE() << caption << " can't be pressed";
    }
};

TEST_F(FailureModeThreads, ShowsWhatTheDeviceSays)
{
    const QWidget& page = Open(1601).GetPage();
    CClock& clock = control->GetController().GetClock();
    const auto shows = [&](const char* text) {
        return Waits([&] {
            clock.Advance(std::chrono::milliseconds(20));
            return HasLabel(page, text);
        });
    };
    EXPECT_TRUE(shows("Failure mode deactivated."));
    CButton& activate = *FindFields<CButton>(page).front();
    activate.setFocus();
    QTest::keyClick(&activate, Qt::Key_Return);
    // The second Return goes to whatever has the focus after the first one. It must neither leave
    // the page nor take the order back.
    QTest::keyClick(page.window()->focusWidget(), Qt::Key_Return); // once too often
    EXPECT_EQ(1601, control->GetController().GetActiveViewId());
    EXPECT_TRUE(HasLabel(page, "Failure mode is being activated"));
    EXPECT_TRUE(shows("Failure mode activated."));
    control->SavePicture("failure-mode");

    // Somebody else has ended it.
    positioner.Run([](CPositionerChannel& channel) {
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 164);
        // Written straight into the device, so the page has sent nothing and can learn of it only
        // by asking. A first byte of 34 ends the mode; the order to begin it is counted as 33
        // further down.
        channel.device.Write(slot, index, { 34, 0, 0, 0, 0, 0, 0, 0, 0 });
    });
    clock.Advance(std::chrono::seconds(30));
    EXPECT_TRUE(shows("Failure mode deactivated."));
    Press(page, "Activate");
    EXPECT_TRUE(shows("Failure mode activated."));

    // The order goes out although the user leaves at once.
    Press(page, "Deactivate");
    // Nothing is awaited between the click and the page change, so the order has to outlive the
    // page that gave it.
    Open(1600);
    Open(1601);
    EXPECT_TRUE(shows("Failure mode deactivated."));

    for (const auto& [caption, outcome] :
        { std::pair("Activate", "Failure mode activated."), { "Deactivate", "Failure mode deactivated." } }) {
        // With a count of 1 the fault hits a single write, and the outcome must still be reached
        // without a second click.
        positioner.Run([](CPositionerChannel& channel) { channel.faultCount = 1; });
        SetFault("WriteRequest", EBusFault::DeviceError); // the order alone is lost
        Press(page, caption);
        EXPECT_TRUE(Passes([&] { return HasLabel(page, outcome); }));
    }

    // Without a count the fault lasts, so the order can't get through by being repeated.
    positioner.Run([](CPositionerChannel& channel) { channel.faultCount.reset(); });
    SetFault("WriteRequest", EBusFault::DeviceError);
    Press(page, "Activate");
    // The limit is met from both sides: one second before LongestChange the page still waits, and
    // two seconds later, one past the limit, it has given up.
    clock.Advance(LongestChange - std::chrono::seconds(1));
    EXPECT_TRUE(HasLabel(page, "Failure mode is being activated"));
    clock.Advance(std::chrono::seconds(2));
    EXPECT_TRUE(HasLabel(page, "There is no response from the device"));
    SetFault({}, EBusFault::None);
    Press(page, "Deactivate");
    EXPECT_TRUE(shows("Failure mode deactivated."));
}

// It refuses the question, and somebody else may have changed it.
TEST_F(FailureModeThreads, ClaimsNothingThatTheDeviceNoLongerConfirms)
{
    // Opens the page only if another one is active. A second call for the same view thus sees the
    // mark change in place, without the fresh start that opening would give. An old mark is told
    // from a current one by its graphics effect alone, as the text stays the same.
    const auto showsMark = [&](std::int32_t viewId, bool isOld) {
        if (control->GetController().GetActiveViewId() != viewId)
            Open(viewId);
        const QWidget& page = control->GetController().GetView(viewId)->GetPage();
        return Passes([&] {
            return std::ranges::any_of(FindFields<CLabel>(page), [&](const CLabel* label) {
                return label->text() == QStringLiteral("F M") && label->isVisible()
                    && (label->graphicsEffect() != nullptr) == isOld;
            });
        });
    };
    // Looks at page 1601 without opening it, so the caller must have done that.
    const auto says = [&](const char* text) {
        const QWidget& page = control->GetController().GetView(1601)->GetPage();
        return Passes([&] { return HasLabel(page, text); });
    };
    const QWidget& page = Open(1601).GetPage();
    EXPECT_TRUE(says("Failure mode deactivated."));
    // The slow bus keeps the order under way while the page is changed; without it the order might
    // be done before that.
    SetBusTime(std::chrono::milliseconds(100));
    Press(page, "Activate");
    Open(1300); // while the order is on its way
    SetBusTime({});
    EXPECT_TRUE(showsMark(1300, false));
    SetFault({}, EBusFault::DeviceError);
    EXPECT_TRUE(showsMark(1300, true));
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(showsMark(1300, false)) << "the page is still open";
    // Writes get through here and only this read fails. The mark must turn old all the same.
    SetFault("ReadRequest 2/180", EBusFault::DeviceError); // the answer alone
    EXPECT_TRUE(showsMark(1500, true));
    Open(1601);
    EXPECT_TRUE(says("There is no response from the device"));
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(showsMark(1500, false));
    // Now the writes fail and the reads work, the reverse of the case before.
    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_TRUE(showsMark(1400, true));
    control->SavePicture("failure-mode-unknown");
    EXPECT_TRUE(HasLabel(Open(1601).GetPage(), "There is no response from the device"));

    positioner.Run([](CPositionerChannel& channel) {
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 164);
        channel.device.Write(slot, index, { 34, 0, 0, 0, 0, 0, 0, 0, 0 });
    });
    // The device has left the mode while the fault lasted, so the page must show the new state and
    // not the one it knew before.
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(says("Failure mode deactivated."));
    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_TRUE(says("There is no response from the device"));
}

TEST_F(FailureModeThreads, SendsNoOrderThatNobodyExpectsAnyMore)
{
    const QWidget& page = Open(1601).GetPage();
    CClock& clock = control->GetController().GetClock();
    Settle();
    SetBusTime(std::chrono::seconds(1));
    // The list is emptied so that any entry in it proves that a request has begun since then. With
    // one second of bus time that request holds up the order pressed next.
    positioner.Run([](CPositionerChannel& channel) { channel.requests.clear(); });
    clock.Advance(std::chrono::seconds(2));
    ASSERT_TRUE(Waits([&] {
        bool isBusy = false;
        positioner.Run([&](CPositionerChannel& channel) { isBusy = !channel.requests.empty(); });
        return isBusy;
    }));
    Press(page, "Activate");
    // The order expires while it still waits for the bus. Once the bus is quick again, no command
    // 33 may reach the device.
    clock.Advance(LongestChange + std::chrono::seconds(1));
    EXPECT_TRUE(HasLabel(page, "There is no response from the device"));
    SetBusTime({});
    Settle();
    positioner.Run([](CPositionerChannel& channel) {
        EXPECT_EQ(0, std::ranges::count(channel.device.GetCommands(), 33, &SDeviceCommand::request));
    });
}

TEST_F(FailureModeThreads, LetTheDeviceGoOutOfServiceForTests)
{
    const QWidget& page = Open(1300).GetPage();
    control->SavePicture("diagnostics");
    EXPECT_TRUE(Waits([&] { return HasLabel(page, "IN SERVICE"); }));
    Press(page, "OUT OF SERVICE");
    // The click on OUT OF SERVICE has to bring up the question at once, because Press doesn't wait
    // for "Yes".
    Press(page, "Yes");
    EXPECT_TRUE(Waits([&] { return HasLabel(page, "OUT OF SERVICE"); }));
    Press(page, "Ramp Test");
    EXPECT_EQ(1304, control->GetController().GetActiveViewId());
}

}
