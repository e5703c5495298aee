#include "OnlineParameterization/Pages/FrameUpload.h"
#include "Tests/DTMCore/ConnectedDtm.h"
#include "Tests/UIFramework/Control/FakeController.h"

#include <QApplication>

namespace {

// The positioner with the record of a test that has just ended.
class FrameUploadThreads : public ConnectedDtm {
protected:
    static constexpr std::uint32_t RunSteps = 21;
    static constexpr std::uint32_t SendResults = 22;

    void SetUp() override
    {
        ConnectedDtm::SetUp();
        device.emplace(GetAccess(), controller);
        command.emplace(*device, state, controller.clock);
        upload.emplace(*device, *command, controller.clock,
            CFrameUpload::STiming { std::chrono::milliseconds(300), std::chrono::milliseconds(20) });
        control->onUpdate = [this] { Hear(control->updates.back()); };
        upload->onFrame = [this](int number, const auto& data) { frames.emplace_back(number, data.size()); };
        upload->onEnd = [this] { hasEnded = true; };
        positioner.Run([](CPositionerChannel& channel) { channel.device.SetMode(128); }); // else it refuses the test
        ASSERT_TRUE(Read(ParameterId::Trans1Deadband) && Finish()) << "the device must have been read";
        ASSERT_TRUE(command->Send(RunSteps));
        ASSERT_TRUE(Waits([&] { return command->GetAnswer(RunSteps).has_value(); }));
        positioner.Run([](CPositionerChannel& channel) { channel.device.Advance(std::chrono::minutes(1)); });
    }
    void TearDown() override
    {
        control->onUpdate = {};
        upload.reset();
        command.reset();
        device.reset();
        ConnectedDtm::TearDown();
    }
    void Hear(const std::string& update)
    {
        const int kind = std::stoi(update);
        const std::string data = update.substr(update.find(' ') + 1);
        command->OnUpdateUI(kind, _bstr_t::FromUtf8(data));
        if (kind == ControlUpdate::ParameterReceived)
            upload->OnParameter(std::uint32_t(std::stoul(data)));
    }
    static bool Waits(const std::function<bool()>& condition)
    {
        const auto isMet = [&] {
            QApplication::processEvents();
            return condition();
        };
        return ServeUntil(isMet, 20000);
    }

    using Frames = std::vector<std::pair<int, std::size_t>>;

    CFakeController controller;
    CDeviceUIState state;
    std::optional<CDeviceAccess> device;
    std::optional<CDeviceCommand> command;
    std::optional<CFrameUpload> upload;
    Frames frames; // with the number of their data
    bool hasEnded = false;
};

TEST_F(FrameUploadThreads, FetchesWhatTheDeviceHas)
{
    positioner.Run([](CPositionerChannel& channel) { channel.device.foreignFrames = 2; });
    ASSERT_TRUE(upload->Start(SendResults, 40, true));
    ASSERT_TRUE(Waits([&] { return hasEnded; }));
    ASSERT_LT(1U, frames.size());
    EXPECT_GT(40U, frames.size()) << "the device has no more";
    for (std::size_t number = 0; number < frames.size(); ++number)
        EXPECT_EQ(std::pair(int(number), std::size_t { 61 }), frames[number]);

    controller.isEditAllowed = false;
    EXPECT_FALSE(upload->Start(SendResults, 1, true));
}

TEST_F(FrameUploadThreads, LeavesOutWhatIsNotTheFrameItAskedFor)
{
    SetFault("WriteRequest", EBusFault::DeviceError); // the device never hears of the command
    ASSERT_TRUE(upload->Start(SendResults, 1, true));
    ASSERT_TRUE(Waits([&] { return hasEnded; }));
    EXPECT_EQ((Frames { { 0, 0 } }), frames);
}

}
