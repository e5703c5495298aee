/*
 * Carries out commands that arrive as a request number and an argument in one record, and writes
 * status and response back there. Execute sorts out aborts and questions about the running
 * command, then lets Answer reply at once or pass the request to Begin, which starts what takes
 * time. m_running holds the command under way, 0 for none, and Advance moves it on with the time
 * and reports its end. With nothing under way, Advance counts towards the stroke test that the
 * device starts by itself.
 */
#include "Frame/Positioner/CommandRegister.h"

#include "DTMSpecific/Parameters/BlockMode.h"
#include "DTMSpecific/Parameters/DeviceCommands.h"

#include <algorithm>

namespace {

using enum EDeviceBlock;

constexpr std::uint8_t Record = 164;
constexpr SDevicePlace Request { Positioner, Record, 0 };
constexpr SDevicePlace Status { Positioner, Record, 1 };
constexpr SDevicePlace Response { Positioner, Record, 2 };
// A float in bytes 3 to 6, so Completion follows at 7.
constexpr SDevicePlace Argument { Positioner, Record, 3 };
constexpr SDevicePlace Completion { Positioner, Record, 7 };
constexpr SDevicePlace TransmitterStatus { Positioner, 165, 5 };
constexpr std::uint8_t AlarmEnables = 212;
constexpr std::uint8_t FirstResults = 186;

// The words lie one after another in several records.
void PutResults(CDeviceMemory& memory, std::uint8_t request, std::size_t frame, const std::vector<std::int16_t>& words)
{
    // Two words of header precede the data. With 130 words and 61 to a frame, frame 1 holds words
    // 61 to 121 and frame 2 the last 8.
    const std::size_t dataWords = request == DeviceCommand::AskEventLog ? 60 : 61; // no event lies in two frames
    constexpr std::size_t RecordWords = 12;
    // A frame beyond the end becomes an empty one with a length of 0.
    const std::size_t begin = std::min(frame * dataWords, words.size());
    const std::size_t end = std::min(begin + dataWords, words.size());
    const auto put = [&](std::size_t word, std::int16_t value) {
        // Word 13 goes to record 187 at byte 2: 13 / 12 is 1, and the remainder 1 takes two bytes.
        const auto record = static_cast<std::uint8_t>(FirstResults + word / RecordWords);
        memory.Put({ Positioner, record, 2 * (word % RecordWords) }, value);
    };
    const bool hasMore = end < words.size();
    put(0, static_cast<std::int16_t>(frame << 8 | request));
    // The high byte is the length in bytes, the low one tells whether more follows: 61 words with
    // more behind them give 122 << 8 | 1.
    put(1, static_cast<std::int16_t>((2 * (end - begin)) << 8 | (hasMore ? 1 : 0)));
    for (std::size_t i = 0; i < dataWords; ++i)
        put(2 + i, begin + i < end ? words[begin + i] : std::int16_t { 0 });
}

// A calibration takes the value that a reference instrument shows.
constexpr struct SCalibrationStep {
    std::uint8_t request;
    float smallest; // in kPa or mA
    float largest;
    // The argument then comes in the device's pressure unit and is converted before it is compared
    // with the limits.
    bool isPressure = false;
} CalibrationSteps[] = {
    { DeviceCommand::CalibrateSupplyUpper, 100, 1000, true },
    { DeviceCommand::CalibrateSupplyLower, 0, 100, true },
    { DeviceCommand::CalibrateCplusUpper, 100, 1000, true },
    { DeviceCommand::CalibrateCplusLower, 0, 100, true },
    { DeviceCommand::CalibrateCminusUpper, 100, 1000, true },
    { DeviceCommand::CalibrateCminusLower, 0, 100, true },
    { DeviceCommand::CalibrateSetpointUpper, 16, 24 },
    { DeviceCommand::CalibrateSetpointLower, 0, 8 },
    { DeviceCommand::CalibrateTransmitterUpper, 16, 24 },
    { DeviceCommand::CalibrateTransmitterLower, 0, 8 },
    { DeviceCommand::RaiseTransmitterUpper, 16, 24 },
    { DeviceCommand::ReduceTransmitterUpper, 16, 24 },
    { DeviceCommand::RaiseTransmitterLower, 0, 8 },
    { DeviceCommand::ReduceTransmitterLower, 0, 8 },
};

// Any mode but OutOfService counts as in service.
bool IsInService(const CDeviceMemory& memory)
{
    return memory.Get<std::uint8_t>({ Output, 6 }) != BlockMode::OutOfService;
}

}

