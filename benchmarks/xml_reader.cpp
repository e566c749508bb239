// What it costs to read an XML document.

#include "runtime/xml_reader.h"

#include <string>

#include <benchmark/benchmark.h>
#include <libxml/xmlreader.h>

#include "compare.h"

namespace {

std::string LargeMessage() {
    std::string text = "<?xml version=\"1.0\"?>\n<Message xmlns=\"urn:x\">\n";
    for (int i = 0; i < 20'000; ++i) {
        text += "  <Position><Name>ALPHA " + std::to_string(i) +
                "</Name><Place>Größe</Place><Empty/></Position>\n";
    }
    return text + "</Message>\n";
}

int ReadBare(const std::string& text) {
    xmlTextReader* const reader =
        xmlReaderForMemory(text.data(), static_cast<int>(text.size()), nullptr, nullptr, 0);
    int nodes = 0;
    while (xmlTextReaderRead(reader) == 1) ++nodes;
    xmlFreeTextReader(reader);
    return nodes;
}

int ReadWithXmlReader(const std::string& text) {
    XmlReader reader(text);
    int nodes = 0;
    for (; reader.Read(); ++nodes) {
        benchmark::DoNotOptimize(std::string(reader.IsText() ? reader.ValueView() : reader.LocalNameView()));
    }
    return nodes;
}

/// With names and values taken, against libxml2's bare reader. To stay below 2.
void ReadLargeMessage(benchmark::State& state) {
    const std::string text = LargeMessage();
    Compare(
        state, 1, [&] { return ReadWithXmlReader(text); }, [&] { return ReadBare(text); });
}
BENCHMARK(ReadLargeMessage)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
