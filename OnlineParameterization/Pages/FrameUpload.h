#pragma once

#include "OnlineParameterization/Pages/DeviceView.h"

#include <bitset>

// Fetches what the device has recorded: frames of 63 words, each on a command of its own. One that is lost, incomplete
// or not the one that was asked for is asked for again, and after three attempts it is left out. It ends when its page
// is left.
//
//     CFrameUpload m_upload { *this, { .untilFrame = 4s, .untilNext = 3s } };
//     m_upload.onFrame = [this](const auto& frame) { Store(frame.number, frame.data); };
//     m_upload.onEnd = [this] { Draw(m_upload.GetLostFrames()); };
//     m_upload.Start({ .command = DeviceCommand::AskRampPositions, .frameCount = 5 });
class CFrameUpload final : public CPagePart {
public:
    static constexpr int DataWords = 61; // behind the two that tell what the frame is

    struct STiming {
        std::chrono::milliseconds untilFrame { 500 }; // that the device needs to put it there, once it has the command
        std::chrono::milliseconds untilNext { 2000 };
    };
    struct SRequest {
        std::uint32_t command = 0; // that only asks, as DeviceCommand::IsQuestion says
        int frameCount = 1; // at most
        bool endsWithDevice = false; // when it says that it has no more
        bool hasIndex = true; // the frame tells its number, and not its command alone
        bool mayBeNameless = false; // some devices leave even the command out
    };
    struct SFrame {
        int number = 0;
        std::vector<std::int16_t> data = {}; // DataWords; none: left out
        std::uint8_t byteCount = 0; // of the data, for the commands that tell it
    };

    CFrameUpload(CDeviceView& page, const STiming& timing);

    // Both may start another upload or stop this one.
    std::function<void(const SFrame&)> onFrame;
    std::function<void()> onEnd; // not after a stop

    // False when there is no device.
    bool Start(const SRequest& request);
    void Stop();
    bool IsRunning() const { return m_reservation.has_value(); }
    // Their numbers, of this upload or the last one.
    const std::vector<int>& GetLostFrames() const { return m_lost; }

    void OnLeave() override { Stop(); }
    void OnParameter(std::uint32_t parameter) override;

private:
    static constexpr std::size_t WordCount = 2 + DataWords;

    void Request();
    void OnReply(const CDeviceCommand::SReply& reply);
    void Read();
    void TakeFrame();
    void TryAgain();
    void GoOn(const SFrame& frame, bool hasMore);

    const CDeviceAccess& m_device;
    CDeviceCommand& m_command;
    CDeviceCommand::CCaller m_caller;
    CPageTimer m_timer;
    const STiming m_timing;
    std::optional<CDeviceCommand::CReservation> m_reservation; // while it runs
    SRequest m_request;
    int m_frame = 0;
    int m_attempt = 1;
    std::vector<int> m_lost;
    bool m_isReading = false;
    std::bitset<WordCount> m_received;
};
