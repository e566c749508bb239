#include <dunex/functions.h>
#include <gtest/gtest.h>

#include "api/plain/error_codes.h"
#include "api/tree/tree_text.h"
#include "examples/catalogue/describe.h"
#include "legacy/message/describe_findings.h"
#include "legacy/message/processing.h"
#include "legacy/message/random_definition.h"
#include "legacy/message/short_message.h"
#include "support/opened_catalogue.h"

namespace {

using namespace Legacy;
using namespace Dunex::Engine;

constexpr int kDefinitions = 1000;

std::string IdOf(int number) {
    return "M" + std::to_string(number);
}

std::vector<Mission::Row> RowsOf(const Shared::DefinitionIndex& index) {
    std::vector<Mission::Row> rows;
    for (int number = 1; number <= index.RowCount(); ++number) {
        const Shared::IndexedSet& set = *index.FindSet(number);
        Mission::Row& row = rows.emplace_back();
        row.id = set.sfi;
        row.className = "TEST";
        row.position = number;
        row.occurrence = set.occurrence;
        row.repetition = set.repeatable ? (set.initial ? '+' : '*') : (set.initial ? 'I' : '-');
        if (set.sequenceGroupStart > 0) row.sequence = static_cast<char>('A' + set.sequenceGroupStart % 26);
    }
    return rows;
}

/// A message for each seed, with sets A to D that have one field. MORE may stand behind each of them, and END
/// behind the message.
Mission::File RandomCatalogue() {
    Mission::File file;
    file.id = "2024010101";
    file.fields = {Mission::Elemental("0001/001", "WORD", 1, 5, Mission::kLetters, 'S')};
    for (const char* const sfi : {"A", "B", "C", "D", "MORE", "END"}) {
        file.sets.push_back({.id = sfi,
                             .name = sfi,
                             .alternatives = {{.fieldId = "0001/001", .position = 1, .occurrence = 'O'}}});
    }
    for (int seed = 0; seed < kDefinitions; ++seed) {
        const ShortMessage definition(RandomDefinition(static_cast<unsigned>(seed)).Text());
        file.messages.push_back({.id = IdOf(seed), .rows = RowsOf(definition.index)});
    }
    file.classes = {{.name = "TEST",
                     .fieldMarker = '/',
                     .noDataMarker = '-',
                     .descriptorMarker = ':',
                     .endOfSetMarker = "//",
                     .maximumLineLength = 69,
                     .setInformation = "MORE",
                     .setInformationClass = "TEST",
                     .messageInformation = "END",
                     .messageInformationClass = "TEST",
                     .type = "USMTF",
                     .characterClasses = Mission::CommonCharacters()}};
    SetClass(file, "TEST");
    return file;
}

/// A legal message of one of the definitions, read.
struct LegalMessage {
    LegalMessage(const Catalogue& catalogue, int seed)
        : open(catalogue, *catalogue.Root().messages.Find(IdOf(seed), "TEST")) {
        RandomDefinition chance(static_cast<unsigned>(seed));
        definition = chance.Text();
        std::string sets;
        chance.Message(open.grammar.Index(), 0, sets);
        for (const char c : sets) {
            text += c == ' ' ? std::string("/X//\n") : std::string(1, c);
            if (c == ' ' && chance.Number(0, 3) == 0) text += "MORE/X//\n";
        }
        if (!text.empty() && chance.Number(0, 3) == 0) text += "END/X//\n";
        tree = Read(text);
    }

    OwnedTree Read(const std::string& ofText) const {
        std::vector<Finding> found;
        OwnedTree result;
        EXPECT_EQ(ParseText(open, ofText, {}, found, result), 0) << definition << ":\n" << ofText;
        return result;
    }

    std::string Write() const {
        std::string written;
        EXPECT_EQ(FormatText(open.grammar, tree.get(), false, written), 0);
        return written;
    }

    /// What is wrong with the tree; empty for a right one.
    std::string Judge() const {
        std::vector<Finding> found;
        ValidateTree(open, tree.get(), kCheckStructure | kCheckValues | kReportAllErrors, 0, 0, 0, found);
        return found.empty() ? "" : Describe(found) + '\n' + definition + '\n' + TreeText(tree.get());
    }

    OpenMessage open;
    std::string definition, text;
    OwnedTree tree;
};

/// A set with a value, or a segment with its first row and what must come.
MtfNode* NewNode(const Shared::DefinitionIndex& index, int row) {
    if (!index.FindSet(row)->segmentStart) return With(CreateSetNode(row), {Field(row, 1, "X")});
    MtfNode* const segment = CreateSegmentNode(row);
    for (int inner = row + 1; inner < index.FindSet(row)->lastRow; ++inner) {
        const Shared::IndexedSet& set = *index.FindSet(inner);
        const bool comes = inner == row + 1 || set.occurrence == 'M';
        if (!set.segmentEnd && set.parentSegment == row && comes) segment->AddChild(NewNode(index, inner));
    }
    return segment;
}

/// Puts each thing that could be inserted into its place, one at a time.
template <class Check>
void InsertEach(const Shared::DefinitionIndex& index, const GHOST_ITEM_T* ghosts, OwnedTree& tree,
                MtfNode* parent, Check check) {
    for (; ghosts; ghosts = ghosts->next) {
        MtfNode* before = nullptr;
        MtfNode* behind = parent ? parent->firstChild : tree.get();
        for (int i = 0; i < ghosts->position; ++i, behind = behind->next) before = behind;
        const auto link = [&](MtfNode* node) {
            if (before)
                before->next = node;
            else if (parent)
                parent->firstChild = node;
            else
                static_cast<void>(tree.release()), tree.reset(node);
        };
        if (ghosts->children) InsertEach(index, ghosts->children, tree, before, check);
        for (int row = ghosts->first; row <= ghosts->last; ++row) {
            if (index.FindSet(row)->segmentEnd) continue;
            EXPECT_FALSE(behind && behind->GetProd() == kSetInformation)
                << "between a set and what tells more";
            MtfNode* const added = NewNode(index, row);
            added->parent = parent;
            added->next = behind;
            link(added);
            check(row);
            link(behind);
            added->next = nullptr;
            MtfNode::DeleteMtfNode(added);
            if (index.FindSet(row)->segmentStart) row = index.FindSet(row)->lastRow;
        }
    }
}

TEST(LegalMessages, AreRightAndStayRightWithWhatCouldBeInserted) {
    const OpenedCatalogue catalogue(RandomCatalogue());
    int inserted = 0;
    for (int seed = 0; seed < kDefinitions; ++seed) {
        LegalMessage message(*catalogue, seed);
        if (message.text.empty()) continue;
        ASSERT_EQ(message.Judge(), "");
        ASSERT_EQ(message.Write() + "\n", message.text);

        const Owned<GHOST_ITEM_T> ghosts = ListGhosts(message.open.grammar, message.tree.get(), false);
        InsertEach(message.open.grammar.Index(), ghosts.get(), message.tree, nullptr, [&](int row) {
            ++inserted;
            EXPECT_EQ(message.Judge(), "") << "with row " << row;
            message.Read(message.Write());
        });
        if (HasFailure()) break;
    }
    EXPECT_GT(inserted, 3'000);
}

}  // namespace
