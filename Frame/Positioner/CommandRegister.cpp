#include "Frame/Positioner/CommandRegister.h"

#include <algorithm>

namespace {

using enum EDeviceBlock;

constexpr std::uint8_t Record = 164;
constexpr SDevicePlace Request { Positioner, Record, 0 };
constexpr SDevicePlace Status { Positioner, Record, 1 };
constexpr SDevicePlace Response { Positioner, Record, 2 };
constexpr SDevicePlace Argument { Positioner, Record, 3 };
constexpr SDevicePlace Completion { Positioner, Record, 7 };
constexpr SDevicePlace TransmitterStatus { Positioner, 165, 5 };
constexpr std::uint8_t AlarmEnables = 212;
constexpr std::uint8_t FirstResults = 186;

enum ERequest : std::uint8_t {
    Calibrate = 10, // all in turn; its phases are followed by their own status
    TransmitterOnline = 13,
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
    EndAll = 255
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

// A calibration takes the value that a reference instrument shows.
constexpr struct SCalibrationStep {
    std::uint8_t request;
    float smallest; // in kPa or mA
    float largest;
    bool isPressure = false;
} CalibrationSteps[] = {
    { 1, 100, 1000, true }, // supply pressure
    { 2, 0, 100, true },
    { 3, 100, 1000, true }, // C+
    { 4, 0, 100, true },
    { 5, 100, 1000, true }, // C-
    { 6, 0, 100, true },
    { 7, 16, 24 }, // setpoint current
    { 8, 0, 8 },
    { 14, 16, 24 }, // transmitter current
    { 15, 0, 8 },
    { 16, 16, 24 }, // a little more
    { 17, 16, 24 }, // or less
    { 18, 0, 8 },
    { 19, 0, 8 },
};

bool IsInService(const CDeviceMemory& memory)
{
    constexpr std::uint8_t OutOfService = 128;
    return memory.Get<std::uint8_t>({ Output, 6 }) != OutOfService;
}

}

void CCommandRegister::Execute(const SDevice& device, double stepTime)
{
    CDeviceMemory& memory = device.memory;
    const auto request = memory.Get<std::uint8_t>(Request);
    // A calibration can wait for the user more than once.
    const bool isWaiting = device.calibration.GetState() == CSelfCalibration::EState::Waits;
    const bool isRunning = request != 0 && request == m_running && !(request == Continue && isWaiting);
    const bool isAborted = request == EndAll
        || (isRunning && memory.Get<std::uint8_t>(Status) == static_cast<std::uint8_t>(EStatus::Aborted));
    memory.Put<std::uint16_t>(Completion, 0);
    if (isAborted) {
        Abort(device);
        return Tell(memory, request, { EStatus::Aborted });
    }
    if (isRunning) {
        m_isOwnTest = false; // from now on somebody waits for it
        return Tell(memory, request, { EStatus::InProgress });
    }
    const SOutcome outcome = Answer(device, request, memory.Get<float>(Argument));
    Tell(memory, request, outcome);
    if (outcome.status != EStatus::InProgress)
        return;
    m_running = request;
    m_rest = stepTime;
}

void CCommandRegister::Abort(const SDevice& device)
{
    if (IsTesting())
        device.history.AddEvent(EDeviceEvent::TestAborted);
    m_running = 0;
    m_isOwnTest = false;
    device.calibration.Abort();
}

void CCommandRegister::Advance(const SDevice& device, double time, double position)
{
    if (m_running == 0)
        return AwaitStroke(device, time);
    std::optional<SOutcome> outcome;
    if (IsTesting()) {
        m_test.Advance(time, position);
        if (m_test.IsOver()) {
            device.history.AddEvent(EDeviceEvent::TestFinished);
            outcome.emplace();
        }
    } else if (m_running == Calibrate || m_running == Continue) {
        outcome = GetOutcome(device.calibration);
    } else {
        m_rest -= time;
        if (m_rest <= 0)
            outcome.emplace();
    }
    if (!outcome)
        return;
    const std::uint8_t ended = std::exchange(m_running, std::uint8_t { 0 });
    if (!std::exchange(m_isOwnTest, false))
        Tell(device.memory, ended, *outcome);
}

void CCommandRegister::AwaitStroke(const SDevice& device, double time)
{
    constexpr std::uint8_t StrokeSettings = 163;
    constexpr double Hour = 3600;
    const CDeviceMemory& memory = device.memory;
    const bool isAutomatic = memory.Get<std::uint8_t>({ Positioner, StrokeSettings }) != 0;
    const double interval = Hour * memory.Get<std::int16_t>({ Positioner, StrokeSettings, 4 });
    m_strokeAge = isAutomatic && IsInService(memory) ? m_strokeAge + time : 0;
    if (interval <= 0 || m_strokeAge < interval)
        return;
    m_strokeAge = 0;
    StartTest(device, GetStrokeProfile(memory));
    m_running = StartStroke;
    m_isOwnTest = true;
}

void CCommandRegister::StartTest(const SDevice& device, SetpointProfile profile)
{
    m_test = CRecordedTest(std::move(profile));
    device.history.AddEvent(EDeviceEvent::TestStarted);
}

bool CCommandRegister::IsTesting() const
{
    return m_running == StartSteps || m_running == StartRamp || m_running == StartRoundTrip || m_running == StartStroke;
}

std::optional<double> CCommandRegister::GetSetpoint() const
{
    return IsTesting() ? std::optional(m_test.GetSetpoint()) : std::nullopt;
}

std::optional<CCommandRegister::SOutcome> CCommandRegister::GetOutcome(const CSelfCalibration& calibration)
{
    using enum CSelfCalibration::EState;
    switch (calibration.GetState()) {
    case Done:
        return SOutcome {};
    case Failed:
        return SOutcome { EStatus::Failed };
    case Aborted:
        return SOutcome { EStatus::Aborted };
    default:
        return {};
    }
}

void CCommandRegister::Tell(CDeviceMemory& memory, std::uint8_t request, const SOutcome& outcome)
{
    memory.Put(Request, request);
    memory.Put(Status, static_cast<std::uint8_t>(outcome.status));
    memory.Put(Response, static_cast<std::uint8_t>(outcome.response));
}

CCommandRegister::SOutcome CCommandRegister::Answer(const SDevice& device, std::uint8_t request, float argument)
{
    CDeviceMemory& memory = device.memory;
    const auto frame = static_cast<std::size_t>(std::clamp(argument, 0.0F, 255.0F));
    const auto putResults = [&](const Words& words) {
        PutResults(memory, request, frame, words);
        return SOutcome {};
    };
    switch (request) {
    case 0:
        return { EStatus::Clear, EResponse::None };
    case StepPositions:
    case RampPositions:
    case StrokePositions:
        return putResults(m_test.GetPositions());
    case StepVectors:
        return putResults(m_test.GetStepVectors());
    case StrokeVectors:
        return putResults({ m_test.GetT63() });
    case TravelHistogram:
        return putResults(device.history.GetHistogram());
    case EventLog:
        return putResults(device.history.GetEvents());
    case EnterFailureMode:
    case LeaveFailureMode:
        m_isInFailureMode = request == EnterFailureMode;
        return {};
    case AskFailureMode:
        memory.Put(Argument, m_isInFailureMode ? 1.0F : 0.0F);
        return {};
    case AskAlarmSettings:
        device.alarms.LoadSettings(memory, static_cast<std::uint8_t>(frame));
        return {};
    case TransmitterOnline:
    case TransmitterOffline:
        memory.Put<std::uint8_t>(TransmitterStatus, request == TransmitterOnline);
        return {};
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
        PutResults(memory, request, 0, device.history.GetTrend(trend / 4, trend % 4));
        return {};
    }
    return Begin(device, request, argument);
}

CCommandRegister::SOutcome CCommandRegister::Begin(const SDevice& device, std::uint8_t request, float argument)
{
    const CDeviceMemory& memory = device.memory;
    if (request == Continue)
        return device.calibration.Continue() ? SOutcome { EStatus::InProgress }
                                             : SOutcome { EStatus::Failed, EResponse::InvalidSelection };
    if (m_running != 0 || device.calibration.GetState() == CSelfCalibration::EState::Runs)
        return { EStatus::Failed, EResponse::Busy };
    const bool needsFreeValve
        = request == Calibrate || request == StartSteps || request == StartRamp || request == StartRoundTrip;
    if (needsFreeValve && IsInService(memory))
        return { EStatus::Failed, EResponse::Busy };
    const auto start = [&](SetpointProfile profile) {
        StartTest(device, std::move(profile));
        return SOutcome { EStatus::InProgress };
    };
    switch (request) {
    case Calibrate:
        device.calibration.Execute(Calibrate);
        return { EStatus::InProgress };
    case StartSteps:
        return start(GetStepProfile(memory));
    case StartRamp:
    case StartRoundTrip:
        return start(GetRampProfile(memory, request == StartRoundTrip));
    case StartStroke:
        return start(GetStrokeProfile(memory));
    default:
        break;
    }
    const auto* const step = std::ranges::find(CalibrationSteps, request, &SCalibrationStep::request);
    if (step == std::end(CalibrationSteps))
        return { EStatus::Failed, EResponse::InvalidSelection };
    const double value = step->isPressure ? argument * GetPressureUnit(memory) : argument;
    if (value < step->smallest)
        return { EStatus::Failed, EResponse::TooSmall };
    return value > step->largest ? SOutcome { EStatus::Failed, EResponse::TooLarge } : SOutcome { EStatus::InProgress };
}
