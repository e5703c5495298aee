/*
 * Drives commands from a caller through the session's command object to a simulated positioner and
 * checks what comes back as replies or in the session state. The fixture gathers the replies to
 * its own caller in one vector, and the tests wait until a matching one is in it. Time limits
 * follow the controller's clock, which the tests advance by hand, while the bus works on in real
 * time. So a slowed bus, a fault on some requests and a jump of the clock together decide whether
 * a command ends as answered, refused or lost.
 */
#include "DTM/Foundation/TimeLimits.h"
#include "Tests/OnlineParameterization/PageWithDevice.h"

#include <set>
#include <thread>

namespace {

using EOutcome = CDeviceCommand::EOutcome;
using EStatus = CDeviceCommand::EStatus;

class DeviceCommandThreads : public PageWithDevice {
protected:
    // A plain enum, so that the values convert to the numbers that Send takes and that
    // GetLastCommand gives back.
    enum ECommand : std::uint32_t {
        CalibratePressure = 2,
        RunRamp = 24,
        EnterFailureMode = 33,
        LeaveFailureMode = 34,
        AskAlarmSettings = 47
    };

    void SetUp() override
    {
        PageWithDevice::SetUp();
        // The base class has to be set up first, because the caller is attached to the command
        // object of its session.
        caller.emplace(session->command, [this](const auto& reply) { replies.push_back(reply); });
    }
    void TearDown() override
    {
        // Must come before the base class ends the session. It also matters for the members here:
        // replies is declared after caller and so is destroyed before it, and the callback writes
        // to replies.
        caller.reset();
        PageWithDevice::TearDown();
    }
    // Searches all replies gathered so far, not just the newest, so one from an earlier step can
    // satisfy it. Tests that send the same command again therefore clear replies first. Without a
    // status it asks for Clear, which means that a refusal must not carry a status along.
    bool Hears(std::uint32_t command, EOutcome outcome, EStatus status = EStatus::Clear)
    {
        return Waits([&] {
            return std::ranges::any_of(replies, [&](const auto& reply) {
                return reply.command == command && reply.outcome == outcome && reply.status == status;
            });
        });
    }

