/*
 * Opens the online control on a DTM whose device and bus are simulated, and judges it by visible
 * labels, clickable buttons and the id of the active view. Fault, device type and bus time are set
 * on the positioner before the step that is to meet them, because the control sets to work by
 * itself once it is open and connected. Shows and ShowsView wait while the window lives on, so
 * they also hold back the plain checks behind them until the state is reached. Hooks in
 * frame->onCall refer to locals of their test and are emptied before it ends, since TearDown still
 * works with the same frame.
 */
#include "OnlineParameterization/UICtrl.h"
#include "Tests/OnlineParameterization/OpenedControl.h"

namespace {

// The shared fixture leaves open which user interface it hosts, and MakeControl settles it here.
// Open calls it again for every opening, so a test that opens twice gets a second control on the
// same DTM.
struct OnlineControlThreads : DtmWithControl {
    ComPtr<CFdtActiveXImpl> MakeControl() const override { return MakeObject<CUICtrl>(); }
};

TEST_F(OnlineControlThreads, OpensWithTheDashboardOnceTheDeviceIsRead)
{
    Connect();
    // Slows the bus so that the reading lasts long enough for its message and the hidden
    // navigation area to be seen.
    SetBusTime(std::chrono::milliseconds(5));
    Open();
    EXPECT_TRUE(control->Shows(QStringLiteral("Reading the device")));
    EXPECT_TRUE(control->GetController().IsNavigationAreaHidden());
    control->SavePicture("reading");
    // Has to come before the checks below: it waits for the end of the reading, while they look
    // once and at once.
    EXPECT_TRUE(control->ShowsView(1100));
    EXPECT_FALSE(control->GetController().IsNavigationAreaHidden());
    EXPECT_TRUE(control->GetController().IsEditAllowed());
    control->SavePicture("opened");
}

TEST_F(OnlineControlThreads, TellsWhyTheDeviceCannotBeUsed)
{
    // prepare runs before Open, act after it, and an empty function is skipped. The first case
    // relies on its place: nothing has called Connect yet. Every round ends with a Connect, so the
    // others start connected.
    const struct {
        const char* name;
        std::function<void()> prepare;
        std::function<void()> act;
        const char* text;
    } cases[] = {
        { "not-connected", {}, {}, "no connection to the device yet" },
        { "silent", [&] { SetFault("ConnectRequest", EBusFault::Refuses); }, {}, "does not answer" },
        { "wrong", [&] { UseDevice("Another"); }, {}, "not the one that belongs here" },
        { "incomplete", [&] { SetFault("ReadRequest 2/", EBusFault::Refuses); }, {}, "could not be read completely" },
        { "cancelled", [&] { SetBusTime(std::chrono::milliseconds(5)); },
            [&] {
                EXPECT_TRUE(control->Shows(QStringLiteral("Reading the device")));
                EXPECT_TRUE(control->Click(QStringLiteral("Cancel")));
            },
            "was cancelled" },
    };
    for (const auto& [name, prepare, act, text] : cases) {
        SCOPED_TRACE(name);
        if (prepare)
            prepare();
        Open();
        if (act)
            act();
        EXPECT_TRUE(control->Shows(QString::fromLatin1(text)));
        EXPECT_FALSE(control->GetController().IsNavigationAreaHidden());
        control->SavePicture(name);
        if (name != std::string("not-connected")) {
            // Takes back whatever prepare did, without asking which of the three it was, so that
            // "Try again" meets a bus and a device that are in order. Without it the next round
            // would inherit the trouble too.
            SetFault({}, EBusFault::None);
            SetBusTime({});
            UseDevice("Y6 PA");
            EXPECT_TRUE(control->Click(QStringLiteral("Try again")));
        } else
            Connect(); // is enough
        EXPECT_TRUE(control->ShowsView(1100));
        EXPECT_TRUE(control->Close());
        control.reset();
        EXPECT_TRUE(dtm.ReleaseCommunication()); // the next one has to read the device anew
        Connect();
    }
}

TEST_F(OnlineControlThreads, TellsWhoMayOnlyLook)
{
    // SetUp has opened the DTM for its usual user. To get an observer it is released and taken
    // through the single steps again, and the chain stops at the first step that fails.
    EXPECT_TRUE(dtm.Release() && dtm.Create(CRegisteredDtm::ProgId) && dtm.InitNew() && dtm.SetEnvironment()
        && dtm.SetDeviceType() && dtm.SetUser(u"observer"));
    Connect();
    Open();
    EXPECT_TRUE(control->ShowsView(1100));
    EXPECT_TRUE(control->Shows(QStringLiteral("signed in as an observer")));
    EXPECT_FALSE(control->GetController().IsEditAllowed());
    control->SavePicture("observer");
    EXPECT_TRUE(control->Close());
    control.reset();

    // Open takes the place of the single steps, so the observer is gone and the refused lock is
    // the reason left for not being allowed to edit.
    EXPECT_TRUE(dtm.ReleaseCommunication() && dtm.Release() && dtm.Open(CRegisteredDtm::ProgId));
    Connect();
    // The answer is set anew at each call: LockDataSet is refused and everything else accepted. If
    // it were set for the lock alone, the refusal would stick to the calls that follow.
    frame->onCall = [&](const std::string& call) {
        frame->answer = call.starts_with("LockDataSet") ? VARIANT_FALSE : VARIANT_TRUE;
    };
    Open();
    EXPECT_TRUE(control->Shows(QStringLiteral("in use elsewhere")));
    EXPECT_FALSE(control->GetController().IsEditAllowed());
    control->SavePicture("locked");
    frame->onCall = {};
}

TEST_F(OnlineControlThreads, SpeaksTheLanguageOfTheDtm)
{
    Connect();
    Open();
    EXPECT_TRUE(control->ShowsView(1100));
    INavigationArea& navigation = *control->GetController().GetNavigationArea();
    // Leaves the first page, so that the check after the change of language can tell a kept
    // selection from one that fell back to the start.
    EXPECT_TRUE(navigation.SelectView(1200));
    EXPECT_TRUE(dtm.ReleaseCommunication()); // a frame may change it only then
    EXPECT_TRUE(control->Shows(QStringLiteral("There is no connection to the device.")));
    control->SavePicture("disconnected");
    constexpr LONG German = 1031;
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->SetLanguage(German, answer); }));
    // Waits until the new language has reached the window. The tree is read directly afterwards
    // and could still bear the old texts without this.
    EXPECT_TRUE(control->Shows(QStringLiteral("Alarme:")));
    EXPECT_EQ(QStringLiteral("Übersicht"), navigation.FindItemByViewId(1100)->text(0));
    // The items have new texts by now, yet the view chosen before the change is still the selected
    // one.
    EXPECT_EQ(1200, navigation.GetItemData(navigation.GetSelectedItem())->viewId);
    control->SavePicture("german");
    constexpr LONG English = 1033;
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->SetLanguage(English, answer); }));
}

