// What it costs to check the value of a field.

#include <string>
#include <vector>

#include <benchmark/benchmark.h>

#include "compare.h"
#include "runtime/regex.h"
#include "zireru4/store/definition/field_builder.h"

using namespace Zireru4::Definition;

namespace {

/// A field whose pattern is known, against its expression in the hand.
void CheckValue(benchmark::State& state, const std::string& pattern, const std::string& value) {
    FieldBuilder fields;
    const auto* field = fields.Pattern(pattern, 1, 5000);
    const Regex expression(pattern);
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
