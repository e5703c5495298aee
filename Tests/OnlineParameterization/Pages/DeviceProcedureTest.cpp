/*
 * Runs two procedures of a page against the simulated positioner, one begun by a device command
 * and followed by the reply to it, the other begun by writing a parameter and followed by reading
 * a status. Each change of state lands in the lists of the page, which the tests compare with the
 * expected order. Two clocks matter: LetPass moves the time of the device, so that a run can end,
 * while controller.clock moves the time of the page, on which its limits depend. Faults are set
 * before the request they shall hit and lifted before recovery is expected.
 */
#include "OnlineParameterization/Pages/DeviceProcedure.h"
#include "DTM/Foundation/TimeLimits.h"
#include "Tests/OnlineParameterization/PageWithDevice.h"

namespace {

using namespace std::chrono_literals;
using EState = CDeviceProcedure::EState;

// Status 0 counts as finished, but the device also shows 0 before a start. A procedure therefore
// cannot take a 0 for its end unless it knows that the run had begun. A status without a case of
// its own is a failure: 48, used further down, gives Failed.
EState JudgeTravelCalibration(std::uint32_t status)
{
    if (status == 0)
        return EState::Finished;
    if (status == 6)
        return EState::Waiting;
    return status == 1 ? EState::Running : EState::Failed;
}

struct CProcedurePage final : CDeviceView {
    static constexpr std::uint32_t CalibrationCommand = 68;
    static constexpr std::uint32_t CalibrationStatus = 69;

    explicit CProcedurePage(const SPageContext& context)
        : CDeviceView(1304, context, "page 447 100\n")
    {
        // Both procedures write to the same two lists, so a test that uses both must clear the
        // states between them. The tests clear states but not texts; after that, equal indexes no
        // longer belong together and texts.back() is the one to look at.
        for (auto* procedure : { &test, &calibration }) {
            procedure->onChange = [this, procedure] {
                states.push_back(procedure->GetState());
                texts.push_back(procedure->GetText().toStdString());
            };
        }
    }

    // Declared before the procedures, so that the lists exist before and outlive the callbacks
    // that write to them.
    std::vector<EState> states;
    std::vector<std::string> texts;
    CDeviceProcedure test { *this, { .name = "Ramp Test", .commands = { 24, 25 }, .pollPeriod = 20ms } };
    // Start and abort go through the same parameter, 68, whereas progress is read from 69.
    // StartWith gets the start parameter from the test; here it is known for the abort alone.
    CDeviceProcedure calibration { *this,
        { .name = "Travel Calibration",
            .statusParameter = CalibrationStatus,
            .judge = JudgeTravelCalibration,
            .abortParameter = CalibrationCommand,
            .pollPeriod = 20ms } };
};

class DeviceProcedureThreads : public PageWithDevice {
protected:
    static constexpr std::uint32_t RunRamp = 24;

