/*
 * Fetches the frames of a finished test from the simulated positioner and checks which of them
 * arrive, which are reported as lost and when the upload stops. SetUp first lets the device
 * complete a test, so that there is a record to send, and then opens a page that owns the upload.
 * The callbacks of the upload fill frames and hasEnded, on which the tests wait.
 */
#include "OnlineParameterization/Pages/FrameUpload.h"
#include "Tests/OnlineParameterization/PageWithDevice.h"

namespace {

using namespace std::chrono_literals;

struct CUploadPage final : CDeviceView {
    explicit CUploadPage(const SPageContext& context)
        : CDeviceView(1303, context, "page 447 100\n")
    {
    }

    // The short times let a frame that does not come be given up quickly, so the tests of losses
    // need not wait long.
    CFrameUpload upload { *this, { .untilFrame = 20ms, .untilNext = 20ms } };
};

// The positioner with the record of a test that has just ended.
class FrameUploadThreads : public PageWithDevice {
protected:
    static constexpr std::uint32_t RunSteps = 21;
    static constexpr std::uint32_t SendResults = 22;
    static constexpr std::uint32_t SendHistogram = 31;

    void SetUp() override
    {
        PageWithDevice::SetUp();
        bool hasTested = false;
        // The callback writes to the local variable above, which must therefore outlive the
        // caller. Once true it stays true, whatever later replies say.
        CDeviceCommand::CCaller caller(
            session->command, [&](const auto& reply) { hasTested = hasTested || reply.IsFinished(); });
        ASSERT_TRUE(caller.Send(RunSteps));
        ASSERT_TRUE(Waits([&] {
            // The device needs its own time to get through the test, and the caller hears of the
            // end just by asking again.
            LetPass(10s);
            caller.Ask();
            return hasTested;
        }));
        auto made = std::make_unique<CUploadPage>(session->context);
        // Points into the page and is valid as long as the fixture keeps that page.
        upload = &made->upload;
        page = std::move(made);
        page->Activate();
        upload->onFrame = [this](const auto& taken) { frames.emplace_back(taken.number, taken.data.size()); };
        upload->onEnd = [this] { hasEnded = true; };
    }

    using Frames = std::vector<std::pair<int, std::size_t>>;

    CFrameUpload* upload = nullptr;
    Frames frames; // with the number of their data
    bool hasEnded = false;
};

TEST_F(FrameUploadThreads, FetchesWhatTheDeviceHas)
{
    positioner.Run([](CPositionerChannel& channel) { channel.device.foreignFrames = 2; });
    controller.isEditAllowed = false; // an observer may look
    // More frames are asked for than the device has. With endsWithDevice the missing ones are no
    // losses, so the list of lost frames must be empty.
    ASSERT_TRUE(upload->Start({ .command = SendResults, .frameCount = 40, .endsWithDevice = true }));
    ASSERT_TRUE(Waits([&] { return hasEnded; }));
    ASSERT_LT(1U, frames.size());
    EXPECT_GT(40U, frames.size()) << "the device has no more";
    for (std::size_t number = 0; number < frames.size(); ++number)
        EXPECT_EQ(std::pair(int(number), std::size_t { 61 }), frames[number]);
    EXPECT_TRUE(upload->GetLostFrames().empty());
}

TEST_F(FrameUploadThreads, TakesNothingFromBeforeItsCommand)
{
    CDeviceCommand::CCaller other(session->command, [](const auto&) {});
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 164);
    SetFault("ReadRequest " + std::to_string(slot) + '/' + std::to_string(index),
        EBusFault::DeviceError); // what becomes of the other one, stays open for a while
    other.Send(DeviceCommand::AskFailureMode);
    std::vector<std::int16_t> data;
    // Replaces the callback of SetUp, because here the values count and not their number; frames
    // stays empty in this test.
    upload->onFrame = [&](const auto& taken) { data = taken.data; };
    ASSERT_TRUE(upload->Start({ .command = SendHistogram, .hasIndex = false, .mayBeNameless = true }));
    controller.clock.Advance(1s);
    EXPECT_TRUE(Finish());
    SetFault({}, EBusFault::None);
    ASSERT_TRUE(Waits([&] {
        controller.clock.Advance(100ms);
        return hasEnded;
    }));
    // Compares with as many zeros. Data that never came fails as well, since two empty vectors are
    // equal.
    EXPECT_NE(std::vector<std::int16_t>(data.size()), data);
}

TEST_F(FrameUploadThreads, NamesTheFramesThatWereLost)
{
    SetFault("WriteRequest", EBusFault::DeviceError); // the device never hears of the command
    ASSERT_TRUE(upload->Start({ .command = SendResults, .frameCount = 5 }));
    ASSERT_TRUE(Waits([&] { return hasEnded; }));
    // Three frames in a row come without data and are reported with size 0. Frames 3 and 4 are not
    // tried any more, yet they count as lost.
    EXPECT_EQ((Frames { { 0, 0 }, { 1, 0 }, { 2, 0 } }), frames) << "it gives up";
    EXPECT_EQ((std::vector { 0, 1, 2, 3, 4 }), upload->GetLostFrames());

    SetFault({}, EBusFault::None);
    frames.clear();
    ASSERT_TRUE(upload->Start({ .command = SendHistogram, .hasIndex = false }));
    // hasEnded is still true from the first upload, so the wait has to look at the frames, which
    // were cleared for that.
    ASSERT_TRUE(Waits([&] { return !frames.empty(); }));
    EXPECT_EQ((Frames { { 0, 61 } }), frames);
    EXPECT_TRUE(upload->GetLostFrames().empty());
}

TEST_F(FrameUploadThreads, StopsWhenItsPageIsLeft)
{
    ASSERT_TRUE(upload->Start({ .command = SendResults, .frameCount = 5 }));
    ASSERT_TRUE(Waits([&] { return !frames.empty(); }));
    page->Deactivate();
    EXPECT_FALSE(upload->IsRunning());
    const std::size_t count = frames.size();
    const auto countRequests = [this] {
        frame->TakeCalls(); // one of them tells the end
        EXPECT_TRUE(Finish());
        return std::ranges::count(GetCommands(), SendResults, &SDeviceCommand::request);
    };
    // Taken after the page was left and the transfers are done, so that a request already under
    // way is counted here and not mistaken for a new one after the minute.
    const auto requests = countRequests();
    controller.clock.Advance(1min);
    EXPECT_EQ(requests, countRequests());
    EXPECT_EQ(count, frames.size());
}

}
