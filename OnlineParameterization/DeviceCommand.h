#pragma once

#include "DTMSpecific/Parameters/DeviceCommands.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/DeviceAccess.h"
#include "OnlineParameterization/DeviceUIState.h"
#include "UIFramework/Control/Timer.h"

#include <deque>
#include <functional>
#include <optional>
#include <vector>

// The only way to the device's command record (parameters 199 to 203). A command goes out whole, and the next one
// follows when the device has it; an abort goes before everything. What has to wait too long, such as behind a
// transfer, and is no question, is withdrawn. Whoever sends commands has a caller of his own, which hears what becomes
// of them and of no others:
//
//     CDeviceCommand::CCaller m_caller { GetContext().command, [this](const auto& reply) { Show(reply); } };
//     m_caller.Send(DeviceCommand::EnterFailureMode);
//
// What takes its time in the device is rather a matter for CDeviceProcedure, results one for CFrameUpload.
//
// The edit model owns it. On the window thread.
class CDeviceCommand {
public:
    enum class EStatus : std::uint32_t { Clear, InProgress, Finished, Aborted, Failed };
    enum class EOutcome {
        Answered, // by the device; again each time that it is asked while the command is in progress, but for questions
        Refused, // by the DTM or the device, or an abort came first: it has not begun
        Lost // there is no answer, so nobody knows; one may still come. Or its end may be that of an earlier command
    };
    struct SReply {
        std::uint32_t command = 0;
        EOutcome outcome = EOutcome::Answered;
        // Of the same answer of the device:
        EStatus status = EStatus::Clear;
        std::uint32_t result = 0; // CDeviceUIState::GetCommandResultText
        double argument = 0;
        std::uint32_t completion = 0;

        bool IsFinished() const { return outcome == EOutcome::Answered && status == EStatus::Finished; }
        bool IsInProgress() const { return outcome == EOutcome::Answered && status == EStatus::InProgress; }
    };

    class CCaller {
    public:
        CCaller(CDeviceCommand& command, std::function<void(const SReply&)> onReply);
        ~CCaller();
        CCaller(const CCaller&) = delete;
        CCaller& operator=(const CCaller&) = delete;

        // False, and no reply, for whoever may not: questions, which change nothing in the device, are for everybody,
        // the rest for those who may edit.
        bool Send(std::uint32_t number, double argument = 0) { return m_command.Send({ number, argument, this }); }
        // Drops what waits, whoever has sent it, and is repeated until the device has it.
        bool Abort() { return m_command.Abort({ DeviceCommand::Abort, 0, this }); }
        // For what ends by a parameter of its own, which also tells the end: a reply comes only when it is refused.
        bool AbortBy(std::uint32_t parameter, std::uint32_t value = DeviceCommand::Abort)
        {
            return m_command.Abort({ DeviceCommand::Abort, double(value), this, parameter });
        }
        bool IsAbortDue() const { return m_command.IsAbortDue({}, this); } // of its own
        // Its own commands that have not gone out yet are forgotten, and it hears no more of the others.
        void Drop() { m_command.Drop(this); }
        // From now on it also hears of these when they run in the device, whoever has sent them.
        void Follow(std::vector<std::uint32_t> numbers) { m_followed = std::move(numbers); }
        // Has the device tell again how far it is.
        void Ask() { m_command.RequestAnswer(); }
        // As soon as the device is free, or never: see below.
        void AskFailureMode() { m_command.AskFailureMode(this); }

    private:
        friend CDeviceCommand;

        CDeviceCommand& m_command;
        const std::function<void(const SReply&)> m_onReply;
        std::vector<std::uint32_t> m_followed;
    };

    CDeviceCommand(const CDeviceAccess& device, CDeviceUIState& state, CClock& clock)
        : m_device(device)
        , m_state(state)
        , m_clock(clock)
        , m_patience(clock)
    {
    }
    ~CDeviceCommand() { Stop(); }
    CDeviceCommand(const CDeviceCommand&) = delete;
    CDeviceCommand& operator=(const CDeviceCommand&) = delete;

