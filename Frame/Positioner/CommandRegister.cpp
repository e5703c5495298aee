#include "Frame/Positioner/CommandRegister.h"

#include "Frame/Positioner/RecordedTest.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using enum EDeviceBlock;

constexpr std::uint8_t Record = 164;
constexpr SDevicePlace Request { Positioner, Record, 0 };
constexpr SDevicePlace Status { Positioner, Record, 1 };
constexpr SDevicePlace Response { Positioner, Record, 2 };
constexpr SDevicePlace Argument { Positioner, Record, 3 };
constexpr SDevicePlace Completion { Positioner, Record, 7 };
constexpr SDevicePlace TransmitterStatus { Positioner, 165, 5 };
constexpr std::uint8_t AlarmSettings = 159;
constexpr std::uint8_t AlarmEnables = 212;
constexpr std::uint8_t FirstResults = 186;

enum ERequest : std::uint8_t {
    Calibrate = 10, // all in turn; its phases are followed by their own status
    TransmitterOnline = 13,
    LastTransmitterStep = 19,
    StartSteps = 21,
    StepPositions = 22,
    StepVectors = 23,
    StartRamp = 24,
    StartRoundTrip = 25,
    RampPositions = 26,
    StartStroke = 28,
    StrokePositions = 29,
    StrokeVectors = 30,
    TravelHistogram = 31,
    EnterFailureMode = 33,
    LeaveFailureMode = 34,
    LowerTransmitterValue = 36,
    UpperTransmitterValue = 37,
    TransmitterOffline = 38,
    EventLog = 39,
    AskFailureMode = 44,
    AskAlarmSettings = 47,
    FirstAlarmEnables = 51,
    LastAlarmEnables = 56,
    FirstTrend = 192,
    LastTrend = 203,
    Continue = 254,
    Abort = 255
};

// The words lie one after another in several records.
void PutResults(CDeviceMemory& memory, std::uint8_t request, std::size_t frame, const std::vector<std::int16_t>& words)
{
    const std::size_t dataWords = request == EventLog ? 60 : 61; // no event lies in two frames
    constexpr std::size_t RecordWords = 12;
    const std::size_t begin = std::min(frame * dataWords, words.size());
    const std::size_t end = std::min(begin + dataWords, words.size());
    const auto put = [&](std::size_t word, std::int16_t value) {
        const auto record = static_cast<std::uint8_t>(FirstResults + word / RecordWords);
        memory.Put({ Positioner, record, 2 * (word % RecordWords) }, value);
    };
    const bool hasMore = end < words.size();
    put(0, static_cast<std::int16_t>(frame << 8 | request));
    put(1, static_cast<std::int16_t>((2 * (end - begin)) << 8 | (hasMore ? 1 : 0)));
    for (std::size_t i = 0; i < dataWords; ++i)
        put(2 + i, begin + i < end ? words[begin + i] : std::int16_t { 0 });
}

std::vector<std::int16_t> GetHistogram()
{
    return { 12, 18, 25, 40, 61, 88, 120, 142, 140, 118, 90, 60, 38, 24, 15, 9 }; // tenths of a percent
}

// Five words an event: its code and argument, and when it was.
std::vector<std::int16_t> GetEvents()
{
    constexpr std::uint8_t Events[][2] = { { 0, 0 }, { 11, 0 }, { 7, 2 }, { 1, 0 }, { 2, 0 }, { 7, 0 }, { 8, 39 },
        { 9, 39 }, { 4, 0 }, { 5, 0 }, { 10, 0 }, { 12, 0 }, { 13, 0 }, { 7, 1 }, { 7, 0 } };
    std::vector<std::int16_t> words;
    for (const auto& [code, argument] : Events)
        words.insert(words.end(), { static_cast<std::int16_t>(argument << 8 | code), 0, 0, 0, 0 });
    return words;
}

// Of position, deviation or friction, over a day, a month, a year or 25 years; in hundredths.
std::vector<std::int16_t> GetTrend(std::size_t variable, std::size_t span)
{
    constexpr std::size_t Lengths[] = { 24, 31, 12, 25 };
    constexpr double Means[] = { 50, 0.5, 12 };
    std::vector<std::int16_t> words(Lengths[span]);
    for (std::size_t i = 0; i < words.size(); ++i) {
        const double wave = std::sin(2 * std::numbers::pi * static_cast<double>(i) / static_cast<double>(words.size()));
        words[i] = static_cast<std::int16_t>(100 * Means[variable] * (1 + 0.4 * wave));
    }
    return words;
}

// Dead time, T63, T86, overshoot and settling time of each step.
std::vector<std::int16_t> GetStepVectors(std::size_t stepCount)
{
    std::vector<std::int16_t> words;
    for (std::size_t i = 0; i < stepCount; ++i)
        words.insert(words.end(), { 10, 60, 110, 0, 160 });
    return words;
}

}

