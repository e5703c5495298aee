#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/Pages/DeviceView.h"

#include <bitset>

// Which alarms the device raises, each by its number. It tells 16 of them at a time, and each time on a command.
class CAlarmEnables final : public CPagePart {
public:
    static constexpr std::size_t Count = 96;
    static constexpr std::size_t Settable = 87; // the first ones
    using Bits = std::bitset<Count>;

    explicit CAlarmEnables(CDeviceView& page);

    void Read();
    void Stop(); // nothing is told then
    std::function<void(const Bits& enables)> onRead;
    std::function<void()> onSilence; // it goes on asking

    struct SOutcome {
        int accepted = 0; // of the words that the device has for them
        int refused = 0;
    };
    // Writes what differs.
    SOutcome Write(const Bits& before, const Bits& enables) const;
    static bool IsWord(std::uint32_t parameter) { return parameter >= FirstWord && parameter < FirstWord + WordCount; }

    void OnLeave() override { Stop(); }

private:
    static constexpr std::uint32_t FirstWord = ParameterId::AlarmEnables0_31;
    static constexpr std::uint32_t WordCount = 3;

    void Ask();
    void OnReply(const CDeviceCommand::SReply& reply);

    CDeviceCommand::CCaller m_caller;
    CPageTimer m_pause;
    CPageTimer m_silence;
    Bits m_enables;
    std::uint32_t m_frame = 0;
};
