#include <gtest/gtest.h>

#include "api/tree/tree_text.h"
#include "legacy/message/processing.h"
#include "legacy/message/short_message.h"

namespace {

using namespace Legacy;
using namespace Dunex::Engine;

/// LIST has a mandatory field, one that is passed over when it is empty, two optional ones, of which the
/// second has a descriptor, and a mandatory one.
const std::vector<Shared::SetDefinition> kSets = {
    {.sfi = "LIST",
     .positionCount = 5,
     .alternatives = {{.occurrence = 'M', .position = 1},
                      {.occurrence = 'S', .position = 2},
                      {.occurrence = 'O', .position = 3},
                      {.descriptor = "OF", .occurrence = 'O', .position = 4},
                      {.occurrence = 'M', .position = 5}}},
    {.sfi = "TEXT", .type = 'F', .positionCount = 1, .alternatives = {{.kind = 'F', .position = 1}}},
    {.sfi = "TABLE",
     .columnHeader = "/LEFT /RIGHT/END  ",
     .type = 'C',
     .positionCount = 4,
     .alternatives = {{.justification = 'L', .position = 1, .group = 1},
                      {.justification = 'R', .position = 2, .group = 1},
                      {.kind = 'F', .justification = 'L', .position = 3, .group = 1},
                      {.justification = 'L', .position = 4, .group = 1}}},
};

class Formatter : public testing::Test {
protected:
    Formatter() { message_.index.classDefinition.max_line_length = 20; }

    /// A set with its fields; null for one without value.
    static MtfNode* Set(int row, std::initializer_list<const char*> values) {
        return AddFields(CreateSetNode(row), row, values);
    }
    static MtfNode* Row(std::initializer_list<const char*> values) {
        return AddFields(CreateFieldGroupNode(3, 1), 3, values);
    }

    std::string Write(MtfNode* owned, bool complete = false) {
        const OwnedTree tree(owned);
        const MessageGrammar grammar = message_.Grammar();
        std::string text;
        if (FormatText(grammar, tree.get(), complete, text) == 20004) text += " incomplete";
        const int lines = 1 + static_cast<int>(std::ranges::count(text, '\n'));
        EXPECT_TRUE(HasMoreLines(grammar, tree.get(), lines - 1));
        EXPECT_FALSE(HasMoreLines(grammar, tree.get(), lines));
        return text;
    }

    ShortMessage message_{"LIST* TEXT* TABLE*", {}, kSets};

private:
    static MtfNode* AddFields(MtfNode* parent, int row, std::initializer_list<const char*> values) {
        int entry = 0;
        for (const char* const value : values) parent->AddChild(Field(row, ++entry, value));
        return parent;
    }
};

TEST_F(Formatter, EndsASetBehindItsLastValue) {
    EXPECT_EQ(Write(Set(1, {"A", "B", "C", "D", "E"})), "LIST/A/B/C/OF:D/E//");
    EXPECT_EQ(Write(Set(1, {"A", nullptr, "C", nullptr})), "LIST/A/C//");
    EXPECT_EQ(Write(Set(1, {"A", nullptr, nullptr, "D"})), "LIST/A/-/OF:D//");
    EXPECT_EQ(Write(Set(1, {"A", "-", "-", "-"})), "LIST/A/-/-/-//");
    // A mandatory field shows that it is empty, unless the host says that this does not matter.
    EXPECT_EQ(Write(Set(1, {nullptr})), "LIST/-// incomplete");
    EXPECT_EQ(Write(Set(1, {"A", nullptr, nullptr, nullptr, nullptr})), "LIST/A/-/-/-// incomplete");
    EXPECT_EQ(Write(Set(1, {nullptr}), true), "LIST//");
    // So does an optional one in front of it.
    EXPECT_EQ(Write(Set(1, {"A", nullptr, nullptr, "D", "E"})), "LIST/A/-/OF:D/E// incomplete");
}

TEST_F(Formatter, BreaksLinesWhereTheyWouldBecomeTooLong) {
    EXPECT_EQ(Write(Set(1, {"ABCDEFGH", "IJKLM", "N", nullptr})), "LIST/ABCDEFGH/IJKLM\n/N//");
    // The end of the set stays with the last field.
    EXPECT_EQ(Write(Set(1, {"ABCDEFGH", "IJK"})), "LIST/ABCDEFGH/IJK//");
    EXPECT_EQ(Write(Set(1, {"ABCDEFGH", "IJKLM"})), "LIST/ABCDEFGH\n/IJKLM//");
    EXPECT_EQ(Write(Set(2, {"ONE TWO\nTHREE"})), "TEXT/ONE TWO\nTHREE//");
    EXPECT_EQ(Write(Set(2, {"SEVERAL WORDS IN A ROW AND MORE"})),
              "TEXT/\nSEVERAL WORDS IN A\nROW AND MORE//");
    EXPECT_EQ(Write(Set(2, {"ABCDEFGHIJKLMNOPQRSTUVWXYZ"})), "TEXT/\nABCDEFGHIJKLMNOPQRST\nUVWXYZ//");
}

TEST_F(Formatter, FillsColumns) {
    EXPECT_EQ(Write(With(CreateSetNode(3),
                         {Row({"A", "B", "C"}), Row({"D", nullptr, "E"}), Row({"F", "G", nullptr})})),
              "TABLE\n/LEFT /RIGHT/END\n/A    /    B/C\n/D    /    -/E\n/F    /    G//");
    // The rest of a row that is too long would be a row of its own.
    message_.index.classDefinition.max_line_length = 13;
    EXPECT_EQ(Write(With(CreateSetNode(3), {Row({"A", "B", "TWO\nWORDS", "C"}), Row({"D", "E", "F"})})),
              "TABLE\n/LEFT /RIGHT/END\n/A    /    B/TWO WORDS/C\n/D    /    E/F\n//");
    message_.index.classDefinition.max_line_length = 20;
    // The mark alone would end the table, so an empty row keeps its cells.
    std::strcpy(message_.index.classDefinition.set_continuation, ">");
    EXPECT_EQ(
        Write(With(CreateSetNode(3), {Row({nullptr, nullptr, nullptr}), Row({"-", "-", "-"}), Row({"A"})})),
        "TABLE\n>/LEFT /RIGHT/END\n>/-    /    -/-    \n>/-    /    -/-\n>/A//");
}

}  // namespace
