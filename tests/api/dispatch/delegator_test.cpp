/*
 * Counts how often a Delegator refreshes its two delegates as frames open. An outermost Frame
 * refreshes both, a nested one neither, and this holds again after an exception has closed them.
 */
#include <gtest/gtest.h>

#include "api/dispatch/delegator.h"

namespace Dunex::Engine {
namespace {

struct CountingBackEnd final : Delegate {
    int refreshed = 0;
    void Refresh() override { ++refreshed; }
};

TEST(Calls, TakeOverChangesAtTheirBeginningButNotInsideAnotherOne) {
    const auto legacy = std::make_shared<CountingBackEnd>(), standards = std::make_shared<CountingBackEnd>();
    Delegator delegator({legacy, standards});
    const auto refreshed = [&] { return std::pair(legacy->refreshed, standards->refreshed); };
    try {
        const Delegator::Frame outer(delegator);
        EXPECT_EQ(refreshed(), std::pair(1, 1));
        const Delegator::Frame inner(delegator);
        throw 0;
    } catch (int) {
    }
    EXPECT_EQ(refreshed(), std::pair(1, 1));
    // The exception unwound both frames, so this temporary one is outermost again and raises both
    // counts from 1 to 2.
    EXPECT_EQ(&Delegator::Frame(delegator)->BackEndOf("1"), legacy.get());
    EXPECT_EQ(refreshed(), std::pair(2, 2));
}

}  // namespace
}  // namespace Dunex::Engine
