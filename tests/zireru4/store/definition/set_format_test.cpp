#include "zireru4/store/definition/set_format.h"

#include <stdexcept>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include <dunex/internal_exception.h>

#include "runtime/log.h"
#include "zireru4/store/definition/field_builder.h"

using namespace Zireru4;
using namespace Zireru4::Definition;

namespace {

class SetFormatTest : public testing::Test {
protected:
    void SetUp() override { Log_Suspend(); }
    void TearDown() override { Log_Resume(); }

    AssignedFieldFormat* Assign(FieldFormatPosition* position, FieldFormat& format,
                                std::string_view descriptor = {},
                                Justification justification = Justification::None) {
        auto* assigned = fields_.heap.Make<AssignedFieldFormat>(&format);
        assigned->descriptor = descriptor;
        assigned->justification = justification;
        position->assignedFieldFormats.push_back(assigned);
        return assigned;
    }

    /// A position with so many formats.
    FieldFormatPosition* AddPosition(SetFormat* set, int formats, bool isInGroup = false) {
        auto* position = fields_.heap.Make<FieldFormatPosition>();
        position->positionNumber = -1;
        if (isInGroup) position->groupAutomatNumber = 42;
        while (formats-- > 0) Assign(position, fields_.Pattern("[A-Z]", 1, 1)->format);
        set->fieldPositions.push_back(position);
        return position;
    }

