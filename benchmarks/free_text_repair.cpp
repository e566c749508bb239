// What it costs to repair a message text.

#include <string>

#include <benchmark/benchmark.h>

#include "api/dispatch/free_text_repair.h"
#include "compare.h"

using namespace Dunex::Engine;

namespace {

/// Each byte of a text of 4 MB, against each byte of one of 256 KB. To stay below 1.5.
void RepairLargeText(benchmark::State& state) {
    const SetTypes types{{"EXER", {'L'}}, {"RMKS", {'F'}}};
    CLASS_DEFINITION_T messageClass{};
    messageClass.field_marker = '/';
    messageClass.end_of_set_marker[0] = messageClass.end_of_set_marker[1] = '/';

    constexpr std::size_t kSmall = 256 * 1024, kTimes = 16;
    std::string small;
    while (small.size() < kSmall) small += "EXER/ALPHA\n/BRAVO//\nRMKS/SEE HTTP://CHARLIE\nDELTA//ECHO/A//\n";
    std::string large;
    for (std::size_t i = 0; i < kTimes; ++i) large += small;

    const auto repair = [&](const std::string& text) { return RepairFreeText(text, types, messageClass); };
    Compare(
        state, 1, [&] { return repair(large).size(); },
        [&] {
            std::size_t size = 0;
            for (std::size_t i = 0; i < kTimes; ++i) size += repair(small).size();
            return size;
        });
}
BENCHMARK(RepairLargeText);

}  // namespace

BENCHMARK_MAIN();
