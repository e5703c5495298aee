/*
 * Tests threads, waiting, messages and calls between apartments, and COM objects that are used
 * from threads other than their own. Helper threads run a message loop in an apartment, and the
 * tests send functions into them with CallInApartment or reach objects there through the global
 * interface table. Small objects record the threads on which they are called and destroyed, since
 * much of the second half is about that. Events make the order of steps certain; short timeouts
 * show that something has not happened.
 */
#include "Platform/Com/ClassObjects.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Channel.h"
#include "Platform/Fdt/Communication.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Fdt/Frame.h"
#include "Platform/Threads/Apartment.h"
#include "Platform/Threads/InterfaceTable.h"
#include "Platform/Threads/Waitable.h"

#include <gtest/gtest.h>

#include <sys/resource.h>

#include <atomic>
#include <ctime>
#include <functional>
#include <optional>
#include <stdexcept>
#include <thread>
#include <vector>

using namespace Platform;

namespace {

constexpr std::uint32_t Patience = 20000; // milliseconds until a test counts as hanging
// Milliseconds a wait gets when it is expected to time out, so every such check costs this long.
constexpr std::uint32_t Moment = 20;

// A thread inside an apartment that takes messages until it is destroyed.
class ApartmentThread {
public:
    ApartmentThread()
        : m_thread(Thread::Start([this] {
            CoInitialize();
            // Written before the event is set and read after it, so the constructor returns with a
            // usable apartment.
            apartment = GetCurrentApartment();
            m_isReady.Set();
            for (Message message; GetMessage(message);)
                DispatchMessage(message);
            CoUninitialize();
        }))
    {
        WaitForOne(m_isReady, Infinite);
    }
    ~ApartmentThread() { End(); }

    // May run twice, once from a test and again from the destructor: a message to an ended thread
    // is refused, and the thread stays signalled for the second wait.
    void End()
    {
        PostThreadMessage(GetId(), MessageQuit, 0, 0);
        EXPECT_EQ(WaitForOne(*m_thread, Patience), 0u);
    }
    std::uint32_t GetId() const { return m_thread->GetId(); }
    // The function can be held by reference because the call returns after it has run. What it
    // throws comes back as E_UNEXPECTED.
    HRESULT Run(const std::function<void()>& function) const
    {
        return CallInApartment(apartment, [&] {
            function();
            return S_OK;
        });
    }

