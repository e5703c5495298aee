// How much longer than its telegrams an upload of the whole data set takes.
#include "Frame/HostedDtm.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Tests/Apartment.h"
#include "Tests/DTMCore/RegisteredDtm.h"

#include <benchmark/benchmark.h>

#include <algorithm>

namespace {

// An iteration is one complete upload, from the request to the frame's word of success. Connecting
// and releasing stay outside the timed loop.
void Upload(benchmark::State& state)
{
    constexpr auto TelegramTime = std::chrono::milliseconds(10);
    const CApartment apartment;
    const CRegisteredDtm library;
    const CSimulatedPositioner positioner;
    const ComPtr<CFrameContainer> frame = MakeObject<CFrameContainer>();
    CHostedDtm dtm(frame, u"FV 7");
    if (!dtm.Open(CRegisteredDtm::ProgId) || !dtm.SetCommunication(positioner.GetCommunication())) {
        state.SkipWithError("The DTM does not go online");
        return;
    }
    // Set once the DTM is online, so connecting is not slowed down.
    positioner.Run([&](CPositionerChannel& channel) { channel.busTime = TelegramTime; });
    const _bstr_t id = u"1";
    const auto upload = [&] {
        // The id is the same each time, so an end left over from the previous round would finish
        // the wait at once.
        frame->calls.clear();
        return IsAccepted([&](VARIANT_BOOL* answer) {
            return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
        }) && ServeUntil([&] { return std::ranges::count(frame->calls, "OnUploadFinished 1|-1") > 0; });
    };
    std::size_t telegramCount = 0;
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state) {
        if (!upload())
            state.SkipWithError("The upload fails");
    }
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    positioner.Run([&](CPositionerChannel& channel) { telegramCount = channel.requests.size(); });
    // kAvgIterations divides the total by the number of iterations, which gives telegrams per
    // upload.
    state.counters["telegrams"]
        = benchmark::Counter(static_cast<double>(telegramCount), benchmark::Counter::kAvgIterations);
    // A value of 1 would mean that the telegrams alone took the time. With 100 telegrams of 10 ms,
    // a run of 1.2 s gives 1.2. The max avoids a division by zero when nothing was sent.
    state.counters["of_bus_time"]
        = time / (TelegramTime * static_cast<double>(std::max<std::size_t>(telegramCount, 1)));
    dtm.ReleaseCommunication();
    dtm.Release();
}

BENCHMARK(Upload)->Unit(benchmark::kMillisecond)->UseRealTime();

}
