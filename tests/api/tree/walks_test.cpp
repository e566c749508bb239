#include <gtest/gtest.h>

#include "api/tree/field_walk.h"
#include "api/tree/mtf_visitor.h"
#include "api/tree/tree_text.h"

using namespace Dunex::Engine;

namespace {

/// Notes each operation with the production of its node.
class NotingVisitor : public MtfVisitor {
public:
    void VisitField(const MtfNode* node) override { Note('F', node), MtfVisitor::VisitField(node); }
    void VisitFieldGroup(const MtfNode* node) override { Note('R', node), MtfVisitor::VisitFieldGroup(node); }
    void VisitSet(const MtfNode* node) override { Note('S', node), MtfVisitor::VisitSet(node); }
    void VisitSegment(const MtfNode* node) override { Note('G', node), MtfVisitor::VisitSegment(node); }

    std::string notes;

private:
    void Note(char operation, const MtfNode* node) {
        notes += operation + std::to_string(node->GetProd()) + ' ';
    }
};

TEST(MtfVisitor, VisitsWhatMayStandAtEachLevelInMessageOrder) {
    const OwnedTree tree = Own(With(
        CreateSegmentNode(1),
        {With(CreateSegmentNode(2), {CreateSetNode(3)}),
         With(CreateSetNode(4), {CreateSegmentNode(90), CreateComponentNode(91, 1, 1), CreateSetNode(5),
                                 With(CreateFieldGroupNode(6, 1),
                                      {With(CreateCompositeFieldNode(7, 1),
                                            {CreateComponentNode(8, 1, 1), CreateComponentNode(9, 1, 2)}),
                                       CreateComponentNode(10, 1, 1)}),
                                 CreateCompositeValueNode(11, 1)}),
         CreateElementalFieldNode(92, 1)}));
    tree->AddSibling(CreateFieldGroupNode(93, 1));
    tree->AddSibling(CreateSetNode(12));

    NotingVisitor visitor;
    visitor.VisitMessage(tree.get());
    EXPECT_EQ(visitor.notes, "G1 G2 S3 S4 S5 R6 F7 F8 F9 F10 F11 S12 ");
    NotingVisitor idle;
    idle.VisitMessage(nullptr);
    EXPECT_EQ(idle.notes, "");
}

/// "group:value" for each field of the walk, 0 outside of groups.
std::string Walk(const MtfNode* set, bool onlyWithValue) {
    std::string text;
    for (MtfFieldIterator field(set->GetFirstChild(), onlyWithValue); !field.AtEnd(); field.Next()) {
        text += std::to_string(field.group ? field.group->GetApos() : 0) + ':' +
                GetMtfNodeValue(field.current) + ' ';
    }
    return text;
}

TEST(MtfFieldIterator, KnowsTheGroupOfEachField) {
    int groups = 0;
    const auto group = [&groups](std::initializer_list<MtfNode*> fields) {
        return With(CreateFieldGroupNode(1, ++groups), fields);
    };
    const auto field = [](const char* value) { return Field(1, 1, value); };
    const struct {
        std::initializer_list<MtfNode*> children;
        std::string all, withValue;
    } cases[] = {
        {{}, "", ""},
        {{field("A"), field("-"), field(nullptr), field("D")}, "0:A 0:- 0: 0:D ", "0:A 0:D "},
        {{field("A"), group({field("B"), field("C")}), group({}), group({field("-"), field("E")}), group({}),
          field("F")},
         "0:A 1:B 1:C 3:- 3:E 0:F ",
         "0:A 1:B 1:C 3:E 0:F "},
        {{group({field(""), field("B")}), group({field("C")})}, "5: 5:B 6:C ", "5:B 6:C "},
        {{CreateSetNode(1), field("A")}, "0:A ", "0:A "},
    };
    for (const auto& c : cases) {
        const OwnedTree set = Own(With(CreateSetNode(1), c.children));
        EXPECT_EQ(Walk(set.get(), false), c.all);
        EXPECT_EQ(Walk(set.get(), true), c.withValue);
    }
}

}  // namespace