    std::shared_ptr<Apartment> apartment;

private:
    // Stands before m_thread, because the new thread sets it and must find it constructed.
    Event m_isReady { EReset::Manual };
    std::unique_ptr<Thread> m_thread;
};

// The test's own thread as an apartment.
struct InApartment : testing::Test {
    InApartment() { CoInitialize(); }
    ~InApartment() override { CoUninitialize(); }
};

TEST(WaitingThreads, EventsAnswerByIndexAndKeepTheirSignals)
{
    Event manual(EReset::Manual);
    Event automatic(EReset::Automatic);
    Event other(EReset::Automatic);
    Waitable* const all[] = { &manual, &automatic, &other };

    EXPECT_EQ(WaitForAny(all, 0), WaitTimeout);
    other.Set();
    automatic.Set();
    automatic.Set(); // counts once
    // Two are signalled, and the lower index answers. Just that one is used up, so the next wait
    // still finds the third event.
    EXPECT_EQ(WaitForAny(all, 0), 1u);
    EXPECT_EQ(WaitForAny(all, Infinite), 2u);
    EXPECT_EQ(WaitForAny(all, 0), WaitTimeout);

    manual.Set();
    automatic.Set();
    // The manual event stays set and answers twice, while the signal of the automatic one is kept
    // until the manual one is reset.
    EXPECT_EQ(WaitForAny(all, Infinite), 0u);
    EXPECT_EQ(WaitForAny(all, Infinite), 0u);
    manual.Reset();
    EXPECT_EQ(WaitForAny(all, Infinite), 1u);

    const std::uint32_t start = GetTickCount();
    EXPECT_EQ(WaitForAny(all, Moment), WaitTimeout);
    // Unsigned subtraction stays right when the tick count wraps; the 1 allows for a millisecond
    // between the two clocks.
    EXPECT_GE(GetTickCount() - start + 1, Moment);
    Waitable* const withNull[] = { &manual, nullptr };
    EXPECT_EQ(WaitForAny(withNull, 0), WaitFailed);
}

// Each waits for a signal of its own and for a common one: a signal given to a thread that has one already would be
// lost.
TEST(WaitingThreads, NoSignalIsLostOrTakenTwice)
{
    constexpr std::uint32_t Signals = 500;
    Event common(EReset::Automatic);
    Event taken(EReset::Automatic);
    std::atomic<std::uint32_t> count { 0 };
    Event stop(EReset::Manual);
    std::vector<std::unique_ptr<Thread>> threads;
    std::vector<std::unique_ptr<Event>> own;
    for (int i = 0; i < 4; ++i) {
        // Held by pointer, so the reference stays valid when the vector grows.
        Event& event = *own.emplace_back(std::make_unique<Event>(EReset::Automatic));
        threads.push_back(Thread::Start([&] {
            // Index 0 is the thread's own signal, 1 the common one that is counted, and 2 ends the
            // loop.
            Waitable* const objects[] = { &event, &common, &stop };
            for (std::uint32_t index; (index = WaitForAny(objects, Patience)) != 2;) {
                ASSERT_NE(index, WaitTimeout);
                if (index == 1) {
                    ++count;
                    taken.Set();
                }
            }
        }));
    }
    for (std::uint32_t i = 0; i < Signals; ++i) {
        // Comes right before the common signal, so that one of the four is just waking up when
        // that arrives. It must not be handed the common one as well and drop it.
        own[i % own.size()]->Set();
        common.Set();
        // Without this wait a second Set could meet a signal not yet taken, and the two would
        // count as one.
        ASSERT_EQ(WaitForOne(taken, Patience), 0u) << i;
    }
    stop.Set();
    for (const auto& thread : threads)
        EXPECT_EQ(WaitForOne(*thread, Patience), 0u);
    EXPECT_EQ(count, Signals);
}

TEST(WaitingThreads, MutexBelongsToItsOwnerAndIsLeftByAnEndedOne)
{
    Mutex mutex;
    EXPECT_FALSE(mutex.Release());
    EXPECT_EQ(WaitForOne(mutex, 0), 0u);
    // The owner gets it again at once, but then has to release it twice.
    EXPECT_EQ(WaitForOne(mutex, 0), 0u);
    EXPECT_TRUE(mutex.Release());
    const auto tryIt = [&] {
        EXPECT_FALSE(mutex.Release());
        EXPECT_EQ(WaitForOne(mutex, Moment), WaitTimeout);
    };
    // Runs after one of two releases, so the mutex must still be closed to another thread. The
    // second release then frees it, and a third is refused.
    EXPECT_EQ(WaitForOne(*Thread::Start(tryIt), Patience), 0u);
    EXPECT_TRUE(mutex.Release());
    EXPECT_FALSE(mutex.Release());

    Event isOwned(EReset::Manual);
    Event end(EReset::Manual);
    std::thread owner([&] {
        WaitForOne(mutex, Infinite);
        WaitForOne(mutex, Infinite);
        isOwned.Set();
        WaitForOne(end, Infinite);
    });
    WaitForOne(isOwned, Infinite);
    EXPECT_EQ(WaitForOne(mutex, 0), WaitTimeout);
    end.Set();
    // The owner has ended without releasing its two holds. The wait succeeds with the usual 0, and
    // one release is enough afterwards.
    EXPECT_EQ(WaitForOne(mutex, Patience), 0u);
    owner.join();
    EXPECT_TRUE(mutex.Release());
}

TEST(WaitingThreads, HundredsWaitForNothingAndOnlyTheOneMeantWakes)
{
    struct Sleeper {
        Event wake { EReset::Automatic };
        Event isAsleep { EReset::Automatic };
        std::unique_ptr<Thread> thread;
        long wakeUps = 0;
    };
    // Counts the times the calling thread gave up the processor of its own accord, which is about
    // how often it went to sleep.
    const auto countSwitches = [] {
        rusage usage {};
        getrusage(RUSAGE_THREAD, &usage);
        return usage.ru_nvcsw;
    };
    // Made at its full size and never grown, as the threads keep references to the elements.
    std::vector<Sleeper> sleepers(300);
    for (Sleeper& sleeper : sleepers) {
        sleeper.thread = Thread::Start([&] {
            sleeper.isAsleep.Set();
            const long before = countSwitches();
            WaitForOne(sleeper.wake, Infinite);
            sleeper.wakeUps = countSwitches() - before;
        });
    }
    for (Sleeper& sleeper : sleepers)
        WaitForOne(sleeper.isAsleep, Infinite);

    Event call(EReset::Automatic);
    Event answer(EReset::Automatic);
    // A thousand signals and as many answers pass while the 300 sleep. If every signal woke all
    // waiting threads, each sleeper would count far more than the 50 allowed below.
    const auto partner = Thread::Start([&] {
        for (int i = 0; i < 1000; ++i) {
            WaitForOne(call, Infinite);
            answer.Set();
        }
    });
    for (int i = 0; i < 1000; ++i) {
        call.Set();
        WaitForOne(answer, Infinite);
    }
    EXPECT_EQ(WaitForOne(*partner, Patience), 0u);
    const std::clock_t start = std::clock();
    Sleep(5 * Moment);
    // Processor time of the whole process: in 100 ms of sleep it may use less than 20 ms, so
    // waiting threads cannot be polling.
    EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC / 50);