// A menu page of the DTM, whose fields it describes, and a method that asks the user.
TEST_F(OnlineControlThreads, ShowsWhatTheDtmDescribes)
{
    constexpr std::int32_t Measurements = 1005014;
    constexpr std::int32_t MethodPage = 999999;
    Connect();
    Open();
    EXPECT_TRUE(control->ShowsView(1100));
    CUIController& controller = control->GetController();
    // Activates the page directly instead of selecting it in the tree, so the selection stays on
    // 1100. The end of this test builds on that.
    controller.ActivateView(Measurements);
    EXPECT_EQ(Measurements, controller.GetActiveViewId());
    control->SavePicture("described");

    // Sends the controller the event of a pushed button with this id, with no need to find the
    // button on the page.
    CActionEvent start(0, CActionEvent::Push, QStringLiteral("mode_method"));
    EXPECT_TRUE(controller.FireEvent(start));
    EXPECT_TRUE(control->ShowsView(MethodPage));
    EXPECT_TRUE(controller.IsNavigationAreaHidden());
    // A running method holds the control open: the request to close is turned down, and the test
    // goes on with the same window.
    EXPECT_FALSE(control->Close());
    control->SavePicture("method");
    // The method may ask with either button. Cancel is tried when there is no OK to click.
    EXPECT_TRUE(control->Click(QStringLiteral("OK")) || control->Click(QStringLiteral("Cancel")));
    EXPECT_FALSE(controller.IsEditAllowed()) << "until the next page";
    // Notice hidden or not is compared with the reverse of the flag. Without a userLevel the flag
    // is false, so isHidden has to be true; with the observer it is true, so isHidden has to be
    // false and the notice shows.
    for (const auto& [information, isToldObserver] :
        { std::pair(u"<DTMInfo/>", false), { u"<DTMInfo userLevel='observer'/>", true } }) {
        EXPECT_TRUE(controller.OnUpdateUI(ControlUpdate::StatusChanged, information));
        EXPECT_NE(isToldObserver, control->GetWindow().notice->isHidden());
    }
    // Takes back the observer that the last round has set. The check for planningEngineer further
    // down depends on it.
    controller.SetUserLevel({});
    // What can only be cancelled is.
    EXPECT_TRUE(WaitFor([&] {
        if (!control->Click(QStringLiteral("OK")))
            control->Click(QStringLiteral("Cancel"));
        return controller.GetActiveViewId() != MethodPage;
    }));
    // The method returns to the page it was started from, not to the one selected in the tree.
    EXPECT_TRUE(control->ShowsView(Measurements));
    EXPECT_FALSE(controller.IsNavigationAreaHidden());
    EXPECT_EQ(QStringLiteral("planningEngineer"), controller.GetUserLevel());
    EXPECT_TRUE(controller.GetNavigationArea()->SelectView(1100)); // where it still stands
    EXPECT_EQ(1100, controller.GetActiveViewId());
}

