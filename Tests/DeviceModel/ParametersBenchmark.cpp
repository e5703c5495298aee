/*
 * Measures the time to fill a store with the device's parameters and to read or write them all,
 * and the heap memory one store takes. FillStore builds the store for each benchmark. Reading and
 * writing share UseAllParameters, which hands every value wrapper to a given function.
 */
#include "DTMSpecific/Parameters/ParameterDescriptions.h"
#include "DTMSpecific/Parameters/ParameterInitializer.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/VirtualMemory.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

#include <memory>
#include <vector>

// A store with the parameters of the device: created twice at start-up and once more for each method that works on a
// copy.
namespace {

std::unique_ptr<CVirtualMemory> FillStore(ICommonServices& services)
{
    auto store = std::make_unique<CVirtualMemory>(nullptr, services, u"OnlineParameters", true);
    CParameterInitializer(*store, nullptr, nullptr).Initialize();
    return store;
}

void FillParameterStore(benchmark::State& state)
{
    CCommonServices services;
    // Built and dropped at once, so that what is allocated only the first time doesn't count as
    // part of the store.
    FillStore(services);
    const std::size_t before = mallinfo2().uordblks;
    // Has to stay alive until the heap is read again; the difference is the size of this one
    // store.
    const auto measured = FillStore(services);
    state.counters["bytesOfStore"] = double(mallinfo2().uordblks - before);
    for (auto _ : state)
        benchmark::DoNotOptimize(FillStore(services));
}
BENCHMARK(FillParameterStore)->Unit(benchmark::kMicrosecond);

// Each parameter is looked up by its identifier.
template <class Use> void UseAllParameters(benchmark::State& state, Use use)
{
    CCommonServices services;
    const auto store = FillStore(services);
    for (auto _ : state) {
        for (const SParameterDescription& row : GetParameterDescriptions())
            use(store->GetPrimitiveParameter(row.id).GetValueWrapper());
    }
    state.SetItemsProcessed(state.iterations() * std::int64_t(GetParameterDescriptions().size()));
}

void ReadAllParameters(benchmark::State& state)
{
    UseAllParameters(state, [](const CValueWrapper& value) {
        if (value.IsNumeric())
            benchmark::DoNotOptimize(value.GetAsDouble());
        else
            benchmark::DoNotOptimize(value.GetRawData());
    });
}
BENCHMARK(ReadAllParameters)->Unit(benchmark::kMicrosecond);

void WriteAllParameters(benchmark::State& state)
{
    // A value that isn't numeric may have at most 16 bytes, as first() must not ask for more than
    // there are.
    const std::vector<std::uint8_t> bytes(16, 'A');
    double next = 0;
    UseAllParameters(state, [&](CValueWrapper& value) {
        // Runs from 1 to 100 and then over 0, which fits even a signed 8-bit number.
        next = next < 100 ? next + 1 : 0;
        if (value.IsNumeric())
            value.SetAsDouble(next);
        else
            value.SetRawData(std::span(bytes).first(value.GetSize()));
    });
}
BENCHMARK(WriteAllParameters)->Unit(benchmark::kMicrosecond);

}