void CCommandRegister::Execute(const SDevice& device, double stepTime)
{
    CDeviceMemory& memory = device.memory;
    const auto request = memory.Get<std::uint8_t>(Request);
    // A calibration can wait for the user more than once.
    const bool isWaiting = device.calibration.GetState() == CSelfCalibration::EState::Waits;
    // The same request again while it runs is a question about its progress. Continue is the
    // exception: when the calibration waits a second time, m_running is still Continue, yet the
    // request means to go on once more.
    const bool isRunning = request != 0 && request == m_running && !(request == DeviceCommand::Continue && isWaiting);
    // Writing Aborted as the status of the running request ends it just as the Abort command does.
    // The status has to be read here, before Tell overwrites it.
    const bool isAborted = request == DeviceCommand::Abort
        || (isRunning && memory.Get<std::uint8_t>(Status) == static_cast<std::uint8_t>(EStatus::Aborted));
    // Cleared before Answer runs, which may put the alarm enables there.
    memory.Put<std::uint16_t>(Completion, 0);
    if (isAborted) {
        Abort(device);
        return Tell(memory, request, { EStatus::Aborted });
    }
    if (isRunning) {
        m_isOwnTest = false; // from now on somebody waits for it
        return Tell(memory, request, { EStatus::InProgress });
    }
    // Requests answered at once get through while a test runs; they leave m_running alone, so the
    // test goes on.
    const SOutcome outcome = Answer(device, request, memory.Get<float>(Argument));
    Tell(memory, request, outcome);
    if (outcome.status != EStatus::InProgress)
        return;
    m_running = request;
    // How long a calibration step lasts. Tests and the self-calibration end by their own state and
    // do not look at it.
    m_rest = stepTime;
}

void CCommandRegister::Abort(const SDevice& device)
{
    // Must come before m_running is cleared, because IsTesting reads it.
    if (IsTesting())
        device.history.AddEvent(EDeviceEvent::TestAborted);
    m_running = 0;
    m_isOwnTest = false;
    device.calibration.Abort();
}

// Expects the time passed since the last call, in seconds, as AwaitStroke counts hours of 3600.
void CCommandRegister::Advance(const SDevice& device, double time, double position)
{
    // The wait for the next stroke test makes no progress while a command runs.
    if (m_running == 0)
        return AwaitStroke(device, time);
    std::optional<SOutcome> outcome;
    if (IsTesting()) {
        m_test.Advance(time, position);
        if (m_test.IsOver()) {
            device.history.AddEvent(EDeviceEvent::TestFinished);
            // A default outcome, the same that a finished self-calibration gives.
            outcome.emplace();
        }
    } else if (m_running == DeviceCommand::CalibrateItself || m_running == DeviceCommand::Continue) {
        // Stays empty while the calibration runs or waits for the user, so the command remains
        // under way.
        outcome = GetOutcome(device.calibration);
    } else {
        m_rest -= time;
        if (m_rest <= 0)
            outcome.emplace();
    }
    if (!outcome)
        return;
    // Frees the register for the next command and keeps the number for the report.
    const std::uint8_t ended = std::exchange(m_running, std::uint8_t { 0 });
    // A test that the device began itself ends without touching the record, unless somebody has
    // asked for it meanwhile.
    if (!std::exchange(m_isOwnTest, false))
        Tell(device.memory, ended, *outcome);
}