    // The fixture owns the page, so the reference is valid until page.reset() or the next Open.
    // The page is stored before it is activated because the fixture passes updates on through that
    // pointer, and just to an active page.
    CProcedurePage& Open()
    {
        auto made = std::make_unique<CProcedurePage>(session->context);
        CProcedurePage& opened = *made;
        page = std::move(made);
        page->Activate();
        return opened;
    }
    // Looks at the present state, so one that comes and goes between two looks is missed. Tests
    // that care about the order compare the recorded states instead.
    bool Reaches(const CDeviceProcedure& procedure, EState state)
    {
        return Waits([&] { return procedure.GetState() == state; });
    }
};

TEST_F(DeviceProcedureThreads, FollowsATestToItsEnd)
{
    CProcedurePage& view = Open();
    ASSERT_TRUE(view.test.Start(RunRamp));
    ASSERT_TRUE(Reaches(view.test, EState::Running));
    // Without this the ramp would run on for as long as the test waits, since the device does not
    // advance by itself. That is also why Running could be awaited above without a race.
    LetPass(1min);
    ASSERT_TRUE(Reaches(view.test, EState::Finished));
    EXPECT_EQ((std::vector { EState::Starting, EState::Running, EState::Finished }), view.states);
    EXPECT_EQ("Ramp Test finished.", view.texts.back());

    // The device remembers the success of the one before.
    SetFault("WriteRequest", EBusFault::DeviceError);
    // Start returns true although the write will be refused: it tells that the order was accepted
    // here, and the refusal arrives later as a state. Finished at this point would be the result
    // of the first run.
    ASSERT_TRUE(view.test.Start(RunRamp));
    ASSERT_TRUE(Reaches(view.test, EState::Refused));
    SetFault({}, EBusFault::None);
    // Without the right to edit, nothing is ordered at all, so the answer is false at once rather
    // than a later Refused.
    controller.isEditAllowed = false;
    EXPECT_FALSE(view.test.Start(RunRamp));
}

TEST_F(DeviceProcedureThreads, NamesTheReasonOfAFailure)
{
    CProcedurePage& view = Open();
    // The write itself succeeds, and it is the reply of the device that turns the command down.
    // Hence Failed with a reason, and not Refused.
    ASSERT_TRUE(view.test.Start(99)); // no such command
    ASSERT_TRUE(Reaches(view.test, EState::Failed));
    EXPECT_EQ("Ramp Test failed. INVALID_SELECTION", view.texts.back());
}

TEST_F(DeviceProcedureThreads, AbortsWhatRunsAlsoAfterTheUserWasElsewhere)
{
    CProcedurePage* view = &Open();
    ASSERT_TRUE(view->test.Start(RunRamp));
    ASSERT_TRUE(Reaches(view->test, EState::Running));
    // Leaving and returning must not drop the state, and it is compared at once, without waiting
    // for a new answer of the device.
    view->Deactivate();
    view->Activate();
    EXPECT_EQ(EState::Running, view->test.GetState());
    // Destroys the procedure that made the start. The next one has never been started and must
    // learn from the device that a ramp is running before it can abort it.
    page.reset();
    view = &Open(); // as after a restart
    ASSERT_TRUE(Reaches(view->test, EState::Running));
    ASSERT_TRUE(view->test.Abort());
    EXPECT_TRUE(Reaches(view->test, EState::Aborted));
    EXPECT_EQ(DeviceCommand::Abort, GetLastCommand());

    ASSERT_TRUE(view->test.Start(RunRamp));
    ASSERT_TRUE(Reaches(view->test, EState::Running));
    controller.clock.Advance(1ms); // from now on time passes here alone
    SetFault("ReadRequest", EBusFault::DeviceError); // nobody hears of its success
    // Cleared so that the wait below is not met by an update from before the abort.
    control->updates.clear();
    ASSERT_TRUE(view->test.Abort());
    ASSERT_TRUE(Hears("106 199"));
    positioner.Run([](CPositionerChannel& channel) { // has the abort, and goes on
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 164);
        // The first byte names the ramp and the second says that it is in progress, so later reads
        // show the ramp at work in spite of the abort.
        const Bytes record { RunRamp, std::uint8_t(CDeviceCommand::EStatus::InProgress), 0, 0, 0, 0, 0, 0, 0 };
        channel.device.Set(slot, index, record, true);
    });
    SetFault({}, EBusFault::None);
    // Goes in steps of one second, each with its transfers completed, so that the procedure hears
    // repeatedly of the running ramp until the limit for the abort has passed.
    for (TimeLimit::Duration passed {}; passed < TimeLimit::Telegram + 2s; passed += 1s) {
        controller.clock.Advance(1s);
        ASSERT_TRUE(Finish());
    }
    EXPECT_TRUE(Waits([&] { return view->texts.back() == "Ramp Test still runs. Abort again."; }));
}

TEST_F(DeviceProcedureThreads, TellsWhatEndedWhileItsPageWasLeft)
{
    CProcedurePage& view = Open();
    ASSERT_TRUE(view.test.Start(RunRamp));
    ASSERT_TRUE(Reaches(view.test, EState::Running));
    view.Deactivate();
    LetPass(1min);
    // Puts another command on top of the ramp while the page is away. When the page returns, the
    // newest command of the device is no longer its own, and it must still find out how the ramp
    // ended. The question is repeated until it has arrived.
    ASSERT_TRUE(Waits([&] {
        session->command.AskFailureMode(); // as every page does
        return GetLastCommand() == DeviceCommand::AskFailureMode;
    }));
    // A page that is left is told nothing, so its last state is still Running although the ramp is
    // long over.
    EXPECT_EQ(EState::Running, view.states.back());
    view.Activate();
    EXPECT_TRUE(Waits([&] { return view.states.back() == EState::Finished; }));
}

