#include "OnlineParameterization/DeviceCommand.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/TimeLimits.h"
#include "DTMSpecific/Parameters/ParameterIds.h"

#include <algorithm>

using namespace std::chrono_literals;
using namespace ParameterId;

namespace {

constexpr auto LongestAnswer = 1s; // then it is asked for again
constexpr int MostQuestions = TimeLimit::Silence / LongestAnswer;
const _bstr_t Context = u"DeviceCommand"; // of the writes
const _bstr_t AddressItem = u"DeviceNodeId";

bool IsOrder(std::uint32_t number) { return number != DeviceCommand::Abort && !DeviceCommand::IsQuestion(number); }

std::uint32_t ToNumber(const QString& value) { return value.toUInt(); } // 0 when it is not known

}

CDeviceCommand::CCaller::CCaller(CDeviceCommand& command, std::function<void(const SReply&)> onReply)
    : m_command(command)
    , m_onReply(std::move(onReply))
{
    m_command.m_callers.push_back(this);
}

CDeviceCommand::CCaller::~CCaller()
{
    Drop();
    std::erase(m_command.m_callers, this);
}

void CDeviceCommand::Stop()
{
    std::deque<SCommand> aborts = std::exchange(m_waiting, {});
    std::erase_if(aborts, [](const SCommand& command) { return command.number != DeviceCommand::Abort; });
    m_failureModeAsker.reset();
    if (IsAbortDue())
        WriteAgain();
    for (const SCommand& abort : aborts)
        Write(abort);
    StopTimer();
    m_stage = EStage::Idle;
}

void CDeviceCommand::StartTimer(CClock::Duration period, void (CDeviceCommand::*step)())
{
    StopTimer();
    m_timer = m_clock.Start(period, [this, step] { (this->*step)(); });
}

// Sending

bool CDeviceCommand::Send(const SCommand& command)
{
    if (DeviceCommand::IsQuestion(command.number) ? !m_device.IsReady() : !m_device.IsEditAllowed())
        return false;
    m_waiting.push_back(command);
    m_waiting.back().time = m_clock.GetElapsed();
    if (IsOrder(command.number) && !m_patience.IsRunning())
        m_patience.CallEach(1s, [this] { WithdrawLate(); });
    SendSoon();
    return true;
}

void CDeviceCommand::WithdrawLate()
{
    const auto isLate = [now = m_clock.GetElapsed()](const SCommand& command) {
        return IsOrder(command.number) && now - command.time >= TimeLimit::Order;
    };
    const auto late = std::stable_partition(m_waiting.begin(), m_waiting.end(), std::not_fn(isLate));
    const std::deque<SCommand> withdrawn(late, m_waiting.end());
    m_waiting.erase(late, m_waiting.end());
    if (m_waiting.empty() && m_stage != EStage::Writing)
        m_patience.Stop();
    if (m_stage == EStage::Writing && isLate(m_last) && m_device.Withdraw(m_last.parameter, Context))
        OnRefused();
    for (const SCommand& command : withdrawn)
        Tell(command.caller, { .command = command.number, .outcome = EOutcome::Refused });
}

// Work in the device may have ended meanwhile, and the device forgets that with the next command.
void CDeviceCommand::SendSoon()
{
    if (!IsWork(m_last) && !IsWork(m_running))
        return SendNext();
    if (m_waiting.empty() || m_timer != 0) // which sends it, too
        return;
    StartTimer(LongestAnswer, &CDeviceCommand::SendAnyway);
    RequestAnswer();
}

void CDeviceCommand::SendNext()
{
    // Its answer would be lost with the next command; but no command waits for an answer for long.
    const bool isAnswerDue = IsAsking() && m_attempts == 0;
    if (m_waiting.empty() || m_stage == EStage::Writing || isAnswerDue)
        return;
    const SCommand next = m_waiting.front();
    m_waiting.pop_front();
    const SCommand lost = Overtake();
    Write(next);
    Tell(lost.caller, { .command = lost.number, .outcome = EOutcome::Lost });
}

// Another command follows the last one, which may go on in the device. Answers it if nothing is known of it.
CDeviceCommand::SCommand CDeviceCommand::Overtake()
{
    if (IsWork(m_last) || (m_last.number == DeviceCommand::Abort && m_stage == EStage::Written)) {
        m_running = m_last;
        m_running.isDoubtful = m_stage == EStage::Writing || m_stage == EStage::Doubtful;
    }
    return m_stage == EStage::Writing || IsAsking() ? m_last : SCommand();
}

