#include <dunex/functions.h>
#include <gtest/gtest.h>

#include "api/tree/growing_tree.h"
#include "api/tree/tree_text.h"
#include "examples/catalogue/describe.h"
#include "legacy/message/describe_findings.h"
#include "legacy/message/processing.h"
#include "support/opened_catalogue.h"

namespace {

using namespace Legacy;
using namespace Dunex::Engine;

/// Values that consist of letters and of numbers with up to four digits.
Mission::File Catalogue() {
    const auto composite = [](const char* format, std::initializer_list<const char*> fields) {
        Mission::FieldFormat result{.number = format};
        for (const char* const field : fields) result.components.push_back({.fieldId = field});
        return result;
    };
    const auto number = [](const char* field, std::uint32_t bits) {
        return Mission::FieldEncoding{
            .fieldId = field, .type = 'U', .bitSize = bits, .pIncrement = 1, .qIncrement = 1};
    };
    const char *const letter = "0001/001", *const mayBeLetter = "0002/001", *const track = "0003/001",
                      *const hour = "0004/001";
    Mission::File file{
        .id = "2024010101",
        .formats = {composite("5001", {letter, track}), composite("5002", {track, letter, letter}),
                    composite("5003", {hour, hour}), composite("5004", {hour, mayBeLetter, hour})},
        .fields = {Mission::Elemental(letter, "LETTER", 1, 1, Mission::kLetters, 'S'),
                   Mission::Elemental(mayBeLetter, "LETTER OR NONE", 0, 1, Mission::kLetters, 'S'),
                   Mission::Elemental(track, "TRACK", 1, 4, Mission::kDigits, 'I'),
                   Mission::Elemental(hour, "HOUR OR MINUTE", 0, 2, Mission::kDigits, 'I')},
        .encodings = {{.fieldId = letter, .type = 'F', .bitSize = 7},
                      {.fieldId = mayBeLetter, .type = 'F', .bitSize = 7},
                      number(track, 14),
                      number(hour, 6)},
        .sets = {{.id = "SHIFT"}},
        .messages = {{.id = "PLAN",
                      .acnConditions = "#US1 SHIFT.#SF3 TIME < #US1 SHIFT.#SF4 UNTIL;",
                      .rows = {{.id = "SHIFT", .position = 1, .occurrence = 'M'}}}},
        .classes = {{.name = "TEST", .type = "VMF", .characterClasses = Mission::CommonCharacters()}}};
    for (const char* const field : {"5001/001", "5002/001", "5003/001", "5003/002", "5004/001"}) {
        file.fields.push_back(Mission::Composite(field, field, 1, 9));
        file.fields.back().formatClassName = "TEST";
        file.encodings.push_back({.fieldId = field, .type = 'C'});
        std::vector<Mission::Alternative>& positions = file.sets.front().alternatives;
        positions.push_back({.fieldId = field,
                             .position = static_cast<std::int32_t>(positions.size()) + 1,
                             .occurrence = 'M'});
    }
    SetClass(file, "TEST");
    return file;
}

using Components = std::vector<const char*>;

OwnedTree Shift(const std::vector<Components>& fields) {
    GrowingTree tree;
    GrowingTree::Level sets, positions{tree.Append(sets, MtfNodeKind::Set, 1)};
    for (int position = 1; const Components& field : fields) {
        GrowingTree::Level parts{tree.Append(positions, MtfNodeKind::CompositeField, 1, position)};
        for (int number = 1; const char* const value : field)
            tree.AppendValue(parts, MtfNodeKind::Component, 1, position, value, number++);
        ++position;
    }
    return tree.Take();
}

std::string Arrived(const OpenMessage& message, const MtfNode* tree) {
    std::string bits, values;
    EXPECT_EQ(FormatBinary(message, tree, bits), 0);
    OwnedTree read;
    std::vector<Finding> found;
    EXPECT_EQ(ParseBinary(message, bits, found, read), 0);
    for (const MtfNode* field = read->GetFirstChild(); field; field = field->next)
        values += GetMtfNodeValue(field) + ' ';
    return values;
}

TEST(BinaryComposites, HaveZerosWhereDigitsOfTwoNumbersMeet) {
    const OpenedCatalogue catalogue(Catalogue());
    const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("PLAN", "TEST"));
    EXPECT_EQ(Arrived(message,
                      Shift({{"P", "17"}, {"7", "K", "T"}, {"9", "5"}, {"14", "5"}, {"9", "", "5"}}).get()),
              "P17 7KT 0905 1405 0905 ");
}

TEST(BinaryComposites, AreJudgedByRulesAsTheyAreRead) {
    const OpenedCatalogue catalogue(Catalogue());
    const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("PLAN", "TEST"));
    const auto judge = [&](const Components& from, const Components& until) {
        std::vector<Finding> found;
        const OwnedTree tree = Shift({{"P", "17"}, {"7", "K", "T"}, from, until, {"9", "", "5"}});
        ValidateTree(message, tree.get(), kCheckStructure | kCheckValues | kCheckRules | kReportAllErrors, 0,
                     0, 0, found);
        return Describe(found);
    };
    EXPECT_EQ(judge({"9", "30"}, {"10", "5"}), "");
    EXPECT_EQ(judge({"10", "5"}, {"9", "30"}), "36 line 0 SHIFT.3");
    EXPECT_EQ(judge({"9", ""}, {"10", "5"}), "20 line 0 SHIFT.3");
}

}  // namespace
