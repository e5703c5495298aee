/*
 * Checks how the foundation's threads hand work to each other: texts and function objects sent to
 * another thread, interfaces shared by cookie, waits that keep serving messages, answers matched
 * to requests, ids and progress reports. The apartment fixtures make the test thread an apartment
 * for the length of a test, and what is posted to it arrives only while it pumps. Where timing
 * decides, the tests accept each permitted order and check what holds in all of them. Long
 * timeouts serve as a safety net and short ones are meant to run out.
 */
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/IdGenerator.h"
#include "DTM/Foundation/Threads/Decouplers.h"
#include "DTM/Foundation/Threads/GIT.h"
#include "DTM/Foundation/Threads/MessagePump.h"
#include "DTM/Foundation/Threads/ProgressTicker.h"
#include "DTM/Foundation/Threads/ResponseQueue.h"
#include "Platform/Com/Stream.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <set>
#include <thread>

using Platform::Infinite;
using testing::ElementsAre;

namespace {

constexpr std::uint32_t LongTime = 20000; // milliseconds; never waited out

std::uint16_t CodeOf(const std::function<void()>& body) { return CaptureFailure(u"", body).GetErrorCode(); }

// The reference doubles as the response text, so a test can tell from the response which answer it
// was given.
std::unique_ptr<CCommunicationRequest> MakeAnswer(
    const OLECHAR* reference, ERequestKind kind = ERequestKind::Transaction)
{
    auto answer = std::make_unique<CCommunicationRequest>(kind, reference, u"", false);
    answer->SetResponse(reference);
    return answer;
}

// What a waiter passes in: it says what is wanted, and the queue fills the same object with the
// answer.
CCommunicationRequest Wanting(const OLECHAR* reference, ERequestKind kind = ERequestKind::Any)
{
    return { kind, reference, u"", false };
}

// As the base class it is built first and destroyed last, so members of derived fixtures are gone
// before CoUninitialize runs.
class ApartmentThreads : public testing::Test {
protected:
    ApartmentThreads() { CoInitialize(); }
    ~ApartmentThreads() override { CoUninitialize(); }
};

// The fixture is itself the sink and notes what reaches it, in order.
class DecouplerThreads : public ApartmentThreads, public IDecoupledMessages {
public:
    void OnDecoupledMessage(const _bstr_t& text) override
    {
        // Noted before the throw, so a failing text still shows up in the list.
        heard.push_back(text.ToUtf8());
        if (text == u"fail")
            throw _bstr_t(u"ends in the log");
    }
    void AsynchronousReleaseDTM() override { heard.push_back("closed"); }

    std::vector<std::string> heard;
};
using InterfaceTableThreads = ApartmentThreads;
using MessagePumpThreads = ApartmentThreads;

struct FunctionObject : IDecoupledFunctionObject {
    explicit FunctionObject(std::function<void()> work)
        : function(std::move(work))
    {
    }
    // Tells when the owner lets go of the object, which RunsAFunctionObjectOnceAndDestroysIt waits
    // for.
    ~FunctionObject() override { onDestroyed(); }
    void Invoke() override { function(); }

    std::function<void()> function;
    std::function<void()> onDestroyed = [] {};
};

}

TEST_F(DecouplerThreads, DeliversTextsOnTheThreadOfItsSink)
{
    const auto decoupler = CMessageDecoupler::Create(*this);
    // Everything is posted from another thread, and the join makes sure it is all queued before
    // this thread pumps.
    std::thread([&] {
        decoupler->PostText(u"a");
        decoupler->PostText(u"fail");
        decoupler->PostText(u"b");
        decoupler->PostClose();
        decoupler->PostText(u"too late");
    }).join();
    // Nothing may arrive before the pump, least of all on the posting thread.
    EXPECT_THAT(heard, ElementsAre());
    PumpMessagesExceptInput();
    // The exception thrown for fail does not hold up b, and what was queued behind the close is
    // dropped.
    EXPECT_THAT(heard, ElementsAre("a", "fail", "b", "closed"));
    EXPECT_FALSE(decoupler->PostText(u"gone"));
    EXPECT_FALSE(decoupler->PostClose());
    // Messages that were delivered or dropped must not keep the decoupler alive.
    EXPECT_EQ(decoupler.use_count(), 1);
}

