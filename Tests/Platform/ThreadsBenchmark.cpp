/*
 * Measures what a call into another thread's apartment costs, set against a bare hand-over between
 * two threads by mutex and condition variable. Both partners offer the same round trip, so one
 * lambda times them in turn within every iteration, and the medians and their ratio are reported
 * as counters.
 */
#include "Platform/Threads/Apartment.h"
#include "Platform/Threads/Waitable.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

using namespace Platform;

namespace {

// The yardstick: two threads hand a turn to and fro, each asleep until it is its turn.
class HandOver {
public:
    HandOver()
        : m_thread([this] {
            while (Take(1) != Over)
                Give(0);
        })
    {
    }
    ~HandOver()
    {
        Give(Over);
        m_thread.join();
    }
    void ThereAndBack()
    {
        Give(1);
        Take(0);
    }

private:
    static constexpr int Over = 2;

    void Give(int turn)
    {
        {
            const std::lock_guard lock(m_lock);
            m_turn = turn;
        }
        // Turn 0 wakes the caller; 1 and Over both wake the partner thread. The lock is free by
        // now, so the woken thread need not wait for it.
        m_changed[turn != 0].notify_one();
    }
    int Take(int turn)
    {
        std::unique_lock lock(m_lock);
        m_changed[turn].wait(lock, [&] { return m_turn == turn || m_turn == Over; });
        return m_turn;
    }

    std::mutex m_lock; // guards the turn
    int m_turn = 0;
    std::condition_variable m_changed[2];
    // Declared last, because the thread uses the members above as soon as it starts.
    std::thread m_thread;
};

class ApartmentThread {
public:
    ApartmentThread()
    {
        Event isReady(EReset::Manual);
        m_thread = Thread::Start([&] {
            CoInitialize();
            m_apartment = GetCurrentApartment();
            isReady.Set();
            // Calls from other threads are served while this thread waits here; the quit message
            // from the destructor ends the loop.
            for (Message message; GetMessage(message);)
                DispatchMessage(message);
            CoUninitialize();
        });
        // Keeps isReady alive until it is set, and m_apartment may be read from here on.
        WaitForOne(isReady, Infinite);
    }
    ~ApartmentThread()
    {
        PostThreadMessage(m_thread->GetId(), MessageQuit, 0, 0);
        WaitForOne(*m_thread, Infinite);
    }
    void ThereAndBack()
    {
        CallInApartment(m_apartment, [] { return S_OK; });
    }

private:
    std::unique_ptr<Thread> m_thread;
    std::shared_ptr<Apartment> m_apartment;
};

// Takes a copy because nth_element reorders it. The values must not be empty; of an even number
// the upper middle is taken, index 500 of 1000.
double GetMedian(std::vector<double> values)
{
    const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
    std::ranges::nth_element(values, middle);
    return *middle;
}

// Both in short turns, so that whatever else the machine does meets both alike.
void CallAgainstHandOver(benchmark::State& state)
{
    constexpr int Rounds = 100;
    using Clock = std::chrono::steady_clock;
    HandOver handOver;
    ApartmentThread apartment;
    const auto measure = [&](auto& partner) {
        const auto start = Clock::now();
        for (int i = 0; i < Rounds; ++i)
            partner.ThereAndBack();
        return std::chrono::duration<double, std::micro>(Clock::now() - start).count() / Rounds;
    };
    std::vector<double> calls;
    std::vector<double> handOvers;
    for (auto _ : state) {
        handOvers.push_back(measure(handOver));
        calls.push_back(measure(apartment));
        // Microseconds to seconds, for the calls alone; UseManualTime makes this the reported
        // time.
        state.SetIterationTime(calls.back() / 1e6);
    }
    state.counters["call_us"] = GetMedian(calls);
    state.counters["hand_over_and_back_us"] = GetMedian(handOvers);
    state.counters["ratio"] = GetMedian(calls) / GetMedian(handOvers);
}
BENCHMARK(CallAgainstHandOver)->UseManualTime()->Unit(benchmark::kMicrosecond)->Iterations(1000);

}