    FieldBuilder fields_;
};

TEST_F(SetFormatTest, EveryAssignedFormatOfASetHasANumber) {
    auto* set = fields_.heap.Make<SetFormat>();
    const auto* first = AddPosition(set, 1);
    auto* second = AddPosition(set, 3);
    AddPosition(set, 0);
    const auto* last = AddPosition(set, 1);
    set->NumberPositions();
    second->NumberAssignedFieldFormats();

    EXPECT_EQ(first->automatNumber, 1);
    EXPECT_EQ(second->automatNumber, 2);
    EXPECT_EQ(last->automatNumber, 5);
    EXPECT_EQ(last->positionNumber, 4);
    EXPECT_EQ(second->assignedFieldFormats[2]->index, 2);
    EXPECT_EQ(set->CountFieldPositions(), 3);
    EXPECT_EQ(set->CountAssignedFieldFormats(), 5);

    EXPECT_EQ(set->PositionFromAutomatNumber(4), second);
    EXPECT_EQ(set->PositionFromAutomatNumber(5), last);
    EXPECT_EQ(set->ElementFromAutomatNumber(4), second->assignedFieldFormats[2]->fieldFormat.get());
    for (const int number : {-1, 0, 6}) {
        EXPECT_THROW(set->PositionFromAutomatNumber(number), ZOLT::Exception) << number;
        EXPECT_THROW(set->ElementFromAutomatNumber(number), ZOLT::Exception) << number;
    }
    EXPECT_THROW(second->ElementFromAutomatNumber(1), std::out_of_range);
    EXPECT_THROW(second->ElementFromAutomatNumber(5), std::out_of_range);
    EXPECT_EQ(set->GetFieldFormatPosition(0), nullptr);
    EXPECT_EQ(set->GetFieldFormatPosition(1), first);
    EXPECT_EQ(set->GetFieldFormatPosition(5), nullptr);
}

TEST_F(SetFormatTest, TheFieldsOfAGroupCarryTheNumberOfItsFirstField) {
    auto* set = fields_.heap.Make<SetFormat>();
    AddPosition(set, 2);
    EXPECT_EQ(set->FirstGroupPositionIndex(), -1);
    EXPECT_TRUE(set->GroupBeginsAtFirstField());
    const auto* second = AddPosition(set, 1, true);
    const auto* third = AddPosition(set, 1, true);
    set->NumberPositions();
    EXPECT_EQ(second->groupAutomatNumber, 3);
    EXPECT_EQ(third->groupAutomatNumber, 3);
    EXPECT_EQ(set->FirstGroupPositionIndex(), 1);
    EXPECT_FALSE(set->GroupBeginsAtFirstField());
}

TEST_F(SetFormatTest, XmlElementsNameAPositionOrOneOfItsFormats) {
    auto* set = fields_.heap.Make<SetFormat>();
    auto* single = AddPosition(set, 1);
    auto* several = AddPosition(set, 3);
    single->xmlName = "Single";
    single->name = "THE SINGLE FIELD";
    single->assignedFieldFormats[0]->elementName = "First";
    const char* elementNames[] = {"First", "Second", "Shared"};
    for (std::size_t i = 0; i < 3; ++i) {
        several->assignedFieldFormats[i]->elementName = elementNames[i];
        several->assignedFieldFormats[i]->fieldFormat->name = "Shared";
    }
    EXPECT_EQ(set->FindFieldFormatPosition("Single"), single);
    EXPECT_EQ(set->FindFieldFormatPosition("THE SINGLE FIELD"), single);
    EXPECT_EQ(set->FindFieldFormatPosition("First"), several);
    EXPECT_EQ(set->FindFieldFormatPosition("Other"), nullptr);
    EXPECT_EQ(several->FindAssignedFieldFormat("Second"), several->assignedFieldFormats[1].get());
    EXPECT_EQ(several->FindAssignedFieldFormat("Shared"), several->assignedFieldFormats[2].get());
    several->assignedFieldFormats[2]->elementName = "Third";
    EXPECT_EQ(several->FindAssignedFieldFormat("Shared"), several->assignedFieldFormats[0].get());
}

TEST_F(SetFormatTest, AColumnIsAsWideAsItsWidestFormatWithItsDescriptor) {
    auto* position = fields_.heap.Make<FieldFormatPosition>();
    EXPECT_EQ(position->GetColumnWidth(), 0u);
    Assign(position, fields_.Pattern("[A-Z]+", 1, 6)->format);
    EXPECT_EQ(position->GetColumnWidth(), 6u);
    auto* element = fields_.Pattern("[A-Z]+", 1, 2);
    Assign(position, fields_.Composite({element, element})->format, "ETA");
    EXPECT_EQ(position->GetColumnWidth(), 8u);
}

TEST(FieldDescriptor, EndsAtTheFirstColon) {
    const struct {
        std::string text, descriptor, value;
    } cases[] = {{"ETA:121400", "ETA", "121400"},
                 {"A:B:C", "A", "B:C"},
                 {"12", "", "12"},
                 {":12", "", ":12"},
                 {"A:", "A", ""}};
    for (const auto& c : cases) {
        std::string_view text = c.text;
        EXPECT_EQ(FieldFormatPosition::SplitDescriptor(text), c.descriptor) << c.text;
        EXPECT_EQ(text, c.value) << c.text;
    }
}

TEST_F(SetFormatTest, AFieldTextFindsItsFormatAndBecomesTheValueThatWasTested) {
    auto* word = fields_.Pattern("[A-Z ]+", 1, 9);
    auto* digits = fields_.Pattern("[0-9]+", 1, 9);
    auto* values = fields_.Values({"YES", "NO"}, 2, 3);
    auto* pair = fields_.Composite({fields_.Pattern("[A-Z]", 1, 1), fields_.Pattern("[A-Z]+", 1, 2)});
    auto* triple = fields_.Composite(
        {fields_.Pattern("[A-Z]", 1, 1), fields_.Pattern("[A-Z]", 1, 1), fields_.Pattern("[A-Z]", 1, 1)});

    auto* plain = fields_.heap.Make<FieldFormatPosition>();  // no descriptors
    Assign(plain, word->format);
    Assign(plain, values->format, {}, Justification::Left);
    auto* described = fields_.heap.Make<FieldFormatPosition>();
    Assign(described, digits->format, "NR", Justification::Right);
    Assign(described, word->format);
    auto* composites = fields_.heap.Make<FieldFormatPosition>();
    Assign(composites, values->format);
    Assign(composites, pair->format);
    Assign(composites, triple->format);
    auto* letters = fields_.Composite({fields_.Pattern("[A-Z]", 1, 1), fields_.Pattern("[A-Z]*", 0, 2)});
    auto* openEnd = fields_.heap.Make<FieldFormatPosition>();
    Assign(openEnd, digits->format);
    Assign(openEnd, letters->format);
    auto* openEndOrWord = fields_.heap.Make<FieldFormatPosition>();
    Assign(openEndOrWord, letters->format);
    Assign(openEndOrWord, word->format);
    auto* allDescribed = fields_.heap.Make<FieldFormatPosition>();
    Assign(allDescribed, digits->format, "NR");
    auto* single = fields_.heap.Make<FieldFormatPosition>();
    Assign(single, digits->format, {}, Justification::Left);

    constexpr int kNone = -1;
    const struct {
        const FieldFormatPosition* position;
        std::string text;
        bool ignoreDescriptors;
        int format;
        std::string value;
    } cases[] = {
        {plain, " YES ", false, 1, "YES"},  // a value of a list before a pattern, and trimmed for it
        {plain, " MAYBE ", false, 0, " MAYBE "},
        {plain, " 12 ", false, 0, " 12 "},  // fits nowhere
        {plain, "NR:YES", false, kNone, "YES"},
        {plain, "NR:YES", true, 1, "YES"},
        {described, "NR: 12 ", false, 0, "12"},
        {described, " NR:12", false, 0, "12"},
        {described, "NR: ab ", false, 0, " ab "},
        {described, "12", false, 1, "12"},
        {described, "12", true, 0, "12"},
        {described, "NR: - ", false, 1, "-"},  // no data: the format that needs no descriptor
        {described, " ", false, 1, ""},
        {composites, "YES", false, 2, "YES"},  // the most parts
        {composites, "NO", false, 1, "NO"},
        {composites, "N1", false, 0, "N1"},
        {openEnd, "N", false, 1, "N"},  // the second part is empty
        {openEndOrWord, "N", false, 1, "N"},
        {openEndOrWord, "NO", false, 0, "NO"},
        {allDescribed, "12", false, kNone, "12"},
        {allDescribed, "-", false, 0, "-"},
        {single, " 12 ", false, 0, "12"},
        {single, " AB ", false, 0, " AB "},
    };
    for (const auto& c : cases) {
        std::string_view text = c.text;
        const std::string_view descriptor = FieldFormatPosition::SplitDescriptor(text);
        const AssignedFieldFormat* found = c.position->MatchFieldText(descriptor, text, c.ignoreDescriptors);
        const auto* expected = c.format == kNone ? nullptr : c.position->assignedFieldFormats[c.format].get();
        EXPECT_EQ(found, expected) << c.text;
        EXPECT_EQ(text, c.value) << c.text;
    }
    std::string_view text = "12";
    EXPECT_EQ(fields_.heap.Make<FieldFormatPosition>()->MatchFieldText("", text, true), nullptr);
}

}  // namespace
