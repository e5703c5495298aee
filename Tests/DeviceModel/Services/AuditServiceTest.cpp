/*
 * Checks how audit events reach the frame: standard events go out directly, cached ones wait for a
 * commit, and both need an open transaction. The list of calls that the frame has received, in
 * their order, is the measure. The first tests follow one thread through start, transaction,
 * commit and stop; the later ones let two threads log at once and let a slow frame be called again
 * before it has answered.
 */
#include "DeviceModel/Services/AuditService.h"

#include "Tests/DeviceModel/Services/ServiceFixture.h"

namespace {

class AuditService : public CServiceTest {
protected:
    void SetUp() override
    {
        // The base prepares the frame first; whatever calls that causes are then removed, since
        // the tests compare the complete list.
        CServiceTest::SetUp();
        frame->calls.clear();
    }

    CAuditService service { services, *dtm };
};

TEST_F(AuditService, SendsEventsInsideATransaction)
{
    service.Start();
    // Not cached and outside a transaction: the event is dropped and leaves just an entry in the
    // log. The two cached ones below survive the same situation, as they wait for the commit.
    service.LogEvent(u"<early/>", false);
    EXPECT_THAT(frame->TakeCalls(), IsEmpty());
    EXPECT_THAT(services.log, testing::Contains(testing::HasSubstr("##AUDIT_TRAIL_NOT_STARTED")));
    service.LogEvent(u"<first/>", true);
    service.LogEvent(u"<second/>", true);
    EXPECT_TRUE(service.StartTransaction());
    service.LogStandardEvent(u"<standard/>");
    service.CommitCachedEvents();
    // The first commit has emptied the cache, so a second one must not send the events again.
    service.CommitCachedEvents();
    service.StopTransaction();
    service.LogStandardEvent(u"<late/>");
    // The standard event comes first although it was logged last, because the cached ones leave
    // only with the commit. What is logged after the stop is missing.
    EXPECT_THAT(frame->TakeCalls(),
        ElementsAre("OnStartTransaction SYS", "OnAuditTrailEvent SYS|<standard/>", "OnAuditTrailEvent SYS|<first/>",
            "OnAuditTrailEvent SYS|<second/>", "OnEndTransaction SYS"));
}

TEST_F(AuditService, DropsWhatCannotBeSent)
{
    EXPECT_FALSE(service.StartTransaction()) << "not started";
    service.LogEvent(u"<lost/>", true);
    service.CommitCachedEvents();
    service.Start();
    frame->answer = VARIANT_FALSE;
    // A frame that refuses the transaction does not make the start fail for the caller. The events
    // inside are dropped, though, and no end is sent for what the frame never opened.
    EXPECT_TRUE(service.StartTransaction());
    service.LogStandardEvent(u"<refused/>");
    service.LogStandardEvent(u"<refused/>");
    frame->answer = VARIANT_TRUE;
    service.StopTransaction();
    service.LogEvent(u"<lost/>", true);
    // A commit outside a transaction loses the cached event for good: the commit further down,
    // inside one, does not bring it back.
    service.CommitCachedEvents();
    service.LogEvent(u"<discarded/>", true);
    service.DiscardCachedEvents();
    EXPECT_TRUE(service.StartTransaction());
    service.CommitCachedEvents();
    service.LogStandardEvent(u"<welcome/>");
    EXPECT_THAT(frame->calls,
        ElementsAre("OnStartTransaction SYS", "OnStartTransaction SYS", "OnAuditTrailEvent SYS|<welcome/>"));
}

using AuditServiceThreads = AuditService;

TEST_F(AuditServiceThreads, LosesNoEventOfThreadsThatLogAtTheSameTime)
{
    constexpr int Rounds = 5000;
    service.Start();
    const auto log = [&] {
        for (int i = 0; i < Rounds; ++i) {
            EXPECT_TRUE(service.StartTransaction());
            service.LogStandardEvent(u"<event/>");
            service.StopTransaction();
            // Keeps messages moving between the rounds, as does the wait for the worker below, so
            // that a call which needs this thread to be served is not stuck.
            PumpMessagesExceptInput();
        }
    };
    const auto worker = Platform::Thread::Start([&] {
        // COM has to be initialized on each thread that uses it, so the worker does it for itself.
        CoInitialize();
        log();
        CoUninitialize();
    });
    log();
    EXPECT_TRUE(WaitForSingleObjectWithMessageLoop(*worker, Platform::Infinite));
    bool isInside = false;
    int events = 0;
    // Walks through the calls with one flag. A start must find it false and sets it; an event must
    // find it true and keeps it; an end must find it true and clears it. Two starts in a row or an
    // event after an end would fail here.
    for (const std::string& call : frame->calls) {
        const bool isEvent = call.starts_with("OnAuditTrailEvent");
        events += isEvent;
        EXPECT_EQ(isInside, isEvent || call.starts_with("OnEnd")) << call;
        isInside = isEvent || call.starts_with("OnStart");
    }
    // Two threads with 5000 rounds each: 10000 events, none lost and none sent twice.
    EXPECT_EQ(2 * Rounds, events);
}

// Each entry takes the frame long, and it knows one transaction at a time.
TEST_F(AuditServiceThreads, LetsEventsWaitForASlowFrame)
{
    service.Start();
    const auto log = [&](const OLECHAR* event) {
        EXPECT_TRUE(service.StartTransaction());
        service.LogStandardEvent(event);
        service.StopTransaction();
    };
    bool isOpen = false;
    // A strict frame: a start is accepted only while nothing is open (true != false), an event or
    // an end only while something is (false != true). A second start within a transaction would be
    // refused.
    const auto answer = [&](const std::string& call) {
        frame->answer = ToVariantBool(call.starts_with("OnStart") != isOpen);
        if (!call.starts_with("OnAudit"))
            isOpen = call.starts_with("OnStart");
        else
            EXPECT_TRUE(isOpen);
    };
    for (const bool isOnWorker : { true, false }) {
        SCOPED_TRACE(isOnWorker);
        std::unique_ptr<Platform::Thread> other;
        frame->onCall = [&](const std::string& call) {
            answer(call);
            // Interferes just once, in the first start of each pass. The calls that follow,
            // including those caused from in here, are simply answered.
            if (call != "OnStartTransaction SYS" || other)
                return;
            // On another thread, and by a frame that calls the DTM before it has answered.
            const std::uint32_t start = Platform::GetTickCount();
            other = Platform::Thread::Start([&] {
                CoInitialize();
                log(u"<second/>");
                CoUninitialize();
            });
            // The first event is still stuck in the frame, yet the other thread must get through:
            // it leaves its event to be sent later.
            EXPECT_EQ(0u, Platform::WaitForOne(*other, LongWait)) << "nobody waits for the frame";
            log(u"<third/>");
            EXPECT_LT(Platform::GetTickCount() - start, 3000u);
            Platform::Sleep(150);
        };
        const auto begin = [&] { log(u"<first/>"); };
        // The frame's slow call is caused once from a worker and once from this thread, where the
        // third event is then logged from inside the call itself.
        if (isOnWorker)
            RunOnWorker(begin);
        else
            begin();
        std::vector<std::string> events = frame->TakeCalls();
        // Starts and ends are left out, as the waiting events may share a transaction or have
        // their own. What counts is the order in which they were logged.
        std::erase_if(events, [](const std::string& call) { return !call.starts_with("OnAudit"); });
        EXPECT_THAT(events,
            ElementsAre(
                "OnAuditTrailEvent SYS|<first/>", "OnAuditTrailEvent SYS|<second/>", "OnAuditTrailEvent SYS|<third/>"));
        EXPECT_FALSE(isOpen);
    }
}

}
