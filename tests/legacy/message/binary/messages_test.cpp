#include <random>
#include <utility>

#include <gtest/gtest.h>

#include "api/plain/error_codes.h"
#include "api/tree/tree_text.h"
#include "examples/catalogue/describe.h"
#include "legacy/message/binary/bits.h"
#include "legacy/message/processing.h"
#include "support/opened_catalogue.h"

namespace {

using namespace Legacy;
using Dunex::Engine::CreateSetNode, Dunex::Engine::MtfNode, Dunex::Engine::OwnedTree;

/// HEAD, which belongs to the class, then a repeated segment of an optional UNIT and a mandatory PLAN:
///
///     HEAD   number
///     UNIT   name (optional), points* (optional; composite of two letters), speed as knots, which says that
///            it must come, or as a number
///     PLAN   flags
Mission::File Catalogue() {
    const auto number = [](const char* field, std::uint32_t p) {
        return Mission::FieldEncoding{
            .fieldId = field, .type = 'U', .bitSize = 7, .pIncrement = p, .qIncrement = 1};
    };
    Mission::File file{
        .id = "2024010101",
        .codes = {{.key = 1, .code = "[0 THROUGH 999]"}},
        .formats = {{.number = "5001", .components = {{.fieldId = "0004/001"}, {.fieldId = "0004/001"}}}},
        .fields = {Mission::Elemental("0001/001", "NUMBER", 1, 4, Mission::kDigits, 'I'),
                   Mission::Elemental("0002/001", "KNOTS", 1, 4, Mission::kDigits, 'I', Mission::Keys(1, 1)),
                   Mission::Elemental("0003/001", "NAME", 1, 10, Mission::kAny, 'S'),
                   Mission::Elemental("0004/001", "LETTER", 0, 1, Mission::kLetters, 'S'),
                   Mission::Elemental("0005/001", "FLAGS", 3, 3, Mission::kDigits, 'S'),
                   Mission::Composite("5001/001", "POINT", 1, 2)},
        .encodings = {number("0001/001", 1),
                      number("0002/001", 10),
                      {.fieldId = "0003/001", .type = 'L', .bitSize = 70},
                      {.fieldId = "0004/001", .type = 'F', .bitSize = 7},
                      {.fieldId = "0005/001", .type = 'B', .bitSize = 3},
                      {.fieldId = "5001/001", .type = 'C'}},
        .sets = {{.id = "HEAD", .alternatives = {{.fieldId = "0001/001", .position = 1, .occurrence = 'M'}}},
                 {.id = "UNIT",
                  .alternatives = {{.fieldId = "0003/001", .position = 1, .occurrence = 'O'},
                                   {.fieldId = "5001/001", .position = 2, .occurrence = 'O', .repeated = '*'},
                                   {.fieldId = "0002/001", .position = 3, .occurrence = 'M'},
                                   {.fieldId = "0001/001", .position = 3, .occurrence = 'O'}}},
                 {.id = "PLAN", .alternatives = {{.fieldId = "0005/001", .position = 1, .occurrence = 'M'}}}},
        .messages = {{.id = "MOVE",
                      .rows = {{.id = "(START)", .position = 2, .occurrence = 'O', .repetition = '*'},
                               {.id = "UNIT", .position = 3, .occurrence = 'O', .repetition = '-'},
                               {.id = "PLAN", .position = 4, .occurrence = 'M', .repetition = '-'},
                               {.id = "(END)", .position = 5, .occurrence = 'O', .repetition = '*'}}}},
        .classes = {{.name = "TEST",
                     .type = "VMF",
                     .rows = {{.id = "HEAD", .position = 1, .occurrence = 'M', .repetition = '-'}},
                     .characterClasses = Mission::CommonCharacters()}}};
    file.fields.back().formatClassName = "TEST";
    SetClass(file, "TEST");
    return file;
}

TEST(BinaryMessages, ComeBackFromTheTreeBitByBit) {
    const OpenedCatalogue catalogue(Catalogue());
    const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("MOVE", "TEST"));
    BitWriter bits;
    bits.WriteBits(42, 7);
    bits.AlignToByte();       // behind the sets of the class
    bits.WriteBits(0b11, 2);  // the segment is there, and another one follows
    bits.WriteBits(0b11, 2);  // UNIT and its name are there
    bits.WriteString7("ABLE", 10);
    bits.WriteBits(0b11, 2);  // points: there, another follows
    bits.WriteChars7("XY", 2);
    bits.WriteBit(false);
    bits.WriteChars7("Z", 2);
    bits.WriteBits(12, 7);
    bits.WriteBits(0b101, 3);
    bits.WriteBits(0b10, 2);  // the last segment, with a UNIT
    bits.WriteBits(0, 2);     // without name and points
    bits.WriteBits(120, 7);
    bits.WriteBits(0b010, 3);

