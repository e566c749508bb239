#include "legacy/rules/sn/message.h"

#include <gtest/gtest.h>

#include "api/tree/tree_text.h"
#include "legacy/rules/fixture.h"

namespace Legacy {
namespace {

/// Rows as set number, enclosing segment and marks.
std::string RowsText(const std::vector<SN_SET_DEF_T>& rows) {
    std::string text;
    for (const SN_SET_DEF_T& row : rows) {
        text += std::to_string(row.setNumber) + '<' + std::to_string(row.enclosingSegment);
        if (row.segmentStart) text += 'S';
        if (row.initial) text += 'I';
        if (row.repeatable) text += '+';
        if (row.firstRepeated)
            text += std::to_string(row.firstRepeated) + '-' + std::to_string(row.lastRepeated);
        text += ' ';
    }
    return text;
}

/// Sets as number and values, with the end of the segment that they open.
std::string MessageText(const SN_MESSAGE_T& message) {
    std::string text;
    for (const SN_SET_LINE_T& line : message.lines) {
        text += std::to_string(line.setNumber);
        if (line.segmentEnd) text += '>' + std::to_string(line.segmentEnd);
        for (const SN_FIELD_T& field : line.fields)
            text += '/' + std::to_string(field.definition ? field.definition->position : 0) +
                    std::string(field.value);
        text += ' ';
    }
    return text;
}

TEST(SnMessage, CallsSegmentsByTheirFirstSet) {
    const TestDefinition definition("MSGID/M {{UNIT+/M/(O/O) |CREW/O}+ 5POS/O}+ END/O");
    EXPECT_EQ(RowsText(BuildDefArray(definition.index)), "1<0 0<0S+ 0<2S+ 2<2I+2-3 3<2I 0<2 4<2 0<2 5<0 ");
}

TEST(SnMessage, HoldsTheSetsOfATree) {
    const TestDefinition definition("MSGID/M/OO/M/O {{UNIT/M/(O/O)}+ 5POS/O}+ END/O");
    const std::vector<SN_SET_DEF_T> rows = BuildDefArray(definition.index);
    const TestMessage tree(definition,
                           "MSGID/A/B~2//{{UNIT/1//}{UNIT/2/X/Y/Z//}5POS/N//}{{UNIT/3//}}AMPN/T//END//");
    const SN_MESSAGE_T message = SnMessageOfTree(definition.index, rows, tree.Tree());
    EXPECT_EQ(MessageText(message), "1/1A/2B/3 2>4/11 2>3/12/2X/3Y/2Z 3/1N 2>5/13 996/1T 4 ");
    const std::span<const int> units = message.PlacesOf(2);
    EXPECT_EQ(std::vector<int>(units.begin(), units.end()), (std::vector<int>{2, 3, 5}));
    EXPECT_TRUE(message.PlacesOf(7).empty());
    EXPECT_EQ(message.RowsFrom(3).size(), 3u);
    EXPECT_TRUE(message.RowsFrom(996).empty());
}

}  // namespace
}  // namespace Legacy