bool CDeviceCommand::Abort(SCommand abort)
{
    if (!m_device.IsEditAllowed())
        return false;
    abort.time = IsAbortDue() ? m_last.time : m_clock.GetElapsed(); // the user has waited since then
    abort.address = m_device.GetItem(AddressItem);
    // All that waits is dropped, but not an abort of something else.
    const auto endsOther = [&](const SCommand& command) {
        return command.number == DeviceCommand::Abort && command.parameter != abort.parameter;
    };
    const auto rest = std::stable_partition(m_waiting.begin(), m_waiting.end(), endsOther);
    const std::deque<SCommand> dropped(rest, m_waiting.end());
    m_waiting.erase(rest, m_waiting.end());
    if (m_stage == EStage::Writing && endsOther(m_last))
        m_waiting.push_back(m_last);
    const SCommand lost = Overtake();
    if (m_stage == EStage::Writing)
        LogFailureOf({}, HERE, [&] { m_device.CancelWrites(Context); }); // it must not come after the abort
    Write(abort);
    for (const SCommand& other : m_waiting) // right behind it, and once more in its turn, which tells its end
        LogFailureOf({}, HERE, [&] { Request(other); });
    const auto tell = [&](const SCommand& command, EOutcome outcome) {
        if (command.caller == abort.caller)
            return;
        if (command.number == DeviceCommand::Abort)
            m_formerAborters.push_back(command.caller);
        Tell(command.caller, { .command = command.number, .outcome = outcome });
    };
    if (!endsOther(lost))
        tell(lost, EOutcome::Lost);
    for (const SCommand& command : dropped)
        tell(command, EOutcome::Refused);
    return true;
}

void CDeviceCommand::Drop(const CCaller* caller)
{
    std::erase_if(m_waiting,
        [&](const SCommand& command) { return command.caller == caller && command.number != DeviceCommand::Abort; });
    if (m_failureModeAsker == caller)
        m_failureModeAsker.emplace(nullptr);
    const bool isLast = m_last.caller == caller && m_last.number != DeviceCommand::Abort;
    for (SCommand* command : { &m_last, &m_running }) {
        if (command->caller == caller)
            command->caller = nullptr;
    }
    if (!isLast || m_stage == EStage::Idle || m_stage == EStage::Answered)
        return;
    StopTimer();
    if (m_stage == EStage::Writing) {
        LogFailureOf({}, HERE, [&] { m_device.CancelWrites(Context); });
        m_stage = EStage::Idle;
        m_last = {};
    } else {
        m_stage = EStage::Answered; // nobody waits for it any more
    }
    SendSoon();
}

void CDeviceCommand::SendAnyway()
{
    StopTimer();
    SendNext();
}

bool CDeviceCommand::IsWork(const SCommand& command) { return command.caller != nullptr && IsOrder(command.number); }

void CDeviceCommand::Write(const SCommand& command)
{
    m_last = command;
    m_stage = EStage::Writing; // until the DTM tells its end: a silent device takes seconds
    StopTimer();
    // An abort is then written again; another command has been replaced by that of another user interface.
    if (command.number == DeviceCommand::Abort)
        StartTimer(TimeLimit::Silence, &CDeviceCommand::OnRefused);
    else
        StartTimer(TimeLimit::Write, &CDeviceCommand::OnWritten);
    const bool isRequested
        = LogFailureOf(u"A command could not be given to the device.", HERE, [&] { Request(command); });
    if (!isRequested)
        OnRefused();
}

// In turn with the others: the device may never take one of them.
void CDeviceCommand::WriteAgain()
{
    if (!m_device.IsReachable())
        return; // until the next time
    const auto isAbort = [](const SCommand& command) { return command.number == DeviceCommand::Abort; };
    m_waiting.insert(std::ranges::find_if_not(m_waiting, isAbort), m_last);
    const SCommand next = m_waiting.front();
    m_waiting.pop_front();
    Write(next);
}

bool CDeviceCommand::IsAbortDue(CClock::Duration time, const CCaller* caller) const
{
    const auto isDue = [&](const SCommand& command) {
        return command.number == DeviceCommand::Abort && m_clock.GetElapsed() - command.time >= time
            && (caller == nullptr || command.caller == caller);
    };
    return (m_stage == EStage::Writing && isDue(m_last)) || std::ranges::any_of(m_waiting, isDue);
}

void CDeviceCommand::Request(const SCommand& command) const
{
    // It stays due, for the frame may come back to that address.
    if (command.number == DeviceCommand::Abort && command.address != m_device.GetItem(AddressItem))
        throw CBaseException(HERE, _bstr_t(u"The abort is meant for the device at another address."), {});
    EnterRecord(command);
    m_device.RequestWrite(command.parameter, Context, command.number == DeviceCommand::Abort);
}

