#include <dunex/mtf_node.h>

#include <cstdlib>

#include <gtest/gtest.h>

#include "api/tree/tree_text.h"

using namespace Dunex::Engine;

namespace {

TEST(MtfNode, NumbersThatDoNotFitTakeTheLongForm) {
    const struct {
        int production, position, component;
        std::uint32_t id;
    } cases[] = {
        {12, 0, 0, 12u << 7},
        {1023, 1023, 31, 0xFFFFFF80},
        {1024, 1, 2, 1u << 17 | 2u << 27},
        {5, 1024, 0, 1024u << 7 | 1u << 6},
        {5, 7, 32, 32u << 7 | 1u << 6},
        {5, 1024, 40, 40u << 7 | 1u << 6},
        {5, 1024, -1, 1024u << 7 | 1u << 6},
        {-1, -1, -1, 0xFFFFFF80},
    };
    for (const std::uint32_t marks : {0u, 0x3Fu}) {
        for (const auto& c : cases) {
            std::uint32_t id = marks | 1u << 6;
            Mtf_SetParseTreeId(&id, c.production, c.position, c.component);
            EXPECT_EQ(id, c.id | marks) << c.production << ' ' << c.position << ' ' << c.component;
        }
    }
}

TEST(MtfNode, AsksTheNodesAboveForWhatItsOwnNumbersDoNotSay) {
    MtfNode* component = CreateComponentNode(99, 3, 40);
    MtfNode* composite = With(CreateCompositeFieldNode(14, 7), {component});
    MtfNode* farField = CreateElementalFieldNode(15, 2000);
    const OwnedTree set = Own(With(CreateSetNode(12), {composite, farField}));

    EXPECT_EQ(component->GetApos(), 7);
    EXPECT_EQ(component->GetProd(), 14);
    EXPECT_EQ(component->GetCompNo(), 40);
    EXPECT_EQ(composite->GetProd(), 14);
    EXPECT_EQ(Mtf_ParseTreeGetProd(composite), 12);
    EXPECT_EQ(farField->GetApos(), 2000);
    EXPECT_EQ(farField->GetProd(), 12);
    EXPECT_EQ(Mtf_ParseTreeGetProd(set.get()), 0);

    composite->SetProd(20);
    component->SetProd(21);
    EXPECT_EQ(TreeText(set.get()), "S12(C20.7(P20.7.40) E12.2000.2000)");
    const OwnedTree alone = Own(CreateComponentNode(5, 6, 7));
    EXPECT_EQ(Mtf_ParseTreeGetApos(alone.get()), 6);
}

TEST(MtfNode, KeepsItsMarksKindAndTexts) {
    const OwnedTree set = Own(CreateSetNodeWithText(995, false, "CTC/A\x7F/B\x7F"));
    EXPECT_EQ(set->GetText(), "CTC/A/B");
    EXPECT_FALSE(set->IsValid());
    set->SetText("other");
    EXPECT_EQ(set->GetText(), "other");

    MtfNode* field = set->AddChild(Field(1, 2, "old"));
    field->SetAbsent(true);
    field->SetValid(false);
    field->SetValue(field->GetValue() + 1);
    EXPECT_EQ(TreeText(set.get()), "S995!(E1.2!?=ld)");
    field->SetValue(nullptr);
    EXPECT_EQ(field->GetValue(), nullptr);

    const OwnedTree odd = Own(MtfNode::CreateMtfNode(MtfNodeKind{9}, 1, 0, 0));
    EXPECT_EQ(odd->GetKind(), MtfNodeKind::Segment);
    odd->SetValue("a text is no child");
    EXPECT_EQ(odd->GetFirstChild(), nullptr);
}

TEST(MtfNode, JoinsTheValuesOfComponents) {
    const struct {
        MtfNode* node;
        const char* value;
        int allocated;
    } cases[] = {
        {Field(1, 1, "A"), "A", 0},
        {Field(1, 1, nullptr), nullptr, 0},
        {WithValue(CreateCompositeValueNode(1, 1), "12AB"), "12AB", 0},
        {WithValue(CreateComponentNode(1, 1, 1), "12"), nullptr, 0},
        {With(CreateCompositeFieldNode(1, 1),
              {WithValue(CreateComponentNode(1, 1, 1), "12"), WithValue(CreateComponentNode(1, 1, 2), ""),
               CreateComponentNode(1, 1, 3), WithValue(CreateComponentNode(1, 1, 4), "AB")}),
         "12AB", 1},
        {With(CreateCompositeFieldNode(1, 1), {WithValue(CreateComponentNode(1, 1, 1), "")}), nullptr, 0},
        {With(CreateFieldGroupNode(1, 1), {Field(1, 1, "first"), Field(1, 2, "second")}), "first", 0},
        {CreateFieldGroupNode(1, 1), nullptr, 0},
    };
    for (const auto& c : cases) {
        const std::string description = TreeText(c.node);
        int allocated = -1;
        char* value = Mtf_GetParseTreeFieldValue(c.node, &allocated);
        EXPECT_STREQ(value, c.value) << description;
        EXPECT_EQ(allocated, c.allocated) << description;
        EXPECT_EQ(GetMtfNodeValue(c.node), c.value ? c.value : "") << description;
        if (allocated) std::free(value);

        const OwnedTree set = Own(With(CreateSetNode(1), {c.node}));
        EXPECT_EQ(Mtf_ParseTreeSetIsEmpty(set.get()), c.value == nullptr) << description;
    }
}

TEST(MtfNode, OfASetIsNotEmptyWhileAnyFieldOfAGroupHasAValue) {
    MtfNode* const row = With(CreateFieldGroupNode(1, 1), {Field(1, 1, nullptr), Field(1, 2, nullptr)});
    const OwnedTree set = Own(With(CreateSetNode(1), {row}));
    EXPECT_EQ(Mtf_ParseTreeSetIsEmpty(set.get()), 1);
    row->GetFirstChild()->next->SetValue("second");
    EXPECT_EQ(Mtf_ParseTreeSetIsEmpty(set.get()), 0);
}

TEST(MtfNode, IsCopiedWithItsSiblingsAndAllBelow) {
    const OwnedTree segment =
        Own(With(CreateSegmentNode(1),
                 {With(CreateSetNodeWithText(2, true, "line"),
                       {With(CreateFieldGroupNode(3, 1), {Field(3, 1, "A")}),
                        With(CreateCompositeFieldNode(4, 2), {WithValue(CreateComponentNode(4, 2, 1), "")})}),
                  CreateSetNode(5)}));
    segment->AddSibling(With(CreateSetNode(6), {Field(7, 1, nullptr)}));
    const MtfNode* set = segment->GetFirstChild();

    MtfNode* copy = nullptr;
    ASSERT_EQ(Mtf_CopyParseTree(segment.get(), &copy), 0);
    EXPECT_EQ(TreeText(copy), TreeText(segment.get()));
    EXPECT_EQ(copy->GetFirstChild()->GetText(), "");
    MtfNode::DeleteMtfNode(copy);

    ASSERT_EQ(Mtf_CopyParseTree(set, &copy), 0);
    EXPECT_EQ(TreeText(copy), TreeText(set, segment.get()));
    MtfNode::DeleteMtfNode(copy);

    EXPECT_EQ(Mtf_CopyParseTree(nullptr, &copy), -20013);
    EXPECT_EQ(copy, nullptr);
}

TEST(MtfNode, CopyAndReleaseNeedNoDeepStack) {
    const int count = 1'000'000;
    const OwnedTree tree = Own(CreateSegmentNode(1));
    MtfNode* last = tree.get();
    for (int i = 0; i < count; ++i) last = last->AddChild(CreateSegmentNode(1));
    last = last->AddChild(CreateSetNode(1));
    for (int i = 0; i < count; ++i, last = last->next) last->AddSibling(CreateSetNode(1));

    MtfNode* copy = nullptr;
    ASSERT_EQ(Mtf_CopyParseTree(tree.get(), &copy), 0);
    auto** block = static_cast<parse_node_t**>(std::malloc(sizeof(parse_node_t*)));
    *block = copy;
    F_parse_node_t_P(block);

    CS_BUFFER_T buffer{};
    EXPECT_LT(__E_parse_node_t(&buffer, tree.get()), 0) << "nothing could read it back";
    EXPECT_EQ(buffer.position, 0u);
    std::free(buffer.data);
}

}  // namespace
