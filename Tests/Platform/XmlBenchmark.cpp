/*
 * Times loading, querying and serialising one generated XML text with the DOM of Dom.h and with
 * libxml2, and reports our medians and their ratio to libxml2's. Measure runs load, query and
 * write in that order on one document and appends a time for each job to the Times it is given.
 * The benchmark calls it once for each side in every iteration, then reduces the collected rounds
 * to medians. Before timing starts, both sides must find equally many nodes.
 */
#include "Platform/Xml/Dom.h"

#include <benchmark/benchmark.h>
#include <libxml/parser.h>
#include <libxml/xpath.h>
#include <libxml/xpathInternals.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace {

// A parameter document of about 200 kB, as a DTM hands it to its frame.
std::string MakeDocument()
{
    std::string text = "<?xml version=\"1.0\"?><FDT xmlns=\"x-schema:DTMParameterSchema.xml\" "
                       "xmlns:fdt=\"x-schema:FDTDataTypesSchema.xml\" fdt:storageState=\"persistent\" "
                       "fdt:dataSetState=\"default\"><fdt:DtmDeviceType manufacturerId=\"42\" deviceTypeId=\"7\">"
                       "<fdt:VersionInformation name=\"Positioner\" vendor=\"Maker\" version=\"1.0\" "
                       "date=\"2007-08-14\"/></fdt:DtmDeviceType><DtmDevice fdt:tag=\"PV 100\"><ExportedVariables>"
                       "<fdt:DtmVariables name=\"DTM Variables\">";
    // The size is checked before an entry is added, so the text ends up to one entry past the
    // limit. An entry takes roughly 600 bytes, which makes some three hundred of them, enough for
    // the query for Parameter99 to find its node. Entry 7 is named Parameter7 and has the value
    // 7.25.
    for (int i = 0; text.size() < 200000; ++i) {
        const std::string number = std::to_string(i);
        text += "<fdt:DtmVariable name=\"Parameter" + number
            + "\"><fdt:Value><fdt:Variant dataType=\"float\" "
              "byteLength=\"4\"><fdt:NumberData number=\""
            + number
            + ".25\"/></fdt:Variant></fdt:Value><fdt:Unit>"
              "<fdt:EnumeratorVariable><fdt:Variable><fdt:EnumeratorEntry index=\"1\" name=\"mbar\"/></fdt:Variable>"
              "</fdt:EnumeratorVariable></fdt:Unit><fdt:Ranges><fdt:Range><fdt:LowerRange><fdt:NumberData "
              "number=\"-100.5\"/></fdt:LowerRange><fdt:UpperRange><fdt:NumberData "
              "number=\"1000000\"/></fdt:UpperRange>"
              "</fdt:Range></fdt:Ranges><fdt:StatusInformation readAccess=\"1\" writeAccess=\"0\">"
              "<fdt:EnumeratorEntry index=\"0\" name=\"\"/></fdt:StatusInformation></fdt:DtmVariable>";
    }
    return text
        + "</fdt:DtmVariables></ExportedVariables><BusInformation><MasterSlaveBus busAddress=\"7\" "
          "busMasterConfigurationPart=\"00\"/></BusInformation></DtmDevice></FDT>";
}

// One query in two spellings. In XPath 1.0 a name without prefix has no namespace, so libxml2
// needs p: for elements in the default namespace, where our side takes the bare name. Attributes
// without prefix are spelled alike on both sides.
struct Queries {
    const OLECHAR* ours;
    const char* theirs;
};

// Both spellings in a row must select the same number of nodes, or the sums compared before the
// benchmark differ. The row with not(fdt:Unit) selects nothing, since each generated variable has
// a unit, but all variables still have to be tested.
constexpr Queries Typical[] = {
    { u"/FDT/@fdt:dataSetState", "/p:FDT/@fdt:dataSetState" },
    { u"//FDT/DtmDevice/@fdt:tag", "//p:FDT/p:DtmDevice/@fdt:tag" },
    { u"//fdt:DtmDeviceType", "//fdt:DtmDeviceType" },
    { u"/FDT/DtmDevice/ExportedVariables", "/p:FDT/p:DtmDevice/p:ExportedVariables" },
    { u"//BusInformation/MasterSlaveBus/@busAddress", "//p:BusInformation/p:MasterSlaveBus/@busAddress" },
    { u"//DtmDevice/BusInformation", "//p:DtmDevice/p:BusInformation" },
    { u"//fdt:DtmVariable", "//fdt:DtmVariable" },
    { u"//fdt:DtmVariable[@name='Parameter99']", "//fdt:DtmVariable[@name='Parameter99']" },
    { u"//fdt:Range/fdt:LowerRange/fdt:NumberData", "//fdt:Range/fdt:LowerRange/fdt:NumberData" },
    { u"(//fdt:LowerRange|//fdt:UpperRange)", "(//fdt:LowerRange|//fdt:UpperRange)" },
    { u"//fdt:DtmVariable[not(fdt:Unit)]", "//fdt:DtmVariable[not(fdt:Unit)]" },
    { u"//fdt:Unit//@name", "//fdt:Unit//@name" },
};

using TheirDocument = std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)>;

TheirDocument LoadTheirs(const std::string& text)
{
    // The document is owned by the pointer from here on, so xmlFreeDoc runs when Measure lets go
    // of it, and that time is counted.
    return { xmlReadMemory(
                 text.data(), static_cast<int>(text.size()), nullptr, nullptr, XML_PARSE_NOBLANKS | XML_PARSE_NONET),
        xmlFreeDoc };
}

