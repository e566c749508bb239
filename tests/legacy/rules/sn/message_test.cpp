#include "legacy/rules/sn/message.h"

#include <gtest/gtest.h>

#include "api/tree/tree_text.h"
#include "legacy/rules/fixture.h"

namespace Legacy {
namespace {

/// Sets as number and values, then where segments and sets stand.
std::string MessageText(const SnMessage& message) {
    std::string text;
    for (int place = 1; place <= message.SetCount(); ++place) {
        const SnSet& set = message.Set(place);
        text += std::to_string(set.number);
        for (const SnField& field : set.fields)
            text += '/' + std::to_string(field.definition ? field.definition->position : 0) +
                    std::string(field.value);
        text += ' ';
    }
    for (int row = 1; row <= message.Index().RowCount(); ++row) {
        text += '|';
        for (const SnPlace& place : message.Places(row))
            text += ' ' + std::to_string(place.firstSet) + '-' + std::to_string(place.lastSet);
    }
    return text;
}

TEST(SnMessage, HoldsTheSetsOfATree) {
    const TestDefinition definition("MSGID/M/OO/M/O {{UNIT/M/(O/O)}+ 5POS/O}+ END/O");
    const TestMessage tree(definition,
                           "MSGID/A/B~2//{{UNIT/1//}{UNIT/2/X/Y/Z//}5POS/N//}{{UNIT/3//}}AMPN/T//END//");
    EXPECT_EQ(MessageText(SnMessageOfTree(definition.index, tree.Tree())),
              "1/1A/2B/3 2/11 2/12/2X/3Y/2Z 3/1N 2/13 996/1T 4 "
              "| 1-1| 2-4 5-5| 2-2 3-3 5-5| 2-2 3-3 5-5|| 4-4|| 7-7");
}

}  // namespace
}  // namespace Legacy