    std::optional<CDeviceCommand::CCaller> caller;
    std::vector<CDeviceCommand::SReply> replies;
};

TEST_F(DeviceCommandThreads, TellsEachCallerOfItsCommands)
{
    std::size_t others = 0;
    CDeviceCommand::CCaller other(session->command, [&](const auto&) { ++others; });
    // True means that the command was accepted for sending, not that the device has carried it
    // out. The three are sent without a wait in between.
    EXPECT_TRUE(caller->Send(LeaveFailureMode));
    EXPECT_TRUE(other.Send(AskAlarmSettings, 3));
    EXPECT_TRUE(caller->Send(EnterFailureMode));
    EXPECT_TRUE(Hears(EnterFailureMode, EOutcome::Answered, EStatus::Finished));
    EXPECT_TRUE(Hears(LeaveFailureMode, EOutcome::Answered, EStatus::Finished));
    // Two orders of this caller make two replies. The question of the other one is counted in
    // others alone.
    EXPECT_EQ(2U, replies.size());
    EXPECT_EQ(1U, others);
    // This question belongs to no caller; its result shows in the session state. Enter was sent
    // after Leave, so the indicator comes on.
    session->command.AskFailureMode();
    EXPECT_TRUE(Waits([&] { return session->state.m_headerIndicatorShown; }));

    // An observer gives no orders, but may ask.
    controller.isEditAllowed = false;
    EXPECT_FALSE(caller->Send(LeaveFailureMode));
    EXPECT_TRUE(caller->Send(AskAlarmSettings, 5));
    EXPECT_TRUE(Hears(AskAlarmSettings, EOutcome::Answered, EStatus::Finished));
    // Cleared by hand, so that the wait below needs a fresh answer. That the indicator comes on
    // again also shows that the Leave sent by the observer did not get through.
    session->state.m_headerIndicatorShown = false;
    session->command.AskFailureMode();
    EXPECT_TRUE(Waits([&] { return session->state.m_headerIndicatorShown; }));
}

TEST_F(DeviceCommandThreads, AsksUntilAQuestionIsAnswered)
{
    const auto place = CDeviceMemory::Locate(EDeviceBlock::Positioner, 164);
    const auto setStatus = [&](EStatus status) {
        positioner.Run([&](CPositionerChannel& channel) {
            // The first byte is the command and the second its status. Both are needed, since a
            // status counts for the command that it stands beside.
            const Bytes record { AskAlarmSettings, std::uint8_t(status), 0, 0, 0, 0, 0, 0, 0 };
            channel.device.Set(place.first, place.second, record, true);
        });
    };
    // The order matters: the clock makes the next question fall due, Finish lets the bus work it
    // off, and processEvents then delivers the result to this thread. Without the last step
    // replies could look empty just because nobody had handled the news.
    const auto letPassSecond = [&] {
        controller.clock.Advance(std::chrono::seconds(1));
        EXPECT_TRUE(Finish());
        QApplication::processEvents();
    };
    positioner.Run([](CPositionerChannel& channel) { channel.device.isTerse = true; });
    EXPECT_TRUE(caller->Send(AskAlarmSettings, 3));
    // The question has to be in the device before setStatus replaces the record, or writing the
    // question would replace that status again.
    EXPECT_TRUE(Waits([&] { return GetLastCommand() == AskAlarmSettings; }));
    EXPECT_TRUE(Finish());
    QApplication::processEvents();
    setStatus(EStatus::InProgress);
    // A question is not reported while it is in progress, unlike an order such as RunRamp, whose
    // caller hears InProgress. Four seconds pass here without a reply.
    for (int second = 0; second < 4; ++second)
        letPassSecond();
    EXPECT_TRUE(replies.empty());
    setStatus(EStatus::Finished);
    letPassSecond();
    EXPECT_TRUE(Hears(AskAlarmSettings, EOutcome::Answered, EStatus::Finished));

    // A device that gives no status has answered all the same.
    replies.clear();
    EXPECT_TRUE(caller->Send(AskAlarmSettings, 5));
    EXPECT_TRUE(Waits([&] {
        controller.clock.Advance(std::chrono::milliseconds(50));
        return !replies.empty();
    }));
    EXPECT_TRUE(replies.front().IsFinished());
}

// The device remembers one command at a time, so a question written during a calibration would
// take the place of the calibration's status. The test checks this for the user interface that
// began it and for one that did not, and then for a reservation.
TEST_F(DeviceCommandThreads, KeepsQuestionsOutOfWhatRunsInTheDevice)
{
    EXPECT_TRUE(caller->Send(CalibratePressure));
    EXPECT_TRUE(Hears(CalibratePressure, EOutcome::Answered, EStatus::InProgress));
    // Another user interface, which has not begun it.
    CDeviceCommand latecomer(session->device, session->state, controller.clock);
    // Kept to be put back before the end, because the new handler refers to latecomer and other
    // locals of this test.
    const auto hear = control->onUpdate;
    control->onUpdate = [&] {
        hear();
        // The latecomer gets just this one update, after the session has handled it, and must
        // conclude from it that something is running.
        if (control->updates.back() == "100 203")
            latecomer.OnUpdateUI(100, u"203");
    };
    control->updates.clear();
    latecomer.AskFailureMode();
    session->command.AskFailureMode();
    // The fixture's own Hears hides that of the base class, which looks at updates instead of
    // replies and so has to be named in full.
    EXPECT_TRUE(ConnectedDtm::Hears("100 203"));
    EXPECT_TRUE(Finish());
    EXPECT_EQ(CalibratePressure, GetLastCommand());
    control->onUpdate = hear;
    LetPass(std::chrono::seconds(10));
    // The caller has to ask again in each round, as the last reply it has is that of a calibration
    // in progress.
    EXPECT_TRUE(Waits([&] {
        caller->Ask();
        return replies.back().IsFinished();
    }));
    const auto countCommands = [this] {
        frame->TakeCalls(); // one of them tells the end
        EXPECT_TRUE(Finish());
        return GetCommands().size();
    };
    {
        // While the reservation lives, a failure mode question must not go out. The count is taken
        // inside this scope, so the two numbers can differ only by what the question adds. After
        // the scope the same call reaches the device.
        const CDeviceCommand::CReservation reservation(session->command);
        const std::size_t count = countCommands();
        session->command.AskFailureMode();
        EXPECT_EQ(count, countCommands());
    }
    session->command.AskFailureMode();
    EXPECT_TRUE(Waits([&] { return GetLastCommand() == DeviceCommand::AskFailureMode; }));
}

// The device still remembers the same command from before, which it has carried out.
TEST_F(DeviceCommandThreads, TakesNoOldAnswerForACommandThatWasNotTaken)
{
    EXPECT_TRUE(caller->Send(EnterFailureMode));
    EXPECT_TRUE(Hears(EnterFailureMode, EOutcome::Answered, EStatus::Finished));
    replies.clear();
    SetFault({}, EBusFault::DeviceError);
    EXPECT_TRUE(caller->Send(EnterFailureMode));
    EXPECT_TRUE(Hears(EnterFailureMode, EOutcome::Refused)) << "no answer tells more";
    SetFault({}, EBusFault::None);
    // Reading works again now and would find the old Enter with Finished. The count stays at one,
    // the refusal, so that record is not taken for an answer.
    caller->Ask();
    EXPECT_TRUE(Finish());
    EXPECT_EQ(1U, replies.size());

    // It has done what it did not do before, and only its answer was lost.
    SetFault("WriteRequest", EBusFault::AnswersAndRefuses);
    // The write takes effect although it is reported as failed. The device held Enter before, so a
    // finished Leave in its record can only come from this write, and the reply is Answered.
    EXPECT_TRUE(caller->Send(LeaveFailureMode));
    EXPECT_TRUE(Hears(LeaveFailureMode, EOutcome::Answered, EStatus::Finished));
    // Now the record already held a finished Leave. It looks the same whether or not the second
    // one was taken, so the outcome is Lost, with the status that was read.
    EXPECT_TRUE(caller->Send(LeaveFailureMode));
    EXPECT_TRUE(Hears(LeaveFailureMode, EOutcome::Lost, EStatus::Finished)) << "of which one?";
    SetFault("WriteRequest", EBusFault::None);
    // The refused Enter, the answered Leave and the lost Leave.
    EXPECT_EQ(3U, replies.size());
    replies.clear();

    EXPECT_TRUE(caller->Send(LeaveFailureMode, 1e6)); // an argument that no parameter takes
    EXPECT_TRUE(Hears(LeaveFailureMode, EOutcome::Refused));
    // The refusal just before leaves no doubt behind: the same command without that argument is
    // answered as usual.
    EXPECT_TRUE(caller->Send(LeaveFailureMode));
    EXPECT_TRUE(Hears(LeaveFailureMode, EOutcome::Answered, EStatus::Finished));
}

TEST_F(DeviceCommandThreads, AbortsWhileTheDeviceDoesNotAnswer)
{
    ASSERT_TRUE(caller->Send(RunRamp));
    ASSERT_TRUE(Hears(RunRamp, EOutcome::Answered, EStatus::InProgress));
    // Only reads fail, so the state of the ramp cannot be learned while an abort can still be
    // written.
    SetFault("ReadRequest", EBusFault::DeviceError);
    EXPECT_TRUE(caller->Send(CalibratePressure));
    EXPECT_TRUE(caller->Send(0));
    EXPECT_TRUE(caller->Send(DeviceCommand::Continue));
    EXPECT_TRUE(caller->Abort());
    EXPECT_TRUE(Waits([&] { return GetLastCommand() == DeviceCommand::Abort; }));
    // Lets the bus finish first, so that a command written behind the abort would show up as the
    // last one.
    EXPECT_TRUE(Finish());
    EXPECT_EQ(DeviceCommand::Abort, GetLastCommand()) << "nothing follows the abort";
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Hears(DeviceCommand::Abort, EOutcome::Answered, EStatus::Aborted));
}