TEST_F(OnlineControlThreads, LeavesTheUserInHisMethodWhenTheConnectionIsRenewed)
{
    constexpr std::int32_t MethodPage = 999999;
    constexpr std::int32_t ConsistencyPage = 99999;
    Connect();
    Open();
    EXPECT_TRUE(control->ShowsView(1100));
    CUIController& controller = control->GetController();
    // Starts the method from a page other than the first, so that its end can show that the user
    // comes back to where he was.
    controller.GetNavigationArea()->SelectView(1500);
    CActionEvent start(0, CActionEvent::Push, QStringLiteral("mode_method"));
    EXPECT_TRUE(controller.FireEvent(start));
    EXPECT_TRUE(control->ShowsView(MethodPage));
    // As when the DTM has another look at the device that answers now.
    EXPECT_TRUE(controller.OnUpdateUI(ControlUpdate::IdentityCheckStarted, {}));
    EXPECT_EQ(MethodPage, controller.GetActiveViewId());
    // The connection breaks while the method still has its page open. From here on the test
    // follows what the user sees until the page goes.
    positioner.Run([](CPositionerChannel& channel) { channel.AbortConnection(); });
    // Until it has ended, its page is there, with the way to cancel it.
    EXPECT_TRUE(WaitFor([&] {
        if (!control->Click(QStringLiteral("OK")))
            control->Click(QStringLiteral("Cancel"));
        // Looked at in every poll, because the page could appear for a moment and be gone again by
        // the end.
        EXPECT_NE(ConsistencyPage, controller.GetActiveViewId());
        // Without HasFailure a failed expectation would be repeated every few milliseconds until
        // the time limit of WaitFor.
        return controller.GetActiveViewId() != MethodPage || HasFailure();
    }));
    EXPECT_TRUE(control->ShowsView(1500));
    EXPECT_FALSE(controller.IsNavigationAreaHidden());
}

TEST_F(OnlineControlThreads, KeepsPagesThatHoldEntries)
{
    Connect();
    Open();
    EXPECT_TRUE(control->ShowsView(1100));
    CUIController& controller = control->GetController();
    INavigationArea& navigation = *controller.GetNavigationArea();
    EXPECT_TRUE(navigation.SelectView(1507));
    // The pointer turns null when the page is deleted, which is how the test tells below whether a
    // page was kept or given up.
    const QPointer<CApplicationViewBase> changed = controller.GetView(1507);
    changed->SetState(EDataState::Modified);
    const auto bearsSign
        = [&](std::int32_t viewId) { return navigation.GetItemData(navigation.FindItemByViewId(viewId))->state == 3; };
    EXPECT_TRUE(navigation.SelectView(1508));
    const QPointer<CApplicationViewBase> unchanged = controller.GetView(1508);
    // Twenty changes between two other pages give the control reason to let go of those opened
    // before. The last round, 19, is odd and ends on 1501, so neither 1507 nor 1508 is the active
    // page when they are checked.
    for (int round = 0; round < 20; ++round)
        EXPECT_TRUE(navigation.SelectView(round % 2 == 0 ? 1500 : 1501));
    // Pages given up with deleteLater live on until their event is handled. Handling it here makes
    // the null check on the next lines reliable.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_TRUE(changed);
    EXPECT_FALSE(unchanged);
    // The entry was made on 1507, but 1500, where this test has changed nothing, bears the sign as
    // well.
    EXPECT_TRUE(bearsSign(1507) && bearsSign(1500));
    // A device that cannot be used has the tree built anew.
    EXPECT_TRUE(dtm.ReleaseCommunication());
    UseDevice("Another");
    Connect();
    EXPECT_TRUE(control->Shows(QStringLiteral("not the one that belongs here")));
    // Both have to outlast the rebuilding: the page object with its entry, and the sign on the
    // item, which is looked up again by view id because the old item may be gone.
    EXPECT_TRUE(changed && bearsSign(1507));
    control->SavePicture("entries");
}

