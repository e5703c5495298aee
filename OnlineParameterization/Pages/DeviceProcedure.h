#pragma once

#include "OnlineParameterization/Pages/TimelyWrite.h"

// What the user starts on a page and the device then does by itself: a step of a calibration, a diagnostic test. It
// asks the device how far it is, moves the progress bar, and tells the page of each change; one place there shows all:
//
//     CDeviceProcedure m_test { *this, { .name = "Multi Step Test", .commands = { DeviceCommand::StartSteps } } };
//     m_test.onChange = [this] { ShowTest(); }; // GetText, GetProgress, IsRunning, GetState
//     m_test.Start(DeviceCommand::StartSteps);
//
// While the page is left it rests. When the page comes back, and also when somebody else has started it, it follows
// what still runs in the device. Of a start by somebody else it hears when the device is asked for something (Ask).
class CDeviceProcedure final : public CPagePart {
public:
    enum class EState {
        Idle,
        // It runs, or may run:
        Starting,
        Running,
        Waiting, // for the user, who may continue or abort
        Aborting, // until the device says so
        // Its ends:
        Finished, // the device has said so, to this start
        Aborted,
        Failed,
        Refused, // the device has not begun it
        Unseen, // nobody has seen it at work, or not to its end
        Lost, // nobody knows what became of it
        TimedOut // the page no longer waits, whatever the device does
    };
    struct SSettings {
        const char* name = ""; // as its caption
        std::vector<std::uint32_t> commands = {}; // that start it
        // Where the device tells how far it is, if not with the command, and what the values mean; Idle is none.
        std::uint32_t statusParameter = 0;
        std::function<EState(std::uint32_t status)> judge = {};
        std::uint32_t abortParameter = 0; // that takes the abort in place of the command record
        std::chrono::milliseconds pollPeriod { 500 };
        std::chrono::milliseconds sweep { 2000 }; // of the progress bar, from one end to the other
        std::chrono::milliseconds longest { 0 }; // 0: without an end
    };

    CDeviceProcedure(CDeviceView& page, SSettings settings);

    std::function<void()> onChange; // of the state, the status or the text
    std::function<void(int percent)> onProgress;

    // All false when the user may not: nothing happens.
    bool Start(std::uint32_t command, double argument = 0);
    // By a parameter of its own, such as the one for the travel calibration.
    bool StartWith(std::uint32_t parameter, std::uint32_t value);
    // The next step of what runs already, when the device leaves it to the page. False also when it is not taken.
    bool GoOnWith(std::uint32_t parameter, std::uint32_t value);
    bool Continue();
    // The device stops first of all. It is followed until it has told so; meanwhile the user may repeat it.
    bool Abort();
    // Has the device tell how far it is.
    void Ask();
    // Back to Idle after an end.
    void Reset();

    EState GetState() const { return m_state; }
    bool IsRunning() const { return m_state >= EState::Starting && m_state <= EState::Aborting; }
    // Also when the device only might still be at it.
    bool CanAbort() const;
    // The last start failed because the device runs something else, perhaps another user's.
    bool IsDeviceBusy() const;
    // As the device told it last: the one of the command, or the value of the status parameter.
    std::uint32_t GetStatus() const { return m_status; }
    // The device told it before the start, so that it says nothing of this run.
    bool IsFromBefore(std::uint32_t status) const { return m_oldStatus == status; }
    // Since it was last seen at work: the device then tells what it tells when it is switched on.
    bool MayHaveRestarted() const;
    std::uint32_t GetResult() const { return m_result; } // CDeviceUIState::GetCommandResultText
    std::uint32_t GetCommand() const { return m_number; } // that has started it; 0: a parameter has
    // The state in words, with the name of the step and, after a failure, the reason.
    QString GetText() const;

    void OnActivate() override;
    void OnLeave() override;
    void OnParameter(std::uint32_t parameter) override;
    void Refresh() override { Tell(); }
    bool IsNeeded() const override { return m_state != EState::Idle; }

private:
    using Duration = CClock::Duration;

    void Begin(std::uint32_t command, EState state);
    void OnReply(const CDeviceCommand::SReply& reply);
    void OnAnswer(const CDeviceCommand::SReply& answer);
    void OnStatus(std::uint32_t status);
    void OnAbortFailed();
    bool SendAbort();
    bool WriteStep(std::uint32_t parameter, std::uint32_t value);
    void OnStepEnd(CTimelyWrite::EEnd end);
    void Follow();
    void Poll();
    void MoveProgress();
    void SetProgress(int percent);
    void SetState(EState state);
    void Tell();
    Duration GetTimeSince(Duration time) const;

    const SSettings m_settings;
    CDeviceAccess& m_device;
    CDeviceCommand& m_command;
    CDeviceCommand::CCaller m_caller;
    CTimelyWrite m_step; // by a parameter of its own
    std::optional<CDeviceCommand::CReservation> m_reservation; // while it runs and the page is shown
    CPageTimer m_poll;
    CPageTimer m_sweep;
    CPageTimer m_news; // from the time when the page was away
    EState m_state = EState::Idle;
    std::uint32_t m_number = 0; // of the command
    std::uint32_t m_status = 0;
    std::uint32_t m_result = 0;
    std::uint32_t m_lossCount = 0; // of connections, when it was last seen at work
    std::optional<std::uint32_t> m_oldStatus; // was there at the start and has not changed since
    bool m_isStartOnItsWay = false; // to the device: what that tells is still of the time before
    bool m_isLeftRunning = false; // perhaps: the user has given it up, and the device was not told
    Duration m_startTime {};
    Duration m_answerTime {}; // of the last one
    int m_progress = 0;
    bool m_isAbortFailed = false;
    bool m_hasNews = false;
};
