#pragma once

#include "OnlineParameterization/Pages/DeviceView.h"

#include <set>

// The alarms of the device, which tells five of them at a time. While its page is shown it reads them all, and again
// ten seconds after each time. It goes on by itself when answers were lost.
class CAlarmList final : public CPagePart {
public:
    explicit CAlarmList(CDeviceView& page);

    std::function<void()> onChange; // all alarms have come, or could not be read

    void Poll(); // from the first one on
    bool IsPolling() const { return m_silence.IsRunning(); }
    enum class EState {
        Old, // from before the page was opened
        Current,
        Failing // the last reading: they are old again
    };
    EState GetState() const { return m_state; }
    // What the page itself knows of it by now.
    void Update(const SAlarm& alarm);
    // In the order in which the device tells them.
    const std::vector<SAlarm>& GetAlarms() const { return m_alarms; }

    void OnActivate() override { m_state = EState::Old; }
    void OnLeave() override;
    void OnParameter(std::uint32_t parameter) override;
    void OnWriteFailed(std::uint32_t parameter) override;

private:
    void PollWhenSeen();
    void Begin(int record);
    void Request();
    void Read();
    void TakeRecord();
    void End();
    void OnSilence();
    int GetValue(std::uint32_t parameter) const;

    CPageTimer m_timer; // the next step
    CPageTimer m_silence;
    std::vector<SAlarm> m_alarms;
    std::vector<SAlarm> m_next; // that have come so far
    std::set<std::uint32_t> m_missing; // of the record that is being read
    int m_record = 0;
    EState m_state = EState::Old;
};