TEST_F(OnlineControlThreads, StandsBesideAnother)
{
    // Declared before the DTM that uses it, so it is destroyed after it.
    CSimulatedPositioner otherPositioner;
    CHostedDtm other(frame, u"FV 8");
    ASSERT_TRUE(other.Open(CRegisteredDtm::ProgId));
    EXPECT_TRUE(other.SetCommunication(otherPositioner.GetCommunication()));
    Open(); // not connected
    {
        // Lives in a scope of its own, so that this control is gone before its DTM is released
        // below.
        const COpenedControl otherControl(MakeControl(), other.As<IDispatch>(), u"UI 2");
        EXPECT_TRUE(otherControl.ShowsView(1100));
        // The other DTM is connected and its pages are open, which must not have touched this
        // control. Then Connect serves this one alone.
        EXPECT_TRUE(control->Shows(QStringLiteral("no connection to the device yet")));
        Connect();
        EXPECT_TRUE(control->ShowsView(1100));
        EXPECT_TRUE(otherControl.Close());
    }
    EXPECT_TRUE(other.ReleaseCommunication() && other.Release());
    EXPECT_TRUE(control->GetController().GetNavigationArea()->SelectView(1500));
    EXPECT_TRUE(control->GetController().IsEditAllowed());
    // TearDown does the same for the positioner of the fixture, but knows nothing of this second
    // one.
    otherPositioner.Run([](CPositionerChannel& channel) { channel.events.Reset(); });
}

TEST_F(OnlineControlThreads, ForgetsACancelThatCameTooLate)
{
    UseDevice("Another");
    Connect();
    Open();
    // Clicked right after Open, without waiting for a message. The finding about the device still
    // wins over the cancel.
    EXPECT_TRUE(control->Click(QStringLiteral("Cancel")));
    EXPECT_TRUE(control->Shows(QStringLiteral("not the one that belongs here")));
    UseDevice("Y6 PA");
    // A cancel that was kept from before would end this new attempt at once, and the view would
    // not appear.
    EXPECT_TRUE(control->Click(QStringLiteral("Try again")));
    EXPECT_TRUE(control->ShowsView(1100));
}

TEST_F(OnlineControlThreads, OpensItsPagesWhenTheFrameHasTheRightDeviceIdentified)
{
    UseDevice("Another");
    Connect();
    Open();
    EXPECT_TRUE(control->Shows(QStringLiteral("not the one that belongs here")));
    UseDevice("Y6 PA");
    // Nothing is clicked from here on. The frame turns to the DTM itself, and the open control has
    // to notice the outcome and show its pages.
    const _bstr_t id = u"7";
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return dtm->InvokeFunctionRequest(id.GetBSTR(), MakeFunctionCall(u"12").GetBSTR(), answer);
    }));
    EXPECT_TRUE(control->ShowsView(1100));
}

TEST_F(OnlineControlThreads, BeginsAnewWhenSomethingElseHasEndedTheReading)
{
    SetBusTime(std::chrono::milliseconds(5));
    Connect();
    const auto openAndRead = [&] {
        Open();
        EXPECT_TRUE(control->Shows(QStringLiteral("Reading the device")));
    };
    openAndRead();
    EXPECT_TRUE(control->Close()); // which cancels it
    // The bus is made fast again between the release and the new connection, so that the slow time
    // belongs to the attempt that was cut off and the new one can finish soon.
    const auto reconnect = [&] {
        EXPECT_TRUE(dtm.ReleaseCommunication());
        EXPECT_TRUE(control->Shows(QStringLiteral("no connection to the device yet")));
        SetBusTime({});
        Connect();
        EXPECT_TRUE(control->ShowsView(1100));
    };
    // Opens a second control after the first was closed in the middle of its reading. "Reading the
    // device" has to appear again, so the cancelled reading does not count as done.
    openAndRead();
    reconnect();
    EXPECT_TRUE(control->Close());
    // The device has been read by now, so the control shows another message, for a much shorter
    // phase. 200 milliseconds make it long enough to be seen.
    SetBusTime(std::chrono::milliseconds(200));
    Open(); // what the pages share is being read
    EXPECT_TRUE(control->Shows(QStringLiteral("Connecting to the device")));
    reconnect();
}

