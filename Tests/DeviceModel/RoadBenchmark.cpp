#include "Frame/Positioner/SimulatedPositioner.h"
#include "Frame/SampleModel/SampleDtm.h"

#include "DeviceModel/Services/Communication.h"
#include "Frame/FrameContainer.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <stdexcept>

namespace {

// Fifty reads, from the queue to the store. The counter compares with the time that the telegrams are on the bus, which
// no program can shorten.
void ReadFiftyParameters(benchmark::State& state)
{
    constexpr int Count = 50;
    constexpr std::chrono::milliseconds BusTime { 10 };
    CoInitialize();
    {
        const CSimulatedPositioner positioner;
        const ComPtr<CFrameContainer> frame = MakeObject<CFrameContainer>();
        CSampleDtm dtm;
        const auto read = [&](int count) {
            for (int number = 0; number < count; ++number)
                dtm.Request([&] { dtm.GetModel().GetCommunicationService()->ReadParameter(Sample::DeadBand); });
            if (!dtm.Finish())
                throw std::runtime_error("The device is not read");
        };
        if (!dtm.Open(frame, u"SYS") || !dtm.Connect(positioner.GetCommunication()))
            throw std::runtime_error("The device is not connected");
        read(1); // connects and finds the block
        positioner.Run([&](CPositionerChannel& channel) { channel.busTime = BusTime; });

        const auto start = std::chrono::steady_clock::now();
        for (auto _ : state)
            read(Count);
        const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
        const std::chrono::duration<double> busTime = BusTime * Count * state.iterations();
        state.counters["ToBusTime"] = elapsed / busTime;
    }
    CoUninitialize();
}
BENCHMARK(ReadFiftyParameters)->Unit(benchmark::kMillisecond)->UseRealTime();

}
