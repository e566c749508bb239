#include "runtime/platform/file_mapping.h"

#include <cerrno>
#include <cstddef>
#include <cstring>
#include <fstream>
#include <vector>

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>

#include <boost/filesystem/operations.hpp>
#include <gtest/gtest.h>

#include <dunex/internal_exception.h>

#include "process.h"
#include "runtime/temporary_directory.h"

namespace {

using Access = FileMapping::Access;

class FileMappingTest : public testing::Test {
protected:
    const TemporaryDirectory folder_;
    const boost::filesystem::path file_ = folder_.GetPath() / "store";
};

TEST_F(FileMappingTest, KeepsItsAddressAndContentWhileItGrowsAndShrinks) {
    FileMapping file(file_, 5000);
    char* const start = file.Data();
    std::strcpy(start + 4990, "old");
    file.Resize(40'000'000);
    std::strcpy(start + 39'999'990, "new");
    EXPECT_EQ(file.Data(), start);

    const FileMapping reader(file_, Access::Read);
    ASSERT_EQ(reader.Size(), 40'000'000u);
    EXPECT_STREQ(reader.Data() + 4990, "old");
    EXPECT_STREQ(reader.Data() + 39'999'990, "new");

    file.Resize(4995);
    EXPECT_EQ(file_size(file_), 4995u);
    file.Resize(9000);
    EXPECT_STREQ(start + 4990, "old");
    EXPECT_EQ(start[8999], 0);
}

/// A link to itself stands for a network drive that is away, and a cut file for what it would have to bring.
TEST_F(FileMappingTest, IsNamedWhileThePathCannotBeLookedAtAsLongAsAllOfItCanBeRead) {
    { FileMapping(file_, 5000).EndWriting(); }
    const FileMapping reader(file_, Access::Read);
    const boost::filesystem::path away = folder_.GetPath() / "away";
    rename(file_, away);
    create_symlink(file_, file_);
    EXPECT_TRUE(reader.IsNamed(file_));
    EXPECT_THROW(reader.IsSurelyNamed(file_), ZOLT::IOException);
    resize_file(away, 0);
    EXPECT_FALSE(reader.IsNamed(file_));
}

/// From here on the process can open files, but look at none by its name. False where the system cannot do
/// that.
bool RefuseLooks() {
    constexpr auto kLoad = BPF_LD | BPF_W | BPF_ABS, kIsEqual = BPF_JMP | BPF_JEQ | BPF_K,
                   kAnswer = BPF_RET | BPF_K;
    sock_filter filter[] = {
        BPF_STMT(kLoad, offsetof(seccomp_data, nr)),
        BPF_JUMP(kIsEqual, SYS_newfstatat, 0, 3),
        BPF_STMT(kLoad, offsetof(seccomp_data, args[3])),
        BPF_JUMP(kIsEqual, 0, 0, 1),  // with AT_EMPTY_PATH it means an open file
        BPF_STMT(kAnswer, SECCOMP_RET_ERRNO | EIO),
        BPF_STMT(kAnswer, SECCOMP_RET_ALLOW),
    };
    const sock_fprog program{sizeof filter / sizeof *filter, filter};
    return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
           prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
}

TEST_F(FileMappingTest, IsOpenedWhenALookFails) {
    { FileMapping(file_, 5000).EndWriting(); }
    EXPECT_TRUE(Process([&] {
                    const FileMapping reader(file_, Access::Read);
                    if (!RefuseLooks()) GTEST_SKIP() << "this account may not refuse them";
                    EXPECT_TRUE(reader.IsNamed(file_));
                    const FileMapping replacement(file_, 100);
                    EXPECT_FALSE(reader.IsNamed(file_));
                }).Succeeds());
}

TEST_F(FileMappingTest, LeavesAddressesToOthersWhereThereAreFew) {
    Process host([&] {
        rlim_t pages = 0;
        std::ifstream("/proc/self/statm") >> pages;
        const rlimit addresses{pages * static_cast<rlim_t>(getpagesize()) + 1'100'000'000, RLIM_INFINITY};
        ASSERT_EQ(setrlimit(RLIMIT_AS, &addresses), 0);
        FileMapping file(file_, 5000), other(folder_.GetPath() / "other", 5000);
        file.Resize(40'000'000);
        other.Resize(40'000'000);
        const std::vector<char> ofTheHost(200'000'000);
        file.EndWriting();
        other.EndWriting();
        const std::vector<char> more(700'000'000);
    });
    EXPECT_TRUE(host.Succeeds());
}

TEST_F(FileMappingTest, AFullDiskThrowsAndLeavesTheFile) {
    EXPECT_TRUE(Process([&] {
                    signal(SIGXFSZ, SIG_IGN);
                    const rlimit fullDisk{100'000, 100'000};
                    setrlimit(RLIMIT_FSIZE, &fullDisk);
                    FileMapping file(file_, 50'000);
                    try {
                        file.Resize(200'000);
                    } catch (const ZOLT::Exception&) {
                        std::memset(file.Data(), 'x', file.Size());
                    }
                    try {
                        FileMapping(folder_.GetPath() / "large", 200'000);
                    } catch (const ZOLT::Exception&) {
                        return;
                    }
                    throw std::runtime_error("made a file that has no room");
                }).Succeeds());
    EXPECT_EQ(file_size(file_), 50'000u);
    EXPECT_FALSE(exists(folder_.GetPath() / "large"));
}

TEST_F(FileMappingTest, AWriteToAFileForReadingEndsTheProcess) {
    FileMapping finished(file_, 5000);
    finished.EndWriting();
    const FileMapping reader(file_, Access::Read);
    for (const FileMapping* file : std::initializer_list<const FileMapping*>{&finished, &reader}) {
        EXPECT_FALSE(Process([&] {
                         signal(SIGSEGV, SIG_DFL);
                         file->Data()[0] = 'x';
                     }).Succeeds());
    }
}

TEST_F(FileMappingTest, ANewFileLeavesTheOldOneToThoseWhoHaveIt) {
    FileMapping old(file_, 5000);
    std::strcpy(old.Data(), "old");
    const FileMapping reader(file_, Access::Read);
    EXPECT_TRUE(reader.IsNamed(file_));

    const FileMapping replacement(file_, 100);
    EXPECT_STREQ(reader.Data(), "old");
    EXPECT_FALSE(reader.IsNamed(file_));
    rename(file_, folder_.GetPath() / "moved");
    EXPECT_TRUE(replacement.IsNamed(folder_.GetPath() / "moved"));
}

TEST_F(FileMappingTest, OpensAnEmptyFileAndRefusesWhatIsNone) {
    std::ofstream(file_.c_str());
    EXPECT_EQ(FileMapping(file_, Access::Read).Size(), 0u);
    EXPECT_EQ(FileMapping(file_, Access::Write).Size(), 0u);
    EXPECT_THROW(FileMapping(folder_.GetPath() / "missing", Access::Read), ZOLT::NotFoundException);
    EXPECT_THROW(FileMapping(folder_.GetPath(), Access::Read), ZOLT::Exception);
}

}  // namespace