    for (Sleeper& sleeper : sleepers)
        sleeper.wake.Set();
    for (Sleeper& sleeper : sleepers) {
        ASSERT_EQ(WaitForOne(*sleeper.thread, Patience), 0u);
        EXPECT_LT(sleeper.wakeUps, 50);
    }
}

struct CallsIntoThreads : InApartment { };

// The called thread calls back, straight and by way of a third one, while the caller waits for its answer.
TEST_F(CallsIntoThreads, CallBackIntoTheWaitingCallerButNoMessage)
{
    const ApartmentThread second;
    const ApartmentThread third;
    const auto home = GetCurrentApartment();
    const std::uint32_t homeId = GetCurrentThreadId();
    std::vector<std::uint32_t> order;
    const WindowId window = CreateHiddenWindow([&](const Message&) { order.push_back(0); });

    EXPECT_EQ(second.Run([&] {
        EXPECT_EQ(GetCurrentThreadId(), second.GetId());
        // Posted before any of the calls, yet it must not be delivered while the home thread
        // merely waits for an answer.
        EXPECT_TRUE(PostWindowMessage(window, MessageApplication, 0, 0));
        EXPECT_EQ(CallInApartment(home,
                      [&] {
                          EXPECT_EQ(GetCurrentThreadId(), homeId);
                          order.push_back(1);
                          // The second thread is itself waiting for the home thread at this point
                          // and has to serve this call within that wait.
                          return second.Run([&] { order.push_back(2); });
                      }),
            S_OK);
        EXPECT_EQ(third.Run([&] { CallInApartment(home, [&] { return order.push_back(3), S_OK; }); }), S_OK);
    }),
        S_OK);
    EXPECT_EQ(order, (std::vector<std::uint32_t> { 1, 2, 3 }));
    DispatchWaiting();
    // The message has waited in the queue until the thread asked for it, so its 0 comes after 1, 2
    // and 3.
    EXPECT_EQ(order.back(), 0u);
    EXPECT_TRUE(DestroyHiddenWindow(window));
}

TEST_F(CallsIntoThreads, WhatTheFunctionThrowsStaysAwayFromItsThread)
{
    const ApartmentThread owner;
    // The exception stops at the border between the threads. The next call shows that the owner
    // still runs and that a function's own result, S_FALSE here, comes back unchanged.
    EXPECT_EQ(owner.Run([] { throw std::runtime_error("no"); }), E_UNEXPECTED);
    EXPECT_EQ(CallInApartment(owner.apartment, [] { return S_FALSE; }), S_FALSE);
    EXPECT_EQ(CallInApartment(nullptr, [] { return S_OK; }), CO_E_NOTINITIALIZED);
}

// The call waits while its owner is busy, and the owner then goes in one of the ways there are.
TEST(EndingThreads, MakeCallsFailWhateverWayTheyGo)
{
    struct Case {
        const char* way;
        bool leaves;
        std::function<void(std::function<void()>)> start;
    };
    // The returned handle is dropped at once, and the thread has to run on without it.
    const auto ours = [](std::function<void()> function) { Thread::Start(std::move(function)); };
    const auto foreign = [](std::function<void()> function) { std::thread(std::move(function)).detach(); };
    const Case cases[] = {
        { "leaves its apartment", true, ours },
        { "ends inside", false, ours },
        { "is not ours and leaves", true, foreign },
        { "is not ours and ends inside", false, foreign },
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.way);
        Event isReady(EReset::Manual);
        Event go(EReset::Manual);
        const auto isOver = std::make_shared<Event>(EReset::Manual); // outlives the test in the last thread
        std::shared_ptr<Apartment> apartment;
        // isOver and leaves are copied, since the thread can still need them when this round of
        // the loop is over. The variables held by reference are used no later than the wait for
        // go.
        test.start([&, isOver, leaves = test.leaves] {
            CoInitialize();
            apartment = GetCurrentApartment();
            isReady.Set();
            WaitForOne(go, Infinite);
            if (leaves) {
                CoUninitialize();
                // Stays alive after leaving, so that the caller's failure comes from the leaving
                // and not from the end of the thread.
                WaitForOne(*isOver, Infinite);
            }
        });
        WaitForOne(isReady, Infinite);
        const auto caller
            = Thread::Start([&] { EXPECT_EQ(CallInApartment(apartment, [] { return S_OK; }), RPC_E_SERVER_DIED); });
        // The owner is blocked in a plain wait, which serves no calls, so the caller has to be
        // waiting still.
        EXPECT_EQ(WaitForOne(*caller, Moment), WaitTimeout);
        go.Set();
        EXPECT_EQ(WaitForOne(*caller, Patience), 0u);
        // A call that comes too late fails in the same way as one that was already waiting.
        EXPECT_EQ(CallInApartment(apartment, [] { return S_OK; }), RPC_E_SERVER_DIED);
        isOver->Set();
    }
}