TEST_F(DeviceProcedureThreads, FollowsACalibrationByItsStatus)
{
    CProcedurePage& view = Open();
    ASSERT_TRUE(view.calibration.StartWith(CProcedurePage::CalibrationCommand, 2));
    ASSERT_TRUE(Reaches(view.calibration, EState::Running));
    LetPass(1min);
    ASSERT_TRUE(Reaches(view.calibration, EState::Finished));
    EXPECT_EQ((std::vector { EState::Starting, EState::Running, EState::Finished }), view.states)
        << "the status before the start is no success";

    // A second run on the same object: the Finished of the first must neither block the start nor
    // be taken for the result of the abort.
    ASSERT_TRUE(view.calibration.StartWith(CProcedurePage::CalibrationCommand, 2));
    ASSERT_TRUE(Reaches(view.calibration, EState::Running));
    ASSERT_TRUE(view.calibration.Abort());
    EXPECT_TRUE(Reaches(view.calibration, EState::Aborted));

    ASSERT_TRUE(view.calibration.StartWith(CProcedurePage::CalibrationCommand, 2));
    ASSERT_TRUE(Reaches(view.calibration, EState::Running));
    controller.clock.Advance(1ms); // from now on time passes here alone
    ASSERT_TRUE(FinishAndHear());
    ASSERT_TRUE(view.calibration.Abort());
    // The abort must be through before the status is put back below; otherwise it would arrive
    // afterwards and end the calibration after all.
    ASSERT_TRUE(Finish());
    positioner.Run([](CPositionerChannel& channel) { // has the abort, and goes on
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 34);
        // Place 34 holds what is read as parameter 69. Its value 1 is Running for
        // JudgeTravelCalibration, so the device seems to have ignored the abort.
        channel.device.Set(slot, index, EncodeRecord("b1"));
    });
    controller.clock.Advance(TimeLimit::Telegram + 1s);
    EXPECT_TRUE(Waits([&] { return view.texts.back() == "Travel Calibration still runs. Abort again."; }));
}

TEST_F(DeviceProcedureThreads, AbortsACalibrationAlsoWhenThePageIsGone)
{
    CProcedurePage& view = Open();
    ASSERT_TRUE(view.calibration.StartWith(CProcedurePage::CalibrationCommand, 2));
    ASSERT_TRUE(Reaches(view.calibration, EState::Running));
    // Set after the start, so that the calibration runs but the abort cannot reach the device.
    SetFault("WriteRequest", EBusFault::DeviceError);
    ASSERT_TRUE(view.calibration.Abort());
    EXPECT_TRUE(Waits([&] { return view.texts.back() == "Travel Calibration still runs. Abort again."; }));
    EXPECT_TRUE(session->command.IsAbortDue()) << "nobody may close the user interface without a question";
    // With the page go both procedures. The abort is still due in session->command, which outlives
    // them and has to bring it to the device once writes work again.
    page.reset();
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Waits([&] {
        // No page polls any more, so each look has to ask for the status itself. It stays 1 until
        // the abort has worked.
        session->device.RequestRead(CProcedurePage::CalibrationStatus);
        return session->device.GetValue(CProcedurePage::CalibrationStatus) != QStringLiteral("1");
    }));
    EXPECT_TRUE(Waits([&] { return !session->command.IsAbortDue(); }));
}

TEST_F(DeviceProcedureThreads, EndsWhateverElseTheDeviceDoesNotStop)
{
    CProcedurePage& view = Open();
    ASSERT_TRUE(view.calibration.StartWith(CProcedurePage::CalibrationCommand, 2));
    ASSERT_TRUE(Reaches(view.calibration, EState::Running));
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 163);
    // Fails writes to this one place, while the calibration is started and aborted through place
    // 33. Thus one abort stays without success and the other gets through.
    SetFault("WriteRequest " + std::to_string(slot) + '/' + std::to_string(index), EBusFault::DeviceError);
    // A second user of the same session->command, as another page would be. Its unfinished abort
    // must not keep the calibration from reaching Aborted.
    CDeviceCommand::CCaller other(session->command, [](const auto&) {});
    ASSERT_TRUE(other.AbortBy(ParameterId::PstParamsPstMode, 0));
    ASSERT_TRUE(view.calibration.Abort());
    EXPECT_TRUE(Reaches(view.calibration, EState::Aborted));
    SetFault({}, EBusFault::None);
}

