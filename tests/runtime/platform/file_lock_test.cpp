#include "runtime/platform/file_lock.h"

#include <vector>

#include <sys/resource.h>

#include <boost/filesystem/operations.hpp>
#include <boost/interprocess/exceptions.hpp>
#include <gtest/gtest.h>

#include "process.h"
#include "runtime/temporary_directory.h"

namespace {

using Mode = FileLock::Mode;
using namespace std::chrono_literals;

class FileLockTest : public testing::Test {
protected:
    const TemporaryDirectory folder_;
    const boost::filesystem::path file_ = folder_.GetPath() / "lock";
};

TEST_F(FileLockTest, TwoObjectsOfOneProcessExcludeEachOther) {
    FileLock first(file_), second(file_);
    ASSERT_TRUE(first.TryLock(0, Mode::Exclusive));
    EXPECT_FALSE(second.TryLock(0, Mode::Shared));
    EXPECT_FALSE(second.LockWithin(0, Mode::Exclusive, 5ms));
    EXPECT_TRUE(second.TryLock(1, Mode::Exclusive)) << "another byte";

    FileLock(file_).TryLock(2, Mode::Shared);
    EXPECT_FALSE(second.TryLock(0, Mode::Shared)) << "after a third object has closed the file";

    ASSERT_TRUE(first.TryLock(0, Mode::Shared));
    EXPECT_TRUE(second.TryLock(0, Mode::Shared));
    EXPECT_FALSE(first.TryLock(0, Mode::Exclusive));
    EXPECT_FALSE(second.TryLock(0, Mode::Exclusive)) << "the first has kept its shared lock";
    second.Unlock(0);
    EXPECT_TRUE(first.TryLock(0, Mode::Exclusive));
}

TEST_F(FileLockTest, ALockEndsWithTheKilledProcessThatHeldIt) {
    Process holder([&] {
        FileLock lock(file_);
        lock.Lock(0, Mode::Exclusive);
        pause();
    });
    FileLock lock(file_);
    while (lock.TryLock(0, Mode::Exclusive)) lock.Unlock(0);
    holder.Kill();
    EXPECT_TRUE(lock.TryLock(0, Mode::Exclusive));
}

TEST_F(FileLockTest, OneProcessHoldsTheLockAtATime) {
    std::vector<Process> children;
    for (int i = 0; i < 4; ++i) {
        children.emplace_back([&] {
            FileLock lock(file_);
            for (int turn = 0; turn < 250; ++turn) {
                lock.Lock(0, Mode::Exclusive);
                BeAlone(folder_.GetPath() / "holder");
                lock.Unlock(0);
            }
        });
    }
    for (Process& child : children) EXPECT_TRUE(child.Succeeds());
}

TEST_F(FileLockTest, AForkedChildThatEndsItsCopyLeavesTheLock) {
    auto lock = std::make_unique<FileLock>(file_);
    lock->Lock(0, Mode::Exclusive);
    EXPECT_TRUE(Process([&] { lock.reset(); }).Succeeds());
    EXPECT_FALSE(FileLock(file_).TryLock(0, Mode::Shared));

    Process heir([] { pause(); });
    lock.reset();
    EXPECT_TRUE(FileLock(file_).TryLock(0, Mode::Exclusive)) << "a child that still has the file open";
}

TEST_F(FileLockTest, KnowsWhetherThePathStillNamesItsFile) {
    FileLock lock(file_);
    EXPECT_TRUE(lock.IsCurrent());
    rename(file_, folder_.GetPath() / "moved");
    EXPECT_FALSE(lock.IsCurrent());
    FileLock successor(file_);
    EXPECT_FALSE(lock.IsCurrent());
}

TEST_F(FileLockTest, AppendsAWholeTextOrNothing) {
    EXPECT_TRUE(Process([&] {
                    FileLock file(file_);
                    signal(SIGXFSZ, SIG_IGN);
                    const rlimit fullDisk{10, 10};
                    setrlimit(RLIMIT_FSIZE, &fullDisk);
                    const bool right = file.Append("12345") == 0 && file.Append("1234567") != 0 &&
                                       file.CurrentSize() == 5U && file.Append("12345") == 0;
                    if (!right) throw std::runtime_error("appended otherwise");
                }).Succeeds());
}

TEST_F(FileLockTest, AFileThatCannotBeOpenedThrowsWithTheErrorNumber) {
    try {
        FileLock lock(folder_.GetPath() / "missing" / "lock");
        ADD_FAILURE() << "opened";
    } catch (const boost::interprocess::interprocess_exception& error) {
        EXPECT_EQ(error.get_native_error(), ENOENT);
    }
}

}  // namespace