// Everybody calls everybody, three deep.
TEST(CallingThreads, AnswerEachOtherUnderLoad)
{
    constexpr int Calls = 300;
    const std::vector<ApartmentThread> threads(6);
    std::atomic<int> count { 0 };
    std::vector<std::unique_ptr<Thread>> callers;
    for (std::size_t i = 0; i < threads.size(); ++i) {
        callers.push_back(Thread::Start([&, i] {
            const auto next = [&](std::size_t step) -> const ApartmentThread& { return threads[(i + step) % 6]; };
            for (int call = 0; call < Calls; ++call) {
                // The step in the middle is 1 to 5 and so always leads to another thread, and the
                // innermost call returns to the first, which is waiting. With i = 2 and call = 7
                // the step is 7 % 5 + 1 = 3, and the way is 2, 5, 2.
                next(0).Run([&] { next(call % 5 + 1).Run([&] { next(0).Run([&] { ++count; }); }); });
            }
        }));
    }
    for (const auto& caller : callers)
        ASSERT_EQ(WaitForOne(*caller, Patience), 0u);
    EXPECT_EQ(count, Calls * 6);
}

struct MessagesToThreads : InApartment { };

TEST_F(MessagesToThreads, ArriveInOrderUntilTheWindowIsGone)
{
    std::vector<MessageParameter> received;
    int finals = 0;
    WindowId window = 0;
    // Assigned to a variable that the handler holds by reference, as it needs the id of its own
    // window.
    window = CreateHiddenWindow(
        [&](const Message& message) {
            received.push_back(message.first);
            if (message.first == 3)
                DispatchMessage({ window, MessageApplication, 4, 0 });
            if (message.first == 4) {
                EXPECT_TRUE(DestroyHiddenWindow(window));
            }
            // Still 0 right after the window was destroyed above: the final function has to wait
            // until the handlers, one inside the other, have returned.
            EXPECT_EQ(finals, 0);
        },
        [&] { ++finals; });

    const auto poster = Thread::Start([&] {
        for (int i = 1; i <= 5; ++i)
            EXPECT_TRUE(PostWindowMessage(window, MessageApplication, i, 0));
        // A window can be destroyed by its own thread alone.
        EXPECT_FALSE(DestroyHiddenWindow(window));
        DispatchMessage({ window, MessageApplication, 9, 0 }); // only on the window's thread
    });
    EXPECT_EQ(WaitForOne(*poster, Patience), 0u);
    DispatchWaiting();
    EXPECT_EQ(received, (std::vector<MessageParameter> { 1, 2, 3, 4 }));
    EXPECT_EQ(finals, 1);
    EXPECT_FALSE(PostWindowMessage(window, MessageApplication, 6, 0));
    Message message;
    EXPECT_FALSE(PeekMessage(message));
}

TEST_F(MessagesToThreads, EndTheWaitsThatAreMeantForThem)
{
    Event event(EReset::Automatic);
    Waitable* const objects[] = { &event };
    const auto home = GetCurrentApartment();
    const std::uint32_t id = GetCurrentThreadId();

    EXPECT_TRUE(PostThreadMessage(id, MessageApplication, 1, 0));
    // The index after the last object stands for a message; with one object that is 1.
    EXPECT_EQ(WaitForAnyOrMessage(objects, Infinite), 1u);
    event.Set();
    // The message is still in the queue, but a signalled object comes first.
    EXPECT_EQ(WaitForAnyOrMessage(objects, Infinite), 0u);

    // Calls are served; the message stays.
    bool isServed = false;
    const auto caller = Thread::Start([&] {
        EXPECT_EQ(CallInApartment(home, [&] { return isServed = true, S_OK; }), S_OK);
        event.Set();
    });
    // Ends by the event, after the call was served on this thread. The message that is waiting
    // does not end it, as the timeout below confirms.
    EXPECT_EQ(WaitAndServeCalls(objects, Patience), 0u);
    EXPECT_TRUE(isServed);
    EXPECT_EQ(WaitAndServeCalls(objects, Moment), WaitTimeout);

    EXPECT_TRUE(PostThreadMessage(id, MessageQuit, 0, 0));
    Message message;
    EXPECT_TRUE(GetMessage(message));
    EXPECT_EQ(message.first, 1);
    // False stands for the quit message, which was posted after the other one and comes out after
    // it.
    EXPECT_FALSE(GetMessage(message));
    EXPECT_EQ(WaitForOne(*caller, Patience), 0u);
    EXPECT_FALSE(PostThreadMessage(caller->GetId(), MessageApplication, 0, 0));
}

