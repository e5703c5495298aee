/*
 * Checks that a worker queue handles its items in order, heeds changes to what still waits, and
 * can be paused, stopped and started again. The fixture's handler records each item in the
 * apartment of the test's thread, so only that thread touches the vector. Item 0 holds the worker
 * at a gate, which lets a test arrange the items behind it.
 */
#include "DTM/Foundation/Threads/WorkerQueue.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

class WorkerQueueThreads : public testing::Test {
protected:
    WorkerQueueThreads()
    {
        CoInitialize();
        home = Platform::GetCurrentApartment();
        Start();
    }
    ~WorkerQueueThreads() override
    {
        queue.Stop(false);
        CoUninitialize();
    }
    void Start()
    {
        queue.Start([this](int& item) {
            if (item == 0)
                Platform::WaitForOne(gate, Platform::Infinite);
            // Back on the test's thread, which is waiting for the queue.
            Platform::CallInApartment(home, [&] {
                handled.push_back(item);
                return S_OK;
            });
        });
    }

    Platform::Event gate { Platform::EReset::Automatic }; // item 0 waits for it
    std::shared_ptr<Platform::Apartment> home;
    std::vector<int> handled;
    Threading::CWorkerQueue<int> queue;
};

TEST_F(WorkerQueueThreads, HandlesEverythingInOrderBeforeItStops)
{
    queue.PushBack(0);
    // A count of 0 means that the handler has item 0, so what follows changes only waiting items.
    while (queue.GetCount() != 0)
        Platform::Sleep(1);
    for (const int item : { 2, 3, 4, 5 })
        EXPECT_TRUE(queue.PushBack(item));
    EXPECT_TRUE(queue.PushFront(-1));
    // 1 goes behind -1, the item below 2; without 3 and 4 there remain -1, 1, 2, 5.
    EXPECT_TRUE(queue.PushBehind(1, [](int item) { return item < 2; }));
    EXPECT_EQ(queue.RemoveIf([](int item) { return item == 3 || item == 4; }), 2u);
    gate.Set();
    queue.Stop(false);
    EXPECT_EQ(handled, (std::vector<int> { 0, -1, 1, 2, 5 }));
    EXPECT_FALSE(queue.IsRunning());
    EXPECT_FALSE(queue.PushBack(6));

    Start();
    EXPECT_TRUE(queue.PushBack(7));
    queue.Stop(true);
    EXPECT_EQ(handled.back(), 7);
}

TEST_F(WorkerQueueThreads, BeginsNothingWhilePaused)
{
    queue.PushBack(0);
    while (queue.GetCount() != 0)
        Platform::Sleep(1);
    queue.PushBack(1);
    queue.Pause(true); // gives up, since item 0 goes on
    gate.Set();
    // With the gate open item 0 can end, while item 1 stays queued.
    queue.Pause(true);
    EXPECT_EQ(handled, std::vector<int> { 0 });
    EXPECT_EQ(queue.GetCount(), 1u);
    queue.Resume();
    queue.Stop(false);
    EXPECT_EQ(handled, (std::vector<int> { 0, 1 }));
}

}
