/*
 * Checks the state machine of a DTM: which changes it accepts, which calls a state allows, and how
 * observers learn of a change. SetState takes the new state, a flag that forces it past the rules,
 * and a text for the observers. The later tests fix the order of delivery when an observer itself
 * changes the state, when it waits for another thread that does, and when several threads change
 * it at once.
 */
#include "DTM/Framework/State/DTMStateMachine.h"
#include "Tests/CapturedLog.h"

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <thread>
#include <vector>

using enum EDtmState;

namespace {

class CTestObserver final : public IStateObserver {
public:
    explicit CTestObserver(std::function<void(const std::string&)> heard)
        : m_heard(std::move(heard))
    {
    }
    void OnStateChanged(EDtmState previous, EDtmState current, const _bstr_t& text) override
    {
        // The text follows without a separator, so a test that passes " now" brings its own space
        // and hears "GoingOnline>Online now".
        m_heard((StateName(previous) + u">" + StateName(current) + text).ToUtf8());
    }

private:
    std::function<void(const std::string&)> m_heard;
};

class StateMachineTest : public testing::Test {
protected:
    // Notes what it hears behind its name.
    CTestObserver Observer(std::string name)
    {
        // The observer refers to the fixture and writes to its list without a lock, so it must not
        // outlive the test and serves tests with one thread only.
        return CTestObserver([this, name](const std::string& change) { heard.push_back(name + " " + change); });
    }

    CDTMStateMachine machine;
    std::vector<std::string> heard;
};

}

TEST_F(StateMachineTest, FollowsTheLifeOfADtm)
{
    // Goes through two lives in one chain. Zombie is no dead end, as ExistingCreated may follow
    // it, and from there Running is reached without NewEnabled.
    for (const EDtmState state : { NewCreated, NewEnabled, Running, Configured, CommunicationSet, GoingOnline, Online,
             GoingOffline, CommunicationSet, Configured, Destroyed, Zombie, ExistingCreated, Running })
        EXPECT_NO_THROW(machine.SetState(state, false, {})) << static_cast<int>(state);
}

TEST_F(StateMachineTest, RefusesAnythingElseUnlessForced)
{
    // Staying in a state counts as a change that isn't allowed, as "Up -> Up" shows. The value 12
    // belongs to no state and has to be refused with a readable text all the same.
    const struct {
        EDtmState from;
        EDtmState to;
        const OLECHAR* description;
    } cases[] = {
        { Up, Running, u"Up -> Running" },
        { Up, Up, u"Up -> Up" },
        { CommunicationSet, Zombie, u"CommunicationSet -> Zombie" },
        { Online, Configured, u"Online -> Configured" },
        { Configured, static_cast<EDtmState>(12), u"Configured -> ?Unknown State?" },
    };
    for (const auto& [from, to, description] : cases) {
        // Forced, so that a case starts from its own state whatever the case before it left
        // behind.
        machine.SetState(from, true, {});
        try {
            machine.SetState(to, false, {});
            ADD_FAILURE() << _bstr_t(description).ToUtf8();
        } catch (const CBaseException& refusal) {
            EXPECT_EQ(518, refusal.GetErrorCode());
            EXPECT_EQ(description, refusal.GetDescription());
        }
        // A refusal must leave the machine where it was.
        EXPECT_EQ(from, machine.GetState());
    }
    machine.SetState(Zombie, true, {});
    EXPECT_EQ(Zombie, machine.GetState());
}

TEST_F(StateMachineTest, KnowsWhichCallsAStateAllows)
{
    const struct {
        ECondition condition;
        const OLECHAR* name;
        std::vector<EDtmState> allowedIn;
    } cases[] = {
        { ECondition::PersistLoad, u"IPersistXXX::Load", { Up, Zombie } },
        { ECondition::PrepareToDelete, u"IDtm::PreparedToDelete", { Configured } },
        { ECondition::PrepareToRelease, u"IDtm::PrepareToRelease",
            { Up, NewCreated, NewEnabled, ExistingCreated, Running, Configured, Destroyed } },
        { ECondition::SetLanguage, u"IDtm::SetLanguage", { NewEnabled, Running, Configured, CommunicationSet } },
        { ECondition::DtmInformation2, u"IDtmInformation2",
            { NewEnabled, Running, Configured, GoingOffline, Online, GoingOnline, CommunicationSet } },
        { ECondition::DeviceDataWriteRequest, u"IDtmSingleDeviceDataAccess::WriteRequest",
            { Online, GoingOnline, CommunicationSet } },
        { static_cast<ECondition>(58), u"? Unknown Condition ?", {} },
    };
    for (const auto& [condition, name, allowedIn] : cases) {
        EXPECT_EQ(name, ConditionName(condition));
        // Relies on the states being numbered from zero without gaps and on Zombie being the last.
        // Forcing is needed, as neighbours in the enumeration needn't be allowed to follow each
        // other.
        for (int state = 0; state <= static_cast<int>(Zombie); ++state) {
            machine.SetState(static_cast<EDtmState>(state), true, {});
            EXPECT_EQ(
                testing::Value(allowedIn, testing::Contains(machine.GetState())), machine.IsConditionAllowed(condition))
                << _bstr_t(name).ToUtf8() << " in " << StateName(machine.GetState()).ToUtf8();
        }
    }
}

