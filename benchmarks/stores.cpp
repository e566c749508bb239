// What it costs to open the definition of a message standard, its check sum included.

#include <string>

#include <benchmark/benchmark.h>
#include <boost/filesystem/operations.hpp>

#include "compare.h"
#include "runtime/files.h"
#include "runtime/temporary_directory.h"
#include "zireru4/store/standard_manager.h"

using namespace Zireru4;

namespace {

/// With one look-up, against reading the file into memory.
void OpenStandard(benchmark::State& state) {
    const TemporaryDirectory folder;
    const boost::filesystem::path file = folder.GetPath() / "standard.bin2";
    {
        const auto store = StandardManager::Create(file);
        for (std::int64_t i = 0; i < state.range(0); ++i) {
            auto* message = store->Make<Definition::MessageFormat>(&store->Root());
            message->name = "MESSAGE " + std::to_string(i);
            store->Root().messageFormats.push_back(message);
        }
        store->ShrinkToFit();
    }
    Compare(
        state, 20,
        [&] {
            return StandardManager::Open(file)->Root().FindMessageFormat("MESSAGE 7", Definition::Report::No);
        },
        [&] { return ReadFileContents(file).size(); });
    state.counters["bytes"] = static_cast<double>(boost::filesystem::file_size(file));
}
BENCHMARK(OpenStandard)->Arg(2000)->Arg(20000);

}  // namespace

BENCHMARK_MAIN();
