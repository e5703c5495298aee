/*
 * Checks that a clock's timers repeat and run in the order they fall due, whether a test moves the
 * time forward with Advance or the event loop lets it pass. A timer that waits inside its own
 * callback holds up no other and is not started a second time.
 */
#include "UIFramework/Control/Clock.h"

#include <QTest>

#include <gtest/gtest.h>

#include <string>

namespace {

using std::chrono::milliseconds;

TEST(Clock, RunsTimersInTheOrderOfTheirTime)
{
    CClock clock;
    std::string order;
    CClock::TimerId once = 0;
    clock.Start(milliseconds(300), [&] { order += 'c'; });
    clock.Start(milliseconds(200), [&] { order += 'b'; });
    // The callback needs its own id to stop itself, so it reads it by reference; it first runs
    // inside Advance, when Start has long returned.
    once = clock.Start(milliseconds(100), [&] {
        order += 'a';
        clock.Stop(once);
    });
    const auto before = clock.GetLocalTime();
    // Due are a at 100, b at 200, 400 and 600, c at 300 and 600; at 600 c, started first, goes
    // before b.
    clock.Advance(milliseconds(650));
    EXPECT_EQ("abcbcb", order);
    EXPECT_NEAR(650, double(before.msecsTo(clock.GetLocalTime())), 50);
}

TEST(Clock, RunsTheOthersWhileOneAsksTheUser)
{
    CClock clock;
    int questions = 0;
    int others = 0;
    clock.Start(milliseconds(5), [&] {
        ++questions;
        EXPECT_TRUE(QTest::qWaitFor([&, before = others] { return others >= before + 3; }, 5000));
    });
    clock.Start(milliseconds(5), [&] { ++others; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return questions >= 2; }, 5000));
    EXPECT_GE(others / 3, questions - 1) << "nobody is asked a second time before he has answered";
}

TEST(Clock, RunsByItself)
{
    CClock clock;
    int count = 0;
    clock.Start(milliseconds(5), [&] { ++count; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return count >= 3; }, 5000));
}

}
