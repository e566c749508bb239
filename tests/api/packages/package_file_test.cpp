#include "api/packages/package_file.h"

#include <cstdlib>
#include <map>
#include <string>

#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/operations.hpp>
#include <gmock/gmock.h>

#include <dunex/exception.h>
#include <dunex/internal_exception.h>

#include "full_disk.h"
#include "process.h"
#include "runtime/files.h"
#include "runtime/log_file.h"
#include "runtime/temporary_directory.h"

namespace fs = boost::filesystem;

namespace Dunex::Engine {
namespace {

/// The content of each file, and "/" for a folder.
using Tree = std::map<std::string, std::string>;

Tree ReadTree(const fs::path& folder) {
    Tree tree;
    for (const fs::path& path : fs::recursive_directory_iterator(folder)) {
        const std::string name = path.lexically_relative(folder).string();
        tree[name] = fs::is_directory(path) ? "/" : ReadFileContents(path);
    }
    return tree;
}

class PackageFile : public testing::Test {
protected:
    PackageFile() { fs::create_directory(content_); }

    /// 0, or the code of the exception.
    int Unpack() {
        fs::remove_all(unpacked_);
        fs::create_directory(unpacked_);
        try {
            UnpackPackage(package_, unpacked_);
            return 0;
        } catch (const Exception& failure) {
            EXPECT_EQ(failure.function, "ImportConfigurationPackage");
            EXPECT_EQ(failure.status, -1);
            return failure.code;
        }
    }
    /// Lets others write the package: what stands in `content_`, and what the options say.
    void Run(const std::string& command) {
        const std::string all = "cd " + content_.string() + " && " + command;
        ASSERT_EQ(std::system(all.c_str()), 0) << command;
    }

