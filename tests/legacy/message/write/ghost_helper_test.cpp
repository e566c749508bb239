#include <string>

#include <dunex/release.h>
#include <gtest/gtest.h>

#include "api/tree/tree_text.h"
#include "legacy/message/processing.h"
#include "legacy/message/short_message.h"

namespace {

using namespace Dunex::Engine;

/// "2:8-10(...)": rows 8 to 10 behind the second node, and what could stand in the segment before that place.
std::string Describe(const GHOST_ITEM_T* item) {
    std::string text;
    for (; item; item = item->next) {
        text += ' ' + std::to_string(item->position) + ':' + std::to_string(item->first);
        text += '-' + std::to_string(item->last);
        if (item->children) text += '(' + Describe(item->children) + " )";
    }
    return text;
}

TEST(LegacyGhosts, OfferNoSegmentTwiceThatMayComeOnce) {
    // rows:              1 23 4  6   8 9
    ShortMessage message("A ((B) C?) (D)*");
    const OwnedTree tree = Own(With(CreateSegmentNode(2), {With(CreateSegmentNode(3), {CreateSetNode(4)})}));
    tree->AddSibling(With(CreateSegmentNode(8), {CreateSetNode(9)}));
    const Owned<GHOST_ITEM_T> ghosts = Legacy::ListGhosts(message.Grammar(), tree.get(), false);
    EXPECT_EQ(Describe(ghosts.get()), " 0:1-1 1:2-0( 1:6-6 ) 2:8-10");
}

TEST(LegacyGhosts, OfferWhatAGroupInAnyOrderLacks) {
    // rows:              1  2  3  4  5  6
    ShortMessage message("A {B? C? D? E*} F?");
    const auto describe = [&](std::vector<int> sets) {
        const OwnedTree tree = Own(CreateSetNode(1));
        for (const int row : sets) tree->AddSibling(CreateSetNode(row));
        return Describe(Legacy::ListGhosts(message.Grammar(), tree.get(), false).get());
    };
    EXPECT_EQ(describe({}), " 1:2-6");
    EXPECT_EQ(describe({3}), " 1:2-2 1:4-5 2:2-2 2:4-5 2:6-6");
    EXPECT_EQ(describe({4, 2}), " 1:3-3 1:5-5 2:3-3 2:5-5 3:3-3 3:5-5 3:6-6");
    EXPECT_EQ(describe({6}), " 1:2-5");
}

}  // namespace