TEST_F(DeviceCommandThreads, AbortsBeforeAllThatWaitsForTheBus)
{
    positioner.Run([](CPositionerChannel& channel) {
        channel.requests.clear();
        // Slow enough that the writes below still queue when the abort is called.
        channel.busTime = std::chrono::milliseconds(20);
    });
    for (const std::uint32_t parameter : { 81, 82, 55, 70, 71, 72 })
        EXPECT_EQ("", session->device.Write(parameter, QStringLiteral("1")).toStdString());
    EXPECT_TRUE(caller->Send(CalibratePressure)); // and this one not at all
    EXPECT_TRUE(caller->Abort());
    std::vector<std::string> writes;
    EXPECT_TRUE(Waits([&] {
        positioner.Run([&](CPositionerChannel& channel) { writes = channel.requests; });
        std::erase_if(writes, [](const std::string& request) { return !request.starts_with("Write"); });
        // Six parameters and the abort make seven. The calibration would be the eighth write, but
        // the abort has removed it from the queue.
        return writes.size() == 7;
    }));
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 164);
    const std::string abort = "WriteRequest " + std::to_string(slot) + "/" + std::to_string(index);
    // The abort may be first or second, since one write can already be on the bus when it is
    // called. If it were missing, find would give the end, 7, and the check would fail.
    EXPECT_GE(1, std::ranges::find(writes, abort) - writes.begin());
    EXPECT_EQ((std::vector<SDeviceCommand> { { DeviceCommand::Abort } }), GetCommands());
}

