/*
 * Holds the life cycle of a DTM in two tables of bit sets, one for the states that may follow each
 * state and one for the states in which a call is allowed. The free functions read names and
 * memberships from these tables. The state machine checks a change against them under its lock,
 * records it and queues it for the observers. DeliverChanges then empties the queue outside the
 * lock, with one thread at a time telling the observers, so that they hear of the changes in
 * order.
 */
#include "DTM/Framework/State/DTMStateMachine.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"

#include <cstddef>
#include <iterator>
#include <mutex>
#include <utility>

namespace {

// A set of states, one bit for each.
using States = std::uint32_t;

// Zombie has the value 11, so its bit is 1 << 11, or 2048. The shift is defined only for values
// below 32, which is why IsNext and IsCommunicationSetState look a state up in the table first.
constexpr States Bit(EDtmState state) { return 1u << static_cast<unsigned>(state); }

constexpr States Up = Bit(EDtmState::Up);
constexpr States NewCreated = Bit(EDtmState::NewCreated);
constexpr States NewEnabled = Bit(EDtmState::NewEnabled);
constexpr States ExistingCreated = Bit(EDtmState::ExistingCreated);
constexpr States Running = Bit(EDtmState::Running);
constexpr States Configured = Bit(EDtmState::Configured);
constexpr States GoingOffline = Bit(EDtmState::GoingOffline);
constexpr States Online = Bit(EDtmState::Online);
constexpr States GoingOnline = Bit(EDtmState::GoingOnline);
constexpr States Destroyed = Bit(EDtmState::Destroyed);
constexpr States CommunicationSet = Bit(EDtmState::CommunicationSet);
constexpr States Zombie = Bit(EDtmState::Zombie);

// GoingOffline is left out on purpose of the set: calls that need the device are refused once the
// way offline has begun, while those under WithCommunication, such as Abort and DisconnectRequest,
// still pass.
constexpr States WithDevice = Online | GoingOnline | CommunicationSet;
constexpr States WithCommunication = WithDevice | GoingOffline;
// Together with WithCommunication this covers each state but Zombie, so PrepareToRelease is
// refused for an object that is already released.
constexpr States WithoutCommunication
    = Up | NewCreated | NewEnabled | ExistingCreated | Running | Configured | Destroyed;
// The three sets build on each other, each adding one earlier state. Created states and Destroyed
// are in none of them.
constexpr States SinceConfigured = WithCommunication | Configured;
constexpr States SinceRunning = SinceConfigured | Running;
constexpr States SinceEnabled = SinceRunning | NewEnabled;

// One line of either table; whether the states are successors or those that allow a call depends
// on the table.
struct Row {
    const OLECHAR* name;
    States states;
};

// In the order of EDtmState: which states may follow.
constexpr Row StateTable[] = {
    { u"Up", NewCreated | ExistingCreated | Zombie },
    { u"NewCreated", NewEnabled | Zombie },
    { u"NewEnabled", Running | Zombie },
    { u"ExistingCreated", Running | Zombie },
    { u"Running", Configured | Zombie },
    { u"Configured", Destroyed | CommunicationSet | Zombie },
    { u"GoingOffline", Online | CommunicationSet },
    { u"Online", GoingOffline | CommunicationSet },
    { u"GoingOnline", Online | CommunicationSet },
    { u"Destroyed", Zombie },
    { u"CommunicationSet", Configured | GoingOnline },
    { u"Zombie", NewCreated | ExistingCreated },
};
// Rows are found by the value of the state, so a new state needs its row at the same position. The
// assertion notices a missing row, but not two that are swapped. A new DTM passes Up, NewCreated,
// NewEnabled, Running, Configured; a loaded one goes from ExistingCreated straight to Running.
static_assert(std::size(StateTable) == static_cast<std::size_t>(EDtmState::Zombie) + 1);

// In the order of ECondition: which states allow it.
constexpr Row ConditionTable[] = {
    { u"IPersistXXX::InitNew", Up | Zombie },
    { u"IPersistXXX::Load", Up | Zombie },
    { u"IPersistXXX::Save", SinceConfigured },
    { u"IDtm::Environment", NewCreated | ExistingCreated },
    { u"IDtm::InitNew", NewEnabled },
    { u"IDtm::Config", Running },
    { u"IDtm::SetCommunication", Configured },
    { u"IDtm::ReleaseCommunication", CommunicationSet },
    { u"IDtm::PreparedToDelete", Configured },
    { u"IDtm::PrepareToRelease", WithoutCommunication },
    { u"IDtm::SetLanguage", NewEnabled | Running | Configured | CommunicationSet },
    { u"IDtm::InvokeFunctionRequest", SinceConfigured },
    { u"IDtm::PrepareToReleaseCommunication", WithCommunication },
    { u"IDtm::PrivateDialogEnabled", SinceConfigured },
    { u"IDtm::GetFunctions", SinceRunning },
    { u"IDtmActiveXInformation", SinceRunning },
    { u"IDtmApplication", SinceConfigured },
    { u"IDtmChannel", SinceRunning },
    { u"IDtmDocumentation", SinceConfigured },
    { u"IDtmDiagnosis", SinceConfigured },
    { u"IDtmInformation", SinceEnabled },
    { u"IDtmImportExport", Configured },
    { u"IDtmOnlineDiagnosis", WithDevice },
    { u"IDtmOnlineParameter", WithDevice },
    { u"IDtmParameter", SinceConfigured },
    { u"IFdtCommunicationEvents", WithCommunication },
    { u"IFdtEvents", SinceRunning },
    { u"IFdtChannel", SinceRunning },
    { u"IFdtChannelActiveXInformation", SinceRunning },
    { u"IFdtChannelSubTopology::OnAddChild", SinceRunning },
    { u"IFdtChannelSubTopology::OnRemoveChild", SinceRunning },
    { u"IFdtChannelSubTopology::ScanRequest", WithDevice },
    { u"IFdtChannelSubTopology::ValidateAddChild", SinceRunning },
    { u"IFdtChannelSubTopology::ValidateRemoveChild", SinceRunning },
    { u"IFdtCommunication::Abort", WithCommunication },
    { u"IFdtCommunication::ConnectRequest", WithCommunication },
    { u"IFdtCommunication::DisconnectRequest", WithCommunication },
    { u"IFdtCommunication::TransactionRequest", WithCommunication },
    { u"IFdtCommunication::GetSupportedProtocols", SinceConfigured },
    { u"IFdtCommunication::SequenceBegin", WithCommunication },
    { u"IFdtCommunication::SequenceStart", WithCommunication },
    { u"IFdtCommunication::SequenceEnd", WithCommunication },
    { u"IFdtFunctionBlockData", SinceConfigured },
    { u"IDtm2::Environment2", NewCreated | ExistingCreated },
    { u"IDtm2::SetSystemGuiLabel", SinceEnabled },
    { u"IDtmInformation2", SinceEnabled },
    { u"IDtmHardwareIdentification", WithCommunication },
    { u"IFdtCommunicationEvents2", WithCommunication },
    { u"IFdtChannelSubTopology2::SetChildrenAddresses", SinceRunning },
    { u"IFdtChannelScan::ScanRequest", WithDevice },
    { u"IFdtChannelScan::CancelAction", WithDevice },
    { u"IDtmSingleInstanceDataAccess::GetItemList", SinceConfigured },
    { u"IDtmSingleInstanceDataAccess::Read", SinceConfigured },
    { u"IDtmSingleInstanceDataAccess::Write", SinceConfigured },
    { u"IDtmSingleDeviceDataAccess::CancelRequest", WithCommunication },
    { u"IDtmSingleDeviceDataAccess::ItemListRequest", SinceConfigured },
    { u"IDtmSingleDeviceDataAccess::ReadRequest", WithDevice },
    { u"IDtmSingleDeviceDataAccess::WriteRequest", WithDevice },
};
// Ties the table to the last condition; as above, only the length is checked, not the order.
static_assert(std::size(ConditionTable) == static_cast<std::size_t>(ECondition::DeviceDataWriteRequest) + 1);

template <std::size_t Count, class Key> const Row* FindRow(const Row (&table)[Count], Key key)
{
    // A negative value becomes a very large index here and so ends as null, like one beyond the
    // table.
    const auto index = static_cast<std::size_t>(key);
    return index < Count ? &table[index] : nullptr;
}

bool IsNext(EDtmState from, EDtmState to)
{
    const Row* row = FindRow(StateTable, from);
    // The target is looked up only to make sure that Bit is given a valid state.
    return row != nullptr && FindRow(StateTable, to) != nullptr && (row->states & Bit(to)) != 0;
}

}

