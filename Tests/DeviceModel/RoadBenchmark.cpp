#include "DeviceModel/Common/Communication.h"
#include "Frame/HostedControl.h"
#include "Frame/HostedDtm.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Frame/SampleModel/SampleDtm.h"
#include "Tests/Apartment.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <stdexcept>

namespace {

// Fifty reads, from the queue to the store, with the milliseconds that each telegram is on the bus. The counter tells
// what each read takes beside that, the simulated channel's own work included: more than a twentieth is too much.
void ReadFiftyParameters(benchmark::State& state)
{
    constexpr int Count = 50;
    const std::chrono::milliseconds busTime(state.range());
    const CApartment apartment;
    const CSimulatedPositioner positioner;
    const ComPtr<CFrameContainer> frame = MakeObject<CFrameContainer>();
    CSampleDtm dtm;
    const auto read = [&](int count) {
        for (int number = 0; number < count; ++number)
            dtm.Request([&] { dtm.GetModel().GetCommunicationService()->ReadParameter(Sample::DeadBand); });
        if (!dtm.Finish())
            throw std::runtime_error("The device is not read");
    };
    const ComPtr<IUpdateUI> control = MakeObject<CHostedControl>();
    const auto openControl = [&](VARIANT_BOOL* hasLock) {
        return dtm._RegisterActiveXControl(Sample::OnlineControl, u"UI", control, VARIANT_TRUE, hasLock);
    };
    if (!dtm.Open(frame, u"SYS") || !IsAccepted(openControl) || !dtm.Connect(positioner.GetCommunication()))
        throw std::runtime_error("The device is not connected");
    read(1); // connects and finds the block
    positioner.Run([&](CPositionerChannel& channel) { channel.busTime = busTime; });

    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state)
        read(Count);
    const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
    const std::chrono::duration<double> onBus = busTime * Count * state.iterations();
    state.counters["AddedToEach"] = (elapsed - onBus).count() / (Count * static_cast<double>(state.iterations()));
}
BENCHMARK(ReadFiftyParameters)->Arg(0)->Arg(10)->Unit(benchmark::kMillisecond)->UseRealTime();

}
