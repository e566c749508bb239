#include <gmock/gmock.h>

#include "zireru4/accepted_standard.h"

namespace Dunex::Engine {
namespace {

TEST(Import, LeavesOneLineInTheLog) {
    const AcceptedStandard standard;
    EXPECT_THAT(standard.Log(), testing::ElementsAre(testing::HasSubstr("Import schema, File: ")));
}

}  // namespace
}  // namespace Dunex::Engine