// A toolkit's loop sleeps on something of its own; here on an event.
TEST_F(MessagesToThreads, WakeAToolkitThatSleepsInItsOwnLoop)
{
    Event isWoken(EReset::Automatic);
    const auto home = GetCurrentApartment();
    int messages = 0;
    const WindowId window = CreateHiddenWindow([&](const Message&) { ++messages; });
    // Called when something arrives for this thread, whose own loop knows nothing of messages and
    // calls.
    SetWakeUp([&] { isWoken.Set(); });
    Event isAnswered(EReset::Manual);
    const auto caller = Thread::Start([&] {
        PostWindowMessage(window, MessageApplication, 0, 0);
        EXPECT_EQ(CallInApartment(home, [] { return S_FALSE; }), S_FALSE);
        isAnswered.Set();
    });
    while (WaitForOne(isAnswered, 0) != 0) {
        Waitable* const either[] = { &isWoken, &isAnswered };
        ASSERT_NE(WaitForAny(either, Patience), WaitTimeout);
        // Serves the call as well as the message; without it the caller would never get its
        // answer.
        DispatchWaiting();
    }
    EXPECT_EQ(messages, 1);
    SetWakeUp({});
    // Takes a signal that may be left from before, which would otherwise look like a new wake-up
    // below.
    WaitForOne(isWoken, 0);
    PostWindowMessage(window, MessageApplication, 0, 0);
    EXPECT_EQ(WaitForOne(isWoken, 0), WaitTimeout);
    EXPECT_TRUE(DestroyHiddenWindow(window));
    EXPECT_EQ(WaitForOne(*caller, Patience), 0u);
}

// Remembers where it was called and where it ended.
template <class... Interfaces> class Witness : public ComObject<Interfaces...> {
public:
    // Belongs to the test and has to outlive the object. The vector has no lock: it relies on
    // calls coming in on one thread and on being read after they have returned.
    struct Log {
        std::vector<std::uint32_t> callThreads;
        std::atomic<std::uint32_t> endThread { 0 };
        Event hasEnded { EReset::Manual };
    };
    explicit Witness(Log& log)
        : m_log(log)
    {
    }
    ~Witness() override
    {
        m_log.endThread = GetCurrentThreadId();
        // Set after endThread, so whoever has waited for it reads the final value.
        m_log.hasEnded.Set();
    }

protected:
    HRESULT Note()
    {
        m_log.callThreads.push_back(GetCurrentThreadId());
        return S_OK;
    }

private:
    Log& m_log;
};

// SaveRequest and GetXMLSchemaPath show that text crosses in both directions. LockDataSet fails by
// its result and UnlockDataSet by an exception, and neither leaves a note in the log.
class Container final : public Witness<IFdtContainer, IDtmEvents2, IObserveUIAccess> {
public:
    using Witness::Witness;
    HRESULT SaveRequest(BSTR tag, VARIANT_BOOL* result) override
    {
        *result = _bstr_t::FromBstr(tag) == u"tag" ? VARIANT_TRUE : VARIANT_FALSE;
        return Note();
    }
    HRESULT LockDataSet(BSTR, VARIANT_BOOL*) override { return E_FAIL; }
    HRESULT UnlockDataSet(BSTR, VARIANT_BOOL*) override { throw std::runtime_error("no"); }
    HRESULT GetXMLSchemaPath(BSTR* path) override
    {
        *path = _bstr_t(u"schemas").Copy();
        return Note();
    }
    HRESULT OnStateChanged(BSTR, BSTR) override { return Note(); }
    HRESULT GetObserveUIParams(BSTR*) override { return Note(); }
};

class Sink final : public Witness<IFdtCommunicationEvents, IFdtCommunicationEvents2> {
public:
    using Witness::Witness;
    HRESULT OnAbort(BSTR) override { return Note(); }
    HRESULT OnConnectResponse(BSTR, BSTR) override { return Note(); }
    HRESULT OnDisconnectResponse(BSTR, BSTR) override { return Note(); }
    HRESULT OnTransactionResponse(BSTR, BSTR) override { return Note(); }
    HRESULT OnConnectResponse2(BSTR, BSTR, BSTR) override { return Note(); }
};

