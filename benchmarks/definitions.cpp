// What it costs to find a message and a definition, and to build the automaton of a message.

#include <map>
#include <string>
#include <string_view>

#include <benchmark/benchmark.h>

#include "compare.h"
#include "runtime/mtf_namespace.h"
#include "zireru4/accepted_standard.h"
#include "zireru4/store/definition/definition_builder.h"
#include "zireru4/store/definition/message_automata.h"

using namespace Zireru4::Definition;

namespace {

/// Every operation on a message begins with it. Against splitting a namespace: at most 1.
void FindMessage(benchmark::State& state) {
    AcceptedStandard standard;
    const Dunex::Engine::MsgId message = AcceptedStandard::Message("HUT REPORT");
    Compare(
        state, 1000, [&] { return standard.BackEnd().LocateMessageFormat(message); },
        [&] { return ReadMtfNamespace(message.zoroId); });
}
BENCHMARK(FindMessage);

/// By name among 2,000, against the same look-up in a map of the process.
void FindFormat(benchmark::State& state) {
    DefinitionBuilder build;
    std::map<std::string, const ElementalFieldFormat*, std::less<>> reference;
    for (int i = 0; i < 2000; ++i) {
        const std::string name = "FieldFormatNumber" + std::to_string(i) + "Type";
        reference[name] = build.DefineField(name, build.fields.Number("1", "9"))->elemental.get();
    }
    const std::string_view wanted = "FieldFormatNumber1234Type";
    Compare(
        state, 1000, [&] { return build.standard.Find(kElementalByName, wanted, Report::No); },
        [&] { return reference.find(wanted)->second; });
}
BENCHMARK(FindFormat);

/// Against a message of half as many sets.
void BuildAutomaton(benchmark::State& state) {
    DefinitionBuilder build;
    const auto message = [&](std::int64_t sets) {
        SegmentStructure* segment = build.Segment("Sets", {});
        for (std::int64_t i = 0; i < sets; ++i) {
            auto* alternative = build.heap.Make<Alternative>();
            alternative->components.push_back(build.Set("A"));
            segment->alternatives.push_back(alternative);
        }
        return build.Message("M", {segment});
    };
    const MessageFormat* whole = message(state.range(0));
    const MessageFormat* half = message(state.range(0) / 2);
    Compare(
        state, 10, [&] { return MessageAutomata(*whole).GetStates().size(); },
        [&] { return MessageAutomata(*half).GetStates().size(); });
}
BENCHMARK(BuildAutomaton)->Arg(100)->Arg(800);

}  // namespace

BENCHMARK_MAIN();