    // Asks whether the device is in failure mode, for the header of every page and every user. Not while the device
    // runs a command, whoever has sent it, or somebody has reserved the record.
    void AskFailureMode(CCaller* asker = nullptr);
    // While one lives, the record belongs to a calibration or test that has several steps.
    class CReservation {
    public:
        explicit CReservation(CDeviceCommand& command)
            : m_command(command)
        {
            ++m_command.m_reservations;
        }
        ~CReservation() { --m_command.m_reservations; }
        CReservation(const CReservation&) = delete;
        CReservation& operator=(const CReservation&) = delete;

    private:
        CDeviceCommand& m_command;
    };

    // What waits is dropped, but every abort that the device does not have yet is sent once more.
    void Stop();
    // The device does not have one yet, for so long: what it shall end may go on. Of this caller or of any.
    bool IsAbortDue(CClock::Duration time = {}, const CCaller* caller = nullptr) const;
    // From the edit model, before the pages hear it.
    void OnUpdateUI(std::int32_t kind, const _bstr_t& data);

private:
    static constexpr std::uint32_t RequestParameter = ParameterId::CalibrationCommandRequest;

    struct SCommand {
        std::uint32_t number = 0;
        double argument = 0; // or what an abort writes into another parameter
        CCaller* caller = nullptr; // none any more when it has heard the end
        std::uint32_t parameter = RequestParameter; // that takes it
        CClock::Duration time {}; // when it was given
        bool isDoubtful = false; // the device may not have taken it
        QString address = {}; // of the device that an abort is meant for

        std::uint32_t GetValue() const { return parameter == RequestParameter ? number : std::uint32_t(argument); }
    };
    enum class EStage {
        Idle,
        Writing,
        Doubtful, // the write has failed, but the device may have it: its record tells
        Written, // and not answered yet
        Answered
    };

    bool Send(const SCommand& command);
    bool Abort(SCommand abort);
    void Drop(const CCaller* caller);
    void RequestAnswer() const;
    bool IsAsking() const { return (m_stage == EStage::Written || m_stage == EStage::Doubtful) && m_timer != 0; }
    bool IsFree() const
    {
        return m_stage != EStage::Writing && !IsAsking() && m_waiting.empty() && m_reservations == 0;
    }
    void AskFailureModeNow(EStatus status, bool isNews);
    void SendSoon();
    void SendNext();
    void SendAnyway();
    void WithdrawLate();
    SCommand Overtake();
    static bool IsWork(const SCommand& command); // and its caller has not heard its end
    void Write(const SCommand& command);
    void WriteAgain();
    void Request(const SCommand& command) const;
    void EnterRecord(const SCommand& command) const;
    void OnWriteEnded();
    void OnWritten();
    void OnRefused();
    void AwaitAnswer(EStage stage);
    void AskAgain();
    void ReadAnswer();
    void TakeAnswer(SCommand& command, SReply answer);
    void EndAll(const CCaller* aborter);
    CCaller* FindFollower(std::uint32_t number) const;
    void Tell(CCaller* caller, const SReply& reply) const;
    void StartTimer(CClock::Duration period, void (CDeviceCommand::*step)());
    void StopTimer() { m_clock.Stop(std::exchange(m_timer, 0)); }

    const CDeviceAccess& m_device;
    CDeviceUIState& m_state;
    CClock& m_clock;
    std::vector<CCaller*> m_callers;
    std::deque<SCommand> m_waiting;
    SCommand m_last; // that was sent
    EStage m_stage = EStage::Idle; // of the last one
    std::vector<CCaller*> m_formerAborters; // whose aborts were replaced by a newer one, with which they end
    SCommand m_running; // in the device, when another one was sent after it
    int m_attempts = 0; // to hear an answer
    CClock::TimerId m_timer = 0;
    CTimer m_patience; // while orders may still have to go out
    std::optional<CCaller*> m_failureModeAsker; // once it is known that the device is free; null: for the header alone
    std::pair<std::uint32_t, EStatus> m_heard; // the latest command and status
    int m_reservations = 0;
};
