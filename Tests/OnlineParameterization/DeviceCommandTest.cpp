#include "OnlineParameterization/DeviceCommand.h"
#include "Tests/DTMCore/ConnectedDtm.h"
#include "Tests/UIFramework/Control/FakeController.h"

namespace {

using EStatus = CDeviceCommand::EStatus;

// The command record of the simulated positioner, with the DTM in between.
struct DeviceCommandThreads : ConnectedDtm {
    static constexpr std::uint32_t CalibratePressure = 2;
    static constexpr std::uint32_t EnterFailureMode = 33;
    static constexpr std::uint32_t LeaveFailureMode = 34;

    void SetUp() override
    {
        ConnectedDtm::SetUp();
        control->onUpdate = [this] {
            const std::string& update = control->updates.back();
            const std::size_t space = update.find(' ');
            command->OnUpdateUI(std::stoi(update), _bstr_t::FromUtf8(update.substr(space + 1)));
        };
        device.emplace(GetAccess(), controller);
        command.emplace(*device, state, controller.clock);
        ASSERT_TRUE(Read(Trans1Deadband) && Finish()) << "the device must have been read";
    }
    void TearDown() override
    {
        control->onUpdate = {};
        command.reset();
        device.reset();
        ConnectedDtm::TearDown();
    }

    static constexpr auto Trans1Deadband = ParameterId::Trans1Deadband;
    EStatus WaitForAnswer(std::uint32_t number)
    {
        EXPECT_TRUE(ServeUntil([&] { return command->GetAnswer(number).has_value(); })) << number;
        const auto answer = command->GetAnswer(number);
        return answer ? answer->status : EStatus::Clear;
    }

    CFakeController controller;
    CDeviceUIState state;
    std::optional<CDeviceAccess> device;
    std::optional<CDeviceCommand> command;
};

TEST_F(DeviceCommandThreads, SendsOneAfterTheOther)
{
    EXPECT_TRUE(command->Send(LeaveFailureMode));
    EXPECT_TRUE(command->Send(EnterFailureMode));
    EXPECT_EQ(EStatus::Finished, WaitForAnswer(EnterFailureMode));
    EXPECT_FALSE(command->GetAnswer(LeaveFailureMode));
    command->AskFailureMode();
    EXPECT_EQ(EStatus::Finished, WaitForAnswer(CDeviceCommand::AskFailureModeCommand));
    EXPECT_TRUE(state.m_headerIndicatorShown);

    // An observer gives no orders, but may know.
    controller.isEditAllowed = false;
    EXPECT_FALSE(command->Send(LeaveFailureMode));
    state.m_headerIndicatorShown = false;
    command->AskFailureMode();
    EXPECT_TRUE(ServeUntil([&] { return state.m_headerIndicatorShown; }));
}

TEST_F(DeviceCommandThreads, KeepsQuestionsOutOfACalibration)
{
    positioner.Run([](CPositionerChannel& channel) { channel.device.duration = std::chrono::milliseconds(200); });
    EXPECT_TRUE(command->Send(CalibratePressure, 5));
    EXPECT_EQ(EStatus::InProgress, WaitForAnswer(CalibratePressure));
    command->AskFailureMode();
    EXPECT_TRUE(ServeUntil([&] {
        command->RequestAnswer();
        return WaitForAnswer(CalibratePressure) == EStatus::Finished;
    }));
    {
        const CDeviceCommand::CReservation reservation(*command);
        command->AskFailureMode();
        EXPECT_EQ(CalibratePressure, state.m_lastCommand);
    }
    command->AskFailureMode();
    EXPECT_EQ(EStatus::Finished, WaitForAnswer(CDeviceCommand::AskFailureModeCommand));
}

// The device still remembers the same command from before, which it has carried out.
TEST_F(DeviceCommandThreads, TakesNoOldAnswerForALostCommand)
{
    EXPECT_TRUE(command->Send(EnterFailureMode));
    EXPECT_EQ(EStatus::Finished, WaitForAnswer(EnterFailureMode));
    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_TRUE(command->Send(EnterFailureMode));
    EXPECT_TRUE(ServeUntil([&] { return command->IsLost(); }));
    SetFault("WriteRequest", EBusFault::None);
    command->RequestAnswer();
    EXPECT_TRUE(Finish());
    EXPECT_FALSE(command->GetAnswer(EnterFailureMode));
}

TEST_F(DeviceCommandThreads, SendsNoCommandWithTheArgumentOfAnother)
{
    EXPECT_TRUE(command->Send(EnterFailureMode, 1e6)); // more than the device takes
    EXPECT_TRUE(command->IsLost());
    EXPECT_TRUE(Finish());
    EXPECT_FALSE(command->GetAnswer(EnterFailureMode));
    EXPECT_TRUE(command->Send(LeaveFailureMode));
    EXPECT_EQ(EStatus::Finished, WaitForAnswer(LeaveFailureMode));
}

TEST_F(DeviceCommandThreads, AsksNothingWhileACalibrationOfAnEarlierUserInterfaceRuns)
{
    constexpr auto duration = std::chrono::milliseconds(500);
    positioner.Run([&](CPositionerChannel& channel) { channel.device.duration = duration; });
    const auto begin = std::chrono::steady_clock::now();
    ASSERT_TRUE(command->Send(CalibratePressure, 5));
    ASSERT_TRUE(ServeUntil([&] { return command->GetAnswer(CalibratePressure).has_value(); }));
    state = {};
    command.emplace(*device, state, controller.clock);
    EXPECT_TRUE(ServeUntil([&] {
        command->AskFailureMode();
        return command->GetAnswer(CDeviceCommand::AskFailureModeCommand).has_value();
    }));
    EXPECT_LE(duration, std::chrono::steady_clock::now() - begin);
}

TEST_F(DeviceCommandThreads, HearsOfACommandWhoseAnswerComesLate)
{
    constexpr std::uint32_t RunRamp = 24;
    SetFault("ReadRequest", EBusFault::DeviceError);
    ASSERT_TRUE(command->Send(RunRamp));
    ASSERT_TRUE(ServeUntil([&] {
        Bytes record;
        const auto address = CDeviceMemory::Locate(EDeviceBlock::Positioner, 164);
        positioner.Run(
            [&](CPositionerChannel& channel) { channel.device.Read(address.first, address.second, record); });
        return record.at(0) == RunRamp;
    }));
    controller.clock.Advance(std::chrono::seconds(31));
    EXPECT_FALSE(command->IsLost()) << "the valve moves";
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(ServeUntil([&] {
        command->RequestAnswer();
        return command->GetAnswer(RunRamp).has_value();
    }));
}

}
