#include <gtest/gtest.h>

#include "shared/message_view/definition_index.h"

namespace {

using namespace Shared;

DefinitionIndex TwoRows() {
    DefinitionIndex index;
    index.sets = {{.sfi = "UNRECOG", .setNumber = 995},
                  {.sfi = "AMPN", .className = "A", .setNumber = 996},
                  {.setNumber = 997},
                  {.setNumber = 998},
                  {.sfi = "UNIT", .className = "A", .position = 1},
                  {.sfi = "UNIT", .className = "B", .position = 2}};
    return index;
}

TEST(DefinitionIndex, FindsRowsAndSpecialSetsByTheirNumbers) {
    const DefinitionIndex index = TwoRows();
    EXPECT_EQ(index.FindSet(2)->className, "B");
    EXPECT_EQ(index.FindSet(996)->sfi, "AMPN");
    for (const int unknown : {-1, 0, 3, 994, 999}) EXPECT_EQ(index.FindSet(unknown), nullptr) << unknown;
    for (const int number : {1, 995, 998}) EXPECT_EQ(DefinitionIndex().FindSet(number), nullptr) << number;
}

TEST(DefinitionIndex, ForcesTheValueOfTheFirstDefaultThatNamesTheField) {
    DefinitionIndex index = TwoRows();
    index.defaults = {{1, 1, '!', "CLASS"}, {1, 1, '!', "MESSAGE"}, {1, 2, '=', "OFFERED"}};
    SetDefinition unit;
    unit.defaults = {{0, 2, '!', "SET"}, {0, 3, '!', "SET"}};
    index.sets[4].definition = &unit;
    const auto forced = [&](int position) {
        return index.ForcedValue(index.sets[4], {.position = position}, 1).value_or("none");
    };
    EXPECT_EQ(forced(1), "CLASS");
    EXPECT_EQ(forced(2), "none");
    EXPECT_EQ(forced(3), "SET");
    EXPECT_EQ(forced(4), "none");
}

}  // namespace
