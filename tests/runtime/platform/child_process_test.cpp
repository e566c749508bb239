#include "runtime/platform/child_process.h"

#include <gtest/gtest.h>

#include "process.h"
#include "runtime/platform/standard_streams.h"

namespace {

/// Else it would print into the first file that it opens.
TEST(ChildProcess, HasStandardStreamsAlsoWhenItsHostHasNone) {
    const std::string areThere = "for s in 0 1 2; do test /dev/null -ef /proc/self/fd/$s || exit 1; done";
    for (const bool arePlacesKept : {false, true}) {
        EXPECT_TRUE(Process([&] {
                        for (const int stream : {0, 1, 2}) close(stream);
                        if (arePlacesKept) KeepClosedStreamsFree();
                        EXPECT_EQ(RunProgram({"/bin/sh", "-c", areThere}), 0);
                    }).Succeeds());
    }
}

}  // namespace