TEST_F(DeviceCommandThreads, RepeatsAnAbortUntilTheDeviceHasIt)
{
    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_TRUE(caller->Abort());
    EXPECT_TRUE(Hears(DeviceCommand::Abort, EOutcome::Refused));
    EXPECT_TRUE(session->state.m_isFailureModeOld) << "no question about it goes out before the abort";
    EXPECT_TRUE(caller->Send(LeaveFailureMode));
    // The repetition belongs to the command object and not to the caller, so an abort that is due
    // outlives the page that asked for it.
    caller.reset(); // the page is gone
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Waits([&] { return GetLastCommand() == DeviceCommand::Abort; }));
}

// Such as that of a running test and of its repetition. The user may click more than once.
TEST_F(DeviceCommandThreads, KeepsTwoAbortsApart)
{
    CDeviceCommand::CCaller other(session->command, [](const auto&) {});
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 163);
    // Faults are set for this place alone, where the abort by the parameter is written. The abort
    // as a command goes to index 164 and is not touched by them.
    const std::string write = "WriteRequest " + std::to_string(slot) + '/' + std::to_string(index);
    for (const bool isTaken : { true, false }) {
        SCOPED_TRACE(isTaken);
        replies.clear();
        session->device.RequestRead(ParameterId::PstParamsPstMode);
        EXPECT_TRUE(Finish());
        // Keeps the first aborts under way while the second click comes.
        positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(100); });
        SetFault(write, isTaken ? EBusFault::None : EBusFault::DeviceError);
        control->updates.clear();
        for (int click = 0; click < 2; ++click) {
            EXPECT_TRUE(other.AbortBy(ParameterId::PstParamsPstMode, 0));
            EXPECT_TRUE(caller->Abort());
        }
        EXPECT_TRUE(replies.empty()) << "none is lost";
        // The number 106 tells that a value was written and 105 that writing it failed.
        EXPECT_TRUE(ConnectedDtm::Hears(isTaken ? "106 193" : "105 193"));
        // Just the failed abort by the parameter remains due. Success of the other one must not
        // clear it.
        EXPECT_EQ(!isTaken, session->command.IsAbortDue());
        controller.clock.Advance(std::chrono::seconds(1)); // before the answer
        SetFault({}, EBusFault::None);
        EXPECT_TRUE(Waits([&] {
            controller.clock.Advance(std::chrono::milliseconds(10));
            caller->Ask();
            return !replies.empty() && replies.back().outcome == EOutcome::Answered;
        }));
    }
}

// A device that is silent fails a write long after the second in which others answer.
TEST_F(DeviceCommandThreads, RepeatsAnAbortThatFailsLate)
{
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(300); });
    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_TRUE(caller->Abort());
    // The clock jumps while the write still takes its 300 ms on the bus, so its failure arrives
    // after that second is over.
    controller.clock.Advance(std::chrono::seconds(1));
    EXPECT_TRUE(Hears(DeviceCommand::Abort, EOutcome::Refused));
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Waits([&] {
        controller.clock.Advance(std::chrono::seconds(1));
        return GetLastCommand() == DeviceCommand::Abort;
    }));
}

