#include "runtime/platform/folder_watch.h"

#include <array>
#include <chrono>
#include <thread>

#include <boost/filesystem/operations.hpp>
#include <gtest/gtest.h>
#include <sys/inotify.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include "process.h"
#include "runtime/files.h"
#include "runtime/temporary_directory.h"

namespace {

class FolderWatchTest : public testing::Test {
protected:
    FolderWatchTest() {
        for (int i = 0; i < 100; ++i) HasChanged();  // without watches, always true
        FolderWatch::Instance().Add(folder_.GetPath());
        seen_ = 0;
        EXPECT_TRUE(HasChanged());
    }

    bool HasChanged() { return FolderWatch::Instance().HasChanged(seen_); }

    const TemporaryDirectory folder_;
    const boost::filesystem::path file_ = folder_.GetPath() / "file";
    std::uint64_t seen_ = 0;
};

TEST_F(FolderWatchTest, SeesFilesComeAndGo) {
    EXPECT_FALSE(HasChanged());
    EXPECT_TRUE(Process([&] { WriteWholeFile(file_, "from elsewhere"); }).Succeeds());
    EXPECT_TRUE(HasChanged());
    EXPECT_FALSE(HasChanged());
    ReadFileContents(file_);
    EXPECT_FALSE(HasChanged());
    boost::filesystem::remove(file_);
    EXPECT_TRUE(HasChanged());
}

TEST_F(FolderWatchTest, SeesAFolderThatComesAgain) {
    const TemporaryDirectory parent;
    const boost::filesystem::path folder = parent.GetPath() / "folder";
    for (int i = 0; i < 2; ++i) {
        create_directory(folder);
        FolderWatch::Instance().Add(folder);
        HasChanged();
        WriteWholeFile(folder / "file", "new");
        EXPECT_TRUE(HasChanged());
        boost::filesystem::remove_all(folder);
        EXPECT_TRUE(HasChanged());
        FolderWatch::Instance().Add(folder);
        EXPECT_TRUE(HasChanged()) << "a folder that is missing may come";
    }
}

TEST_F(FolderWatchTest, SeesThatAPathLeadsElsewhere) {
    namespace fs = boost::filesystem;
    const fs::path link = folder_.GetPath() / "current", first = folder_.GetPath() / "first" / "data",
                   second = folder_.GetPath() / "second" / "data";
    for (const fs::path& data : {first, second}) create_directories(data / "standard");
    create_directory_symlink("first/data", link);
    const TemporaryDirectory host;
    create_directory_symlink(link, host.GetPath() / "schemas");
    FolderWatch::Instance().Add(host.GetPath() / "schemas" / "standard");
    HasChanged();
    EXPECT_FALSE(HasChanged());

    create_directory_symlink("second/data", folder_.GetPath() / "new");
    rename(folder_.GetPath() / "new", link);
    EXPECT_TRUE(HasChanged());
    WriteWholeFile(second / "standard" / "file", "new");
    EXPECT_TRUE(HasChanged());
    EXPECT_FALSE(HasChanged());
    rename(second.parent_path(), folder_.GetPath() / "third");
    EXPECT_TRUE(HasChanged());
}

TEST_F(FolderWatchTest, LooksEachSecondWhereTheSystemTellsNothing) {
    int looks[2] = {};
    std::uint64_t seen[2] = {seen_, seen_};
    const auto start = std::chrono::steady_clock::now();
    while (std::chrono::steady_clock::now() < start + std::chrono::milliseconds(1500)) {
        for (const int who : {0, 1}) FolderWatch::Instance().WhenChanged(seen[who], [&] { ++looks[who]; });
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    for (const int count : looks) {
        EXPECT_GE(count, 2);
        EXPECT_LE(count, 4);
    }
}

TEST_F(FolderWatchTest, TakesNothingFromAParent) {
    Process child([&] {
        WriteWholeFile(file_, "from the child");
        EXPECT_TRUE(HasChanged());
        EXPECT_FALSE(HasChanged());
        boost::filesystem::remove(file_);
        EXPECT_TRUE(HasChanged());
    });
    EXPECT_TRUE(child.Succeeds());
    EXPECT_TRUE(HasChanged());
}

TEST_F(FolderWatchTest, TakesNothingFromADaemonThatHasClosedItsDescriptor) {
    Process daemon([&] {
        HasChanged();
        closefrom(3);
        std::array<int, 20> ofTheHost;  // watches, too: nothing is more like ours
        for (int& watch : ofTheHost) {
            watch = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
            inotify_add_watch(watch, folder_.GetPath().c_str(), IN_CREATE);
        }
        WriteWholeFile(file_, "new");
        FolderWatch::Instance().Add(folder_.GetPath());
        EXPECT_TRUE(HasChanged());
        EXPECT_FALSE(HasChanged());
        boost::filesystem::remove(file_);
        EXPECT_TRUE(HasChanged());
        for (const int watch : ofTheHost) {
            int waiting = 0;
            EXPECT_EQ(ioctl(watch, FIONREAD, &waiting), 0);
            EXPECT_GT(waiting, 0);
        }
    });
    EXPECT_TRUE(daemon.Succeeds());
}

}  // namespace
