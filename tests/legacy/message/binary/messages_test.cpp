#include <gtest/gtest.h>

#include "api/tree/tree_text.h"
#include "legacy/message/binary/reader.h"
#include "legacy/message/binary/writer.h"

namespace {

using namespace Legacy;
using Dunex::Engine::GrowingTree;
using Dunex::Engine::MtfNode;
using Dunex::Engine::OwnedTree;

/// HEAD, which belongs to the class, then a repeated segment of an optional UNIT and a mandatory PLAN:
///
///     HEAD   number
///     UNIT   name (optional), points* (optional; composite of two letters), speed as knots or as a word
///     PLAN   flags
struct Definition {
    Shared::SetDefinition head{.sfi = "HEAD",
                               .positionCount = 1,
                               .alternatives = {{.fieldId = "NUM", .occurrence = 'M', .position = 1}}};
    Shared::SetDefinition unit{
        .sfi = "UNIT",
        .positionCount = 3,
        .alternatives = {{.fieldId = "NAME", .position = 1},
                         {.fieldId = "POINT",
                          .kind = 'C',
                          .position = 2,
                          .group = 2,
                          .components = {{.fieldId = "LETTER"}, {.fieldId = "LETTER"}}},
                         {.fieldId = "KNOTS", .occurrence = 'M', .position = 3},
                         {.fieldId = "NUM", .occurrence = 'M', .position = 3}}};
    Shared::SetDefinition plan{.sfi = "PLAN",
                               .positionCount = 1,
                               .alternatives = {{.fieldId = "FLAGS", .occurrence = 'M', .position = 1}}};
    Shared::DefinitionIndex index;

    Definition() {
        index.sets.resize(Shared::kSpecialSets);
        const auto add = [this](Shared::IndexedSet row) {
            row.position = index.RowCount() + 1;
            if (!row.segmentStart) row.lastRow = row.position;
            index.sets.push_back(row);
        };
        add({.sfi = "HEAD", .occurrence = 'M', .definition = &head});
        add({.sfi = "(START)", .segmentStart = true, .repeatable = true, .lastRow = 5});
        add({.sfi = "UNIT", .parentSegment = 2, .definition = &unit});
        add({.sfi = "PLAN", .occurrence = 'M', .parentSegment = 2, .definition = &plan});
        add({.sfi = "(END)", .segmentEnd = true});
    }

    BinaryLayout Layout() const {
        return {index, 1, [](std::string_view field, std::string_view) -> std::optional<ValueEncoding> {
                    if (field == "NUM") return ValueEncoding{.type = 'U', .bitSize = 7};
                    if (field == "KNOTS") return ValueEncoding{.type = 'U', .bitSize = 7, .pIncrement = 10};
                    if (field == "NAME") return ValueEncoding{.type = 'L', .bitSize = 70};
                    if (field == "LETTER") return ValueEncoding{.type = 'F', .bitSize = 7};
                    if (field == "FLAGS") return ValueEncoding{.type = 'B', .bitSize = 3};
                    return ValueEncoding{.type = 'C'};
                }};
    }
};

/// The tree that the bits give, or the fault.
std::string Read(const Definition& definition, const std::string& data, OwnedTree* read = nullptr) {
    const BinaryLayout layout = definition.Layout();
    BitReader bits(data);
    GrowingTree tree;
    GrowingTree::Level top;
    const auto isLegal = [](const Shared::FieldAlternative& field, std::string_view value) {
        return field.fieldId != "KNOTS" || value.size() < 4;
    };
    BinaryReader reader(layout, isLegal, bits, tree);
    BinaryFault fault = reader.Read(1, layout.ClassRows(), top);
    if (fault == BinaryFault::None) fault = reader.Read(layout.ClassRows() + 1, layout.RowCount(), top);
    OwnedTree result = tree.Take();
    const std::string text =
        fault == BinaryFault::None ? TreeText(result.get()) : "fault " + std::to_string(int(fault));
    if (read) *read = std::move(result);
    return text;
}

std::string Write(const Definition& definition, const MtfNode* tree) {
    const BinaryLayout layout = definition.Layout();
    BitWriter bits;
    const auto split = [](const Shared::FieldAlternative&, std::string_view value) {
        return std::vector<std::string_view>{value.substr(0, 1), value.substr(1)};
    };
    BinaryWriter writer(layout, split, bits);
    const MtfNode* node = tree;
    const BinaryFault fault = writer.Write(1, layout.RowCount(), node);
    return fault == BinaryFault::None && !node ? bits.Bytes() : "fault " + std::to_string(int(fault));
}

TEST(BinaryMessages, ComeBackFromTheTreeBitByBit) {
    const Definition definition;
    BitWriter bits;
    bits.WriteBits(42, 7);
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
    // KNOTS would be 1200, which has a digit too many: the same bits are a NUM.
    EXPECT_EQ(
        Read(definition, bits.Bytes(), &tree),
        "S1(E1.1=42) "
        "G2(S3(E3.1=ABLE R3.2(C3.2(P3.2.1=X P3.2.2=Y)) R3.2(C3.2(P3.2.1=Z P3.2.2)) E3.3=120) S4(E4.1=101)) "
        "G2(S3(E3.1!? R3.2(C3.2?(P3.2.1 P3.2.2)) E3.4=120) S4(E4.1=010))");
    EXPECT_EQ(Write(definition, tree.get()), bits.Bytes());
}

}  // namespace