// Answers a connect at once, and keeps the events for later.
class Channel final : public ComObject<IFdtCommunication> {
public:
    // Needs a sink kept by an earlier ConnectRequest.
    HRESULT Abort(BSTR) override { return events->OnAbort(nullptr); }
    HRESULT ConnectRequest(IFdtCommunicationEvents* sink, BSTR id, BSTR, BSTR request, VARIANT_BOOL* result) override
    {
        // Holds a reference beyond the call; a null sink lets go of the former one.
        events = sink;
        *result = VARIANT_TRUE;
        return events ? events->OnConnectResponse(id, request) : S_FALSE;
    }
    // Gives up the sink, which may be the last reference to it.
    HRESULT DisconnectRequest(BSTR, BSTR, VARIANT_BOOL*) override { return events = nullptr, S_OK; }
    HRESULT TransactionRequest(BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetSupportedProtocols(BSTR*) override { return E_NOTIMPL; }
    HRESULT SequenceBegin(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SequenceStart(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SequenceEnd(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }

    ComPtr<IFdtCommunicationEvents> events;
};

// Finds one DTM: itself.
class Topology final : public ComObject<IFdtTopology, IUpdateUI> {
public:
    HRESULT GetParentNodes(BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT GetChildNodes(BSTR, BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT CreateChild(BSTR, BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT DeleteChild(BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetDtmForSystemTag(BSTR tag, IUnknown** dtm) override
    {
        // A null tag has length 0 and fails, leaving the result untouched. Otherwise
        // QueryInterface adds the reference that the caller has to release.
        return SysStringLen(tag) > 0 ? QueryInterface(IUnknown::Iid, reinterpret_cast<void**>(dtm)) : E_FAIL;
    }
    HRESULT GetDtmInfoList(BSTR*) override { return E_NOTIMPL; }
    HRESULT MoveChild(BSTR, BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT ReleaseDtmForSystemTag(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT UpdateUI(LONG kind, VARIANT data) override
    {
        // The number comes back as the result, so a single call shows that both the number and the
        // text in the variant have arrived.
        return _bstr_t::FromBstr(data.bstrVal) == u"tag" ? kind : E_FAIL;
    }
};

struct ObjectsAcrossThreads : testing::Test {
    ObjectsAcrossThreads() { EXPECT_EQ(CreateComponent(CLSID_StdGlobalInterfaceTable, table), S_OK); }

    // Has to run in the apartment of the object; without one the table answers
    // CO_E_NOTINITIALIZED.
    template <class Interface> DWORD Register(const ComPtr<Interface>& object, HRESULT expected = S_OK)
    {
        DWORD cookie = 0;
        EXPECT_EQ(table->RegisterInterfaceInGlobal(object.Get(), Interface::Iid, &cookie), expected);
        return cookie;
    }
    // Returns an empty pointer when the expected result is a failure, so a test can check both in
    // one line.
    template <class Interface> ComPtr<Interface> Get(DWORD cookie, HRESULT expected = S_OK)
    {
        ComPtr<Interface> object;
        EXPECT_EQ(table->GetInterfaceFromGlobal(cookie, Interface::Iid, reinterpret_cast<void**>(object.GetAddress())),
            expected);
        return object;
    }

    ComPtr<IGlobalInterfaceTable> table;
    const _bstr_t tag { u"tag" };
};

TEST_F(ObjectsAcrossThreads, AreCalledAndReleasedOnTheirOwn)
{
    Container::Log log;
    DWORD cookie = 0;
    ApartmentThread owner;
    owner.Run([&] {
        const ComPtr<IFdtContainer> object = MakeObject<Container>(log);
        cookie = Register(object);
        // On its own thread the table gives the object itself, not a proxy.
        EXPECT_EQ(Get<IFdtContainer>(cookie), object);
        EXPECT_TRUE(Get<IObserveUIAccess>(cookie));
    });

    // This thread has no apartment.
    ComPtr<IFdtContainer> container = Get<IFdtContainer>(cookie);
    VARIANT_BOOL result = VARIANT_FALSE;
    EXPECT_EQ(container->SaveRequest(tag.GetBSTR(), &result), S_OK);
    EXPECT_EQ(result, VARIANT_TRUE);
    _bstr_t path;
    EXPECT_EQ(container->GetXMLSchemaPath(path.GetAddress()), S_OK);
    EXPECT_EQ(path, u"schemas");
    EXPECT_EQ(container->LockDataSet(nullptr, nullptr), E_FAIL);
    EXPECT_EQ(container->UnlockDataSet(nullptr, nullptr), E_UNEXPECTED);

    ComPtr<IDtmEvents2> events(container);
    EXPECT_EQ(events->OnStateChanged(nullptr, nullptr), S_OK);
    EXPECT_FALSE(ComPtr<IUpdateUI>(container)); // the object has none
    EXPECT_FALSE(ComPtr<IObserveUIAccess>(container)); // the object has it, but it does not cross
    EXPECT_TRUE(IsSameObject(events, container));
    DWORD again = 0;
    // Registers on the owner what came from the table, which gives a second cookie for the same
    // object.
    owner.Run([&] { again = Register(Get<IFdtContainer>(cookie)); });
    EXPECT_TRUE(IsSameObject(Get<IFdtContainer>(again), container));

    // Three calls leave a note: SaveRequest, GetXMLSchemaPath and OnStateChanged. All ran on the
    // owner, though this thread made them.
    EXPECT_EQ(log.callThreads, std::vector(3, owner.GetId()));
    EXPECT_EQ(table->RevokeInterfaceFromGlobal(cookie), S_OK);
    EXPECT_EQ(table->RevokeInterfaceFromGlobal(cookie), E_INVALIDARG);
    EXPECT_FALSE(Get<IFdtContainer>(cookie, E_INVALIDARG));
    EXPECT_EQ(table->RevokeInterfaceFromGlobal(again), S_OK);
    events.Reset();
    // Both cookies and one pointer are gone, but container still holds the object.
    EXPECT_EQ(WaitForOne(log.hasEnded, Moment), WaitTimeout);
    container.Reset();
    EXPECT_EQ(WaitForOne(log.hasEnded, Patience), 0u);
    // The last reference was given up on this thread, yet the destructor has to run on the owner.
    EXPECT_EQ(log.endThread, owner.GetId());
}

TEST_F(ObjectsAcrossThreads, CarryTheInterfacesThatAreTheirArguments)
{
    Sink::Log log;
    DWORD channelCookie = 0;
    ApartmentThread frame;
    frame.Run([&] { channelCookie = Register(ComPtr<IFdtCommunication>(MakeObject<Channel>())); });

    ApartmentThread events;
    DWORD sinkCookie = 0;
    events.Run([&] {
        const auto channel = Get<IFdtCommunication>(channelCookie);
        ComPtr<IFdtCommunicationEvents> sink = MakeObject<Sink>(log);
        VARIANT_BOOL result = VARIANT_FALSE;
        // Answered while this thread waits in the request.
        EXPECT_EQ(channel->ConnectRequest(sink.Get(), nullptr, nullptr, nullptr, &result), S_OK);
        EXPECT_EQ(result, VARIANT_TRUE);
        // Without a sink the channel answers S_FALSE and drops the one it had, so no note is added
        // to the log.
        EXPECT_EQ(channel->ConnectRequest(nullptr, nullptr, nullptr, nullptr, &result), S_FALSE);
        sinkCookie = Register(sink);
    });
    // A third thread hands on what it has itself from the table.
    const auto channel = Get<IFdtCommunication>(channelCookie);
    VARIANT_BOOL result = VARIANT_FALSE;
    EXPECT_EQ(
        channel->ConnectRequest(Get<IFdtCommunicationEvents>(sinkCookie).Get(), nullptr, nullptr, nullptr, &result),
        S_OK);
    EXPECT_EQ(channel->Abort(nullptr), S_OK);
    // Two notes come from the two connects with a sink and one from Abort. The calls set out from
    // different threads but all arrive on the one that made the sink.
    EXPECT_EQ(log.callThreads, std::vector(3, events.GetId()));

    EXPECT_EQ(table->RevokeInterfaceFromGlobal(sinkCookie), S_OK);
    EXPECT_EQ(WaitForOne(log.hasEnded, Moment), WaitTimeout); // the channel holds it
    // The channel held the last reference, so this ends the sink, and on its own thread.
    EXPECT_EQ(channel->DisconnectRequest(nullptr, nullptr, nullptr), S_OK);
    EXPECT_EQ(WaitForOne(log.hasEnded, Patience), 0u);
    EXPECT_EQ(log.endThread, events.GetId());

    // An object that belongs to no apartment has no thread to be called on.
    const ComPtr<IFdtCommunicationEvents> homeless = MakeObject<Sink>(log);
    // This thread never entered an apartment, so neither the channel nor the table can take its
    // object.
    EXPECT_EQ(channel->ConnectRequest(homeless.Get(), nullptr, nullptr, nullptr, &result), CO_E_NOTINITIALIZED);
    Register(homeless, CO_E_NOTINITIALIZED);
    EXPECT_EQ(table->RevokeInterfaceFromGlobal(channelCookie), S_OK);
}

TEST_F(ObjectsAcrossThreads, CarryTheInterfaceThatTheyAnswer)
{
    DWORD cookie = 0;
    ApartmentThread frame;
    frame.Run([&] { cookie = Register(ComPtr<IFdtTopology>(MakeObject<Topology>())); });
    const auto topology = Get<IFdtTopology>(cookie);
    ComPtr<IUnknown> dtm;
    EXPECT_EQ(topology->GetDtmForSystemTag(nullptr, dtm.GetAddress()), E_FAIL);
    EXPECT_FALSE(dtm);
    ASSERT_EQ(topology->GetDtmForSystemTag(tag.GetBSTR(), dtm.GetAddress()), S_OK);
    // What came back as a result is recognised as the object behind topology, although it was
    // fetched as another interface.
    EXPECT_TRUE(IsSameObject(dtm, topology));
    // Asks the answered object for a further interface and calls it; 5000 comes back when the tag
    // has crossed as well.
    EXPECT_EQ(ComPtr<IUpdateUI>(dtm)->UpdateUI(5000, _variant_t(tag)), 5000);
    EXPECT_EQ(table->RevokeInterfaceFromGlobal(cookie), S_OK);
}

// Its last outside reference goes and a new one comes, over and over.
TEST_F(ObjectsAcrossThreads, AreCountedRightWhenManyHoldAndLeaveThem)
{
    Container::Log log;
    ApartmentThread owner;
    ComPtr<IFdtContainer> object;
    // Made and later reset on the owner; this reference keeps the object alive through all the
    // rounds.
    owner.Run([&] { object = MakeObject<Container>(log); });
    std::vector<std::unique_ptr<Thread>> users;
    for (int i = 0; i < 4; ++i) {
        users.push_back(Thread::Start([&] {
            for (int round = 0; round < 100; ++round) {
                DWORD cookie = 0;
                owner.Run([&] { cookie = Register(object); });
                const auto container = Get<IFdtContainer>(cookie);
                // From here container is the only hold this round has. It goes at the end of the
                // round, while other threads may be fetching new ones.
                EXPECT_EQ(table->RevokeInterfaceFromGlobal(cookie), S_OK);
                EXPECT_EQ(container->LockDataSet(nullptr, nullptr), E_FAIL);
            }
        }));
    }
    for (const auto& user : users)
        ASSERT_EQ(WaitForOne(*user, Patience), 0u);
    // After 4 times 100 rounds one release too many would have ended the object by now.
    EXPECT_EQ(log.endThread, 0u);
    owner.Run([&] { object.Reset(); });
    // Waited for and not expected at once, in case a release from the users is still on its way.
    // One release too few would let this time out.
    EXPECT_EQ(WaitForOne(log.hasEnded, Patience), 0u);
}

TEST_F(ObjectsAcrossThreads, AreReleasedWhenTheirThreadLeavesAndFailFromThenOn)
{
    Container::Log log;
    DWORD cookie = 0;
    ApartmentThread owner;
    owner.Run([&] { cookie = Register(ComPtr<IFdtContainer>(MakeObject<Container>(log))); });
    const ComPtr<IFdtContainer> container = Get<IFdtContainer>(cookie);
    owner.End();
    // Checked without a wait: End returns after the thread is over, and leaving the apartment has
    // released the object on it.
    EXPECT_EQ(log.endThread, owner.GetId());
    VARIANT_BOOL result = VARIANT_FALSE;
    EXPECT_EQ(container->SaveRequest(tag.GetBSTR(), &result), RPC_E_SERVER_DIED);
    EXPECT_FALSE(Get<IFdtContainer>(cookie, RPC_E_SERVER_DIED));
    // The cookie outlives the object and can still be given back.
    EXPECT_EQ(table->RevokeInterfaceFromGlobal(cookie), S_OK);
}

// A thread that forgets to leave takes its objects with it; nobody else may touch them.
TEST_F(ObjectsAcrossThreads, AreLeftAloneWhenTheirThreadJustEnds)
{
    Container::Log log;
    DWORD cookie = 0;
    ComPtr<IFdtContainer> object;
    // There is no CoUninitialize on purpose, so the apartment ends with its thread and not by
    // being left.
    std::thread([&] {
        CoInitialize();
        object = MakeObject<Container>(log);
        cookie = Register(object);
    }).join();
    EXPECT_FALSE(Get<IFdtContainer>(cookie, RPC_E_SERVER_DIED));
    EXPECT_EQ(table->RevokeInterfaceFromGlobal(cookie), S_OK);
    // The destructor did not run, as the one thread allowed to run it is gone.
    EXPECT_EQ(log.endThread, 0u);
    // What the other side held is still counted.
    while (object->Release() > 1) { }
}

}
