#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/LanguageSupport.h"

#include <benchmark/benchmark.h>

namespace {

// Every start of a DTM in a new process waits for this.
void LoadTheDtmsTexts(benchmark::State& state)
{
    const _bstr_t path = MakeAbsolutePath(u"NLS\\Language.xml");
    for (auto _ : state)
        CLanguageSupportImpl().SetLanguageFromFile(path, u"1031", false);
}
BENCHMARK(LoadTheDtmsTexts)->Unit(benchmark::kMillisecond);

}