TEST_F(DecouplerThreads, TellsADetachedSinkNothing)
{
    const auto decoupler = CMessageDecoupler::Create(*this);
    decoupler->PostText(u"a");
    decoupler->PostClose();
    // Both messages are already queued; detaching has to silence these too, since the sink may be
    // gone when they are pumped.
    decoupler->Detach();
    PumpMessagesExceptInput();
    EXPECT_THAT(heard, ElementsAre());
}

TEST_F(DecouplerThreads, RunsAFunctionObjectOnceAndDestroysIt)
{
    EXPECT_FALSE(CInvokeDecoupler::Invoke(nullptr));
    // Event and counter are declared before the object because its function and destructor use
    // them, and the wait below keeps them alive until then.
    Platform::Event destroyed(Platform::EReset::Manual);
    std::atomic<int> runs { 0 };
    auto object = std::make_unique<FunctionObject>([&] {
        ++runs;
        EXPECT_TRUE(Platform::GetCurrentApartment());
        // Not a std::exception, so catching only those would let it out of the thread. The object
        // must be destroyed all the same.
        throw 1; // ends in the log
    });
    object->onDestroyed = [&] { destroyed.Set(); };
    EXPECT_TRUE(CInvokeDecoupler::Invoke(std::move(object)));
    // This wait does not pump, so it can end only if the object runs on another thread.
    EXPECT_EQ(Platform::WaitForOne(destroyed, LongTime), 0u);
    EXPECT_EQ(runs, 1);
}

TEST_F(InterfaceTableThreads, HandsInterfacesOutUntilTheyAreRevoked)
{
    const ComPtr<IStream> stream = Platform::CreateMemoryStream();
    const std::uint32_t cookie = GetGIT().RegisterInterface(stream);
    EXPECT_NE(cookie, 0u);
    EXPECT_EQ(GetGIT().GetInterface<IStream>(cookie), stream);
    // The cookie 0 stands for no interface: asking gives a null pointer, and revoking it below is
    // allowed.
    EXPECT_FALSE(GetGIT().GetInterface<IStream>(0));
    GetGIT().RevokeInterface(0);
    GetGIT().RevokeInterface(cookie);
    EXPECT_FALSE(GetGIT().GetInterface<IStream>(cookie));
    // Registering nothing is a failure, whereas looking up a revoked cookie just gives a null
    // pointer.
    EXPECT_EQ(CodeOf([] { GetGIT().RegisterInterface(ComPtr<IStream>()); }), 548);
}

TEST_F(MessagePumpThreads, DropsInputAndKeepsTheQuitMessage)
{
    std::vector<std::uint32_t> numbers;
    const Platform::WindowId window
        = Platform::CreateHiddenWindow([&](const Platform::Message& message) { numbers.push_back(message.number); });
    const std::uint32_t thread = Platform::GetCurrentThreadId();
    // Posted first, so the quit message is in the queue during both pumps.
    Platform::PostThreadMessage(thread, Platform::MessageQuit, 7, 0);
    // The numbers sit at the borders of the dropped ranges: 0x100 to 0x108 and 0x200 to 0x20D
    // vanish, while their neighbours 0xFF, 0x109 and 0x20E reach the window.
    for (const std::uint32_t number : { 0xFFu, 0x100u, 0x108u, 0x109u, 0x200u, 0x20Du, 0x20Eu })
        Platform::PostWindowMessage(window, number, 0, 0);

    // The quit message must not end the wait, nor keep it spinning.
    Platform::Event event(Platform::EReset::Manual);
    Platform::Waitable* const events[] = { &event };
    EXPECT_EQ(WaitWithMessagePump(events, 20), Platform::WaitTimeout);
    EXPECT_THAT(numbers, ElementsAre(0xFF, 0x109, 0x20E));
    PumpMessagesExceptInput();
    Platform::Message message;
    // GetMessage answers false for the quit message, so it has outlived both pumps with its code
    // 7. The peek after it shows that it was there just once.
    EXPECT_FALSE(Platform::GetMessage(message));
    EXPECT_EQ(message.first, 7);
    EXPECT_FALSE(Platform::PeekMessage(message));
    Platform::DestroyHiddenWindow(window);
}