void CCommandRegister::Execute(CDeviceMemory& memory, Clock::time_point now, std::chrono::milliseconds duration)
{
    const auto request = memory.Get<std::uint8_t>(Request);
    const bool isRunning = request != 0 && request == m_running;
    const bool isAborted = request == Abort
        || (isRunning && memory.Get<std::uint8_t>(Status) == static_cast<std::uint8_t>(EStatus::Aborted));
    memory.Put<std::uint16_t>(Completion, 0);
    if (isAborted) {
        m_running = 0;
        return Tell(memory, request, { EStatus::Aborted });
    }
    if (isRunning)
        return Tell(memory, request, { EStatus::InProgress });
    const SOutcome outcome = Answer(memory, request, memory.Get<float>(Argument));
    Tell(memory, request, outcome);
    if (outcome.status != EStatus::InProgress)
        return;
    m_running = request;
    m_end = now + duration;
}

void CCommandRegister::Update(CDeviceMemory& memory, Clock::time_point now)
{
    if (m_running != 0 && now >= m_end)
        Tell(memory, std::exchange(m_running, std::uint8_t { 0 }), {});
}

void CCommandRegister::Tell(CDeviceMemory& memory, std::uint8_t request, const SOutcome& outcome)
{
    memory.Put(Request, request);
    memory.Put(Status, static_cast<std::uint8_t>(outcome.status));
    memory.Put(Response, static_cast<std::uint8_t>(outcome.response));
}

CCommandRegister::SOutcome CCommandRegister::Answer(CDeviceMemory& memory, std::uint8_t request, float argument)
{
    const auto frame = static_cast<std::size_t>(std::clamp(argument, 0.0F, 255.0F));
    const auto putResults = [&](const Words& words) { PutResults(memory, request, frame, words); };
    switch (request) {
    case 0:
        return { EStatus::Clear, EResponse::None };
    case StepPositions:
    case RampPositions:
    case StrokePositions:
        putResults(m_positions);
        return {};
    case StepVectors:
        putResults(GetStepVectors(2 * memory.Get<std::uint8_t>({ Positioner, 161, 18 })));
        return {};
    case StrokeVectors:
        putResults({ 60 });
        return {};
    case TravelHistogram:
        putResults(GetHistogram());
        return {};
    case EventLog:
        putResults(GetEvents());
        return {};
    case EnterFailureMode:
    case LeaveFailureMode:
        m_isInFailureMode = request == EnterFailureMode;
        return {};
    case AskFailureMode:
        memory.Put(Argument, m_isInFailureMode ? 1.0F : 0.0F);
        return {};
    case AskAlarmSettings:
        LoadAlarmSettings(memory, static_cast<std::uint8_t>(frame));
        return {};
    case TransmitterOnline:
    case TransmitterOffline:
        memory.Put<std::uint8_t>(TransmitterStatus, request == TransmitterOnline);
        return {};
    case Calibrate:
    case Continue:
    case LowerTransmitterValue:
    case UpperTransmitterValue:
        return {};
    default:
        break;
    }
    if (request >= FirstAlarmEnables && request <= LastAlarmEnables) {
        const int part = request - FirstAlarmEnables; // 16 alarms each
        const auto record = static_cast<std::uint8_t>(AlarmEnables + part / 2);
        memory.Put(Completion, memory.Get<std::uint16_t>({ Positioner, record, part % 2 == 0 ? 2U : 0U }));
        return {};
    }
    if (request >= FirstTrend && request <= LastTrend) {
        const std::size_t trend = request - FirstTrend;
        PutResults(memory, request, 0, GetTrend(trend / 4, trend % 4));
        return {};
    }
    return Begin(memory, request, argument);
}

CCommandRegister::SOutcome CCommandRegister::Begin(const CDeviceMemory& memory, std::uint8_t request, float argument)
{
    if (m_running != 0)
        return { EStatus::Failed, EResponse::Busy };
    const auto record = [&](const SetpointProfile& profile) {
        m_positions = RecordPositions(profile);
        return SOutcome { EStatus::InProgress };
    };
    switch (request) {
    case StartSteps:
        return record(GetStepProfile(memory));
    case StartRamp:
    case StartRoundTrip:
        return record(GetRampProfile(memory, request == StartRoundTrip));
    case StartStroke:
        return record(GetStrokeProfile(memory));
    default:
        break;
    }
    const bool isCalibration = request <= LastTransmitterStep;
    constexpr float LargestValue = 1000; // of a pressure, in kPa
    if (!isCalibration)
        return { EStatus::Failed, EResponse::InvalidSelection };
    if (argument < 0 || argument > LargestValue)
        return { EStatus::Failed, argument < 0 ? EResponse::TooSmall : EResponse::TooLarge };
    return { EStatus::InProgress };
}

void CCommandRegister::StoreAlarmSettings(const CDeviceMemory& memory)
{
    m_alarmSettings[memory.Get<std::uint8_t>({ Positioner, AlarmSettings })]
        = memory.Get<std::uint32_t>({ Positioner, AlarmSettings, 1 });
}

void CCommandRegister::LoadAlarmSettings(CDeviceMemory& memory, std::uint8_t alarm)
{
    constexpr std::uint32_t Enabled = 0x01000000; // with the first category and urgency, not acknowledged
    const auto found = m_alarmSettings.find(alarm);
    memory.Put({ Positioner, AlarmSettings }, alarm);
    memory.Put({ Positioner, AlarmSettings, 1 }, found == m_alarmSettings.end() ? Enabled : found->second);
}
