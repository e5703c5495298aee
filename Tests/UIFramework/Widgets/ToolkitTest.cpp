/*
 * Checks that a call made on another thread runs on the thread that owns the apartment.
 */
#include "Platform/Threads/Apartment.h"

#include <QTest>

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace {

TEST(Toolkit, RunsCallsIntoItsApartment)
{
    const auto apartment = Platform::GetCurrentApartment();
    const auto windowThread = std::this_thread::get_id();
    std::atomic<bool> isDone = false;
    std::thread::id calledOn;
    std::thread caller([&] {
        Platform::CallInApartment(apartment, [&] {
            calledOn = std::this_thread::get_id();
            return S_OK;
        });
        isDone = true;
    });
    // Waits while handling events, because the call has to run on this very thread. Joining first
    // would block both threads for good.
    EXPECT_TRUE(QTest::qWaitFor([&] { return isDone.load(); }, 10000));
    caller.join();
    EXPECT_EQ(windowThread, calledOn);
}

}
