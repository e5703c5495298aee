/*
 * Measures how long reading parameters takes compared with the bus time that the simulated
 * positioner is given.
 */
#include "Tests/DeviceModel/Profibus/ProfibusFixture.h"

#include <benchmark/benchmark.h>

#include <chrono>

namespace {

class CRoad final : public CProfibusTest {
public:
    CRoad()
    {
        // No test runner drives this fixture, so the constructor and destructor call SetUp and
        // TearDown themselves.
        SetUp();
        service.AddDeviceCommunication(&device);
        ReadParameters(1); // connects and finds the block
    }
    ~CRoad() override { TearDown(); }

    void SetBusTime(std::chrono::milliseconds time)
    {
        positioner.Run([&](CPositionerChannel& channel) { channel.busTime = time; });
    }
    void ReadParameters(int count)
    {
        RunOnWorker([&] {
            for (int number = 0; number < count; ++number)
                service.ReadParameter(Value);
        });
    }

private:
    // Needed because the base test class leaves it pure virtual.
    void TestBody() override { }
};

// The counter compares with the time that the telegrams are on the bus, which no program can shorten.
void ReadFiftyParameters(benchmark::State& state)
{
    constexpr int Count = 50;
    constexpr std::chrono::milliseconds BusTime { 10 };
    CRoad road;
    road.SetBusTime(BusTime);
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state)
        road.ReadParameters(Count);
    const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
    // With 50 reads of 10 ms, one iteration accounts for 0.5 s; a ratio of 1 would mean no time
    // beyond that.
    const std::chrono::duration<double> busTime = BusTime * Count * state.iterations();
    state.counters["ToBusTime"] = elapsed / busTime;
}
// Real time is used because waiting costs hardly any processor time.
BENCHMARK(ReadFiftyParameters)->Unit(benchmark::kMillisecond)->UseRealTime();

}
