#pragma once

#include "OnlineParameterization/DeviceCommand.h"

#include <bitset>
#include <chrono>
#include <functional>
#include <optional>
#include <vector>

// Fetches what the device has recorded: frames of 63 words, each on a command of its own. A frame that is not the one
// that was asked for is asked for again and at last left out. A page hands it the parameters that come:
//
//     m_upload.onFrame = [this](int number, const auto& data) { Store(number, data); };
//     m_upload.Start(22, 5, true);
class CFrameUpload {
public:
    struct STiming {
        std::chrono::milliseconds untilFrame { 500 }; // that the device needs to put it there
        std::chrono::milliseconds untilNext { 2000 };
    };

    CFrameUpload(const CDeviceAccess& device, CDeviceCommand& command, CClock& clock, const STiming& timing)
        : m_device(device)
        , m_command(command)
        , m_clock(clock)
        , m_timing(timing)
    {
    }
    ~CFrameUpload() { Stop(); }
    CFrameUpload(const CFrameUpload&) = delete;
    CFrameUpload& operator=(const CFrameUpload&) = delete;

    // Both may start another upload or stop this one.
    std::function<void(int number, const std::vector<std::int16_t>& data)> onFrame; // no data: left out
    std::function<void()> onEnd;

    // Up to so many frames; fewer when the device says that it has no more and is asked to. False: nobody may.
    bool Start(std::uint32_t command, int frameCount, bool endsWithDevice);
    void Stop();
    void OnParameter(std::uint32_t parameter); // has come from the device

private:
    static constexpr std::size_t WordCount = 63;

    void After(std::chrono::milliseconds time, void (CFrameUpload::*step)());
    void Request();
    void Read();
    void TakeFrame();
    void TryAgain();
    void GoOn(const std::vector<std::int16_t>& data, bool hasMore);

    const CDeviceAccess& m_device;
    CDeviceCommand& m_command;
    CClock& m_clock;
    const STiming m_timing;
    std::optional<CDeviceCommand::CReservation> m_reservation; // while it runs
    CClock::TimerId m_timer = 0;
    std::uint32_t m_request = 0;
    int m_frameCount = 0;
    int m_frame = 0;
    int m_attempt = 1; // shared by the frames until one is left out
    bool m_endsWithDevice = false;
    bool m_isReading = false;
    std::bitset<WordCount> m_received;
};