TEST_F(DeviceCommandThreads, RepeatsAnAbortWhoseEndNobodyTells)
{
    const auto hear = control->onUpdate;
    control->onUpdate = [&] {
        // Swallows the news that the abort was written, so the session cannot tell that it reached
        // the device.
        if (control->updates.back() != "106 199")
            hear();
    };
    const auto countAborts = [&] {
        return std::ranges::count(GetCommands(), std::uint8_t { DeviceCommand::Abort }, &SDeviceCommand::request);
    };
    EXPECT_TRUE(caller->Abort());
    EXPECT_TRUE(Waits([&] { return countAborts() == 1; }));
    EXPECT_TRUE(Finish());
    // One second beyond the limit for silence, after which the abort counts as unanswered and is
    // due again.
    controller.clock.Advance(TimeLimit::Silence + std::chrono::seconds(1));
    EXPECT_TRUE(Waits([&] {
        controller.clock.Advance(std::chrono::milliseconds(100));
        // More than one and not exactly two, since the clock keeps running in this loop and
        // further repetitions may go out before the count is looked at.
        return countAborts() > 1;
    }));
    control->onUpdate = hear;
}

TEST_F(DeviceCommandThreads, RepeatsAnAbortThatFailsBehindTheStart)
{
    ASSERT_TRUE(caller->Send(RunRamp));
    // The news that it is written waits for this thread.
    for (int tries = 0; GetLastCommand() != RunRamp && tries < 1000; ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    // Sleeping does not handle events, unlike Waits. So the news of the start is still queued when
    // the abort is called, and must not be taken for news of the abort.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_TRUE(caller->Abort());
    EXPECT_TRUE(Hears(DeviceCommand::Abort, EOutcome::Refused));
    SetFault({}, EBusFault::None);
    controller.clock.Advance(std::chrono::seconds(1));
    EXPECT_TRUE(Hears(DeviceCommand::Abort, EOutcome::Answered, EStatus::Aborted));

    // So does one by the parameter that has also started it.
    constexpr std::uint32_t CalibrationCommand = 68;
    replies.clear();
    EXPECT_EQ("", session->device.Write(CalibrationCommand, QStringLiteral("255")).toStdString());
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_TRUE(caller->AbortBy(CalibrationCommand));
    // An abort by a parameter is reported under the same command number as one by the command.
    EXPECT_TRUE(Hears(DeviceCommand::Abort, EOutcome::Refused));
    EXPECT_TRUE(session->command.IsAbortDue());

    // The user interface is closed while both are due.
    replies.clear();
    EXPECT_TRUE(caller->Abort());
    EXPECT_TRUE(Hears(DeviceCommand::Abort, EOutcome::Refused));
    EXPECT_TRUE(Finish());
    // Removes the refused attempts from the record of requests, so that what is counted below was
    // sent by Stop.
    positioner.Run([](CPositionerChannel& channel) { channel.requests.clear(); });
    SetFault({}, EBusFault::None);
    session->command.Stop();
    EXPECT_TRUE(Finish());
    // A set, so repeated writes to one place count once. Two remain: the place of the command and
    // that of the parameter.
    std::set<std::string> writes;
    positioner.Run([&](CPositionerChannel& channel) {
        std::ranges::copy_if(channel.requests, std::inserter(writes, writes.end()),
            [](const std::string& request) { return request.starts_with("WriteRequest"); });
    });
    EXPECT_EQ(2U, writes.size());
}

TEST_F(DeviceCommandThreads, TellsOthersWhatAnAbortHasStopped)
{
    std::vector<CDeviceCommand::SReply> heard;
    CDeviceCommand::CCaller other(session->command, [&](const auto& reply) { heard.push_back(reply); });
    ASSERT_TRUE(other.Send(RunRamp));
    ASSERT_TRUE(Waits([&] { return !heard.empty() && heard.back().IsInProgress(); }));
    EXPECT_TRUE(caller->Abort());
    EXPECT_TRUE(Waits([&] { return heard.back().command == RunRamp && heard.back().status == EStatus::Aborted; }));
    EXPECT_TRUE(Hears(DeviceCommand::Abort, EOutcome::Answered, EStatus::Aborted));

    EXPECT_TRUE(other.Send(AskAlarmSettings)); // is on its way
    // Checked without a wait: the caller of the question is told that it is lost before Abort
    // returns.
    EXPECT_TRUE(caller->Abort());
    EXPECT_EQ(AskAlarmSettings, heard.back().command);
    EXPECT_EQ(EOutcome::Lost, heard.back().outcome);
}

// Both hear all that the DTM tells, one after the other.
TEST_F(DeviceCommandThreads, LeavesAbortsAndEndsToTheOtherUserInterface)
{
    SDeviceSession other(GetAccess(), controller);
    const auto hear = control->onUpdate;
    control->onUpdate = [&] {
        const std::string update = control->updates.back();
        // An update such as "106 199" is a number and its data, parted by a space. stoi stops at
        // the space and gives 106, and the rest is passed on as text.
        const _bstr_t data = _bstr_t::FromUtf8(update.substr(update.find(' ') + 1));
        other.command.OnUpdateUI(std::stoi(update), data);
        hear();
    };
    ASSERT_TRUE(caller->Send(RunRamp));
    ASSERT_TRUE(Hears(RunRamp, EOutcome::Answered, EStatus::InProgress));
    LetPass(std::chrono::minutes(10));
    other.command.AskFailureMode();
    EXPECT_TRUE(Hears(RunRamp, EOutcome::Answered, EStatus::Finished));
    EXPECT_TRUE(Waits([&] { return GetLastCommand() == DeviceCommand::AskFailureMode; }));
    EXPECT_TRUE(Finish());

    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(100); });
    EXPECT_EQ("", session->device.Write(81, QStringLiteral("1")).toStdString()); // keeps the bus busy
    std::optional<CDeviceCommand::CCaller> leaving(std::in_place, other.command, [](const auto&) {});
    EXPECT_TRUE(leaving->Send(AskAlarmSettings));
    EXPECT_TRUE(caller->Abort());
    // Its question was still waiting behind the busy bus. Its departure must not hold up or
    // replace the abort of the other user interface.
    leaving.reset();
    EXPECT_TRUE(Waits([&] { return GetLastCommand() == DeviceCommand::Abort; }));
    control->onUpdate = hear;
}