IXMLDOMDocument2Ptr LoadOurs(const _bstr_t& text)
{
    IXMLDOMDocument2Ptr document = CreateDomDocument();
    document->loadXML(text);
    // Without a declaration for the default namespace, the bare names in the queries stay as they
    // are. Setting the property is part of the timed load.
    document->setProperty(u"SelectionNamespaces", u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'");
    return document;
}

std::size_t QueryTheirs(const TheirDocument& document)
{
    // The context refers to the document and must go first, which holds because it is local here.
    // It is built anew in each call, so its cost and that of the two prefixes count as query time.
    const std::unique_ptr<xmlXPathContext, decltype(&xmlXPathFreeContext)> context(
        xmlXPathNewContext(document.get()), xmlXPathFreeContext);
    const auto declare = [&](const char* prefix, const char* uri) {
        xmlXPathRegisterNs(context.get(), BAD_CAST prefix, BAD_CAST uri);
    };
    declare("p", "x-schema:DTMParameterSchema.xml");
    declare("fdt", "x-schema:FDTDataTypesSchema.xml");
    std::size_t count = 0;
    for (const Queries& query : Typical) {
        xmlXPathObject* found = xmlXPathEvalExpression(BAD_CAST query.theirs, context.get());
        // An empty result may come with a null node set, for which this yields 0. The result
        // object belongs to the caller and is freed before the next query.
        count += static_cast<std::size_t>(xmlXPathNodeSetGetLength(found->nodesetval));
        xmlXPathFreeObject(found);
    }
    return count;
}

std::size_t QueryOurs(const IXMLDOMDocument2Ptr& document)
{
    std::size_t count = 0;
    for (const Queries& query : Typical)
        count += static_cast<std::size_t>(document->selectNodes(query.ours)->length());
    return count;
}

// The length merely gives Measure something to keep alive. It is not compared with the byte count
// from WriteTheirs.
std::size_t WriteOurs(const IXMLDOMDocument2Ptr& document) { return document->xml().length(); }

std::size_t WriteTheirs(const TheirDocument& document)
{
    xmlChar* text = nullptr;
    int size = 0;
    xmlDocDumpMemory(document.get(), &text, &size);
    xmlFree(text);
    return static_cast<std::size_t>(size);
}

// Takes a copy because nth_element reorders it. The values must not be empty. For an even count it
// returns the upper of the two middle values: 4, 1, 3, 2 gives index 2 and so 3.
double GetMedian(std::vector<double> values)
{
    const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
    std::ranges::nth_element(values, middle);
    return *middle;
}

// The enumerators index Times, whose size is All + 1, so All has to stay last.
enum EJob { Load, Query, Write, All };
using Times = std::array<std::vector<double>, All + 1>; // in microseconds, one for each round

template <class LoadWork, class QueryWork, class WriteWork>
void Measure(Times& times, LoadWork load, QueryWork query, WriteWork write)
{
    using Clock = std::chrono::steady_clock;
    Clock::time_point start = Clock::now();
    double all = 0;
    // Ends one phase and starts the next at the same instant, so no time between phases is lost.
    // Storing the value falls into the phase that follows.
    const auto finish = [&](EJob job) {
        const Clock::time_point now = Clock::now();
        times[job].push_back(std::chrono::duration<double, std::micro>(now - start).count());
        all += times[job].back();
        start = now;
    };
    {
        const auto document = load();
        finish(Load);
        benchmark::DoNotOptimize(query(document));
        finish(Query);
        benchmark::DoNotOptimize(write(document));
        finish(Write);
    }
    // Letting go of the document belongs to having it.
    const double freeing = std::chrono::duration<double, std::micro>(Clock::now() - start).count();
    // The last finish left start at the end of writing, so freeing covers the destruction of the
    // document. With 300 for load, 200 for query, 100 for write and 50 for freeing, Load becomes
    // 350 and All 650.
    times[Load].back() += freeing;
    times[All].push_back(all + freeing);
}

// Each side starts from the text in its own form. They take turns, so that whatever else the machine does meets both.
void XmlAgainstLibxml2(benchmark::State& state)
{
    const std::string theirText = MakeDocument();
    const _bstr_t ourText = _bstr_t::FromUtf8(theirText);
    // Converting the text and this comparison happen before the loop and are not timed. Just the
    // sums over all queries are compared.
    if (QueryOurs(LoadOurs(ourText)) != QueryTheirs(LoadTheirs(theirText)))
        return state.SkipWithError("The queries select different nodes.");
    Times ours;
    Times theirs;
    for (auto _ : state) {
        Measure(
            theirs, [&] { return LoadTheirs(theirText); }, QueryTheirs, WriteTheirs);
        Measure(
            ours, [&] { return LoadOurs(ourText); }, QueryOurs, WriteOurs);
        // Google Benchmark expects seconds, so 2500 microseconds are passed as 0.0025. The
        // reported time is ours alone; libxml2 shows up in the ratios.
        state.SetIterationTime(ours[All].back() / 1e6);
    }
    constexpr std::pair<EJob, const char*> Jobs[]
        = { { Load, "load" }, { Query, "query" }, { Write, "write" }, { All, "all" } };
    for (const auto& [job, name] : Jobs) {
        state.counters[std::string(name) + "_us"] = GetMedian(ours[job]);
        // A ratio below 1 means that our side was faster.
        state.counters[std::string(name) + "_ratio"] = GetMedian(ours[job]) / GetMedian(theirs[job]);
    }
}
// The fixed count gives each median 500 rounds, one from each iteration.
BENCHMARK(XmlAgainstLibxml2)->UseManualTime()->Unit(benchmark::kMicrosecond)->Iterations(500);

}