    const TemporaryDirectory folder_;
    const fs::path content_ = folder_.GetPath() / "content";
    const fs::path package_ = folder_.GetPath() / "site.icp";
    const fs::path unpacked_ = folder_.GetPath() / "unpacked";
};

TEST_F(PackageFile, BringsAFolderBack) {
    const fs::path deep = content_ / std::string(120, 'a') / std::string(200, 'b');
    fs::create_directories(deep);
    fs::create_directory(content_ / "empty");
    WriteWholeFile(deep / "Ærø – 日本.txt", "text");
    WriteWholeFile(deep / "nothing", "");
    WriteWholeFile(content_ / "large", std::string(300'000, 'x') + "end");
    ASSERT_TRUE(WritePackage(content_, package_));
    EXPECT_EQ(Unpack(), 0);
    EXPECT_EQ(ReadTree(unpacked_), ReadTree(content_));
    EXPECT_EQ(ReadTree(unpacked_).size(), 6u);
}

TEST_F(PackageFile, OfAnotherProgramMayNameItsFilesFromTheTop) {
    WriteWholeFile(content_ / "a", "1");
    const Tree expected{{"x", "/"}, {"x/a", "1"}};
    for (const char* format : {"gnu", "ustar", "posix"}) {
        Run("tar -czPf ../site.icp --format=" + std::string(format) + " --transform 's,^,//x/./,' a");
        EXPECT_EQ(Unpack(), 0);
        EXPECT_EQ(ReadTree(unpacked_), expected) << format;
    }
}

TEST_F(PackageFile, WithAnAlteredByteOrCutShortIsNone) {
    WriteWholeFile(content_ / "a", "The content of a file");
    ASSERT_TRUE(WritePackage(content_, package_));
    const std::string right = ReadFileContents(package_);
    int harmless = 0;
    for (std::size_t i = 0; i < right.size(); ++i) {
        WriteWholeFile(package_, right.substr(0, i));
        EXPECT_EQ(Unpack(), 40052) << i;
        std::string altered = right;
        altered[i] = static_cast<char>(altered[i] ^ 0x10);
        WriteWholeFile(package_, altered);
        // Some bytes only say when and where it was written, or the same in another way.
        if (Unpack() == 0) {
            EXPECT_EQ(ReadTree(unpacked_), ReadTree(content_)) << i;
            ++harmless;
        }
    }
    EXPECT_LT(harmless, 20);
    fs::remove(package_);
    EXPECT_EQ(Unpack(), 40052);
}

TEST_F(PackageFile, ThatWantsToWriteElsewhereIsNone) {
    WriteWholeFile(content_ / "a", "1");
    Run("ln -s .. link && ln a hard && mkfifo pipe && truncate -s 1M gaps && cp gaps gap && echo 1 >>gap");
    const char* const commands[] = {
        "tar -czPf ../site.icp --transform 's,^,../,' a",
        "tar -czPf ../site.icp --transform 's,^,x/../../,' a",
        "tar -czPf ../site.icp --transform 's,^,/../,' a",
        "tar -czPf ../site.icp --transform 's,^,..\\\\,' a",
        "tar -czf ../site.icp link",
        "tar -czf ../site.icp a hard",
        "tar -czf ../site.icp pipe",
        "tar -cSzf ../site.icp gaps",
        "tar -cSzf ../site.icp gap",
        "tar -cf ../site.icp a",
        "printf 'no archive' | gzip > ../site.icp",
    };
    for (const char* command : commands) {
        Run(command);
        EXPECT_EQ(Unpack(), 40052) << command;
        EXPECT_FALSE(fs::exists(folder_.GetPath() / "a")) << command;
    }
}

TEST_F(PackageFile, WritesNoLinesOfItsOwnIntoTheLog) {
    WriteWholeFile(content_ / "a\n20261224-000000Z forged", "1");
    Run("tar -czf ../site.icp *");
    const LogFile log;
    EXPECT_EQ(Unpack(), 40052);
    EXPECT_THAT(log.Messages(), testing::Each(testing::Not(testing::StartsWith("20261224-000000Z forged"))));
}

TEST_F(PackageFile, IsNotBlamedForAFullDisk) {
    WriteWholeFile(content_ / "a", std::string(300'000, 'x'));
    ASSERT_TRUE(WritePackage(content_, package_));
    const FullDisk disk(100'000);
    EXPECT_THROW(Unpack(), ZOLT::Exception);
}

TEST_F(PackageFile, TakesOverWhatAKilledExportHasLeft) {
    WriteWholeFile(content_ / "a", "1");
    const fs::path unfinished = package_.string() + ".new";
    WriteWholeFile(unfinished, std::string(100'000, 'x'));
    EXPECT_TRUE(WritePackage(content_, package_));
    EXPECT_EQ(Unpack(), 0);
    EXPECT_FALSE(fs::exists(unfinished));
}

TEST_F(PackageFile, MayBeWrittenByTwoExportsAtOnce) {
    WriteWholeFile(content_ / "a", std::string(100'000, 'x'));
    const auto writeOften = [&] {
        for (int i = 0; i < 20; ++i) {
            if (!WritePackage(content_, package_)) throw std::runtime_error("not written");
        }
    };
    Process other(writeOften);
    writeOften();
    EXPECT_TRUE(other.Succeeds());
    EXPECT_EQ(Unpack(), 0);
    EXPECT_FALSE(fs::exists(package_.string() + ".new"));
}

TEST_F(PackageFile, ThatCannotBeWrittenLeavesNothing) {
    WriteWholeFile(content_ / "a", "1");
    EXPECT_FALSE(WritePackage(content_, folder_.GetPath() / "missing" / "site.icp"));
    fs::create_directory(package_);
    EXPECT_FALSE(WritePackage(content_, package_));
    EXPECT_EQ(ReadTree(folder_.GetPath()), (Tree{{"content", "/"}, {"content/a", "1"}, {"site.icp", "/"}}));
}

}  // namespace
}  // namespace Dunex::Engine
