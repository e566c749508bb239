// What it costs to copy a message tree.

#include <string>
#include <vector>

#include <benchmark/benchmark.h>

#include "api/tree/tree_copy.h"
#include "api/tree/tree_text.h"
#include "compare.h"

using namespace Dunex::Engine;

namespace {

/// Sets of ten fields, each appended behind the last.
OwnedTree BuildTree(int sets) {
    MtfNode* last = CreateSetNode(1);
    OwnedTree tree = Own(last);
    for (int set = 1; set <= sets; ++set) {
        MtfNode* lastField = last->AddChild(Field(set, 1, "ALPHA"));
        for (int field = 2; field <= 10; ++field) {
            lastField->AddSibling(Field(set, field, "ALPHA"));
            lastField = lastField->next;
        }
        last->AddSibling(CreateSetNode(set + 1));
        last = last->next;
    }
    return tree;
}

/// Against building the same tree. To stay below 1.5.
void CopyMessage(benchmark::State& state) {
    const OwnedTree source = BuildTree(2000);
    std::vector<OwnedTree> made;  // releasing them does not count
    Compare(
        state, 1, [&] { return made.emplace_back(Own(CopyTree(source.get()))).get(); },
        [&] { return made.emplace_back(BuildTree(2000)).get(); });
}
BENCHMARK(CopyMessage)->Iterations(30);

}  // namespace

BENCHMARK_MAIN();