TEST_F(StateMachineTest, TellsObserversInTheOrderOfRegistration)
{
    const CapturedLog log;
    CTestObserver transition = Observer("transition");
    CTestObserver state = Observer("state");
    // Registered between the two others, so that "state" proves that an exception of one observer
    // is logged and doesn't keep the next from being told.
    CTestObserver failing([](const std::string&) { throw _bstr_t(u"Observer broke"); });
    CStateTracker& tracker = machine.GetTracker();
    tracker.RegisterTransition(GoingOnline, Online, &transition);
    const std::uint32_t failingId = tracker.RegisterState(Online, &failing);
    tracker.RegisterState(Online, &state);

    machine.SetState(GoingOnline, true, {});
    machine.SetState(Online, false, u" now");
    // Forcing a state that is already reached succeeds but tells nobody, so it adds no line to the
    // expected list.
    machine.SetState(Online, true, {}); // no change
    EXPECT_THAT(log.Text(), testing::HasSubstr("Observer broke"));
    tracker.Unregister(failingId);
    // Online is now reached from GoingOffline. This fits the observer of the state but not the one
    // of the transition from GoingOnline, so only "state" is heard.
    machine.SetState(GoingOffline, false, {});
    machine.SetState(Online, false, {});
    // After this the way to Online is taken once more, and the list must not grow.
    tracker.Clear();
    machine.SetState(CommunicationSet, false, {});
    machine.SetState(GoingOnline, false, {});
    machine.SetState(Online, false, {});
    EXPECT_THAT(heard,
        testing::ElementsAre(
            "transition GoingOnline>Online now", "state GoingOnline>Online now", "state GoingOffline>Online"));
}

// The frame answers "offline" by taking the communication back, from inside the event that tells it.
TEST_F(StateMachineTest, DeliversAChangeMadeByAnObserverAfterTheOneUnderWay)
{
    machine.SetState(GoingOffline, true, {});
    // The inner SetState takes effect at once, as GetState shows, but its news has to wait.
    // Otherwise "other" would hear of Configured before it heard of CommunicationSet.
    CTestObserver frame([this](const std::string& change) {
        heard.push_back("frame " + change);
        machine.SetState(Configured, false, {});
        EXPECT_EQ(Configured, machine.GetState());
    });
    CTestObserver other = Observer("other");
    machine.GetTracker().RegisterState(CommunicationSet, &frame);
    machine.GetTracker().RegisterState(CommunicationSet, &other);
    machine.GetTracker().RegisterTransition(CommunicationSet, Configured, &other);

    machine.SetState(CommunicationSet, false, {});
    EXPECT_THAT(heard,
        testing::ElementsAre("frame GoingOffline>CommunicationSet", "other GoingOffline>CommunicationSet",
            "other CommunicationSet>Configured"));
    // The same again from Configured: the change made by the observer must not have left the
    // machine stuck in its delivery.
    machine.SetState(CommunicationSet, false, {});
    EXPECT_EQ(Configured, machine.GetState());
}

// As above, but the frame is on another thread, and the observer waits for it.
TEST(StateMachineThreadsTest, AnObserverMayWaitForAnotherThreadThatChangesTheState)
{
    CDTMStateMachine machine;
    machine.SetState(GoingOffline, true, {});
    std::vector<std::string> heard;
    CTestObserver waiting([&](const std::string& change) {
        heard.push_back(change);
        // The join makes this a deadlock if the machine holds a lock while it calls observers, or
        // if the second SetState waits until the delivery under way is done.
        std::thread([&] { machine.SetState(Configured, false, {}); }).join();
    });
    CTestObserver last([&](const std::string& change) { heard.push_back(change); });
    machine.GetTracker().RegisterState(CommunicationSet, &waiting);
    machine.GetTracker().RegisterState(Configured, &last);
    machine.SetState(CommunicationSet, false, {});
    // The second change is told by the time the outer SetState returns, though another thread made
    // it.
    EXPECT_THAT(heard, testing::ElementsAre("GoingOffline>CommunicationSet", "CommunicationSet>Configured"));
}

// Each change starts where the one before it ended, whichever threads make them.
TEST(StateMachineThreadsTest, ConcurrentChangesReachTheObserversInOneUnbrokenOrder)
{
    CDTMStateMachine machine;
    EDtmState last = Up;
    int breaks = 0;
    class CChain final : public IStateObserver {
    public:
        CChain(EDtmState& last, int& breaks)
            : m_last(last)
            , m_breaks(breaks)
        {
        }
        void OnStateChanged(EDtmState previous, EDtmState current, const _bstr_t&) override
        {
            // Counts a break when a change doesn't start where the last one ended. After Online, a
            // change told as "GoingOffline>CommunicationSet" would be one. The members have no
            // lock, so this also needs the machine to call its observers one at a time.
            m_breaks += std::exchange(m_last, current) != previous;
        }

    private:
        EDtmState& m_last;
        int& m_breaks;
    } chain(last, breaks);
    // Has to name the same states as the threads below. A state without the observer would leave a
    // gap in the chain and count as a break.
    for (const EDtmState state : { Online, GoingOffline, CommunicationSet })
        machine.GetTracker().RegisterState(state, &chain);

    std::vector<std::thread> threads;
    for (const EDtmState state : { Online, GoingOffline, CommunicationSet })
        threads.emplace_back([&machine, state] {
            for (int i = 0; i < 300; ++i)
                machine.SetState(state, true, {});
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(0, breaks);
    // Once the threads have ended, no change may still be waiting: the last one told is the state
    // the machine is in.
    EXPECT_EQ(machine.GetState(), last);
}
