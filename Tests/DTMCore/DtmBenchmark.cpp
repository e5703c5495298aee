// What one DTM costs, as the only one of a project and among 300: the time of each step of its life, and its memory.
#include "Frame/HostedDtm.h"
#include "Platform/Threads/Apartment.h"
#include "Tests/DTMCore/RegisteredDtm.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <deque>
#include <malloc.h>

namespace {

// In bytes. The allocator counts large blocks that it maps singly in hblkhd and the others in
// uordblks, so both are needed.
double GetUsedMemory()
{
    const struct mallinfo2 memory = mallinfo2();
    return static_cast<double>(memory.uordblks + memory.hblkhd);
}

void DtmLife(benchmark::State& state)
{
    CoInitialize();
    {
        // The inner block ends before CoUninitialize, so that every COM reference held in it is
        // gone by then.
        const CRegisteredDtm library;
        const ComPtr<CFrameContainer> frame = MakeObject<CFrameContainer>();
        const auto count = static_cast<std::size_t>(state.range(0));
        // A deque leaves its elements where they are when it grows at the end, so the open DTMs
        // are never moved.
        std::deque<CHostedDtm> others;
        const auto open = [&](CHostedDtm& dtm, const ComPtr<IStream>& dataSet = nullptr) {
            // Marks the run as failed but does not leave the function; the releases below still
            // take place.
            if (!dtm.Open(CRegisteredDtm::ProgId, dataSet))
                state.SkipWithError("The DTM refuses to open");
        };
        // The first one ever also loads the library and its files.
        CHostedDtm first(frame, u"FV 0");
        open(first);
        first.Release();
        // The measured DTM is one of the count: for 1 there are no others, for 300 there are 299.
        while (others.size() + 1 < count)
            open(others.emplace_back(frame, _bstr_t::FromUtf8("FV " + std::to_string(others.size()))));

        // Adds up the time of a step over all iterations under its name.
        const auto measure = [&](const char* step, const auto& action) {
            const auto start = std::chrono::steady_clock::now();
            action();
            state.counters[step]
                += std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count();
        };
        double memory = 0;
        for (auto _ : state) {
            // Keeps a log that grows with each iteration from weighing on the figures.
            frame->calls.clear();
            CHostedDtm dtm(frame, u"FV 300");
            ComPtr<IStream> dataSet;
            const double before = GetUsedMemory();
            measure("create_us", [&] { open(dtm); });
            // Taken right after opening, so that saving and loading do not count.
            memory += GetUsedMemory() - before;
            measure("save_us", [&] { dataSet = dtm.Save(); });
            measure("release_us", [&] { dtm.Release(); });
            measure("load_us", [&] { open(dtm, dataSet); });
            // Ends the loaded DTM outside the measured steps.
            dtm.Release();
        }
        // Turns the sums into averages for one iteration. The memory is added afterwards and
        // brings its own flag.
        for (auto& [name, counter] : state.counters)
            counter.flags = benchmark::Counter::kAvgIterations;
        state.counters["memory_kB"] = benchmark::Counter(memory / 1024, benchmark::Counter::kAvgIterations);
        for (CHostedDtm& dtm : others)
            dtm.Release();
    }
    CoUninitialize();
}

// The argument reaches the function as state.range(0).
BENCHMARK(DtmLife)->Arg(1)->Arg(300)->Unit(benchmark::kMillisecond)->MinWarmUpTime(0.2);

}