// The valve would move when nobody expects it any more.
TEST_F(DeviceCommandThreads, WithdrawsOrdersThatHaveNotGoneOutInTime)
{
    for (const bool isBehindQuestion : { false, true }) {
        SCOPED_TRACE(isBehindQuestion);
        replies.clear();
        positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(20); });
        ASSERT_TRUE(Upload(u"7"));
        // In the first round the left side is true and the question is not sent at all.
        EXPECT_TRUE(!isBehindQuestion || caller->Send(AskAlarmSettings, 3));
        EXPECT_TRUE(caller->Send(RunRamp));
        controller.clock.Advance(TimeLimit::Order - std::chrono::seconds(1));
        EXPECT_TRUE(replies.empty());
        // One second short of the limit plus two makes one second past it. The order is then
        // refused without having reached the device, while the question ahead of it is still
        // answered.
        controller.clock.Advance(std::chrono::seconds(2));
        EXPECT_TRUE(Hears(RunRamp, EOutcome::Refused));
        positioner.Run([](CPositionerChannel& channel) { channel.busTime = {}; });
        EXPECT_TRUE(!isBehindQuestion || Hears(AskAlarmSettings, EOutcome::Answered, EStatus::Finished));
        EXPECT_TRUE(Finish());
        EXPECT_EQ(0, std::ranges::count(GetCommands(), RunRamp, &SDeviceCommand::request));
    }
}

TEST_F(DeviceCommandThreads, HearsOfACommandWhoseAnswerComesLate)
{
    SetFault("ReadRequest", EBusFault::DeviceError);
    ASSERT_TRUE(caller->Send(RunRamp));
    ASSERT_TRUE(Waits([&] { return GetLastCommand() == RunRamp; }));
    ASSERT_TRUE(Waits([&] {
        controller.clock.Advance(std::chrono::seconds(1));
        return !replies.empty();
    }));
    // The order was written but its status cannot be read, so Refused would be wrong. Lost is not
    // final either: asking later turns it into Answered.
    EXPECT_EQ(EOutcome::Lost, replies.back().outcome) << "the valve moves, perhaps";
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Waits([&] {
        caller->Ask();
        return replies.back().outcome == EOutcome::Answered;
    }));
}

}
