// What messages of legacy catalogues cost a host: a table of ratios. Most compare with a message of a
// standard that is as long and goes through the same stage. Reading both takes the same road, so neither may
// cost much more than the other.

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include <benchmark/benchmark.h>

#include "end_to_end/libxml_standard.h"
#include "host.h"
#include "runtime/files.h"
#include "support/large_catalogue.h"
#include "support/mission_writer.h"

using namespace Dunex::Engine;

namespace {

const std::string kExamples = DUNEX_SOURCE_DIR "/examples/";

/// The sample message, made as long as another text by more cargo.
std::string Arrival(std::size_t length) {
    std::string text = ReadFileContents(kExamples + "catalogue/messages/arrival.txt");
    const std::string cargo = "CARGO/IDA BERG/TIMBER/120T/FISH/800KG//\n";
    while (text.size() + cargo.size() <= length) text.insert(text.find("CARGO"), cargo);
    return text;
}

/// A buoy report with many readings, in binary form.
KnownMessage BuoyReport() {
    const MsgId id{"2024061501", "VMF-6017B", "K01.3"};
    std::string xml = ReadFileContents(kExamples + "catalogue/messages/buoy-report.xml");
    const std::size_t begin = xml.find("<reading_of_the_sensors_segment>");
    const std::string readings = xml.substr(begin, xml.find("</mtf:") - begin);
    for (int i = 0; i < 20; ++i) xml.insert(begin, readings);
    return KnownMessage(KnownMessage(xml, id).Write('b'), id);
}

/// Copies a tree, node by node, as a host builds one.
MtfNode* Build(const MtfNode* node) {
    MtfNode* first = nullptr;
    for (MtfNode* last = nullptr; node; node = node->next) {
        MtfNode* copy = MtfNode::CreateMtfNode(node->GetKind(), node->GetProd(), node->GetApos(), 0);
        if (node->GetKind() >= MtfNodeKind::CompositeValue)
            copy->SetText(GetMtfNodeValue(node));
        else if (MtfNode* children = Build(node->GetFirstChild()))
            copy->AddChild(children);
        if (last)
            last->AddSibling(copy);
        else
            first = copy;
        last = copy;
    }
    return first;
}

struct Messages {
    const KnownMessage standard{ReadFileContents(kExamples + "standard/messages/hut-report.txt")};
    const KnownMessage legacy{Arrival(standard.text.size())};
    const KnownMessage binary = BuoyReport();
    const LibXml::Schema schema = LibXml::Compile(kExamples + "standard/schema/messages.xsd");
};

template <class Action> double LegacyByStandard(const Messages& messages, Action action) {
    return RatioOf([&] { benchmark::DoNotOptimize(action(messages.legacy)); },
                   [&] { benchmark::DoNotOptimize(action(messages.standard)); }, 1001);
}

struct Ratio {
    const char* what;
    double most;
    double (*measure)(const Messages&);
};

const Ratio kRatios[] = {
    {"identifying", 2,
     [](const Messages& messages) {
         return LegacyByStandard(messages,
                                 [](const KnownMessage& message) { return message.Identify(message.text); });
     }},
    // Here rules choose between the places of a set, so reading judges them, too.
    {"reading the text", 3,
     [](const Messages& messages) {
         return LegacyByStandard(messages,
                                 [](const KnownMessage& message) { return message.Parse(message.text); });
     }},
    {"judging the tree by all rules", 2,
     [](const Messages& messages) {
         return LegacyByStandard(messages, [](const KnownMessage& message) { return message.KeepsRules(); });
     }},
    {"identifying, reading and judging", 2,
     [](const Messages& messages) {
         return LegacyByStandard(messages, [](const KnownMessage& message) { return IsRight(message.text); });
     }},
    {"reading the XML", 2,
     [](const Messages& messages) {
         return LegacyByStandard(messages,
                                 [](const KnownMessage& message) { return message.Parse(message.xml); });
     }},
    {"writing the text", 2,
     [](const Messages& messages) {
         return LegacyByStandard(messages, [](const KnownMessage& message) { return message.Write('t'); });
     }},
    {"writing the XML", 2.5,
     [](const Messages& messages) {
         return LegacyByStandard(messages, [](const KnownMessage& message) { return message.Write('x'); });
     }},
    {"identifying, reading and judging : libxml2 reading and checking a standard's", 1,
     [](const Messages& messages) {
         return RatioOf([&] { IsRight(messages.legacy.text); },
                        [&] { LibXml::IsValid(LibXml::Read(messages.standard.xml), messages.schema); });
     }},
    {"reading the XML : libxml2 reading it", 3,
     [](const Messages& messages) {
         return RatioOf([&] { messages.legacy.Parse(messages.legacy.xml); },
                        [&] { LibXml::Read(messages.legacy.xml); });
     }},
    {"reading a binary message : building its tree", 4,
     [](const Messages& messages) {
         return RatioOf([&] { messages.binary.Parse(messages.binary.text); },
                        [&] { TreeHandle(Build(messages.binary.tree.get())); }, 1001);
     }},
};

/// The time for the first message in a new process.
double FirstMessage(const std::string& text) {
    return CostOf(
               [&] {
                   UpdateSchemasIfNeeded(nullptr);
                   if (!IsRight(text)) std::abort();
               },
               9)
        .seconds;
}

/// Identifying by reading the text once.
double Identifying(const std::string& missionFile) {
    return InNewProcess([&] {
               const OwnHost settings;
               ImportStandard(missionFile);
               const KnownMessage message(Arrival(2000));
               return std::vector{
                   RatioOf([&] { benchmark::DoNotOptimize(message.Identify(message.text)); },
                           [&] { benchmark::DoNotOptimize(std::ranges::count(message.text, '/')); }, 1001)};
           })
        .front();
}

void Print(const char* what, double ratio, double most) {
    std::printf("%-80s%10.3f%10g\n", what, ratio, most);
}

}  // namespace

int main() {
    const OwnHost folder;
    const std::string large = (folder.folder / "large").string();
    Legacy::Mission::WriteMissionFile(LargeCatalogue(2), large);
    const double growth =
        Identifying(large + "/ZOLTDEF.ID") / Identifying(kExamples + "catalogue/mission/ZOLTDEF.ID");

    std::printf("%-80s%10s%10s\n", "A legacy message by one of a standard", "ratio", "at most");
    const OwnHost settings;
    CostOf([] {
        ImportSampleStandard();
        ImportSampleCatalogue();
    });
    const std::string standard = ReadFileContents(kExamples + "standard/messages/hut-report.txt");
    Print("the first message of a process", FirstMessage(Arrival(standard.size())) / FirstMessage(standard),
          2);
    UpdateSchemasIfNeeded(nullptr);
    const Messages messages;
    for (const Ratio& ratio : kRatios) Print(ratio.what, ratio.measure(messages), ratio.most);
    Print("identifying among 600 messages : among 9", growth, 1.2);
}