// Adds up the time in service with automatic strokes switched on; leaving either state starts the
// count again from 0. A setting of 2 hours starts a test after 7200 seconds.
void CCommandRegister::AwaitStroke(const SDevice& device, double time)
{
    constexpr std::uint8_t StrokeSettings = 163;
    constexpr double Hour = 3600;
    const CDeviceMemory& memory = device.memory;
    const bool isAutomatic = memory.Get<std::uint8_t>({ Positioner, StrokeSettings }) != 0;
    const double interval = Hour * memory.Get<std::int16_t>({ Positioner, StrokeSettings, 4 });
    m_strokeAge = isAutomatic && IsInService(memory) ? m_strokeAge + time : 0;
    // Without the first check, an interval of 0 would start a test at once, time after time.
    if (interval <= 0 || m_strokeAge < interval)
        return;
    m_strokeAge = 0;
    StartTest(device, GetStrokeProfile(memory));
    m_running = DeviceCommand::StartStroke;
    // Keeps the end of this test out of the record until Execute sees a request for it.
    m_isOwnTest = true;
}

// Replaces the last test and its results, which could be read until now.
void CCommandRegister::StartTest(const SDevice& device, SetpointProfile profile)
{
    m_test = CRecordedTest(std::move(profile));
    device.history.AddEvent(EDeviceEvent::TestStarted);
}

bool CCommandRegister::IsTesting() const
{
    return m_running == DeviceCommand::StartSteps || m_running == DeviceCommand::StartRamp
        || m_running == DeviceCommand::StartRoundTrip || m_running == DeviceCommand::StartStroke;
}

// Empty unless a test runs, so the test's setpoint holds just for that time.
std::optional<double> CCommandRegister::GetSetpoint() const
{
    return IsTesting() ? std::optional(m_test.GetSetpoint()) : std::nullopt;
}

// Empty for a calibration that has not ended, which includes one that waits for the user.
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

// Writes the request number too, because other requests may have used the record since the command
// began.
void CCommandRegister::Tell(CDeviceMemory& memory, std::uint8_t request, const SOutcome& outcome)
{
    memory.Put(Request, request);
    memory.Put(Status, static_cast<std::uint8_t>(outcome.status));
    memory.Put(Response, static_cast<std::uint8_t>(outcome.response));
}

// Replies at once to requests that read results or flip a switch; what is left goes to Begin.
CCommandRegister::SOutcome CCommandRegister::Answer(const SDevice& device, std::uint8_t request, float argument)
{
    CDeviceMemory& memory = device.memory;
    // Clamped before the conversion, which is undefined for a negative float such as -1 or one too
    // large for the type.
    const auto frame = static_cast<std::size_t>(std::clamp(argument, 0.0F, 255.0F));
    const auto putResults = [&](const Words& words) {
        PutResults(memory, request, frame, words);
        return SOutcome {};
    };
    switch (request) {
    case 0:
        return { EStatus::Clear, EResponse::None };
    case DeviceCommand::AskStepPositions:
    case DeviceCommand::AskRampPositions:
    case DeviceCommand::AskStrokePositions:
        // These requests read the same recording, that of the latest test, whichever kind it was.
        return putResults(m_test.GetPositions());
    case DeviceCommand::AskStepVectors:
        return putResults(m_test.GetStepVectors());
    case DeviceCommand::AskStrokeVectors:
        return putResults({ m_test.GetT63() });
    case DeviceCommand::AskTravelHistogram:
        return putResults(device.history.GetHistogram());
    case DeviceCommand::AskEventLog:
        return putResults(device.history.GetEvents());
    case DeviceCommand::EnterFailureMode:
    case DeviceCommand::LeaveFailureMode:
        m_isInFailureMode = request == DeviceCommand::EnterFailureMode;
        return {};
    case DeviceCommand::AskFailureMode:
        // The reply travels in the place of the argument.
        memory.Put(Argument, m_isInFailureMode ? 1.0F : 0.0F);
        return {};
    case DeviceCommand::AskAlarmSettings:
        // Here the argument is not a frame number but selects the settings to load.
        device.alarms.LoadSettings(memory, static_cast<std::uint8_t>(frame));
        return {};
    case DeviceCommand::PutTransmitterOnline:
    case DeviceCommand::TakeTransmitterOffline:
        memory.Put<std::uint8_t>(TransmitterStatus, request == DeviceCommand::PutTransmitterOnline);
        return {};
    // Accepted without any effect on the memory.
    case DeviceCommand::SelectTransmitterLower:
    case DeviceCommand::SelectTransmitterUpper:
        return {};
    default:
        break;
    }
    if (request >= DeviceCommand::AskFirstAlarmEnables && request <= DeviceCommand::AskLastAlarmEnables) {
        const int part = request - DeviceCommand::AskFirstAlarmEnables; // 16 alarms each
        const auto record = static_cast<std::uint8_t>(AlarmEnables + part / 2);
        // Two parts share a record, the even one in its later half: part 2 is read from record 213
        // at byte 2, part 3 from byte 0.
        memory.Put(Completion, memory.Get<std::uint16_t>({ Positioner, record, part % 2 == 0 ? 2U : 0U }));
        return {};
    }
    if (request >= DeviceCommand::AskFirstTrend && request <= DeviceCommand::AskLastTrend) {
        const std::size_t trend = request - DeviceCommand::AskFirstTrend;
        // Four requests belong to each trend group: an offset of 6 asks for GetTrend(1, 2). The
        // argument is ignored, and frame 0 is sent.
        PutResults(memory, request, 0, device.history.GetTrend(trend / 4, trend % 4));
        return {};
    }
    return Begin(device, request, argument);
}

