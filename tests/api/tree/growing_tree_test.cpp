#include "api/tree/growing_tree.h"

#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "api/tree/tree_text.h"

using namespace Dunex::Engine;

namespace {

/// Sets with one field each, whose value is the number of its set.
OwnedTree Sets(int count) {
    GrowingTree tree;
    GrowingTree::Level sets;
    for (int i = 1; i <= count; ++i) {
        GrowingTree::Level fields{tree.Append(sets, MtfNodeKind::Set, i)};
        tree.AppendValue(fields, MtfNodeKind::ElementalField, i, 1, std::to_string(i));
    }
    return tree.Take();
}

TEST(GrowingTree, HasTheNodesOfEachLevelInTheOrderInWhichTheyCame) {
    const std::string longText(2 * NodeMemory::kLongestValue, 'X');
    GrowingTree tree;
    GrowingTree::Level top;
    GrowingTree::Level inside{tree.Append(top, MtfNodeKind::Segment, 1)};
    GrowingTree::Level fields{tree.Append(inside, MtfNodeKind::Set, 2)};
    tree.Append(top, MtfNodeKind::Set, 3);
    tree.AppendValue(fields, MtfNodeKind::ElementalField, 2, 1, "");
    GrowingTree::Level parts{tree.Append(fields, MtfNodeKind::CompositeField, 2, 2)};
    tree.AppendValue(parts, MtfNodeKind::Component, 2, 2, "A", 1);
    tree.AppendValue(fields, MtfNodeKind::ElementalField, 2, 3, longText);
    tree.Append(fields, MtfNodeKind::ElementalField, 2, 4);
    EXPECT_EQ(TreeText(tree.First()), "G1(S2(E2.1= C2.2(P2.2.1=A) E2.3=" + longText + " E2.4)) S3");
    const OwnedTree taken = tree.Take();
    EXPECT_EQ(taken->GetFirstChild()->GetFirstChild()->parent, taken->GetFirstChild());
}

TEST(GrowingTree, HasNodesThatCanBeChangedMovedAndReleasedOneByOne) {
    OwnedTree tree = Sets(1000);
    std::vector<MtfNode*> sets;
    for (MtfNode* set = tree.release(); set; set = set->next) sets.push_back(set);
    for (MtfNode* set : sets) set->next = nullptr;

    // Each third one changes its value and goes into a tree of nodes that were made alone.
    const OwnedTree other(CreateSegmentNode(1));
    for (std::size_t i = 0; i < sets.size(); ++i) {
        MtfNode* field = sets[i]->GetFirstChild();
        if (i % 3 == 0) {
            field->SetValue(i % 2 ? "changed" : field->GetValue());
            field->SetValue(field->GetValue());
            other->AddChild(sets[i]);
        } else {
            field->FreeNode();
            sets[i]->FreeNode();
        }
    }
    int i = 0;
    for (const MtfNode* set = other->GetFirstChild(); set; set = set->next, i += 3)
        EXPECT_EQ(set->GetFirstChild()->GetValue(), i % 2 ? "changed" : std::to_string(i + 1));
    EXPECT_EQ(i, 1002);
}

}  // namespace
