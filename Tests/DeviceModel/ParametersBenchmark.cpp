#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/ParameterFactory.h"
#include "DeviceModel/Parameters/VirtualMemory.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

#include <memory>
#include <string>
#include <vector>

// A store as a positioner fills it: 812 parameters of mixed kinds, created three times at start-up and once more for
// each method that works on a copy.
namespace {

struct SKind {
    EValueType type;
    std::uint32_t count;
};

constexpr SKind Kinds[] = { { EUInt8, 86 }, { EUInt16, 174 }, { EUInt32, 14 }, { EInt8, 1 }, { EInt16, 75 },
    { EFloat, 176 }, { EEnum8, 188 }, { EEnum16, 25 }, { EBitEnum8, 7 }, { EBitEnum16, 28 }, { EBitEnum32, 4 },
    { EAscii, 26 }, { ETime, 8 } };

// What the description says of a parameter, made once for all stores.
struct SDescription {
    std::uint32_t identifier;
    EValueType type;
    _bstr_t name;
    _bstr_t label;
    _bstr_t help;
    CSharedUntilChanged<CNumericOptions> options;
    CSharedUntilChanged<CPossibleEnumValues> values;
};

std::vector<SDescription> MakeDescriptions()
{
    std::vector<SDescription> descriptions;
    for (const SKind& kind : Kinds) {
        for (std::uint32_t i = 0; i < kind.count; ++i) {
            const std::u16string name = u"parameter_" + std::u16string(1 + i % 26, u'x');
            SDescription description { std::uint32_t(descriptions.size()) + 4, kind.type, name, name + u"_Label",
                name + u"_Help", {}, {} };
            if (IsNumberType(kind.type)) {
                CNumericOptions options;
                options.displayFormat = kind.type == EFloat ? u"" : kind.type <= EUInt32 ? u"%u" : u"%d";
                options.ranges = { { 0, 100 } };
                description.options = CSharedUntilChanged(options);
            } else if (IsEnumType(kind.type) || IsBitEnumType(kind.type)) {
                CPossibleEnumValues values;
                for (std::uint32_t value = 0; value < 8; ++value)
                    values.push_back({ value, name + char16_t('0' + value), {} });
                description.values = CSharedUntilChanged(values);
            }
            descriptions.push_back(std::move(description));
        }
    }
    return descriptions;
}

const std::vector<SDescription>& GetDescriptions()
{
    static const std::vector<SDescription> descriptions = MakeDescriptions();
    return descriptions;
}

CPrimitiveParameter& Create(CParameterFactory& factory, const SDescription& row)
{
    if (IsNumberType(row.type)) {
        CNumericParameter* parameter = factory.CreateNumericParameter(row.identifier, row.name, row.type);
        parameter->SetOptions(row.options);
        return *parameter;
    }
    if (row.type == EAscii)
        return *factory.CreateStringParameter(row.identifier, row.name, row.type, 16);
    if (row.type == ETime)
        return *factory.CreateTimeParameter(row.identifier, row.name, ETimeKind::DateAndTime);
    CListedValueParameter* parameter = IsEnumType(row.type)
        ? static_cast<CListedValueParameter*>(factory.CreateEnumParameter(row.identifier, row.name, row.type))
        : factory.CreateBitEnumParameter(row.identifier, row.name, row.type);
    parameter->SetPossibleValues(row.values);
    return *parameter;
}

std::unique_ptr<CVirtualMemory> FillStore(ICommonServices& services)
{
    auto store = std::make_unique<CVirtualMemory>(nullptr, services, u"OnlineParameters", true);
    CParameterFactory factory { *store, nullptr };
    for (const SDescription& row : GetDescriptions()) {
        CPrimitiveParameter& parameter = Create(factory, row);
        parameter.ApplyDefault();
        parameter.SetLabel(row.label);
        parameter.SetHelp(row.help);
        parameter.SetVisible(true);
        parameter.SetHandling(HandlingReadWrite);
        parameter.EnableChangeNotification(true);
    }
    return store;
}

void FillParameterStore(benchmark::State& state)
{
    CCommonServices services;
    FillStore(services);
    const std::size_t before = mallinfo2().uordblks;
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
        for (const SDescription& row : GetDescriptions())
            use(store->GetPrimitiveParameter(row.identifier).GetValueWrapper());
    }
    state.SetItemsProcessed(state.iterations() * std::int64_t(GetDescriptions().size()));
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
    const std::vector<std::uint8_t> bytes(16, 'A');
    double next = 0;
    UseAllParameters(state, [&](CValueWrapper& value) {
        next = next < 100 ? next + 1 : 0;
        if (value.IsNumeric())
            value.SetAsDouble(next);
        else
            value.SetRawData(std::span(bytes).first(value.GetSize()));
    });
}
BENCHMARK(WriteAllParameters)->Unit(benchmark::kMicrosecond);

}
