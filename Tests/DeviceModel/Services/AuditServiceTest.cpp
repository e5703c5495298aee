#include "DeviceModel/Services/AuditService.h"

#include "Tests/DeviceModel/Services/ServiceFixture.h"

namespace {

class AuditService : public CServiceTest {
protected:
    void SetUp() override
    {
        CServiceTest::SetUp();
        frame->calls.clear();
    }

    CAuditService service { services, *dtm };
};

TEST_F(AuditService, SendsEventsInsideATransaction)
{
    service.Start();
    service.LogEvent(u"<early/>", false);
    EXPECT_THAT(frame->TakeCalls(), IsEmpty());
    EXPECT_THAT(services.log, testing::Contains(testing::HasSubstr("##AUDIT_TRAIL_NOT_STARTED")));
    service.LogEvent(u"<first/>", true);
    service.LogEvent(u"<second/>", true);
    EXPECT_TRUE(service.StartTransaction());
    service.LogStandardEvent(u"<standard/>");
    service.CommitCachedEvents();
    service.CommitCachedEvents();
    EXPECT_TRUE(service.StopTransaction());
    service.LogStandardEvent(u"<late/>");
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
    EXPECT_FALSE(service.StartTransaction());
    frame->answer = VARIANT_TRUE;
    service.LogEvent(u"<lost/>", true);
    service.CommitCachedEvents();
    service.LogEvent(u"<discarded/>", true);
    service.DiscardCachedEvents();
    EXPECT_TRUE(service.StartTransaction());
    service.CommitCachedEvents();
    EXPECT_THAT(frame->calls, ElementsAre("OnStartTransaction SYS", "OnStartTransaction SYS"));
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
            EXPECT_TRUE(service.StopTransaction());
            PumpMessagesExceptInput();
        }
    };
    const auto worker = Platform::Thread::Start([&] {
        CoInitialize();
        log();
        CoUninitialize();
    });
    log();
    EXPECT_TRUE(WaitForSingleObjectWithMessageLoop(*worker, Platform::Infinite));
    bool isInside = false;
    int events = 0;
    for (const std::string& call : frame->calls) {
        const bool isEvent = call.starts_with("OnAuditTrailEvent");
        events += isEvent;
        EXPECT_EQ(isInside, isEvent || call.starts_with("OnEnd")) << call;
        isInside = isEvent || call.starts_with("OnStart");
    }
    EXPECT_EQ(2 * Rounds, events);
}

}
