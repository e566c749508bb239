#include "runtime/log.h"

#include <cstdlib>
#include <limits>
#include <map>
#include <utility>

#include <pwd.h>
#include <unistd.h>

#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/operations.hpp>
#include <gmock/gmock.h>

#include "log_file.h"
#include "process.h"
#include "runtime/platform/file_lock.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;

std::string FirstLine(const std::string& file) {
    std::string line;
    std::getline(std::ifstream(file), line);
    return line;
}

TEST(Log, NamesMomentProcessAccountModuleAndNumberInFrontOfAMessage) {
    const LogFile log;
    Log_Init("bin/Dunex Engine", nullptr, 5'000'000, 5);
    Log_Write("first");
    Log_WriteAt({"a.cpp", "$Revision: 1 $", 12}, "%2$s of %1$d%%", 100, "half");

    char who[300];
    const passwd* const account = getpwuid(geteuid());
    std::snprintf(who, sizeof who, " %5d.%-5d %d(%s) Dunex Engine 0 : first", getpid(), gettid(),
                  account ? static_cast<int>(geteuid()) : -1,
                  account ? account->pw_name : std::to_string(geteuid()).c_str());
    const std::string line = FirstLine(log.Path());
    EXPECT_THAT(line.substr(0, 16), MatchesRegex("[0-9]{8}-[0-9]{6}[A-Z]"));
    EXPECT_EQ(line.substr(16), who);
    EXPECT_THAT(log.Messages(), ElementsAre("first", "a.cpp $Revision: 1 $ 12: half of 100%"));
}

TEST(Log, TellsAForkedChildFromItsParent) {
    const LogFile log;
    Log_Write("parent");
    boost::filesystem::remove(log.Path());
    EXPECT_TRUE(Process([&] {
                    Log_Write("child");
                    const std::string ids = std::to_string(getpid()) + "." + std::to_string(gettid());
                    EXPECT_THAT(FirstLine(log.Path()), HasSubstr(ids));
                }).Succeeds());
}

TEST(Log, GivesTheLetterOfTheTimeZone) {
    const std::pair<const char*, char> cases[] = {
        {"UTC0", 'Z'},   {"IST-5:30", 'E'}, {"BRT3", 'P'},  {"XXX-9", 'I'},   {"XXX-10", 'K'},
        {"XXX-12", 'M'}, {"XXX-13", 'N'},   {"XXX12", 'Y'}, {"XXX0:30", 'Z'}, {"XXX-1YYY-2,0/0,365/23", 'B'},
    };
    for (const auto& [zone, letter] : cases) {
        const LogFile log;
        setenv("TZ", zone, 1);
        tzset();
        Log_Write("x");
        EXPECT_EQ(FirstLine(log.Path())[15], letter) << zone;
    }
    unsetenv("TZ");
}

TEST(Log, EndsAMessageInItsFirstLineThatIsTooLong) {
    const std::string exact(1024, 'a'), tooLong(1025, 'b'), cut(1023, 'b');
    const std::pair<std::string, std::vector<std::string>> cases[] = {
        {"one\ntwo", {"one", "two"}},
        {exact + "\n" + exact + "\n" + exact, {exact, exact, exact}},
        {exact + "\n" + tooLong + "\nlost", {exact, cut}},
        {tooLong, {cut}},
        {std::string(1022, 'a') + "\u00E4\u00E4", {std::string(1022, 'a')}},
        {"end\n", {"end", ""}},
        {"", {""}},
    };
    for (const auto& [message, lines] : cases) {
        const LogFile log;
        Log_Write("%s", message.c_str());
        EXPECT_EQ(log.Messages(), lines);
    }
}

TEST(Log, AFullFileBecomesTheFirstCopy) {
    const LogFile log(0, 2);
    for (const char* message : {"1", "2", "3", "4"}) Log_Write(message);
    EXPECT_THAT(log.Messages(), ElementsAre("4"));
    EXPECT_THAT(log.Messages(".001"), ElementsAre("3"));
    EXPECT_THAT(log.Messages(".002"), ElementsAre("2"));
    EXPECT_THAT(log.Messages(".003"), IsEmpty());
}

TEST(Log, RotatesByItsLimits) {
    {
        const LogFile log(0, 0);
        for (const char* message : {"1", "2", "3"}) Log_Write(message);
        EXPECT_THAT(log.Messages(".000"), ElementsAre("2")) << "a maximum number of 0 keeps one copy";
    }
    {
        const LogFile log(static_cast<unsigned>(-1), 5);
        for (int i = 0; i < 100; ++i) Log_Write("x");
        EXPECT_EQ(log.Messages().size(), 100u) << "a negative maximum size never rotates";
    }
    {
        const LogFile log(0, std::numeric_limits<int>::max());
        for (const char* message : {"1", "2", "3", "4"}) Log_Write(message);
        boost::filesystem::remove(log.Path() + ".002");
        Log_Write("5");
        EXPECT_THAT(log.Messages(".002"), ElementsAre("3"));
        EXPECT_THAT(log.Messages(".004"), ElementsAre("1")) << "copies move on, also behind one that is gone";
    }
}