TEST_F(MessagePumpThreads, EndsInTimeUnderMessagesWithoutEnd)
{
    Platform::WindowId window = 0;
    // Every message posts the next one, so the queue does not run dry. The window is captured by
    // reference because its id is known only after this call.
    window = Platform::CreateHiddenWindow(
        [&](const Platform::Message& message) { Platform::PostWindowMessage(window, message.number, 0, 0); });
    Platform::PostWindowMessage(window, Platform::MessageApplication, 0, 0);
    Platform::Event event(Platform::EReset::Manual);
    // A pump that looked at the time only once the queue was empty would hang here.
    EXPECT_FALSE(WaitForSingleObjectWithMessageLoop(event, 20));
    Platform::DestroyHiddenWindow(window);
}

TEST_F(MessagePumpThreads, ServesWhoeverItWaitsFor)
{
    Platform::Event done(Platform::EReset::Manual);
    const auto apartment = Platform::GetCurrentApartment();
    std::thread other([&] {
        // The call returns only after the test thread has served it, and done is set after that. A
        // wait without a pump would block both threads.
        Platform::CallInApartment(apartment, [] { return S_OK; });
        done.Set();
    });
    EXPECT_TRUE(WaitForSingleObjectWithMessageLoop(done, LongTime));
    other.join();
}

TEST(ResponseQueueThreads, GivesEveryAnswerToWhoeverAskedForIt)
{
    CResponseQueue queue;
    EXPECT_FALSE(queue.Post(nullptr));
    EXPECT_TRUE(queue.Post(MakeAnswer(u"1")));
    EXPECT_TRUE(queue.Post(MakeAnswer(u"2")));
    EXPECT_TRUE(queue.Post(MakeAnswer(u"3", ERequestKind::Connect)));

    CCommunicationRequest second = Wanting(u"2");
    EXPECT_EQ(queue.Wait(second, 0), EWaitResult::Found);
    EXPECT_EQ(second.GetResponse(), u"2");
    // The first Wait filled the request, so it is built anew. The answer was taken out by then,
    // and the same question now runs into the timeout.
    EXPECT_EQ(queue.Wait(second = Wanting(u"2"), 0), EWaitResult::Timeout);
    // With an empty reference the kind alone decides, and the answer with reference 3 is the only
    // one of its kind.
    CCommunicationRequest connect = Wanting(u"", ERequestKind::Connect);
    EXPECT_EQ(queue.Wait(connect, 0), EWaitResult::Found);
    EXPECT_EQ(connect.GetResponse(), u"3");
    queue.Remove(u"1");
    CCommunicationRequest any;
    // Answers 2 and 3 were taken and 1 was removed, so even a request without any wish finds
    // nothing.
    EXPECT_FALSE(queue.Take(any));
}

TEST(ResponseQueueThreads, HandsAnAnswerToTheWaitingThread)
{
    CResponseQueue queue;
    CCommunicationRequest wanted = Wanting(u"b");
    // Whether the answers come before or during the wait is left open. In both cases a must not
    // end the wait and must remain in the queue.
    std::thread poster([&] {
        queue.Post(MakeAnswer(u"a"));
        queue.Post(MakeAnswer(u"b"));
    });
    EXPECT_EQ(queue.Wait(wanted, LongTime), EWaitResult::Found);
    EXPECT_TRUE(wanted.IsCompleted());
    poster.join();
    CCommunicationRequest left;
    EXPECT_TRUE(queue.Take(left));
    EXPECT_EQ(left.GetReference(), u"a");
}