    OwnedTree tree;
    std::vector<Finding> found;
    EXPECT_EQ(ParseBinary(message, bits.Bytes(), found, tree), 0);
    // KNOTS would be 1200, which is not legal: the same bits are a NUMBER.
    EXPECT_EQ(
        TreeText(tree.get()),
        "S1(E1.1=42) "
        "G2(S3(E3.1=ABLE R3.2(C3.2(P3.2.1=X P3.2.2=Y)) R3.2(C3.2(P3.2.1=Z P3.2.2)) E3.3=120) S4(E4.1=101)) "
        "G2(S3(E3.1!? R3.2(C3.2?(P3.2.1 P3.2.2)) E3.4=120) S4(E4.1=010))");
    std::string written;
    EXPECT_EQ(FormatBinary(message, tree.get(), written), 0);
    EXPECT_EQ(written, bits.Bytes());

    // A host has taken out the row of points that the last UNIT does not have.
    MtfNode* const unit = tree->next->next->GetFirstChild();
    MtfNode* const name = unit->GetFirstChild();
    const OwnedTree points(std::exchange(name->next, name->next->next));
    points->next = nullptr;
    EXPECT_EQ(FormatBinary(message, tree.get(), written), 0);
    EXPECT_EQ(written, bits.Bytes());

    // It has typed the name anew, beside the empty one.
    MtfNode* const typed = Field(3, 1, "BAKER");
    typed->next = std::exchange(name->next, typed);
    EXPECT_EQ(FormatBinary(message, tree.get(), written), Status::kBinaryMessageFailed);
    typed->SetValue(nullptr);
    EXPECT_EQ(FormatBinary(message, tree.get(), written), 0);
    EXPECT_EQ(written, bits.Bytes());

    // A field that does not repeat needs its node.
    const OwnedTree names(std::exchange(unit->firstChild, typed->next));
    typed->next = nullptr;
    EXPECT_EQ(FormatBinary(message, tree.get(), written), Status::kBinaryMessageFailed);
}

/// A report of a number, and `more` optional sets and segments behind it by turns.
Mission::File Edition(std::uint32_t bits, int more) {
    Mission::File file{
        .id = "2024010101",
        .fields = {Mission::Elemental("0001/001", "NUMBER", 1, 5, Mission::kDigits, 'I')},
        .encodings =
            {{.fieldId = "0001/001", .type = 'U', .bitSize = bits, .pIncrement = 1, .qIncrement = 1}},
        .sets = {{.id = "ONE", .alternatives = {{.fieldId = "0001/001", .position = 1, .occurrence = 'M'}}}},
        .messages = {{.id = "REPORT", .rows = {{.id = "ONE", .occurrence = 'M', .repetition = '-'}}}},
        .classes = {{.name = "TEST", .type = "VMF", .characterClasses = Mission::CommonCharacters()}}};
    std::vector<Mission::Row>& rows = file.messages.front().rows;
    for (int i = 0; i < more; ++i) {
        if (i % 2) rows.push_back({.id = "(START)", .occurrence = 'O', .repetition = '*'});
        rows.push_back({.id = "ONE", .occurrence = i % 2 ? 'M' : 'O', .repetition = '-'});
        if (i % 2) rows.push_back({.id = "(END)", .occurrence = 'O', .repetition = '*'});
    }
    for (std::int32_t position = 1; Mission::Row & row : rows) row.position = position++;
    SetClass(file, "TEST");
    return file;
}

TEST(BinaryMessages, AreReadByThoseWhoseEditionEndsEarlierOrLater) {
    std::mt19937 random(46);
    const auto below = [&](int end) { return std::uniform_int_distribution(0, end - 1)(random); };
    for (int i = 0; i < 60; ++i) {
        const int bits = 1 + below(16), sent = below(12), known = below(12);
        SCOPED_TRACE(testing::Message() << bits << " bits, " << sent << " and " << known << " sets more");
        const OpenedCatalogue sender(Edition(static_cast<std::uint32_t>(bits), sent)),
            receiver(Edition(static_cast<std::uint32_t>(bits), known));
        const auto open = [](const OpenedCatalogue& catalogue) {
            return OpenMessage(*catalogue, *catalogue->Root().messages.Find("REPORT", "TEST"));
        };
        const auto setOf = [&](int row) {
            return With(CreateSetNode(row), {Field(row, 1, std::to_string(below(1 << bits)).c_str())});
        };
        const OwnedTree report(setOf(1));
        const auto arrives = [&] {
            std::string data;
            EXPECT_EQ(FormatBinary(open(sender), report.get(), data), 0);
            OwnedTree read;
            std::vector<Finding> found;
            ParseBinary(open(receiver), data, found, read);
            return read && TreeText(read.get()) == TreeText(report.get());
        };
        EXPECT_TRUE(arrives());
        if (sent == 0) continue;
        report->AddSibling(setOf(2));
        EXPECT_EQ(arrives(), known > 0);  // the receiver must not lose it
    }
}

}  // namespace