// The device has not taken the first one, of what was not begun here, and the user has then aborted something else.
TEST_F(DeviceProcedureThreads, EndsWithTheAbortOfAnotherPage)
{
    CProcedurePage& view = Open();
    SetFault("WriteRequest", EBusFault::DeviceError);
    // Abort is accepted without a start from this page, since the device may run something that
    // was begun elsewhere.
    ASSERT_TRUE(view.test.Abort());
    ASSERT_TRUE(Waits([&] { return view.texts.back() == "Ramp Test still runs. Abort again."; }));
    CDeviceCommand::CCaller other(session->command, [](const auto&) {});
    // This abort names no run that it belongs to. Once the device takes it, the procedure of the
    // page is over as well, without a second Abort on view.test.
    ASSERT_TRUE(other.Abort());
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Reaches(view.test, EState::Aborted));
}

// Over before the page looks: the device shows what it showed before.
TEST_F(DeviceProcedureThreads, DoesNotKnowWhatNobodyHasSeen)
{
    CProcedurePage& view = Open();
    // Makes the 0 known before the start, so that a 0 read later is no change that could pass for
    // an end.
    session->device.RequestRead(CProcedurePage::CalibrationStatus);
    ASSERT_TRUE(Finish());
    ASSERT_EQ("0", session->device.GetValue(CProcedurePage::CalibrationStatus).toStdString());
    controller.clock.Advance(1ms); // from now on time passes here alone
    for (const EBusFault fault : { EBusFault::None, EBusFault::AnswersAndRefuses }) { // the answer alone is lost
        ASSERT_TRUE(FinishAndHear()); // no read of before may see it at work
        view.states.clear();
        SetFault("WriteRequest", fault);
        ASSERT_TRUE(view.calibration.StartWith(CProcedurePage::CalibrationCommand, 2));
        ASSERT_TRUE(Finish());
        // The clock of the page stands still here, so the whole calibration passes between two
        // polls. Later reads give 0, which means Finished to the judge, but as Running was never
        // seen the result has to be Unseen.
        LetPass(1min);
        const auto countAnswers = [&] { return std::ranges::count(control->updates, "100 69"); };
        for (TimeLimit::Duration passed {}; passed < TimeLimit::Beginning + 2s; passed += 1s) {
            // Counted before the clock moves, so that the wait needs an answer to a new read. The
            // second condition ends the wait when the procedure is over and polls no more.
            const auto before = countAnswers();
            controller.clock.Advance(1s);
            ASSERT_TRUE(Waits([&] { return countAnswers() > before || !view.calibration.IsRunning(); }));
        }
        EXPECT_EQ((std::vector { EState::Starting, EState::Unseen }), view.states);
    }
}

// Somebody has calibrated it at the device, and the page reads that just when it starts a calibration of its own.
TEST_F(DeviceProcedureThreads, TakesNoStatusFromBeforeItsStartForItsEnd)
{
    CProcedurePage& view = Open();
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 34);
    const auto tellStatus = [&](const char* status) {
        positioner.Run([&](CPositionerChannel& channel) { channel.device.Set(slot, index, EncodeRecord(status)); });
    };
    // The page first learns 48 and the device then changes to 0. The read under way at the start
    // thus brings a new value that looks just like the end of a calibration.
    tellStatus("b48");
    session->device.RequestRead(CProcedurePage::CalibrationStatus);
    ASSERT_TRUE(Finish());
    ASSERT_EQ("48", session->device.GetValue(CProcedurePage::CalibrationStatus).toStdString());
    view.states.clear();
    tellStatus("b0");
    positioner.Run([](CPositionerChannel& channel) {
        // An earlier read of the same place is already on this list and would satisfy isAsked too
        // soon. The long bus time keeps the new read under way while the calibration is started.
        channel.requests.clear();
        channel.busTime = 100ms;
    });
    // As the start cannot succeed, Refused is the one right result. Finished or Failed would come
    // from a status older than the start.
    SetFault("WriteRequest", EBusFault::DeviceError);
    session->device.RequestRead(CProcedurePage::CalibrationStatus);
    const std::string read = "ReadRequest " + std::to_string(slot) + '/' + std::to_string(index);
    const auto isAsked = [&] {
        std::vector<std::string> requests;
        positioner.Run([&](CPositionerChannel& channel) { requests = channel.requests; });
        return std::ranges::count(requests, read) != 0;
    };
    ASSERT_TRUE(Waits(isAsked));
    ASSERT_TRUE(view.calibration.StartWith(CProcedurePage::CalibrationCommand, 2));
    EXPECT_TRUE(Reaches(view.calibration, EState::Refused));
    EXPECT_EQ((std::vector { EState::Starting, EState::Refused }), view.states);
}

