#include "zireru4/store/definition/segment_structure.h"

#include <gtest/gtest.h>

#include "store/heap_fixture.h"

namespace Zireru4::Definition {
namespace {

/// Alternative { A, segment S { B, C }, D } in a top segment.
class SegmentStructureTest : public testing::Test {
protected:
    SegmentStructureTest() {
        Fill(top, {{outer, {a, nested, d}}});
        Fill(nested, {{first, {b}}, {second, {c}}});
    }

    /// Linked as BuildIndexes of the message does it.
    static void Fill(SegmentStructure* segment,
                     const std::vector<std::pair<Alternative*, std::vector<SegmentComponent*>>>& content) {
        for (const auto& [alternative, components] : content) {
            segment->alternatives.push_back(alternative);
            alternative->parentSegment = segment;
            for (SegmentComponent* const component : components) {
                alternative->components.push_back(component);
                component->alternative = alternative;
            }
        }
    }

    SetFormatPosition* Position(std::string_view name, int setSequenceNumber) {
        auto* position = heap.Make<SetFormatPosition>();
        position->xmlName = name;
        position->setSequenceNumber = setSequenceNumber;
        return position;
    }

    HeapFixture heap;
    Alternative* outer = heap.Make<Alternative>();
    Alternative* first = heap.Make<Alternative>();
    Alternative* second = heap.Make<Alternative>();
    SegmentStructure* top = heap.Make<SegmentStructure>();
    SegmentStructure* nested = heap.Make<SegmentStructure>();
    SetFormatPosition* a = Position("A", 1);
    SetFormatPosition* b = Position("B", 2);
    SetFormatPosition* c = Position("C", 3);
    SetFormatPosition* d = Position("D", 4);
};

TEST_F(SegmentStructureTest, NewSegmentsRepeatAndAreRequiredAndNewSetsNeither) {
    EXPECT_TRUE(nested->required);
    EXPECT_TRUE(nested->IsRepeatable());
    EXPECT_FALSE(a->required);
    const struct {
        int maximum;
        bool repeatable;
    } cases[] = {{0, false}, {1, false}, {2, true}, {-1, true}};
    for (const auto& [maximum, repeatable] : cases) {
        a->maximumRepeatability = maximum;
        EXPECT_EQ(a->IsRepeatable(), repeatable) << maximum;
    }
}

TEST_F(SegmentStructureTest, FindsComponentsAlsoInsideNestedSegments) {
    SetFormat* format = heap.Make<SetFormat>();
    format->identifier = "DSET";
    d->setFormat = format;
    nested->xmlName = "S";

    EXPECT_EQ(outer->FindComponent("C"), c);
    EXPECT_EQ(outer->FindComponent("S"), nested);
    EXPECT_EQ(outer->FindComponent("DSET"), d);
    EXPECT_EQ(outer->FindComponent("DSE"), nullptr);
    EXPECT_EQ(nested->FindAlternative("C"), second);
    EXPECT_EQ(top->FindAlternative("C"), outer);
    EXPECT_EQ(nested->FindAlternative("D"), nullptr);
}

TEST_F(SegmentStructureTest, KnowsWhatLiesBelowTheTopSegment) {
    EXPECT_FALSE(top->IsInNestedSegment());
    EXPECT_FALSE(a->IsInNestedSegment());
    EXPECT_FALSE(nested->IsInNestedSegment());
    EXPECT_TRUE(b->IsInNestedSegment());
}

TEST_F(SegmentStructureTest, IsNamedByTheSetsOfItsFirstAlternative) {
    EXPECT_EQ(nested->CollectSetSequenceNumbers(), std::vector{2});
    EXPECT_EQ(top->CollectSetSequenceNumbers(), (std::vector{1, 4}));  // not the segment between them
    EXPECT_TRUE(heap.Make<SegmentStructure>()->CollectSetSequenceNumbers().empty());
}

TEST_F(SegmentStructureTest, AnAlternativeSpansTheNumbersOfItsComponents) {
    a->automatNumber = 2;
    nested->automatNumber = 3;
    nested->closingNumber = 6;
    EXPECT_EQ(outer->GetFirstAutomatNumber(), 2);
    outer->components.pop_back();
    EXPECT_EQ(outer->GetLastAutomatNumber(), 6);

    const auto* empty = heap.Make<Alternative>();
    EXPECT_EQ(empty->GetFirstAutomatNumber(), -1);
    EXPECT_EQ(empty->GetLastAutomatNumber(), -1);
}

TEST_F(SegmentStructureTest, SomeChoicesAreAlwaysRequired) {
    const struct {
        AlternativeKind kind;
        bool always;
    } cases[] = {{AlternativeKind::Unknown, false},
                 {AlternativeKind::Plain, false},
                 {AlternativeKind::OneRequired, true},
                 {AlternativeKind::NoneRequired, false},
                 {AlternativeKind::AtLeastOneRequired, true}};
    for (const auto& [kind, always] : cases) {
        outer->kind = kind;
        outer->required = false;
        EXPECT_EQ(outer->IsRequired(), always) << static_cast<int>(kind);
        outer->required = true;
        EXPECT_TRUE(outer->IsRequired()) << static_cast<int>(kind);
    }
}

}  // namespace
}  // namespace Zireru4::Definition