TEST(Log, LeavesALinkInItsPlaceAndLetsTheFileGrow) {
    const LogFile log(0, 2);
    const std::string link = (log.Folder() / "link").string();
    boost::filesystem::create_symlink(log.Path(), link);
    Log_SetFile(link.c_str());
    for (const char* message : {"1", "2", "3"}) Log_Write(message);
    EXPECT_TRUE(is_symlink(boost::filesystem::path(link)));
    EXPECT_THAT(log.Messages(), ElementsAre("1", "2", "3"));
}

TEST(Log, WritesNothingWhileSuspended) {
    const LogFile log;
    Log_Suspend();
    Log_Suspend();
    EXPECT_EQ(Log_Write("lost"), 0);
    Log_Resume();
    Log_Write("kept");
    EXPECT_THAT(FirstLine(log.Path()), HasSubstr(" test 0 : kept"));
}

TEST(Log, TakesTheDefaultFileInPlaceOfOneThatCannotBeOpened) {
    const LogFile log;
    const boost::filesystem::path here = boost::filesystem::current_path();
    current_path(log.Folder());
    testing::internal::CaptureStderr();
    EXPECT_EQ(Log_SetFile(""), -10201);
    EXPECT_EQ(Log_SetFile("missing/log"), -10203);
    EXPECT_EQ(Log_Write("moved"), 0);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                HasSubstr("Could not use missing/log as log file - using default ./zolt.syslog"));
    EXPECT_THAT(FirstLine("zolt.syslog"), HasSubstr("moved"));
    boost::filesystem::current_path(here);
}

TEST(Log, ReportsALineThatIsNotOnDisk) {
    const LogFile log;
    testing::internal::CaptureStderr();
    Log_SetFile("/dev/full");
    EXPECT_EQ(Log_Write("x"), -10205);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("writing to logfile </dev/full> failed: "));

    Log_SetFile(log.Path().c_str());
    boost::filesystem::remove(log.Path());
    create_directory(boost::filesystem::path(log.Path()));
    testing::internal::CaptureStderr();
    EXPECT_EQ(Log_Write("x"), -10203);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::AllOf(HasSubstr("opening logfile <"), testing::EndsWith(" : x\n")));
}

TEST(Log, WaitsForNobodyWhoHoldsTheLock) {
    const LogFile log(0, 2);
    Log_Write("1");
    FileLock stopped(log.Path());
    stopped.Lock(0, FileLock::Mode::Exclusive);
    Log_Write("2");
    EXPECT_THAT(log.Messages(), ElementsAre("1", "2"));
    stopped.Unlock(0);
    Log_Write("3");
    EXPECT_THAT(log.Messages(), ElementsAre("3"));
}

/// Each copy was full when it was put aside, and together they hold the last lines of every process.
TEST(Log, LosesAndTearsNoLineWhileProcessesRotateIt) {
    constexpr int kProcesses = 4, kLines = 600, kCopies = 50, kFull = 4000;
    const LogFile log(kFull, kCopies);
    const std::string filler(100, '-');
    std::vector<Process> children;
    for (int id = 0; id < kProcesses; ++id) {
        children.emplace_back([&, id] {
            for (int line = 0; line < kLines; ++line) Log_Write("%d %d %s", id, line, filler.c_str());
        });
    }
    for (Process& child : children) EXPECT_TRUE(child.Succeeds());

    std::map<int, int> last;
    for (int number = kCopies; number >= 0; --number) {
        const std::string copy = number == 0 ? "" : std::to_string(1000 + number).replace(0, 1, ".");
        EXPECT_TRUE(number == 0 || boost::filesystem::file_size(log.Path() + copy) >= kFull) << copy;
        for (const std::string& message : log.Messages(copy)) {
            int id = -1, line = -1, length = 0;
            std::sscanf(message.c_str(), "%d %d %n", &id, &line, &length);
            ASSERT_EQ(message.substr(static_cast<std::size_t>(length)), filler);
            const int previous = std::exchange(last.try_emplace(id, line - 1).first->second, line);
            ASSERT_EQ(line, previous + 1) << "of process " << id;
        }
    }
    for (const auto& [id, line] : last) EXPECT_EQ(line, kLines - 1) << id;
    const boost::filesystem::directory_iterator files(log.Folder());
    EXPECT_EQ(std::distance(begin(files), end(files)), kCopies + 1);
}

}  // namespace
