// What it costs to write a line to the log.

#include <string>

#include <benchmark/benchmark.h>
#include <boost/filesystem/operations.hpp>
#include <fcntl.h>
#include <unistd.h>

#include "compare.h"
#include "runtime/log_file.h"

namespace {

/// Opens, locks, writes and closes; the end of the file ends the lock.
ssize_t WriteBare(const std::string& file, const std::string& line) {
    const int descriptor = open(file.c_str(), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC, 0666);
    struct flock request {};
    request.l_type = F_WRLCK;
    request.l_len = 1;
    fcntl(descriptor, F_OFD_SETLKW, &request);
    const ssize_t written = write(descriptor, line.data(), line.size());
    close(descriptor);
    return written;
}

/// Against the bare calls with as many bytes. To stay below 2.5.
void WriteLine(benchmark::State& state) {
    const LogFile log(1'000'000'000);
    const std::string bare = log.Path() + ".bare";
    const std::string message(60, 'A');
    Log_Write("%s", message.c_str());
    const std::string line(boost::filesystem::file_size(log.Path()), 'A');
    Compare(
        state, 1000, [&] { return Log_Write("%s", message.c_str()); }, [&] { return WriteBare(bare, line); });
}
BENCHMARK(WriteLine);

}  // namespace

BENCHMARK_MAIN();