CCommandRegister::SOutcome CCommandRegister::Begin(const SDevice& device, std::uint8_t request, float argument)
{
    const CDeviceMemory& memory = device.memory;
    // Comes before the check for Busy, since a waiting calibration still occupies m_running and
    // would be refused there.
    if (request == DeviceCommand::Continue)
        return device.calibration.Continue() ? SOutcome { EStatus::InProgress }
                                             : SOutcome { EStatus::Failed, EResponse::InvalidSelection };
    if (m_running != 0 || device.calibration.GetState() == CSelfCalibration::EState::Runs)
        return { EStatus::Failed, EResponse::Busy };
    // These need the block out of service. The stroke test is left out, as it may run in service
    // too.
    const bool needsFreeValve = request == DeviceCommand::CalibrateItself || request == DeviceCommand::StartSteps
        || request == DeviceCommand::StartRamp || request == DeviceCommand::StartRoundTrip;
    if (needsFreeValve && IsInService(memory))
        return { EStatus::Failed, EResponse::Busy };
    const auto start = [&](SetpointProfile profile) {
        StartTest(device, std::move(profile));
        return SOutcome { EStatus::InProgress };
    };
    switch (request) {
    case DeviceCommand::CalibrateItself:
        device.calibration.Execute(SelfCalibration::DoAll);
        // InProgress makes Execute enter the request in m_running.
        return { EStatus::InProgress };
    case DeviceCommand::StartSteps:
        return start(GetStepProfile(memory));
    case DeviceCommand::StartRamp:
    case DeviceCommand::StartRoundTrip:
        return start(GetRampProfile(memory, request == DeviceCommand::StartRoundTrip));
    case DeviceCommand::StartStroke:
        return start(GetStrokeProfile(memory));
    default:
        break;
    }
    // What is left must be a calibration step from the table; other numbers are refused.
    const auto* const step = std::ranges::find(CalibrationSteps, request, &SCalibrationStep::request);
    if (step == std::end(CalibrationSteps))
        return { EStatus::Failed, EResponse::InvalidSelection };
    // Brings a pressure to kPa, the unit of the limits: if the unit's factor were 100, an argument
    // of 5 would count as 500.
    const double value = step->isPressure ? argument * GetPressureUnit(memory) : argument;
    if (value < step->smallest)
        return { EStatus::Failed, EResponse::TooSmall };
    // Both limits are themselves allowed: for 16 to 24 mA, 24 is taken and 24.5 is too large. An
    // accepted step stays under way until Advance has used up m_rest.
    return value > step->largest ? SOutcome { EStatus::Failed, EResponse::TooLarge } : SOutcome { EStatus::InProgress };
}