_bstr_t StateName(EDtmState state)
{
    const Row* row = FindRow(StateTable, state);
    // A text instead of a failure, because the names are used while failures are being described.
    return row != nullptr ? row->name : u"?Unknown State?";
}

_bstr_t ConditionName(ECondition condition)
{
    const Row* row = FindRow(ConditionTable, condition);
    return row != nullptr ? row->name : u"? Unknown Condition ?";
}

bool IsCommunicationSetState(EDtmState state)
{
    return FindRow(StateTable, state) != nullptr && (WithCommunication & Bit(state)) != 0;
}

CBaseException MakeRefusal(const SourceLocation& here, const _bstr_t& callName, EDtmState state)
{
    // A refused "IDtm::Config" in the state Up reads "IDtm::Config [State:Up]".
    return { here, ErrorCode::RejectedByStateMachine, callName + u" [State:" + StateName(state) + u"]" };
}

EDtmState CDTMStateMachine::GetState() const
{
    const std::lock_guard lock(m_lock);
    return m_state;
}

bool CDTMStateMachine::IsConditionAllowed(ECondition condition) const
{
    const Row* row = FindRow(ConditionTable, condition);
    // An unknown condition is refused. The answer is a snapshot: another thread may change the
    // state right after GetState has released the lock.
    return row != nullptr && (row->states & Bit(GetState())) != 0;
}

