#include "zireru4/store/store_files.h"

#include <boost/filesystem/exception.hpp>
#include <gmock/gmock.h>

#include "zireru4/store/baseline_fixture.h"

using namespace Zireru4;
namespace fs = boost::filesystem;

namespace {

TEST_F(BaselineTest, AFileThatCannotBeRemovedIsTriedFourTimesAndReportedThreeTimes) {
    fs::create_directories(baseline_ / "not empty");
    EXPECT_THROW(RemoveWithRetry(baseline_, "Trying"), fs::filesystem_error);
    std::string log = Log();
    int reports = 0;
    for (std::size_t at = 0; (at = log.find("Trying: ", at)) != std::string::npos; ++at) ++reports;
    EXPECT_EQ(reports, 3);
    EXPECT_THAT(log, testing::HasSubstr(" (" + baseline_.string() + ")\n"));
    EXPECT_NO_THROW(RemoveWithRetry(baseline_ / "missing", "Trying"));
}

}  // namespace
