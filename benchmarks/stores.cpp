// What it costs to open the definition of a message standard, its check sum included.

#include <string>

#include <benchmark/benchmark.h>
#include <boost/filesystem/operations.hpp>

#include "compare.h"
#include "runtime/files.h"
#include "runtime/temporary_directory.h"
#include "zireru4/store/definition/standard.h"
#include "zireru4/store/store_files.h"

using namespace Zireru4;
using Definition::Standard;

namespace {

/// With one look-up, against reading the file into memory.
void OpenStandard(benchmark::State& state) {
    const TemporaryDirectory folder;
    const boost::filesystem::path file = folder.GetPath() / "standard.bin2";
    {
        const auto store = MappedStore::Create<Standard>(file, 15'000'000);
        auto& standard = store->MakeRoot<Standard>();
        for (std::int64_t i = 0; i < state.range(0); ++i) {
            auto* message = store->Make<Definition::MessageFormat>(&standard);
            message->name = "MESSAGE " + std::to_string(i);
            standard.messageFormats.push_back(message);
        }
        store->ShrinkToFit();
    }
    Compare(
        state, 20,
        [&] {
            const auto store = OpenStore<Standard>(file);
            return store->FindRoot<Standard>()->FindMessageFormat("MESSAGE 7", Definition::Report::No);
        },
        [&] { return ReadFileContents(file).size(); });
    state.counters["bytes"] = static_cast<double>(boost::filesystem::file_size(file));
}
BENCHMARK(OpenStandard)->Arg(2000)->Arg(20000);

}  // namespace

BENCHMARK_MAIN();
