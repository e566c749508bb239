// What it costs to check the value of a field. "ratio" is the time of the check by the time of what it is
// compared with, on the same data in the same run; "allocations" are those of one check.

#include <chrono>
#include <cstdlib>
#include <new>
#include <string>
#include <vector>

#include <benchmark/benchmark.h>
#include <boost/regex.hpp>

#include "zireru4/store/definition/field_builder.h"

using namespace Zireru4::Definition;

namespace {
std::size_t allocations = 0;
}

// Not inlined: the compiler would take the pairs of new and free for mistakes.
[[gnu::noinline]] void* operator new(std::size_t size) {
    ++allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept {
    std::free(memory);
}
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}

namespace {

template <class Action> std::chrono::nanoseconds Time(int rounds, Action action) {
    const auto start = std::chrono::steady_clock::now();
    for (int round = 0; round < rounds; ++round) benchmark::DoNotOptimize(action());
    return std::chrono::steady_clock::now() - start;
}

/// Runs both by turns, so that whatever else the machine does hits both.
template <class Check, class Reference>
void Compare(benchmark::State& state, int rounds, Check check, Reference reference) {
    std::chrono::nanoseconds checking{}, comparing{};
    std::size_t allocated = 0, checks = 0;
    check();
    for (auto _ : state) {
        const std::size_t before = allocations;
        checking += Time(rounds, check);
        allocated += allocations - before;
        checks += static_cast<std::size_t>(rounds);
        comparing += Time(rounds, reference);
    }
    state.counters["ratio"] = static_cast<double>(checking.count()) / static_cast<double>(comparing.count());
    state.counters["ns"] = static_cast<double>(checking.count()) / static_cast<double>(checks);
    state.counters["allocations"] = static_cast<double>(allocated) / static_cast<double>(checks);
}

/// A field whose pattern is known, against its expression in the hand.
void CheckValue(benchmark::State& state, const std::string& pattern, const std::string& value) {
    FieldBuilder fields;
    const auto* field = fields.Pattern(pattern, 1, 5000);
    const boost::regex expression(pattern);
    Compare(
        state, 1000, [&] { return field->IsValid(value); },
        [&] { return boost::regex_match(value, expression); });
}
BENCHMARK_CAPTURE(CheckValue, one_bracket_expression, "[A-Z0-9 ]{1,12}", "HELLO WORLD");
BENCHMARK_CAPTURE(CheckValue, several, "-?[0-9]{1,2}\\.[0-9]", "-12.5");
BENCHMARK_CAPTURE(CheckValue, free_text, R"((://)?([A-Z .\n\t:]+(/|://)?)*[A-Z .\n\t])",
                  "A LINE OF FREE TEXT.\nAND ONE MORE.");

/// A value that fits nowhere in elements of variable length, against one for half as many of them.
void SplitInVain(benchmark::State& state) {
    FieldBuilder fields;
    const auto composite = [&](std::size_t count) {
        std::vector<ElementalFieldFormat*> elements(count, fields.Pattern("[A-Z]+", 1, 5));
        elements.push_back(fields.Pattern("[0-9]", 1, 1));
        return fields.Composite(elements);
    };
    const auto count = static_cast<std::size_t>(state.range(0));
    const auto* whole = composite(count);
    const auto* half = composite(count / 2);
    const std::string value(3 * count, 'A'), halfValue(3 * count / 2, 'A');
    Compare(
        state, 10, [&] { return whole->Validate(value); }, [&] { return half->Validate(halfValue); });
}
BENCHMARK(SplitInVain)->Arg(8)->Arg(16)->Arg(32);

}  // namespace

BENCHMARK_MAIN();