// Also a snapshot; the check that counts is the one ChangeState makes under its lock.
bool CDTMStateMachine::IsTransitionAllowed(EDtmState state) const { return IsNext(GetState(), state); }

void CDTMStateMachine::SetState(EDtmState state, bool force, const _bstr_t& accompanyingText)
{
    ChangeState(state, force, accompanyingText);
    DeliverChanges();
}

void CDTMStateMachine::ChangeState(EDtmState state, bool force, const _bstr_t& accompanyingText)
{
    const std::lock_guard lock(m_lock);
    // Test and change share one lock, so no other thread can move the state in between. No state
    // is its own successor, so setting the current state again throws unless forced.
    if (!force && !IsNext(m_state, state))
        throw CBaseException(HERE_AS("CDTMBase::SetState"), ErrorCode::InvalidStateTransition,
            StateName(m_state) + u" -> " + StateName(state));
    // A forced change to the same state queues nothing. The exchange stores the new state and
    // yields the old one for the record, so GetState shows the new state before the observers hear
    // of it.
    if (state != m_state)
        m_undelivered.push_back({ std::exchange(m_state, state), state, accompanyingText });
}

void CDTMStateMachine::DeliverChanges()
{
    {
        // Waiting for another delivery could block for good: it may be waiting for this very call.
        const std::lock_guard lock(m_lock);
        // If the flag was already set, a delivery is running, on another thread or further up this
        // very call stack. Its loop will find the change just queued, so this call can leave.
        if (std::exchange(m_isDelivering, true))
            return;
    }
    for (;;) {
        Change change;
        {
            const std::lock_guard lock(m_lock);
            if (m_undelivered.empty()) {
                // Cleared under the same lock that found the queue empty. Otherwise a change
                // queued in between would see a delivery still running and be left without anyone
                // to tell it.
                m_isDelivering = false;
                return;
            }
            change = std::move(m_undelivered.front());
            m_undelivered.pop_front();
        }
        // Runs without the lock, so an observer may ask for the state or change it; such a change
        // is queued and told in a later round. The machine may already be further than the state
        // reported here, so observers should go by the arguments.
        m_tracker.NotifyObservers(change.previous, change.current, change.accompanyingText);
    }
}
