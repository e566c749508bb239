// What messages and their standards cost a host: a table of ratios, for the sample standard and for one of
// real size. Most compare with libxml2, which does the same with the same schemas and the same messages as
// XML.

#include <algorithm>
#include <cstdio>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include <benchmark/benchmark.h>

#include "end_to_end/large_standard.h"
#include "end_to_end/libxml_standard.h"
#include "host.h"

using namespace Dunex::Engine;

namespace {
std::size_t allocations = 0;
}

// The whole process takes its memory here, and so does the engine.
extern "C" void* __libc_malloc(std::size_t size);
extern "C" void* malloc(std::size_t size) noexcept {
    ++allocations;
    return __libc_malloc(size);
}

namespace {

std::string WriteDocument(const LibXml::Document& document) {
    xmlChar* text = nullptr;
    int length = 0;
    xmlDocDumpMemory(document.get(), &text, &length);
    const std::unique_ptr<xmlChar, void (*)(void*)> owner(text, xmlFree);
    return {reinterpret_cast<const char*>(text), static_cast<std::size_t>(length)};
}

/// Reads and checks messages as XML, all of them with the same contexts.
class XmlCheck {
public:
    explicit XmlCheck(const LibXml::Schema& schema)
        : reader_(xmlNewParserCtxt(), &xmlFreeParserCtxt),
          check_(xmlSchemaNewValidCtxt(schema.get()), &xmlSchemaFreeValidCtxt) {}

    bool IsRight(const std::string& xml) const {
        const LibXml::Document document(xmlCtxtReadMemory(reader_.get(), xml.data(),
                                                          static_cast<int>(xml.size()), nullptr, nullptr,
                                                          XML_PARSE_NONET),
                                        &xmlFreeDoc);
        return document && xmlSchemaValidateDoc(check_.get(), document.get()) == 0;
    }

private:
    std::unique_ptr<xmlParserCtxt, void (*)(xmlParserCtxtPtr)> reader_;
    std::unique_ptr<xmlSchemaValidCtxt, void (*)(xmlSchemaValidCtxtPtr)> check_;
};

// ---- The engine

/// A message with its document as libxml2 keeps it.
struct MessageOfStandard : KnownMessage {
    explicit MessageOfStandard(const std::string& content)
        : KnownMessage(content), document(LibXml::Read(xml)) {}