void CDeviceCommand::EnterRecord(const SCommand& command) const
{
    const auto enter = [this](std::uint32_t parameter, const QString& value) {
        const QString refusal = m_device.Enter(parameter, value);
        if (!refusal.isEmpty())
            throw CBaseException(HERE, ToBstr(refusal), {});
    };
    if (command.parameter != RequestParameter)
        return enter(command.parameter, QString::number(command.GetValue()));
    // A command never goes out with the argument of another one.
    enter(CalibrationCommandArgument, QString::number(command.argument, 'g', 9));
    // A clear status is then no answer from before.
    for (const std::uint32_t answer :
        { CalibrationCommandStatus, CalibrationCommandResponse, CalibrationCommandCompletion })
        m_device.Enter(answer, QStringLiteral("0"));
    enter(RequestParameter, QString::number(command.number));
}

void CDeviceCommand::OnWriteEnded()
{
    const bool isAbort = m_last.number == DeviceCommand::Abort;
    const std::optional<bool> isWritten = m_device.IsWritten(m_last.parameter);
    // The news may be that of an earlier write, or of a command of another user interface: the abort still has to come.
    const bool isOther
        = isAbort && isWritten == true && ToNumber(m_device.GetValue(m_last.parameter)) != m_last.GetValue();
    if (!isWritten || isOther)
        return;
    if (*isWritten)
        OnWritten();
    else if (isAbort || DeviceCommand::IsQuestion(m_last.number))
        OnRefused();
    else if (m_device.IsWriteDoubtful(m_last.parameter))
        AwaitAnswer(EStage::Doubtful);
    else {
        OnRefused();
        RequestAnswer(); // if it was another user interface's that was refused, this one runs
    }
}

void CDeviceCommand::OnWritten()
{
    if (m_last.parameter == RequestParameter) {
        AwaitAnswer(EStage::Written);
        if (m_last.number == DeviceCommand::Abort)
            EndAll(m_last.caller);
        return;
    }
    StopTimer();
    m_stage = EStage::Idle;
    m_last = {};
    SendSoon();
}

void CDeviceCommand::OnRefused()
{
    StopTimer();
    const SCommand refused = m_last;
    if (refused.number == DeviceCommand::Abort) {
        // The valve has to stop: nothing else goes out before. The user is told at once.
        m_state.m_isFailureModeOld = true; // for which nobody can ask meanwhile
        StartTimer(LongestAnswer, &CDeviceCommand::WriteAgain);
    } else {
        m_stage = EStage::Idle;
        m_last = {};
    }
    Tell(refused.caller, { .command = refused.number, .outcome = EOutcome::Refused });
    SendSoon();
}

// Answers

void CDeviceCommand::OnUpdateUI(std::int32_t kind, const _bstr_t& data)
{
    const auto concerns = [&](std::uint32_t parameter) { return data == CConversions::ToString(parameter); };
    const bool isEnd = kind == ControlUpdate::ParameterWritten || kind == ControlUpdate::ParameterWriteFailed;
    if (kind == ControlUpdate::ParameterReceived
        && concerns(CalibrationCommandCompletion)) // the last one of the record
        ReadAnswer();
    else if (kind == ControlUpdate::ParameterReceived && concerns(RequestParameter) && m_stage == EStage::Doubtful
        && ToNumber(m_device.GetValue(RequestParameter)) != m_last.number)
        OnRefused(); // the rest of the record still shows what was entered
    else if (isEnd && m_stage == EStage::Writing && concerns(m_last.parameter))
        OnWriteEnded();
    else if (isEnd) // of what went out right behind another abort, and tells its end itself
        std::erase_if(m_waiting, [&](const SCommand& command) {
            return command.parameter != RequestParameter && concerns(command.parameter)
                && m_device.IsWritten(command.parameter) == true
                && ToNumber(m_device.GetValue(command.parameter)) == command.GetValue();
        });
}

void CDeviceCommand::RequestAnswer() const { m_device.RequestUrgentRead(RequestParameter); }

void CDeviceCommand::AwaitAnswer(EStage stage)
{
    m_stage = stage;
    m_attempts = 0;
    StartTimer(LongestAnswer, &CDeviceCommand::AskAgain);
    RequestAnswer();
}

void CDeviceCommand::AskAgain()
{
    if (++m_attempts < MostQuestions) {
        RequestAnswer();
        return SendNext();
    }
    StopTimer();
    Tell(m_last.caller, { .command = m_last.number, .outcome = EOutcome::Lost });
    SendNext();
}

