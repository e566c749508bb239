#include "runtime/xml_reader.h"

#include <chrono>
#include <string>

#include <benchmark/benchmark.h>
#include <libxml/xmlreader.h>

// Reading a large XML message with XmlReader, names and values taken, against libxml2's bare reader.

namespace {

std::string LargeMessage() {
    std::string text = "<?xml version=\"1.0\"?>\n<Message xmlns=\"urn:x\">\n";
    for (int i = 0; i < 20'000; ++i) {
        text += "  <Position><Name>ALPHA " + std::to_string(i) +
                "</Name><Place>Größe</Place><Empty/></Position>\n";
    }
    return text + "</Message>\n";
}

void ReadBare(const std::string& text) {
    xmlTextReader* const reader =
        xmlReaderForMemory(text.data(), static_cast<int>(text.size()), nullptr, nullptr, 0);
    while (xmlTextReaderRead(reader) == 1) {
    }
    xmlFreeTextReader(reader);
}

void ReadWithXmlReader(const std::string& text) {
    XmlReader reader(text);
    while (reader.Read()) {
        benchmark::DoNotOptimize(reader.IsText() ? reader.GetValue() : reader.GetLocalName());
    }
}

template <class Step> double Seconds(Step step) {
    const auto start = std::chrono::steady_clock::now();
    step();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void XmlReaderAgainstLibxml2(benchmark::State& state) {
    const std::string text = LargeMessage();
    double bare = 0, ours = 0;
    for ([[maybe_unused]] auto round : state) {
        bare += Seconds([&] { ReadBare(text); });
        ours += Seconds([&] { ReadWithXmlReader(text); });
    }
    state.counters["ratio"] = ours / bare;  // to stay below 2
}
BENCHMARK(XmlReaderAgainstLibxml2)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