TEST_F(OnlineControlThreads, OpensItsPagesWhenTheUserWaitsNoLonger)
{
    Connect();
    Open();
    EXPECT_TRUE(control->ShowsView(1100));
    EXPECT_TRUE(control->Close());
    SetBusTime(std::chrono::milliseconds(200));
    Open(); // the device has been read before
    EXPECT_TRUE(control->Shows(QStringLiteral("Connecting to the device")));
    EXPECT_TRUE(control->Click(QStringLiteral("Cancel")));
    // Checked without waiting: the page has to be active by the time the click returns, while the
    // bus is still slow.
    EXPECT_EQ(1100, control->GetController().GetActiveViewId());
    // Spares the closing and releasing in TearDown the slow bus.
    SetBusTime({});
}

TEST_F(OnlineControlThreads, WaitsForATransferThatRunsAlready)
{
    Connect();
    Open();
    EXPECT_TRUE(control->ShowsView(1100));
    EXPECT_TRUE(control->Close());
    SetBusTime(std::chrono::milliseconds(5));
    const _bstr_t id = u"7";
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        // The transfer is started through the DTM before the control is opened, so the control
        // finds it running and has not asked for it itself.
        return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
    }));
    Open();
    EXPECT_TRUE(control->Shows(QStringLiteral("Waiting for a transfer")));
    // Puts forward the clock of the user interface alone, while the transfer goes on at the pace
    // of the bus. A time limit that ran while waiting would be over now.
    control->GetController().GetClock().Advance(std::chrono::minutes(1));
    EXPECT_TRUE(control->Shows(QStringLiteral("Waiting for a transfer"))) << "the device is not silent";
    EXPECT_TRUE(control->ShowsView(1100));
}

TEST_F(OnlineControlThreads, TriesOnceForAPageThatIsOpenedAfterAFailure)
{
    SetFault("ReadRequest 2/", EBusFault::Refuses);
    int messages = 0;
    // Adds 1 for a call that begins with UserDialog and 0 for others, so messages counts what the
    // user is told.
    frame->onCall = [&](const std::string& call) { messages += call.starts_with("UserDialog"); };
    Connect();
    Open();
    EXPECT_TRUE(WaitFor([&] { return messages == 1; }));
    EXPECT_TRUE(control->Shows(QStringLiteral("could not be read completely")));
    // Opening a page after the failure is worth one more attempt. With the fault still set it
    // brings the second message.
    EXPECT_TRUE(control->GetController().GetNavigationArea()->SelectView(1506));
    EXPECT_TRUE(WaitFor([&] { return messages > 1; }));
    // Lets everything that is under way come to its end. Without it a third message could arrive
    // after the check and go unnoticed.
    Settle();
    EXPECT_EQ(2, messages);
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(control->Click(QStringLiteral("Try again")));
    // The new attempt opens the page the user chose meanwhile, not the first one.
    EXPECT_TRUE(control->ShowsView(1506));
    frame->onCall = {};
}

