#include "runtime/files.h"

#include <climits>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <new>

#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/operations.hpp>
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <dunex/internal_exception.h>

#include "full_disk.h"
#include "log_file.h"
#include "process.h"
#include "runtime/gzip_file.h"

namespace fs = boost::filesystem;

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class FilesTest : public testing::Test {
protected:
    fs::path Write(const std::string& name, const std::string& content) const {
        std::ofstream((folder_.GetPath() / name).c_str(), std::ios::binary) << content;
        return folder_.GetPath() / name;
    }
    std::vector<std::string> Names() const {
        std::vector<std::string> names;
        for (const fs::directory_entry& entry : fs::directory_iterator(folder_.GetPath()))
            names.push_back(entry.path().filename().string());
        return names;
    }

    const TemporaryDirectory folder_;
    const fs::path file_ = folder_.GetPath() / "file";
};

TEST_F(FilesTest, ReadsAndWritesWholeFilesOrNamesTheFailure) {
    const std::string content("a\0\r\n\xFF", 5);
    WriteWholeFile(file_, content);
    EXPECT_EQ(ReadFileContents(file_), content);
    WriteWholeFile(file_, "");
    EXPECT_EQ(file_size(file_), 0u);

    const auto logged = [](const auto& call) {
        const LogFile log;
        try {
            call();
            ADD_FAILURE();
        } catch (const ZOLT::Exception& error) {
            error.Log();
        }
        return log.Messages();
    };
    EXPECT_THAT(logged([] { ReadFileContents("missing"); }),
                ElementsAre(HasSubstr("fopen() failed <missing>. No such file or directory"),
                            HasSubstr("Unable to read from file 'missing'.")));
    EXPECT_THAT(logged([&] { ReadFileContents(folder_.GetPath()); }),
                ElementsAre(HasSubstr("' is no file"), HasSubstr("Unable to read from file '")));
    EXPECT_THAT(logged([&] { WriteWholeFile(file_ / "below", "x"); }),
                ElementsAre(HasSubstr("fopen() failed <")));
    EXPECT_THAT(logged([&] { WriteWholeFile(folder_.GetPath(), "x"); }),
                ElementsAre(HasSubstr("fopen() failed <")));
}

