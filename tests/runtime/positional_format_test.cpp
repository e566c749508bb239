#include <gtest/gtest.h>

#include "runtime/positional_format.h"

namespace {

TEST(FormatPositional, PutsArgumentsAtTheirPlaces) {
    EXPECT_EQ(FormatPositional("%2$s %1$s", "A", std::string("B")), "B A");
    EXPECT_EQ(FormatPositional("%1$d %1$i %1$u %1$x %1$X %1$s", -1), "-1 -1 4294967295 ffffffff FFFFFFFF -1");
    EXPECT_EQ(FormatPositional("<%1$c%2$d%3$s>", 'c', "text", static_cast<const char*>(nullptr)), "<ctext>");
    EXPECT_EQ(FormatPositional("100% of %1$s%", "A"), "100% of A%");
}

TEST(FormatPositional, LeavesAllElseAsText) {
    for (const std::string format : {"%1$n", "%0$s", "%2$s", "%257$s", "%99999999999999999999$s", "%-1$s",
                                     "%1$", "%1", "%", "%s", "%%1$f"}) {
        EXPECT_EQ(FormatPositional(format, "A"), format);
    }
}

}  // namespace