TEST(ResponseQueueThreads, LosesNoAnswerAtTheTimeout)
{
    CResponseQueue queue;
    for (int i = 0; i < 5000; ++i)
        queue.Post(MakeAnswer(u"other"));
    // Repeated because the race between post and timeout comes out differently from run to run.
    for (int i = 0; i < 20; ++i) {
        CCommunicationRequest wanted = Wanting(u"a");
        std::thread poster([&] {
            // Searching them all keeps the queue busy until the waiter's time is over.
            CCommunicationRequest missing = Wanting(u"missing");
            queue.Take(missing);
            queue.Post(MakeAnswer(u"a"));
        });
        const EWaitResult result = queue.Wait(wanted, 0);
        poster.join();
        // Either the waiter has it, or it waits for the next one who asks.
        CCommunicationRequest later = Wanting(u"a");
        // The answer must be in exactly one place: with the waiter if it was found, still in the
        // queue if the time ran out.
        EXPECT_EQ(queue.Take(later), result == EWaitResult::Timeout);
        EXPECT_EQ(wanted.IsCompleted(), result == EWaitResult::Found);
    }
}

TEST(ResponseQueueThreads, ReleasesTheWaiterWhenItIsStopped)
{
    CResponseQueue queue;
    // Sums up the results of both waiters, so it does not matter which of them came first.
    std::atomic<int> results { 0 };
    const auto wait = [&] {
        CCommunicationRequest wanted = Wanting(u"a");
        results += static_cast<int>(queue.Wait(wanted, LongTime));
    };
    // The one that comes second is sent away at once, the other one waits.
    std::thread first(wait);
    std::thread second(wait);
    // Goes on when one waiter has been sent away; the other cannot have finished, as nothing has
    // been posted.
    while (results == 0)
        Platform::Sleep(1);
    EXPECT_EQ(results, static_cast<int>(EWaitResult::Occupied));
    // Must release the remaining waiter long before its time is over, or the joins would wait out
    // LongTime.
    queue.SetActive(false);
    first.join();
    second.join();
    EXPECT_EQ(results, static_cast<int>(EWaitResult::Occupied) + static_cast<int>(EWaitResult::Stopped));

    // A stopped queue refuses answers and takes them again once it is active.
    EXPECT_FALSE(queue.Post(MakeAnswer(u"a")));
    queue.SetActive(true);
    EXPECT_TRUE(queue.Post(MakeAnswer(u"a")));
}

TEST(IdGeneratorThreads, NeverGivesAnIdTwice)
{
    // One list for each thread, so filling them needs no lock.
    std::vector<std::uint32_t> ids[2];
    const auto generate = [](std::vector<std::uint32_t>& target) {
        for (int i = 0; i < 1000; ++i)
            target.push_back(CIdGenerator::GetId());
    };
    std::thread other(generate, std::ref(ids[1]));
    generate(ids[0]);
    other.join();
    std::set<std::uint32_t> all(ids[0].begin(), ids[0].end());
    all.insert(ids[1].begin(), ids[1].end());
    // A set drops duplicates: 2 times 1000 ids leave 2000 only if none was given twice.
    EXPECT_EQ(all.size(), 2000u);
    EXPECT_GE(*all.begin(), 2u);
    EXPECT_THAT(CIdGenerator::CreateGuidString().ToUtf8(),
        testing::MatchesRegex("[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}"));
}

namespace {

class ProgressTickerThreads : public ApartmentThreads {
protected:
    CProgressTicker::Report MakeReport()
    {
        return [this](const _bstr_t& reportedText, std::int16_t percent, bool show) {
            EXPECT_EQ(reportedText, u"text");
            // Guards the list between the thread that reports and others that report or look at
            // it.
            const std::lock_guard guard(lock);
            reports.emplace_back(percent, show);
            // Equal, not at least: the event is set once, when the expected number is reached.
            if (reports.size() == wantedCount)
                isComplete.Set();
        };
    }

    std::mutex lock;
    std::vector<std::pair<int, bool>> reports;
    std::size_t wantedCount = 0;
    Platform::Event isComplete { Platform::EReset::Manual };
    // Declared last and so destroyed first, while the lock, the list and the event used by its
    // reports still exist.
    const std::unique_ptr<CProgressTicker> ticker = CProgressTicker::Create();
};

}

