#include "runtime/temporary_directory.h"

#include <csignal>
#include <cstdlib>

#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/operations.hpp>
#include <gtest/gtest.h>

#include "process.h"
#include "runtime/files.h"

namespace {

namespace fs = boost::filesystem;

TEST(TemporaryDirectory, RemovesWhatTheDeadHaveLeftAndNothingElse) {
    const TemporaryDirectory mine;
    setenv("TMPDIR", mine.GetPath().c_str(), 1);
    fs::create_directory(mine.GetPath() / "of another program");
    const TemporaryDirectory living;
    Process([] {
        const TemporaryDirectory dead;
        WriteWholeFile(dead.GetPath() / "content", "");
        std::raise(SIGKILL);
    }).Succeeds();
    const auto count = [&] { return std::distance(fs::directory_iterator(mine.GetPath()), {}); };
    EXPECT_EQ(count(), 3);
    TemporaryDirectory();
    EXPECT_EQ(count(), 2);
    EXPECT_TRUE(fs::exists(living.GetPath()));
    unsetenv("TMPDIR");
}

}  // namespace