TEST_F(OnlineControlThreads, ShowsOldValuesAsOldUntilTheDeviceAnswersAgain)
{
    Connect();
    Open();
    EXPECT_TRUE(control->ShowsView(1100));
    EXPECT_TRUE(control->GetController().GetNavigationArea()->SelectView(1500));
    auto& page = *control->GetController().GetView(1500);
    SetFault("ReadRequest", EBusFault::CommunicationError);
    // The page reads again as its clock goes on, so the fault is met after some seconds of the
    // user interface's time, which pass quickly here.
    EXPECT_TRUE(Passes([&] { return page.IsOld(); }, std::chrono::seconds(1)));
    EXPECT_TRUE(control->Shows(QStringLiteral("does not answer. The values shown are old. Last answer: ")));
    control->SavePicture("old");
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Passes([&] { return !page.IsOld(); }, std::chrono::seconds(1)));
    EXPECT_TRUE(control->GetWindow().notice->isHidden());

    // Set before the abort, so that the attempt to connect again already meets the refusal.
    SetFault("ConnectRequest", EBusFault::Refuses);
    positioner.Run([](CPositionerChannel& channel) { channel.AbortConnection(); });
    // WaitFor is enough here: the lost connection itself makes the values old, without the clock
    // being put forward.
    EXPECT_TRUE(WaitFor([&] { return page.IsOld(); }));
    EXPECT_TRUE(control->GetController().IsEditAllowed()) << "an abort opens the connection again";
    control->SavePicture("lost");
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Passes([&] { return !page.IsOld(); }, std::chrono::seconds(1)));
}

TEST_F(OnlineControlThreads, LeavesABadBusInPeace)
{
    using namespace std::chrono_literals;
    Connect();
    Open();
    EXPECT_TRUE(control->ShowsView(1100));
    EXPECT_TRUE(control->GetController().GetNavigationArea()->SelectView(1502));
    auto& page = *control->GetController().GetView(1502);
    const struct {
        const char* name;
        const char* request;
        EBusFault fault;
        // Empty lets a connection last, 0ms ends it at once, and 300ms ends it in the middle of
        // its work.
        std::optional<std::chrono::milliseconds> connectionTime;
        int messages; // to the frame
    } cases[] = {
        { "refuses each connection", "ConnectRequest", EBusFault::Refuses, {}, 1 },
        { "ends each connection", "", EBusFault::None, 0ms, 1 },
        { "ends it when it is used", "ReadRequest", EBusFault::Aborts, {}, 0 }, // which is the same to the frame
        { "ends it after a while", "", EBusFault::None, 300ms, 0 },
        { "gives no answer", "ReadRequest", EBusFault::CommunicationError, {}, 1 },
    };
    for (const auto& [name, request, fault, connectionTime, messages] : cases) {
        SCOPED_TRACE(name);
        // Starts every case from a device that answers: the page has to offer Read again, and a
        // read has to succeed. This also proves that the control has recovered from the case
        // before.
        ASSERT_TRUE(Passes([&] { return CanClick("Read"); }));
        EXPECT_TRUE(control->Click(QStringLiteral("Read")));
        ASSERT_TRUE(Passes([&] { return HasLabel(page.GetPage(), "Read request is successful"); }));
        // Empties the record of the frame, so that the messages counted at the end belong to this
        // case.
        frame->TakeCalls();
        SetFault(request, fault);
        // Old requests go, the new connection time is set and the connection is cut in one step,
        // so the count below covers the attempts made after this abort.
        positioner.Run([&](CPositionerChannel& channel) {
            channel.requests.clear();
            channel.connectionTime = connectionTime;
            channel.AbortConnection();
        });
        const auto start = std::chrono::steady_clock::now();
        std::chrono::steady_clock::duration passed {};
        // Every poll puts the clock forward by half a second. With one every 2 milliseconds, up to
        // some 750 of them in 1.5 seconds make more than six minutes for the pages, so a control
        // that retried by its own clock would flood the bus.
        EXPECT_TRUE(WaitFor([&] { // the pages live fast meanwhile
            control->GetController().GetClock().Advance(500ms);
            passed = std::chrono::steady_clock::now() - start;
            return passed > 1500ms;
        }));
        // With 300ms connections come and go, and the button may be found in either state, so that
        // case is left out.
        EXPECT_TRUE(CanClick("Default") || connectionTime == 300ms) << "nothing new is known";
        positioner.Run([&](CPositionerChannel& channel) {
            // Measured in real time, at most one attempt a second after the first. When passed is
            // 1.6 seconds, the division gives 1 and two ConnectRequests are allowed.
            EXPECT_GE(1 + passed / 1s, std::ranges::count(channel.requests, "ConnectRequest"));
            // SetFault does not touch the connection time, so it has to be taken back separately
            // before the next case.
            channel.connectionTime.reset();
        });
        SetFault({}, EBusFault::None);
        EXPECT_EQ(messages, std::ranges::count_if(frame->calls, [](const std::string& call) {
            return call.starts_with("OnErrorMessage");
        })) << testing::PrintToString(frame->calls);
    }
}