void CDeviceCommand::ReadAnswer()
{
    SReply answer { .command = ToNumber(m_device.GetValue(RequestParameter)),
        .status = EStatus(ToNumber(m_device.GetValue(CalibrationCommandStatus))),
        .result = ToNumber(m_device.GetValue(CalibrationCommandResponse)),
        .argument = m_device.GetValue(CalibrationCommandArgument).toDouble(),
        .completion = ToNumber(m_device.GetValue(CalibrationCommandCompletion)) };
    // An end tells nothing if the device has remembered that of an earlier command of the same number.
    const bool isNewNumber = m_heard.first != 0 && m_heard.first != m_last.number;
    const bool isBegun = answer.command == m_last.number
        && (answer.status == EStatus::InProgress || (isNewNumber && answer.status != EStatus::Clear));
    if (m_stage == EStage::Doubtful && answer.command != m_last.number)
        OnRefused();
    const bool isAsking = IsAsking() && DeviceCommand::IsQuestion(m_last.number) && answer.command == m_last.number;
    // Not every device gives a status to what it only tells: then it has had time enough.
    if (isAsking && answer.status == EStatus::Clear && m_attempts > 1)
        answer.status = EStatus::Finished;
    // Until it is written, the record holds what was entered.
    if (m_stage == EStage::Writing || (answer.status == EStatus::Clear && answer.command != 0))
        return;
    if (isAsking && answer.status == EStatus::InProgress)
        return; // it is asked for again
    const std::pair heard(answer.command, answer.status);
    const bool isNews = std::exchange(m_heard, heard) != heard;
    if (answer.command == DeviceCommand::AskFailureMode && answer.status == EStatus::Finished)
        m_state.m_headerIndicatorShown = answer.argument == 1;
    // What was not sent has no answer, even if the device remembers one to an earlier command of the same number.
    if (m_stage != EStage::Idle && answer.command == m_last.number) {
        StopTimer();
        m_last.isDoubtful = m_stage == EStage::Doubtful && !isBegun;
        m_stage = EStage::Answered;
        TakeAnswer(m_last, answer);
    } else if (answer.command == m_running.number || answer.status == EStatus::InProgress) {
        if (answer.command != m_running.number)
            m_running = { .number = answer.command };
        TakeAnswer(m_running, answer);
    }
    if (answer.command == DeviceCommand::Abort && answer.status != EStatus::InProgress)
        EndAll(nullptr); // it may be another user interface's
    AskFailureModeNow(answer.status, isNews);
    SendNext();
}

void CDeviceCommand::TakeAnswer(SCommand& command, SReply answer)
{
    const bool isEnd = answer.status != EStatus::InProgress;
    command.isDoubtful = command.isDoubtful && isEnd;
    if (command.isDoubtful)
        answer.outcome = EOutcome::Lost; // the end may be that of an earlier one
    if (command.caller == nullptr && !isEnd)
        command.caller = FindFollower(answer.command);
    CCaller* const caller = isEnd ? std::exchange(command.caller, nullptr) : command.caller;
    Tell(caller, answer);
}

// The device has an abort. The aborter, if it is one of here, knows what it ends.
void CDeviceCommand::EndAll(const CCaller* aborter)
{
    for (CCaller* const caller : std::exchange(m_formerAborters, {}))
        Tell(caller, { .command = DeviceCommand::Abort, .status = EStatus::Aborted });
    for (SCommand* command : { &m_last, &m_running }) {
        if (!IsWork(*command))
            continue;
        CCaller* const caller = std::exchange(command->caller, nullptr);
        if (caller != aborter)
            Tell(caller, { .command = command->number, .status = EStatus::Aborted });
    }
}

CDeviceCommand::CCaller* CDeviceCommand::FindFollower(std::uint32_t number) const
{
    const auto found = std::ranges::find_if(
        m_callers, [=](const CCaller* caller) { return std::ranges::count(caller->m_followed, number) != 0; });
    return found != m_callers.end() ? *found : nullptr;
}

void CDeviceCommand::Tell(CCaller* caller, const SReply& reply) const
{
    const bool isOrder
        = reply.command == DeviceCommand::EnterFailureMode || reply.command == DeviceCommand::LeaveFailureMode;
    if (isOrder || reply.command == DeviceCommand::AskFailureMode) // also when only the header wants to know
        m_state.m_isFailureModeOld = isOrder || !reply.IsFinished();
    if (caller == nullptr || std::ranges::count(m_callers, caller) == 0)
        return;
    const auto onReply = caller->m_onReply; // it may go meanwhile
    LogFailureOf(u"A page failed to handle the answer to its command.", HERE, [&] { onReply(reply); });
}

// Failure mode

void CDeviceCommand::AskFailureMode(CCaller* asker)
{
    if (!IsFree())
        return;
    if (asker != nullptr || !m_failureModeAsker)
        m_failureModeAsker = asker;
    RequestAnswer();
}

// What runs in the device may have been begun by an earlier user interface, and its end is for the page that follows
// it. That may be one of another user interface, which has heard it when the same answer comes again.
void CDeviceCommand::AskFailureModeNow(EStatus status, bool isNews)
{
    const std::optional<CCaller*> asker = std::exchange(m_failureModeAsker, {});
    if (!asker || !IsFree() || status == EStatus::InProgress)
        return;
    if (isNews)
        AskFailureMode(*asker);
    else
        m_waiting.push_back({ .number = DeviceCommand::AskFailureMode, .caller = *asker });
}