    LibXml::Document document;
};

/// A process that works with one standard.
class Host {
public:
    Host(const std::string& schemas, const std::vector<std::string>& texts)
        : compiling(CostOf([&] { LibXml::Compile(schemas); })),
          importing(CostOf([&] { ImportStandard(schemas); })),
          opening(CostOf(
              [&] {
                  UpdateSchemasIfNeeded(nullptr);
                  GetMsgDef({"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "BED REQUEST"});
              },
              9)),
          schema(LibXml::Compile(schemas)) {
        UpdateSchemasIfNeeded(nullptr);
        for (const std::string& text : texts) {
            messages.emplace_back(text);
            const MessageOfStandard& message = messages.back();
            if (!IsRight(text) || !IsRight(message.xml) || !LibXml::IsValid(message.document, schema)) {
                std::fprintf(stderr, "This message should be right:\n%s\n%s\n", text.c_str(),
                             message.xml.c_str());
                std::abort();
            }
        }
    }

    /// The time of an action for all messages by that of another one.
    template <class Action, class Reference> double Compare(Action action, Reference reference) const {
        const auto forAll = [&](auto each) {
            return [&, each] {
                for (const MessageOfStandard& message : messages) benchmark::DoNotOptimize(each(message));
            };
        };
        return RatioOf(forAll(action), forAll(reference));
    }

    template <class Action> double CompareWithCheck(Action action) const {
        const XmlCheck check(schema);
        return Compare(action, [&](const MessageOfStandard& message) { return check.IsRight(message.xml); });
    }

    /// How often a message asks for memory.
    template <class Action> double Allocations(Action action) const {
        const std::size_t before = allocations;
        for (const MessageOfStandard& message : messages) benchmark::DoNotOptimize(action(message));
        return static_cast<double>(allocations - before) / static_cast<double>(messages.size());
    }

private:
    const OwnHost settings_;

public:
    const Cost compiling, importing, opening;
    const LibXml::Schema schema;
    std::vector<MessageOfStandard> messages;
};

// ---- The table

constexpr auto kReadOnce = [](const MessageOfStandard& message) {
    return std::count(message.text.begin(), message.text.end(), '/');
};

constexpr char kIdentifying[] = "identifying : counting the markers of the text";

struct Ratio {
    const char* what;
    double most;  ///< 0: no limit
    double (*measure)(const Host&);
};

const Ratio kRatios[] = {
    {"importing : compiling the schemas", 3,
     [](const Host& host) { return host.importing.seconds / host.compiling.seconds; }},
    {"    memory", 0, [](const Host& host) { return host.importing.megabytes / host.compiling.megabytes; }},
    {"opening it in a new process : importing", 0.02,
     [](const Host& host) { return host.opening.seconds / host.importing.seconds; }},
    {"    memory", 0, [](const Host& host) { return host.opening.megabytes / host.importing.megabytes; }},
    {"help pages of a message : compiling the schemas", 0,
     [](const Host& host) {
         const MsgId& message = host.messages.front().id;
         const std::string page = GetHelpPath(&message, nullptr, nullptr);
         return Seconds([&] { GenerateHelp(page.substr(0, page.rfind('/')), message, HelpPages(), "en"); }) /
                host.compiling.seconds;
     }},
    {kIdentifying, 0,
     [](const Host& host) {
         return host.Compare([](const MessageOfStandard& message) { return message.Identify(message.text); },
                             kReadOnce);
     }},
    {"reading the text : reading and checking the XML", 0,
     [](const Host& host) {
         return host.CompareWithCheck(
             [](const MessageOfStandard& message) { return message.Parse(message.text); });
     }},
    {"judging by all rules : reading and checking the XML", 0,
     [](const Host& host) {
         return host.CompareWithCheck([](const MessageOfStandard& message) { return message.KeepsRules(); });
     }},
    {"identifying, reading and judging : reading and checking the XML", 0.53,
     [](const Host& host) {
         return host.CompareWithCheck([](const MessageOfStandard& message) { return IsRight(message.text); });
     }},
    {"    allocations for each message", 150,
     [](const Host& host) {
         return host.Allocations([](const MessageOfStandard& message) { return IsRight(message.text); });
     }},
    {"the same with the XML : reading and checking the XML", 0,
     [](const Host& host) {
         return host.CompareWithCheck([](const MessageOfStandard& message) { return IsRight(message.xml); });
     }},
    {"reading the XML : reading and checking it", 0,
     [](const Host& host) {
         return host.CompareWithCheck(
             [](const MessageOfStandard& message) { return message.Parse(message.xml); });
     }},
    {"writing the text : writing the XML", 0,
     [](const Host& host) {
         return host.Compare(
             [](const MessageOfStandard& message) { return message.Write('t'); },
             [](const MessageOfStandard& message) { return WriteDocument(message.document); });
     }},
    {"writing the XML : the same", 0,
     [](const Host& host) {
         return host.Compare(
             [](const MessageOfStandard& message) { return message.Write('x'); },
             [](const MessageOfStandard& message) { return WriteDocument(message.document); });
     }},
};

std::vector<double> Measure(const std::string& schemas, const std::vector<std::string>& texts) {
    return InNewProcess([&] {
        const Host host(schemas, texts);
        std::vector<double> ratios;
        for (const Ratio& ratio : kRatios) ratios.push_back(ratio.measure(host));
        return ratios;
    });
}

}  // namespace

int main() {
    const std::string sample = DUNEX_SOURCE_DIR "/examples/standard/";
    const std::vector<double> small =
        Measure(sample + "schema/messages.xsd", {ReadFileContents(sample + "messages/hut-report.txt")});

    LargeStandard standard(1, {});
    std::vector<std::string> texts;
    for (int i = 0; i < 50; ++i) texts.push_back(standard.Message(2000));
    const std::vector<double> large = Measure(standard.File(), texts);

    std::printf("%-70s%10s%10s%10s\n", "", "sample", "real size", "at most");
    double growth = 0;
    for (std::size_t i = 0; i < std::size(kRatios); ++i) {
        if (kRatios[i].what == kIdentifying) growth = large[i] / small[i];
        std::printf("%-70s%10.3f%10.3f", kRatios[i].what, small[i], large[i]);
        if (kRatios[i].most > 0) std::printf("%10g", kRatios[i].most);
        std::printf("\n");
    }
    std::printf("%-70s%20.3f%10g\n", "identifying among 400 messages : among 3", growth, 1.2);
}
