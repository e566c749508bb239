#include <dunex/internal_exception.h>

#include <cerrno>
#include <memory>

#include <dunex/exception.h>
#include <gmock/gmock.h>

#include "log_file.h"
#include "runtime/report.h"

namespace {

using testing::ElementsAre;
using ZOLT::Exception;

constexpr SourceLocation kPlace{"a.cpp", "$Revision: 1 $", 12};

TEST(InternalException, LogsTheDeepestCauseFirst) {
    const LogFile log;
    const Exception deepest(kPlace, "100%s");
    const Exception middle({"b.cpp", "$Revision: 2 $", 7}, "middle", deepest);
    Exception(kPlace, "outer", middle).Log();
    Exception().Log();
    EXPECT_STREQ(Exception().what(), "No error");
    EXPECT_THAT(log.Messages(),
                ElementsAre("a.cpp $Revision: 1 $ 12: 100%s", "b.cpp $Revision: 2 $ 7: middle",
                            "a.cpp $Revision: 1 $ 12: outer"));
}

TEST(InternalException, AFailedSystemCallThrowsTheKindOfItsError) {
    EXPECT_THROW(ThrowSystemError(kPlace, "x", ENOENT), ZOLT::NotFoundException);
    EXPECT_THROW(ThrowSystemError(kPlace, "x", ENOTDIR), ZOLT::NotFoundException);
    EXPECT_THROW(ThrowSystemError(kPlace, "x", EACCES), ZOLT::PermissionException);
    EXPECT_THROW(ThrowSystemError(kPlace, "x", EPERM), ZOLT::PermissionException);
    try {
        ThrowSystemError(kPlace, "Cannot write", ENOSPC);
    } catch (const ZOLT::NotFoundException&) {
        ADD_FAILURE();
    } catch (const Exception& error) {
        EXPECT_STREQ(error.what(), "Cannot write: No space left on device");
    }
}

TEST(Reports, AreWrittenToTheLogAndThrownWhenTheyEndTheWork) {
    const LogFile log;
    ReportError(kPlace, "100%s");
    auto file = std::make_unique<std::string>("a file whose name does not outlive the call");
    try {
        ReportAndThrow({file->c_str(), "$Revision: 2 $", 7}, "end");
    } catch (const Exception& error) {
        file.reset();
        EXPECT_STREQ(error.what(), "end");
        EXPECT_STREQ(error.GetLocation().file, "a file whose name does not outlive the call");
        EXPECT_EQ(error.GetLocation().line, 7);
    }
    EXPECT_FALSE(file) << "thrown";
    EXPECT_THAT(log.Messages(),
                ElementsAre("a.cpp $Revision: 1 $ Line: 12: 100%s",
                            "a file whose name does not outlive the call $Revision: 2 $ Line: 7: end"));
}

TEST(EngineException, WritesItsLineWhenMadeAndNotWhenCopied) {
    const LogFile log;
    const Dunex::Engine::Exception first(40004, "GetSetDef", -1, "");
    const Dunex::Engine::Exception copy = first;
    EXPECT_STREQ(copy.what(), "");
    EXPECT_EQ(copy.code, 40004);
    EXPECT_STREQ(Dunex::Engine::Exception(40057, "Open", 0, "store").what(), "store");
    EXPECT_THAT(
        log.Messages(),
        ElementsAre("Error in Dunex Engine while calling: GetSetDef, status returned: -1",
                    "Error in Dunex Engine while calling: Open, status returned: 0, error in: store"));
}

}  // namespace