// Somebody else uses the DTM meanwhile.
TEST_F(OnlineControlThreads, BeginsAgainWhenTheDeviceHasAnsweredAndNotBefore)
{
    int messages = 0;
    frame->onCall = [&](const std::string& call) { messages += call.starts_with("UserDialog"); };
    const auto setConnectionTime = [&](std::optional<std::chrono::milliseconds> time) {
        positioner.Run([&](CPositionerChannel& channel) { channel.connectionTime = time; });
    };
    // Plays the other user: asks the DTM for a read past the control, then settles, so that any
    // message it causes is counted before the next line looks.
    const auto read = [&] {
        const _bstr_t deadband = u"87";
        EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
            return dtm.As<IParameterAccess>()->ManageEditSession(
                DataSource::Online, LONG(EEditRequest::Read), deadband.GetBSTR(), answer);
        }));
        Settle();
    };
    // Every connection ends as soon as it is made, so the device is found but of no use.
    setConnectionTime(std::chrono::milliseconds(0));
    Connect();
    Open();
    EXPECT_TRUE(control->Shows(QStringLiteral("does not answer")));
    read();
    read();
    EXPECT_TRUE(control->Shows(QStringLiteral("does not answer")));
    // The message of the first failure. The two failed reads of the other user must not make the
    // control try again and add their own.
    EXPECT_EQ(1, messages);
    setConnectionTime({});
    // Now the connection lasts and the read gets its answer. That alone has to open the pages,
    // without a click on "Try again".
    read();
    EXPECT_TRUE(control->ShowsView(1100));
    frame->onCall = {};
}

TEST_F(OnlineControlThreads, TriesAgainAfterTheBusHasEndedAFailedConnection)
{
    SetFault("ReadRequest 2/", EBusFault::Refuses);
    Connect();
    Open();
    EXPECT_TRUE(control->Shows(QStringLiteral("could not be read completely")));
    // Ends a connection whose reading has already failed. The control must not take it for a
    // connection it can still use when the user tries again.
    positioner.Run([](CPositionerChannel& channel) { channel.AbortConnection(); });
    SetFault({}, EBusFault::None);
    QTest::qWait(100); // the control has heard it
    EXPECT_TRUE(control->Click(QStringLiteral("Try again")));
    EXPECT_TRUE(control->ShowsView(1100));
}

TEST_F(OnlineControlThreads, CanBeClosedLaterThanAsked)
{
    Connect();
    Open();
    EXPECT_TRUE(control->ShowsView(1100));
    int requests = 0;
    // Refuses the requests to close and accepts all else, as a frame does that is not ready yet.
    frame->onCall = [&](const std::string& call) {
        const bool isRequest = call.starts_with("CloseActiveXControlRequest");
        requests += isRequest;
        frame->answer = isRequest ? VARIANT_FALSE : VARIANT_TRUE;
    };
    // One click brings one request at most. Waiting for the second shows that the button still
    // works after a refusal.
    EXPECT_TRUE(WaitFor([&] {
        control->Click(QStringLiteral("Close"));
        return requests > 1;
    }));
    frame->onCall = {};
}

TEST_F(OnlineControlThreads, ClosesAtAnyMoment)
{
    SetBusTime(std::chrono::milliseconds(1));
    // With a slow bus these waits fall into different stages, from just opened to well into the
    // reading or beyond. Each round starts with a new connection and a new control.
    for (const int wait : { 0, 1, 10, 30, 100, 300 }) {
        SCOPED_TRACE(wait);
        Connect();
        Open();
        QTest::qWait(wait);
        EXPECT_TRUE(control->Close());
        control.reset();
        EXPECT_TRUE(dtm.ReleaseCommunication());
    }
    // While the DTM asks or tells the user something.
    UseDevice("Another");
    bool isClosed = false;
    // Closes and destroys the control from inside a call of the DTM to the frame, the hardest
    // moment. Later dialogs find control empty and are passed over.
    frame->onCall = [&](const std::string& call) {
        if (!call.starts_with("UserDialog") || !control)
            return;
        isClosed = control->Close();
        control.reset();
    };
    Connect();
    Open();
    // Waits for the flag, since there is no control left to ask.
    EXPECT_TRUE(WaitFor([&] { return isClosed; }));
    frame->onCall = {};
}

}