TEST_F(ProgressTickerThreads, ClimbsAndStartsAgain)
{
    // The type picks the overload: a 16-bit number is a step in percent, a 32-bit one a duration
    // in milliseconds.
    const std::int16_t step = 30;
    EXPECT_EQ(CodeOf([&] { ticker->RunProgress(1, step, u"text"); }), 528);
    ASSERT_TRUE(ticker->Initialize(MakeReport(), {}, true));
    const CBaseException refused = CaptureFailure(u"", [&] { ticker->RunProgress(1, std::int16_t { 101 }, u"text"); });
    EXPECT_EQ(refused.GetErrorCode(), 551);
    EXPECT_EQ(refused.GetDescription(), u"dwPercentStep=101");

    wantedCount = 7;
    EXPECT_TRUE(ticker->RunProgress(1, step, u"text"));
    // One run at a time: the second is refused, and its text would also fail the check in
    // MakeReport.
    EXPECT_FALSE(ticker->RunProgress(1, step, u"other"));
    EXPECT_TRUE(WaitForSingleObjectWithMessageLoop(isComplete, LongTime));
    EXPECT_EQ(ticker->StopProgress(true), EProgressState::Ready);
    // The seven awaited reports and the closing one. More ticks may slip in before the stop, so
    // the exact number stays open and only the first seven are compared.
    ASSERT_GE(reports.size(), 8u);
    const std::pair<int, bool> end { 100, false };
    EXPECT_EQ(reports.back(), end);
    reports.resize(7);
    // 90 and 30 would make 120, which is held at 100. The next round then goes on with 30, without
    // another 0.
    EXPECT_THAT(reports,
        ElementsAre(std::pair(0, true), std::pair(30, true), std::pair(60, true), std::pair(90, true),
            std::pair(100, true), std::pair(30, true), std::pair(60, true)));
    ticker->Terminate();
    EXPECT_EQ(ticker->GetState(), EProgressState::NotInitialized);
    // Terminating a second time must do no harm.
    ticker->Terminate();
}

TEST_F(ProgressTickerThreads, FollowsTheTimeAndTellsWhenItIsOver)
{
    Platform::Event isOver(Platform::EReset::Manual);
    ASSERT_TRUE(ticker->Initialize(
        MakeReport(), [&] { isOver.Set(); }, true));
    // A share of an endless time cannot be worked out, so this duration is refused and the ticker
    // stays free for the next run.
    EXPECT_FALSE(ticker->RunProgress(5, Infinite, u"text"));
    EXPECT_TRUE(ticker->RunProgress(5, std::uint32_t { 20 }, u"text"));
    EXPECT_EQ(Platform::WaitForOne(isOver, LongTime), 0u);
    // Comes before the list is read, since the checks below take no lock.
    ticker->Terminate();
    EXPECT_EQ(reports.front(), std::pair(0, true));
    EXPECT_EQ(reports.back(), std::pair(100, false));
    // How many ticks fit into 20 milliseconds depends on the machine, so only the order is
    // checked: the percentage must not fall.
    EXPECT_TRUE(std::ranges::is_sorted(reports, {}, &std::pair<int, bool>::first));
}

TEST_F(ProgressTickerThreads, AStopWithoutARunEndsTheNextOne)
{
    ASSERT_TRUE(ticker->Initialize(MakeReport(), {}, true));
    // No run is there to be stopped, but the request is kept for the next one.
    EXPECT_EQ(ticker->StopProgress(false), EProgressState::Ready);
    wantedCount = 2;
    // With ticks this far apart, the second report can come in time only from the stop that was
    // kept.
    EXPECT_TRUE(ticker->RunProgress(LongTime, std::int16_t { 10 }, u"text"));
    EXPECT_EQ(Platform::WaitForOne(isComplete, LongTime), 0u);
    ticker->Terminate();
    EXPECT_THAT(reports, ElementsAre(std::pair(0, true), std::pair(100, false)));
}
