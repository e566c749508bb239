#include "runtime/scoped_file_lock.h"

#include <chrono>
#include <vector>

#include <boost/filesystem/operations.hpp>
#include <gtest/gtest.h>

#include "process.h"
#include "runtime/temporary_directory.h"

namespace {

using std::chrono::milliseconds;

class ScopedFileLockTest : public testing::Test {
protected:
    const TemporaryDirectory folder_;
    const std::string path_ = (folder_.GetPath() / "package").string();
};

TEST_F(ScopedFileLockTest, TheFileGoesWithItsHolderAndWithNobodyElse) {
    ScopedExclusiveFileLock second(path_);
    {
        ScopedExclusiveFileLock first(path_);
        EXPECT_TRUE(first.LockWithin(milliseconds(0)));
        EXPECT_FALSE(second.LockWithin(milliseconds(5)));
        EXPECT_FALSE(ScopedExclusiveFileLock(path_).TryLock());
        EXPECT_TRUE(boost::filesystem::exists(path_ + ".lock"));
    }
    EXPECT_FALSE(boost::filesystem::exists(path_ + ".lock"));
    EXPECT_TRUE(second.TryLock());
    EXPECT_TRUE(boost::filesystem::exists(path_ + ".lock")) << "made again for the next holder";
    EXPECT_FALSE(boost::filesystem::exists(path_));
}

/// Each holder removes the file for which the others wait.
TEST_F(ScopedFileLockTest, OneProcessHoldsTheLockAtATime) {
    std::vector<Process> children;
    for (int i = 0; i < 4; ++i) {
        children.emplace_back([&] {
            for (int turn = 0; turn < 60; ++turn) {
                ScopedExclusiveFileLock lock(path_);
                ASSERT_TRUE(lock.LockWithin(std::chrono::minutes(1)));
                BeAlone(path_);
            }
        });
    }
    for (Process& child : children) EXPECT_TRUE(child.Succeeds());
}

}  // namespace
