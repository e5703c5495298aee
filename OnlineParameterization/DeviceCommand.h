#pragma once

#include "OnlineParameterization/DeviceAccess.h"
#include "OnlineParameterization/DeviceUIState.h"

#include <deque>
#include <optional>

// The only way to the device's command record (parameters 199 to 203). A command goes out whole, one after the other;
// the device answers in the same record. Pages ask for the answer when they hear of the record's last parameter:
//
//     command.Send(10);
//     void OnUpdateUI(kind, data) { if (CDeviceCommand::IsAnswer(kind, data)) Show(command.GetAnswer(10)); }
//
// The edit model owns it. On the window thread.
class CDeviceCommand {
public:
    enum class EStatus : std::uint32_t { Clear, InProgress, Finished, Aborted, Failed };
    struct SAnswer {
        EStatus status = EStatus::Clear;
        std::uint32_t response = 0; // CDeviceUIState::GetCommandResultText
        double argument = 0;
        std::uint32_t completion = 0;
    };
    static constexpr std::uint32_t AskFailureModeCommand = 44;

    CDeviceCommand(const CDeviceAccess& device, CDeviceUIState& state, CClock& clock)
        : m_device(device)
        , m_state(state)
        , m_clock(clock)
    {
    }
    ~CDeviceCommand() { Stop(); }
    CDeviceCommand(const CDeviceCommand&) = delete;
    CDeviceCommand& operator=(const CDeviceCommand&) = delete;

    // False while nobody may edit: nothing is sent. The first answer comes by itself.
    bool Send(std::uint32_t command, double argument = 0);
    // Has the device tell again how far it is.
    void RequestAnswer() const;
    static bool IsAnswer(std::int32_t kind, const _bstr_t& data);
    // None when the device's last answer was to another command, or before it has answered.
    std::optional<SAnswer> GetAnswer(std::uint32_t command) const;
    // Whether the last command was lost on its way: the device has not begun it. Without that and without an answer
    // nobody knows.
    bool IsLost() const { return m_isLost; }

    // Asks whether the device is in failure mode, for the header of every page and every user. Not while the device
    // runs a command, whoever has sent it, or somebody has reserved the record.
    void AskFailureMode();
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

    // What waits is dropped.
    void Stop();
    // From the edit model, before the pages hear it.
    void OnUpdateUI(std::int32_t kind, const _bstr_t& data);

private:
    struct SCommand {
        std::uint32_t command = 0;
        double argument = 0;
    };

    bool IsFree() const { return !m_isSending && m_waiting.empty() && m_reservations == 0; }
    void AskFailureModeNow();
    void ForgetAnswer(std::uint32_t command);
    void Push(const SCommand& command);
    void SendNext();
    void ReadAnswer();
    void EndSending(bool isLost);

    const CDeviceAccess& m_device;
    CDeviceUIState& m_state;
    CClock& m_clock;
    std::deque<SCommand> m_waiting;
    bool m_isSending = false; // the device has not answered the last one yet
    bool m_isLost = false;
    bool m_wantsFailureMode = false; // once it is known that the device is free
    CClock::TimerId m_timeout = 0;
    std::uint32_t m_answered = 0; // the command that the answer names
    std::optional<SAnswer> m_answer;
    int m_reservations = 0;
};