TEST_F(FilesTest, ManyFilesAreWrittenTogetherOrNotAtAll) {
    const fs::path folder = folder_.GetPath() / "many";
    create_directory(folder);
    std::vector<std::pair<fs::path, std::string>> files;
    for (const int size : {1, 10'000}) {
        for (int i = 0; i < 20; ++i)
            files.emplace_back(folder / std::to_string(files.size()),
                               std::string(static_cast<std::size_t>(size), 'x'));
    }
    {
        const FullDisk disk(5'000);
        EXPECT_THROW(WriteWholeFiles(files), ZOLT::IOException);
        EXPECT_TRUE(is_empty(folder));
    }
    WriteWholeFiles(files);
    for (const auto& [file, content] : files) EXPECT_EQ(ReadFileContents(file), content);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 40);
}

TEST_F(FilesTest, AWriterThatIsKilledLeavesAFinishedFile) {
    const std::string one(300'000, '1'), two(500'000, '2');
    WriteWholeFile(file_, one);
    for (int i = 0; i < 20; ++i) {
        Process writer([&] {
            for (;;) WriteWholeFile(file_, ReadFileContents(file_) == one ? two : one);
        });
        usleep(static_cast<useconds_t>(1000 * i));
        writer.Kill();
        const std::string content = ReadFileContents(file_);
        ASSERT_TRUE(content == one || content == two) << content.size();
    }
}

TEST_F(FilesTest, ReplacingAFileKeepsItsRightsAndTheLinkThatLeadsToIt) {
    Write("file", "old");
    permissions(file_, fs::owner_read | fs::owner_write);
    const fs::path link = folder_.GetPath() / "link";
    create_symlink("file", link);
    WriteWholeFile(link, "new");
    EXPECT_TRUE(is_symlink(link));
    EXPECT_EQ(ReadFileContents(file_), "new");
    EXPECT_EQ(status(file_).permissions(), fs::owner_read | fs::owner_write);

    EXPECT_THROW(ReplaceWithCopy(folder_.GetPath() / "missing", file_), ZOLT::NotFoundException);
    EXPECT_EQ(ReadFileContents(file_), "new");
    ReplaceWithCopy(Write("source", "copy"), file_);
    EXPECT_EQ(ReadFileContents(file_), "copy");
    EXPECT_THAT(Names(), testing::UnorderedElementsAre("file", "link", "source"));
}

TEST_F(FilesTest, NoLinkLeadsTheNewFileElsewhere) {
    const fs::path others = Write("others", "theirs");
    create_symlink("others", folder_.GetPath() / "file.new");
    WriteSafelyForHost(file_, [](const fs::path& beside) { std::ofstream(beside.c_str()) << "ours"; });
    EXPECT_EQ(ReadFileContents(file_), "ours");
    EXPECT_EQ(ReadFileContents(others), "theirs");
    EXPECT_THAT(Names(), testing::UnorderedElementsAre("file", "others"));
}

TEST_F(FilesTest, CopiesFromAnotherFileSystem) {
    const fs::path memory = "/dev/shm";
    if (!is_directory(memory)) GTEST_SKIP() << "no second file system";
    const fs::path source = memory / fs::unique_path("dunex-%%%%-%%%%");
    std::ofstream(source.c_str()) << "copy";
    EXPECT_NO_THROW(ReplaceWithCopy(source, file_));
    fs::remove(source);
    EXPECT_EQ(ReadFileContents(file_), "copy");
}

TEST(PlainFileName, RefusesWhatLeadsOutOfAFolder) {
    for (const char* name : {"a", "...", ".a", "APP-11(D)_1.xsd", "a b", "\u00E4"})
        EXPECT_TRUE(IsPlainFileName(name)) << name;
    using namespace std::string_view_literals;
    for (const std::string_view name :
         {""sv, "."sv, ".."sv, "/"sv, "../a"sv, "a/b"sv, "a\\b"sv, "a\nb"sv, "a\0"sv})
        EXPECT_FALSE(IsPlainFileName(name)) << name;
}

TEST_F(FilesTest, AGzipFileGivesTheOldContent) {
    std::string content;
    for (int i = 0; i < 50'000; ++i) content += std::to_string(i * 7919);
    const fs::path packed = folder_.GetPath() / "file.gz", unpacked = folder_.GetPath() / "unpacked";
    for (const std::string& text : {content, std::string()}) {
        GzipFile(Write("file", text), packed);
        GunzipFile(packed, unpacked);
        EXPECT_EQ(ReadFileContents(unpacked), text);
    }

    GzipFile(Write("file", content), packed);
    EXPECT_LT(file_size(packed), content.size() / 2);
    const std::string whole = ReadFileContents(packed);
    std::string damaged = whole;
    damaged[whole.size() / 2] ^= 1;
    for (const std::string& bad : {whole.substr(0, whole.size() - 6), damaged, content, std::string()}) {
        try {
            GunzipFile(Write("bad.gz", bad), unpacked);
            ADD_FAILURE() << bad.size() << " bytes taken for a gzip file";
        } catch (const ZOLT::Exception& error) {
            EXPECT_THAT(error.what(), HasSubstr("bad.gz"));
        }
    }
    EXPECT_EQ(ReadFileContents(unpacked), "") << "left as it was";
    EXPECT_THROW(GunzipFile("missing.gz", unpacked), ZOLT::NotFoundException);
}

/// Takes all memory that this process can get, but for a piece of that size.
void TakeMemory(std::size_t left) {
    // An optimizer leaves out memory that nobody uses, unless it cannot see who gives it.
    void* (*const volatile allocate)(std::size_t) = std::malloc;
    void* const rest = allocate(left);
    const rlimit nothingNew{1, RLIM_INFINITY};  // 0 would mean no limit
    setrlimit(RLIMIT_DATA, &nothingNew);
    for (std::size_t size = 1 << 16; size >= 16; size /= 2) {
        while (allocate(size)) {
        }
    }
    std::free(rest);
}

TEST_F(FilesTest, WhoHasNoMemorySaysNothingAgainstAGzipFile) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer ends a process without memory";
#endif
    const fs::path packed = folder_.GetPath() / "file.gz";
    GzipFile(Write("file", "text"), packed);
    Process process([&] {
        GzipReader reader(packed);
        TakeMemory(4000);
        try {
            reader.Next();
        } catch (const DamagedGzipFile&) {
            _exit(1);
        } catch (const std::bad_alloc&) {
            _exit(0);
        }
        _exit(2);
    });
    EXPECT_TRUE(process.Succeeds());
}

}  // namespace