// The device refuses the start and the abort, and remembers the success of the run before.
TEST_F(DeviceProcedureThreads, TakesNoSuccessFromBeforeForOneThatNeverBegan)
{
    CProcedurePage& view = Open();
    const auto startTest = [&] { return view.test.Start(RunRamp); };
    const auto startCalibration = [&] { return view.calibration.StartWith(CProcedurePage::CalibrationCommand, 2); };
    const std::pair<CDeviceProcedure&, std::function<bool()>> runs[]
        = { { view.test, startTest }, { view.calibration, startCalibration } };
    // The clock has to be moved at each look, because the polls depend on it; FinishAndHear then
    // lets the answers arrive before the state is compared.
    const auto comesTo = [&](const CDeviceProcedure& procedure, EState state) {
        return Waits([&] {
            controller.clock.Advance(100ms);
            return FinishAndHear() && procedure.GetState() == state;
        });
    };
    for (const auto& [procedure, start] : runs) {
        // A complete run comes first, so that the device has a success to remember when the next
        // start is refused.
        ASSERT_TRUE(start());
        ASSERT_TRUE(comesTo(procedure, EState::Running));
        LetPass(1min);
        ASSERT_TRUE(comesTo(procedure, EState::Finished));
        view.states.clear();
        SetFault("WriteRequest", EBusFault::DeviceError);
        // Slows the bus so that the abort can be given while the write of the start is still on
        // its way.
        positioner.Run([](CPositionerChannel& channel) { channel.busTime = 50ms; });
        // Called to empty the list: a write of the first run would otherwise end the wait below at
        // once.
        TakeRequests();
        ASSERT_TRUE(start());
        ASSERT_TRUE(Waits([&] { // too late to withdraw it
            return std::ranges::any_of(
                TakeRequests(), [](const std::string& request) { return request.starts_with("Write"); });
        }));
        ASSERT_TRUE(procedure.Abort());
        positioner.Run([](CPositionerChannel& channel) { channel.busTime = 0ms; });
        EXPECT_TRUE(Waits([&] { return view.texts.back().ends_with(" still runs. Abort again."); })) << "at once";
        for (int second = 0; second < 70; ++second) {
            controller.clock.Advance(1s);
            ASSERT_TRUE(FinishAndHear());
        }
        ASSERT_TRUE(Waits([&] { // what was entered for the record is shown for a while
            procedure.Ask();
            return session->device.GetValue(ParameterId::CalibrationCommandStatus) != QStringLiteral("0");
        }));
        ASSERT_TRUE(FinishAndHear());
        EXPECT_EQ(0, std::ranges::count(view.states, EState::Finished)) << view.texts.back();
        // Now the abort can arrive. This also leaves the device idle for the next round of the
        // loop.
        SetFault({}, EBusFault::None);
        ASSERT_TRUE(procedure.Abort());
        ASSERT_TRUE(comesTo(procedure, EState::Aborted));
    }
}

// It waits for a transfer.
TEST_F(DeviceProcedureThreads, StartsNothingThatNobodyExpectsAnyMore)
{
    CProcedurePage& view = Open();
    const std::function<bool()> starts[] = { [&] { return view.test.Start(RunRamp); },
        [&] { return view.calibration.StartWith(CProcedurePage::CalibrationCommand, 2); } };
    for (const auto& start : starts) {
        for (const bool isPageLeft : { false, true }) {
            view.states.clear();
            // The slow upload occupies the bus, so the start has to wait. The clock then passes
            // the limit for orders while it is still waiting, and it must be dropped instead of
            // being sent late.
            positioner.Run([](CPositionerChannel& channel) { channel.busTime = 20ms; });
            ASSERT_TRUE(Upload(u"7"));
            ASSERT_TRUE(start());
            if (isPageLeft)
                view.Deactivate();
            controller.clock.Advance(TimeLimit::Order + 1s);
            if (isPageLeft)
                view.Activate();
            controller.clock.Advance(1ms);
            EXPECT_EQ(EState::Refused, view.states.back());
            positioner.Run([](CPositionerChannel& channel) { channel.busTime = 0ms; });
            // Gives a start that was merely delayed the chance to show itself: when this read is
            // finished, a ramp would stand among the commands and a calibration would show a
            // status other than 0.
            session->device.RequestRead(CProcedurePage::CalibrationStatus);
            ASSERT_TRUE(Finish());
            EXPECT_EQ(EState::Refused, view.states.back());
            EXPECT_TRUE(GetCommands().empty());
            EXPECT_EQ("0", session->device.GetValue(CProcedurePage::CalibrationStatus).toStdString());
        }
    }
}

