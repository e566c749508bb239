#include <cstdlib>
#include <iostream>
#include <string>
#include <vector>

#include <fnmatch.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

// Runs each test in a process of its own, as ctest does. Tests of this folder are hosts: the engine keeps
// their settings and what it has opened until the process ends, and hosts that they start would share it.

namespace {

bool MatchesAny(const std::string& name, const std::string& patterns) {
    for (std::size_t start = 0, end = 0; end != patterns.npos; start = end + 1) {
        end = patterns.find(':', start);
        const std::string pattern = patterns.substr(start, end == patterns.npos ? end : end - start);
        if (fnmatch(pattern.c_str(), name.c_str(), 0) == 0) return true;
    }
    return false;
}

/// Those that --gtest_filter chooses.
std::vector<std::string> ChosenTests() {
    const std::string filter = GTEST_FLAG_GET(filter);
    const std::size_t minus = filter.find('-');
    const std::string wanted = minus == 0 ? "*" : filter.substr(0, minus);
    const std::string unwanted = minus == filter.npos ? "" : filter.substr(minus + 1);
    std::vector<std::string> chosen;
    const testing::UnitTest& all = *testing::UnitTest::GetInstance();
    for (int i = 0; i < all.total_test_suite_count(); ++i) {
        const testing::TestSuite& suite = *all.GetTestSuite(i);
        for (int j = 0; j < suite.total_test_count(); ++j) {
            const std::string name = std::string(suite.name()) + "." + suite.GetTestInfo(j)->name();
            if (MatchesAny(name, wanted) && !MatchesAny(name, unwanted)) chosen.push_back(name);
        }
    }
    return chosen;
}

bool RunAlone(const std::string& test) {
    const pid_t child = fork();
    if (child == 0) {
        GTEST_FLAG_SET(filter, test);
        GTEST_FLAG_SET(brief, true);
        std::exit(RUN_ALL_TESTS());
    }
    int status = -1;
    waitpid(child, &status, 0);
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

}  // namespace

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    const std::vector<std::string> tests = ChosenTests();
    if (GTEST_FLAG_GET(list_tests) || tests.size() < 2) return RUN_ALL_TESTS();

    std::vector<std::string> failed;
    for (const std::string& test : tests) {
        if (!RunAlone(test)) failed.push_back(test);
    }
    std::cout << tests.size() << " tests, " << failed.size() << " failed\n";
    for (const std::string& test : failed) std::cout << "  " << test << "\n";
    return failed.empty() ? 0 : 1;
}
