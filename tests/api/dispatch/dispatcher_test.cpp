/*
 * Uses two counting back-ends to check that a Dispatcher refreshes them when a call begins but not
 * when a further Frame opens inside it, so that their state cannot change halfway through.
 */
#include <gtest/gtest.h>

#include "api/dispatch/dispatcher.h"

namespace Dunex::Engine {
namespace {

struct CountingBackEnd final : BackEnd {
    int refreshed = 0;
    void Refresh() override { ++refreshed; }
};

TEST(Calls, TakeOverChangesAtTheirBeginningButNotInsideAnotherOne) {
    const auto legacy = std::make_shared<CountingBackEnd>(), standards = std::make_shared<CountingBackEnd>();
    Dispatcher dispatcher({legacy, standards});
    const auto refreshed = [&] { return std::pair(legacy->refreshed, standards->refreshed); };
    try {
        const Dispatcher::Frame outer(dispatcher);
        EXPECT_EQ(refreshed(), std::pair(1, 1));
        const Dispatcher::Frame inner(dispatcher);
        throw 0;
    } catch (int) {
    }
    EXPECT_EQ(refreshed(), std::pair(1, 1));
    // A nesting level left over from the exception would make this frame look like an inner one,
    // and the counts would stay at 1.
    EXPECT_EQ(&Dispatcher::Frame(dispatcher)->BackEndOf("1"), legacy.get());
    EXPECT_EQ(refreshed(), std::pair(2, 2));
}

}  // namespace
}  // namespace Dunex::Engine