// The bus goes down when the device has the start.
TEST_F(DeviceProcedureThreads, CallsNothingRefusedThatMayRun)
{
    CProcedurePage& view = Open();
    // Else it would be the question of the header that is lost.
    ASSERT_TRUE(Waits([&] { return GetLastCommand() == DeviceCommand::AskFailureMode; }));
    ASSERT_TRUE(Finish());
    const auto followLostStart = [&](CDeviceProcedure& procedure, const std::string& request, const auto& start) {
        view.states.clear();
        positioner.Run([](CPositionerChannel& channel) { channel.requests.clear(); });
        // The write arrives and its answer does not, so the device runs what the page cannot be
        // sure of. Lost is the right state then, since Refused would claim that nothing runs.
        SetFault("WriteRequest", EBusFault::AnswerLost);
        ASSERT_TRUE(start());
        ASSERT_TRUE(Waits([&] {
            std::vector<std::string> requests;
            positioner.Run([&](CPositionerChannel& channel) { requests = channel.requests; });
            return std::ranges::count(requests, request) != 0;
        }));
        // Reads fail before the connection is cut; otherwise the page could see Running after
        // reconnecting and would never come to Lost.
        SetFault("ReadRequest", EBusFault::DeviceError);
        positioner.Run([](CPositionerChannel& channel) { channel.AbortConnection(); });
        ASSERT_TRUE(Finish());
        controller.clock.Advance(TimeLimit::Silence + 1s);
        EXPECT_EQ((std::vector { EState::Starting, EState::Lost }), view.states);
        SetFault({}, EBusFault::None);
        EXPECT_TRUE(Waits([&] {
            controller.clock.Advance(100ms);
            return procedure.GetState() == EState::Running;
        }));
    };
    const auto getWrite = [](std::uint8_t index) {
        const auto [slot, place] = CDeviceMemory::Locate(EDeviceBlock::Positioner, index);
        return "WriteRequest " + std::to_string(slot) + '/' + std::to_string(place);
    };
    followLostStart(view.test, getWrite(164), [&] { return view.test.Start(RunRamp); });
    // The lost start did begin the ramp. It is ended here so that the calibration meets an idle
    // device.
    ASSERT_TRUE(view.test.Abort());
    ASSERT_TRUE(Reaches(view.test, EState::Aborted));
    followLostStart(view.calibration, getWrite(33),
        [&] { return view.calibration.StartWith(CProcedurePage::CalibrationCommand, 2); });
}

TEST_F(DeviceProcedureThreads, SaysThatTheDeviceIsSilent)
{
    CProcedurePage& view = Open();
    ASSERT_TRUE(view.test.Start(RunRamp));
    ASSERT_TRUE(Reaches(view.test, EState::Running));
    SetFault({}, EBusFault::DeviceError);
    ASSERT_TRUE(FinishAndHear());
    controller.clock.Advance(TimeLimit::Silence + 1s);
    EXPECT_EQ(EState::Lost, view.test.GetState());
    // A silent device may still be running the ramp, so the user must be able to abort it.
    EXPECT_TRUE(view.test.CanAbort());
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Waits([&] {
        controller.clock.Advance(100ms);
        return view.test.GetState() == EState::Running;
    }));

    SetFault({}, EBusFault::DeviceError);
    ASSERT_TRUE(FinishAndHear());
    controller.clock.Advance(TimeLimit::Silence + 1s);
    ASSERT_TRUE(FinishAndHear()); // else a question of that time would be answered now
    ASSERT_EQ(EState::Lost, view.test.GetState());
    SetFault({}, EBusFault::None);
    // Started from Lost, where the old ramp may still run. The procedure therefore sends an abort
    // ahead of the new command.
    ASSERT_TRUE(view.test.Start(RunRamp));
    ASSERT_TRUE(Reaches(view.test, EState::Running));
    const auto commands = GetCommands();
    // Guards the index below, which would wrap around with fewer than two commands. With the
    // newest last, the list ends in Abort, 24, and size() - 2 is the abort.
    ASSERT_LE(2U, commands.size());
    EXPECT_EQ(DeviceCommand::Abort, commands[commands.size() - 2].request) << "the device would go on with the old one";
}

}
